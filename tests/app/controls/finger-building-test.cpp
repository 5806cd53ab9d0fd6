// Fingers choose what is built, and where.
#include "app/match/battle-panels/status-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/screen-loading.h"
#include "data/legacy-defs.h"
#include "finger-game.h"
#include "sim/match-runtime/combat/health.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

TEST_P(FingersInAMatch, BuildAPlantAndAWalker) {
  run.tap(run.unit_point(run.commander));
  tap_build_button("ARMSOLAR");
  run.double_tap(run.legal_site_point());
  run.tap(Control::clear, "CLEAR");
  run.tap(run.unit_point(run.lab));
  tap_build_button("ARMPW");
  for (int tick = 0; tick < 3000 && finished("ARMSOLAR") + finished("ARMPW") < 5; ++tick)
    step_match_simulation(runtime);
  EXPECT_EQ(finished("ARMSOLAR"), 1);
  EXPECT_EQ(finished("ARMPW"), 4);
}

TEST_P(FingersInAMatch, BuildWithASecondTapHoweverSlow) {
  constexpr u64 slow_ms = 3000;
  const auto builds = [&] { return run.builds_of(run.commander, run.type_of("ARMSOLAR")).size(); };
  run.tap(run.unit_point(run.commander));
  tap_build_button("ARMSOLAR");
  const FramePoint site = run.legal_site_point();
  run.tap(site, slow_ms);
  EXPECT_EQ(builds(), 0u);
  run.tap(site, slow_ms);
  EXPECT_EQ(builds(), 1u);
}

// The frame gives way to who stands there, and then waits, whoever comes or goes.
TEST_P(FingersInAMatch, BuildWithASecondTapWhateverDrivesAround) {
  constexpr u8 nobody = 255, own = 0, enemy = 1;
  const struct {
    const char* name;
    u8 stands;          // there at the first tap
    bool gives_way;     // the frame
    u8 comes;           // onto the frame before the second
    FramePoint beside;  // points from the first tap to the second
  } cases[] = {{"free ground", nobody, false, nobody, {}},
               {"a finger that rolls", nobody, false, nobody, {12, -9}},
               {"an own unit stands there", own, false, nobody, {}},
               {"an own unit comes", nobody, false, own, {}},
               {"an enemy has left", enemy, true, nobody, {}},
               {"an enemy has left, and an own unit comes", enemy, true, own, {-12, 9}}};
  const auto spawn = [&](u8 player, const FixedVec3& at) {
    const auto* const unit = run.match().create({.player = player, .type = run.type_of("ARMPW"), .place = at});
    EXPECT_TRUE(unit);
    return unit->index;
  };
  const auto leave = [&](u16 unit) {
    kill_unit(run.match(), unit, sim::match_runtime::DeathKind::reclaimed);
    for (int tick = 0; tick < 10; ++tick) step_match_simulation(runtime);
  };
  run.paused() = true;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    run.reset();
    run.begin_with(run.commander);
    tap_build_button("ARMSOLAR");
    const FramePoint at = run.legal_site_point();
    const FixedVec3 plain = run.site_at(at)->position;
    const u16 there = c.stands == nobody ? u16{0} : spawn(c.stands, plain);
    run.tap(at, 1000);
    const FramePoint frame = frame_point(run.hud().placement.ghost);
    const FixedVec3 shown = run.site_at(frame)->position;
    EXPECT_EQ(shown != plain, c.gives_way);
    if (there) leave(there);
    const u16 comes = c.comes == nobody ? u16{0} : spawn(c.comes, shown);
    run.step(16, 5);
    EXPECT_EQ(frame_point(run.hud().placement.ghost), frame);
    run.tap(at + c.beside * run.density, 1000);
    const auto planned = run.builds_of(run.commander, run.type_of("ARMSOLAR"));
    ASSERT_EQ(planned.size(), 1u);
    EXPECT_EQ(planned[0].point.x, shown.x);
    EXPECT_EQ(planned[0].point.z, shown.z);
    if (comes) leave(comes);
  }
}

TEST_P(FingersInAMatch, KeepABuildingDespiteOneTapTooMany) {
  run.paused() = true;
  run.begin_with(run.commander);
  tap_build_button("ARMSOLAR");
  const FramePoint site = run.legal_site_point();
  const auto planned = [&] { return run.builds_of(run.commander, run.type_of("ARMSOLAR")).size(); };
  run.double_tap(site);
  ASSERT_EQ(planned(), 1u);
  run.tap(site);
  EXPECT_EQ(planned(), 1u);
  run.step(100, 20);
  run.tap(site);
  EXPECT_EQ(planned(), 0u) << "later it means to go there";
}

