// Fingers choose what is built, and where.
#include "app/match/match-clock.h"
#include "checks/hud/finished-structure.h"
#include "finger-game.h"
#include "sim/match-runtime/combat/health.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

// Puts synthetic fingers on build buttons, gadgets and ground through the fixture's TouchRun, then
// compares build queues, selection or finished units with what those touches should bring about.
// Most of the tests pause the match, so that an order stays in its queue and can be counted; the
// first lets it run until everything is built. On a phone the build buttons lie in a drawer, which
// is opened before a button's place is asked for.
TEST_P(FingersInAMatch, BuildAPlantAndAWalker) {
  run.tap(run.unit_point(run.commander));
  tap_build_button("ARMSOLAR");
  run.double_tap(run.legal_site_point());
  run.tap(Control::clear, "CLEAR");
  run.tap(run.unit_point(run.lab));
  tap_build_button("ARMPW");
  // Plant and walker are built side by side. One tap orders one walker, so the four expected below
  // include three that stood there before. The bound of 3000 ticks ends the loop if the sum of
  // five is not reached.
  for (int tick = 0; tick < 3000 && finished("ARMSOLAR") + finished("ARMPW") < 5; ++tick)
    step_match_simulation(runtime);
  EXPECT_EQ(finished("ARMSOLAR"), 1);
  EXPECT_EQ(finished("ARMPW"), 4);
}

TEST_P(FingersInAMatch, GiveASiloItsRockets) {
  run.paused() = true;
  const u16 silo = place_finished_structure(runtime, run.type_of("FXASILO"), run.commander)->index;
  for (const u16 unit : {run.troopers[0], silo}) {
    run.begin_with(unit);
    if (!run.phone) continue;
    run.tap(Control::build, "ORDERS");
    run.tap(Control::build_tab, "BUILD");
    EXPECT_EQ(run.hud().drawer_orders, unit != silo) << "who has nothing to build keeps his orders";
    // The trooper's drawer is closed before the silo is selected; the silo's stays open, since the
    // rocket's button that is tapped below lies in it.
    if (unit != silo) run.tap(Control::close_drawer, "CLOSE");
  }
  run.tap(run.gadget_point(run.gadget_named("FXMAKENUKE").value()));
  EXPECT_EQ(queued_build_count(run.match(), silo, 0), 1);
}

TEST_P(FingersInAMatch, KeepTheirBuilderWhenTheySlipAfterAHoldThatHasBuilt) {
  run.begin_with(run.commander);
  tap_build_button("ARMSOLAR");
  const FramePoint site = run.legal_site_point();
  run.drag(site, site + FramePoint{24, 0} * run.density, true);
  EXPECT_EQ(run.builds_of(run.commander, run.type_of("ARMSOLAR")).size(), 1u);
  EXPECT_TRUE(run.selected(run.commander));
}

TEST_P(FingersInAMatch, OrderFromAWorksWithTwoThumbsAtOnce) {
  run.paused() = true;
  run.begin_with(run.lab);
  if (run.phone) run.open_drawer();
  // The first thumb is still down when the second lands, and they lift in the order in which they
  // came, so the two presses overlap.
  const auto press_both = [&](const char* one, const char* other) {
    const u64 left = run.put_down(run.gadget_point(run.gadget_named(one).value()));
    run.step(60);
    const u64 right = run.put_down(run.gadget_point(run.gadget_named(other).value()));
    for (const u64 thumb : {left, right}) {
      run.step(60);
      run.lift(thumb);
    }
  };
  press_both("ARMPW", "ARMPW");
  EXPECT_EQ(run.queued_troopers(), 2);
  press_both("ARMPW", "ARMWAR");
  EXPECT_EQ(run.queued_troopers(), 3);
  EXPECT_EQ(queued_build_count(run.match(), run.lab, run.type_of("ARMWAR")), 1);
}

TEST_P(FingersInAMatch, ChooseABuildingWhileAnotherSendsItsBuilder) {
  run.paused() = true;
  run.begin_with(run.commander);
  const FramePoint ground = run.ground_beside(run.commander, 0, -96);
  if (run.phone) run.open_drawer();
  const u64 thumb = run.put_down(run.gadget_point(run.gadget_named("ARMSOLAR").value()));
  run.tap(ground, 60);
  run.lift(thumb);
  // Beside a phone's open drawer a finger closes it and does nothing else.
  EXPECT_EQ(run.queue_of(run.commander).size(), run.phone ? 0u : 1u);
  // On a tablet the tap is an order and the lifted thumb still arms the building. On a phone the
  // closing drawer takes the button from under the thumb.
  EXPECT_EQ(run.armed_building(run.type_of("ARMSOLAR")), !run.phone);
}

TEST_P(FingersInAMatch, OrderFromAWorksWhileAnotherDrawsABox) {
  run.paused() = true;
  run.begin_with(run.lab);
  EXPECT_EQ(run.hud().tap_action, touch_hud::TapAction::select) << "a tap sends a works nowhere";
  const FramePoint ground = run.ground_beside(run.lab, 0, -96);
  const u64 finger = run.begin_drag(ground, ground + FramePoint{60, 0} * run.density, true);
  ASSERT_TRUE(run.drawing_box());
  if (run.phone) run.open_drawer();
  run.tap(run.gadget_point(run.gadget_named("ARMPW").value()));
  run.lift(finger);
  run.step();
  EXPECT_EQ(run.queued_troopers(), 1);
  EXPECT_FALSE(run.drawing_box());
  EXPECT_TRUE(run.selected(run.lab));
}

TEST_P(FingersInAMatch, TakeOneOffTheQueueOfAWorksWithEachHold) {
  run.paused() = true;
  run.begin_with(run.lab);
  if (run.phone) run.open_drawer();
  run.empty_lab();
  const FramePoint picture = run.gadget_point(run.gadget_named("ARMPW").value());
  for (int i = 0; i < 3; ++i) run.tap(picture, 1000);
  // Three in the queue become two, one and none; the fourth hold finds it empty and must leave it
  // so.
  for (const i32 left : {2, 1, 0, 0}) {
    run.hold_release(picture);
    EXPECT_EQ(run.queued_troopers(), left);
  }
}