// The frame of the building that was chosen before still waits there.
TEST_P(FingersInAMatch, BuildNothingWithTheFirstTapAfterTheyHaveChosenAnew) {
  run.paused() = true;
  run.begin_with(run.commander);
  constexpr u64 slow_ms = 1000;
  for (const bool placed : {false, true}) {
    tap_build_button("ARMSOLAR");
    run.tap(Control::queue, "QUEUE");
    const FramePoint site = run.legal_site_point();
    placed ? run.double_tap(site) : run.tap(site, slow_ms);
    for (const char* next : {"ARMSOLAR", "ARMWIN"}) {
      const auto before = run.queue_of(run.commander).size();
      tap_build_button(next);
      run.tap(site, slow_ms);
      EXPECT_EQ(run.queue_of(run.commander).size(), before) << next << placed;
    }
    run.reset();
    run.begin_with(run.commander);
  }
}

// Who taps nearer to its edge wants another one beside it.
TEST_P(FingersInAMatch, TakeAPlannedBuildingBackOnlyInItsMiddle) {
  run.paused() = true;
  constexpr u64 slow_ms = 1000;
  const struct {
    const char* building;
    f32 inner, width;  // plots
  } cases[] = {{"ARMMEX", 0, 3}, {"ARMSOLAR", 1, 5}};
  for (const auto& [building, inner, width] : cases) {
    for (f32 plots = 0; plots <= 4; ++plots) {
      SCOPED_TRACE(building + std::to_string(plots));
      run.reset();
      run.begin_with(run.commander);
      tap_build_button(building);
      run.tap(Control::queue, "QUEUE");
      const f32 plot = 16 * match_camera(runtime).zoom;
      const FramePoint site = run.legal_site_point();
      std::optional<FramePoint> way;  // to a free neighbour
      for (const FramePoint one : {FramePoint{plot, 0}, {-plot, 0}, {0, plot}, {0, -plot}}) {
        const auto neighbour = run.site_at(site + one * width);
        if (neighbour && neighbour->buildable && run.clear_ground(site + one * width, false)) way = one;
      }
      ASSERT_TRUE(way);
      run.double_tap(site);
      const auto planned = [&] { return run.builds_of(run.commander, run.type_of(building)); };
      ASSERT_EQ(planned().size(), 1u);
      run.tap(site + *way * plots, slow_ms);
      ASSERT_EQ(planned().size(), 1u);
      run.tap(frame_point(run.hud().placement.ghost), slow_ms);
      EXPECT_EQ(planned().size(), plots <= inner ? 0u : 2u);
    }
  }
}

// Its frame stands beside the other, where nobody has tapped.
TEST_P(FingersInAMatch, BuildBesideWhatIsPlannedWithTwoTapsOnThat) {
  run.paused() = true;
  run.begin_with(run.commander);
  tap_build_button("ARMSOLAR");
  run.tap(Control::queue, "QUEUE");
  const FramePoint site = run.legal_site_point();
  run.double_tap(site);
  const auto planned = [&](const char* kind) { return run.builds_of(run.commander, run.type_of(kind)).size(); };
  ASSERT_EQ(planned("ARMSOLAR"), 1u);
  tap_build_button("ARMWIN");
  constexpr u64 slow_ms = 1000;
  const FramePoint side = site + FramePoint{24 * match_camera(runtime).zoom, 0};
  run.tap(side, slow_ms);
  EXPECT_EQ(planned("ARMWIN"), 0u);
  run.tap(side, slow_ms);
  EXPECT_EQ(planned("ARMWIN"), 1u);
  EXPECT_EQ(planned("ARMSOLAR"), 1u);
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
  EXPECT_EQ(run.queue_of(run.commander).size(), 1u);
  EXPECT_TRUE(run.armed_building(run.type_of("ARMSOLAR")));
}

TEST_P(FingersInAMatch, OrderFromAWorksWhileAnotherDrawsABox) {
  run.paused() = true;
  run.begin_with(run.lab);
  const FramePoint ground = run.ground_beside(run.lab, 0, -96);
  if (run.phone) run.open_drawer();
  const u64 finger = run.begin_drag(ground, ground + FramePoint{60, 0} * run.density, true);
  ASSERT_TRUE(run.drawing_box());
  run.tap(run.gadget_point(run.gadget_named("ARMPW").value()));
  run.lift(finger);
  run.step();
  EXPECT_EQ(run.queued_troopers(), 1);
  EXPECT_FALSE(run.drawing_box());
  EXPECT_TRUE(run.selected(run.lab));
}

TEST_P(FingersInAMatch, BuildNothingBySwipingOverThePictures) {
  run.begin_with(run.lab);
  if (run.phone) run.open_drawer();
  const FramePoint at = run.gadget_point(run.gadget_named("ARMPW").value());
  run.empty_lab();
  const u64 finger = run.put_down(at);
  run.move(finger, at + FramePoint{0, 24});
  run.lift(finger);
  run.step();
  EXPECT_EQ(run.queued_troopers(), 0);
  run.tap(at);
  EXPECT_EQ(run.queued_troopers(), 1);
}

TEST_P(FingersInAMatch, TurnTheBuildPagesWithASwipe) {
  if (!run.phone) return;
  run.begin_with(run.commander);
  run.open_drawer();
  ASSERT_GT(run.hud().build_pages, 1);
  const FramePoint picture = centre_of(run.frame().drawer_cells.rects[1]);
  const FramePoint way{-60 * run.density, 0};
  for (const u8 page : {1, 0}) {
    run.drag(picture, page == 1 ? picture + way : picture - way);
    EXPECT_EQ(run.hud().drawer_page, page);
    EXPECT_TRUE(run.nothing_armed());
  }
}

TEST_P(FingersInAMatch, KeepTheBuildDrawerWhileTheyTellWhereNewUnitsGo) {
  if (!run.phone) return;
  run.begin_with(run.lab);
  const Rect field = run.frame().overlay;
  const FramePoint ground = run.open_ground(frame_point({touch_hud::right(field) - 100, field.y + 100}));
  run.open_drawer();
  run.tap(ground, 1000);
  EXPECT_TRUE(run.queue_of(run.lab).empty()) << "only Move tells it";
  arm_match_command(run.runtime, "MOVE", false);
  run.tap(ground, 1000);
  EXPECT_EQ(run.hud().sheet, touch_hud::Sheet::drawer);
  EXPECT_FALSE(run.queue_of(run.lab).empty());
}

TEST_P(FingersInAMatch, ReachNoMinimapBelowADrawerThatHasJustClosed) {
  if (!run.phone) return;
  run.paused() = true;
  const FramePoint minimap = centre_of(run.frame().minimap);
  const auto moves_view = [&](u64 after_ms) {
    run.step(after_ms);
    const MapPoint before = run.camera();
    run.tap(minimap);
    return run.camera() != before;
  };
  const auto open = [&] {
    run.begin_with(run.commander);
    run.open_drawer();
  };

  open();
  run.tap(run.unit_point(run.troopers[0]), 16);
  ASSERT_EQ(run.hud().sheet, touch_hud::Sheet::none);
  EXPECT_FALSE(moves_view(900)) << "nobody has noticed that it went with the selection";
  EXPECT_TRUE(moves_view(900));

  open();
  run.tap(run.drawer_cell("ARMSOLAR"), 16);
  ASSERT_EQ(run.hud().sheet, touch_hud::Sheet::none);
  EXPECT_FALSE(moves_view(100)) << "the second of a double tap";
  run.tap(Control::clear, "CLEAR");

  open();
  run.tap(Control::close_drawer, "CLOSE");
  EXPECT_TRUE(moves_view(16));
}

TEST_P(FingersInAMatch, ChooseNoBuildingWithTwoTapsOnTheButtonOfTheDrawer) {
  if (!run.phone) return;
  run.begin_with(run.commander);
  const FramePoint button = run.control_point(Control::build, "BUILD");
  run.tap(button, 100);
  run.tap(button, 400);
  EXPECT_EQ(run.hud().sheet, touch_hud::Sheet::drawer);
  run.tap(button);
  EXPECT_EQ(run.hud().sheet, touch_hud::Sheet::none) << "a picture lies there";
}

// Below the pictures lie the small map, buttons and the battlefield.
TEST_P(FingersInAMatch, ChooseABuildingWithTwoTapsHoweverSlow) {
  if (!run.phone) return;
  run.paused() = true;
  for (const char* building : {"ARMSOLAR", "ARMMEX"}) {
    for (const u64 between_ms : {100, 450}) {
      run.reset();
      run.begin_with(run.commander);
      run.open_drawer();
      const FramePoint picture = run.drawer_cell(building);
      run.tap(picture, between_ms);
      const auto placement = run.hud().placement;
      ASSERT_TRUE(placement.active);
      run.tap(picture, 1000);
      EXPECT_EQ(run.hud().placement, placement) << building << between_ms;
      EXPECT_EQ(run.hud().sheet, touch_hud::Sheet::none) << building << between_ms;
    }
  }
}

// Its name stands where others have what came of their last key or click, as which page is open.
TEST_P(FingersInAMatch, ReadWhichBuildingIsInTheHand) {
  if (!run.phone) return;
  run.begin_with(run.commander);
  tap_build_button("ARMSOLAR");
  run.step(2000);  // the next tap isn't meant for the drawer that has closed
  run.open_drawer();
  ASSERT_TRUE(run.hud().placement.active);
  EXPECT_EQ(shown_status(runtime), "");
}

TEST_P(FingersInAMatch, SeeTheBuildDrawerGoWithItsFactory) {
  if (!run.phone) return;
  run.tap(run.unit_point(run.lab));
  run.open_drawer();
  ASSERT_EQ(run.hud().sheet, touch_hud::Sheet::drawer);
  kill_unit(run.match(), run.lab, sim::match_runtime::DeathKind::weapon);
  for (int tick = 0; tick < 60; ++tick) step_match_simulation(runtime);
  run.step(16, 5);
  EXPECT_EQ(run.hud().sheet, touch_hud::Sheet::none);
}

TEST_P(FingersInAMatch, ReadWhatABuildingIsForAsLongAsTheyHoldIt) {
  run.begin_with(run.commander);
  if (run.phone) run.open_drawer();
  const u64 finger = run.put_down(run.gadget_point(run.gadget_named("ARMSOLAR").value()));
  run.step(100, 60);
  EXPECT_NE(run.hud().tip.text, "");
  run.lift(finger);
  run.step(16, 2);
  EXPECT_EQ(run.hud().tip.text, "");
}

TEST_P(FingersInAMatch, MayRestOnAPictureThatIsNotAvailableWhenTheMatchEnds) {
  run.begin_with(run.commander);
  if (run.phone) run.open_drawer();
  const std::size_t picture = run.gadget_named("ARMSOLAR").value();
  grey_match_gadget(hud_page(runtime), picture, true);
  run.put_down(run.gadget_point(picture));
  leave_match(runtime);
  load(runtime, Screen::main_menu);
  run.step(100, 5);
  EXPECT_EQ(runtime.state.screen, Screen::main_menu);
}

TEST_P(FingersInAMatch, TakeOneOffTheQueueOfAWorksWithEachHold) {
  run.paused() = true;
  run.begin_with(run.lab);
  if (run.phone) run.open_drawer();
  run.empty_lab();
  const FramePoint picture = run.gadget_point(run.gadget_named("ARMPW").value());
  for (int i = 0; i < 3; ++i) run.tap(picture, 1000);
  for (const i32 left : {2, 1, 0, 0}) {
    run.hold_release(picture);
    EXPECT_EQ(run.queued_troopers(), left);
    EXPECT_NE(run.hud().tip.text, "");
  }
}

TEST_P(FingersInAMatch, DoWithABuildingWhatItsLineSays) {
  using enum touch_hud::PlacingTap;
  run.paused() = true;
  constexpr u64 slow_ms = 1000;
  for (const char* building : {"ARMSOLAR", "ARMMEX"}) {
    run.reset();
    run.begin_with(run.commander);
    tap_build_button(building);
    run.tap(Control::queue, "QUEUE");
    const FramePoint site = run.legal_site_point();
    const auto planned = [&] { return static_cast<i32>(run.builds_of(run.commander, run.type_of(building)).size()); };
    i32 built = 0, taken_back = 0;
    f32 last = 0;
    for (const f32 aside : {0.f, 0.f, 0.f, 0.f, 0.f, 0.f, 0.f, 30.f, 30.f, 30.f, 30.f, 0.f, 0.f}) {
      const bool elsewhere = std::exchange(last, aside) != aside;  // the line is about the place of the last tap
      const auto says = run.hud().placement.next_tap;
      const i32 before = planned();
      run.tap(site + FramePoint{aside * run.density, 0}, slow_ms);
      const i32 change = planned() - before;
      if (!elsewhere) {
        EXPECT_EQ(change, says == build ? 1 : says == take_back ? -1 : 0) << building << static_cast<int>(says);
      }
      built += change > 0;
      taken_back += change < 0;
    }
    EXPECT_GT(built, 1) << building;
    EXPECT_GT(taken_back, 0) << building;
  }
}
