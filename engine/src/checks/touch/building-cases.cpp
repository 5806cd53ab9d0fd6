// Fingers fill the queues of factories and place buildings.
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "checks/touch/touch-run.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::controls_check {
namespace {

// The commander places a solar collector in every way there is.
class PlacementCheck {
 public:
  // choose is the gesture that arms the building, from the panel or from the drawer. It is run
  // again for each placement, so it has to work from the state that the one before left behind.
  PlacementCheck(TouchRun& run, std::function<void()> choose)
      : run_(run), choose_(std::move(choose)), solar_(run.type_of("ARMSOLAR")) {
    run.select_alone(run.commander);
    run.look_at_units({run.commander, run.lab});
    run.step();
  }

  void arm() {
    choose_();
    // The step lets the HUD take up the armed building before its placement is read.
    run_.step();
    expect(placement().active, "the armed building shows no touch placement (HudState::placement)");
  }
  // Both sides must agree: the command armed in the match and the ghost shown by the HUD.
  // expect_ended likewise wants both gone, so a ghost left without an order fails.
  bool armed() const { return run_.armed_building(solar_) && placement().active; }
  void expect_ended(const std::string& otherwise) const {
    expect(run_.nothing_armed() && !placement().active, otherwise);
  }
  void cancel() {
    run_.tap(Control::cancel_placement, "the cross (CANCEL)");
    expect_ended("the cross did not end the placement");
  }

  void run_all() {
    // Has to come first, because it finds the open ground in start_ that the two-finger tap below
    // uses.
    place_once_each_way();
    try_refused_site();
    arm();
    run_.two_finger_tap(start_);
    expect_ended("a two-finger tap did not end the placement");
    place_queued();
  }

 private:
  const touch_hud::Placement& placement() const { return run_.hud().placement; }
  FramePoint ghost() const { return frame_point(placement().ghost); }
  std::size_t builds() const { return run_.builds_of(run_.commander, solar_).size(); }

  // Turns a point of the frame into the position the building would take there. The queued orders
  // are compared with this and not with the bare ground under the finger.
  FixedVec3 site(FramePoint point) const {
    const auto found = run_.site_at(point);
    run_.require(found.has_value(), "the placement's point has no site");
    return found->position;
  }

  FramePoint near_ghost_point() {
    for (f32 eighth = 0; eighth < 8; ++eighth) {
      const FramePoint at =
          ghost() + FramePoint{std::cos(eighth * 0.785398f), std::sin(eighth * 0.785398f)} * (24 * run_.density);
      // The point must give another site than the ghost's. Otherwise a hold that wrongly placed
      // under the finger would queue the same position and go unnoticed.
      if (run_.clear_ground(at, false) && !same_place(site(at), site(ghost()))) return at;
    }
    // With no such point the hold goes on the ghost itself. That still tests the gesture but can
    // no longer tell the two sites apart, so the run notes it instead of failing.
    run_.notes.push_back("placement: no clear ground beside the ghost, so the hold near it landed on the ghost itself");
    return ghost();
  }

  void verify(const FixedVec3& wanted, const std::string& gesture) {
    const Queue queue = run_.builds_of(run_.commander, solar_);
    // Exactly one build is allowed, at exactly the wanted position, which also catches a gesture
    // that places twice.
    expect(queue.size() == 1 && queue[0].point == wanted,
           gesture + " did not queue one MobileBuild at the site it places at");
    expect_ended(gesture + " left the placement armed");
    expect(!run_.hud().radial_open, gesture + " opened the order wheel");
    // Empties the queue for the next gesture, whose build is again expected to be alone in it.
    stop_orders(run_.match(), run_.commander);
  }

  void place_once_each_way() {
    arm();
    const auto& layout = run_.runtime.layout;
    // Half the sum of the battlefield's two edges. With a side column of 128 and a canvas of 640
    // wide, x is (128 + 640) / 2 = 384; with bars of 32 above and below on a height of 480, y is
    // (32 + 448) / 2 = 240.
    const FramePoint centre = frame_point({layout.side_width + layout.canvas_width,
                                           layout.top_bar_height + layout.canvas_height - layout.bottom_bar_height}) *
                              0.5f;
    const FramePoint first = run_.legal_site_point();
    expect(near(ghost(), centre, 2 * run_.density), "the ghost did not start at the battlefield's centre");
    start_ = run_.open_ground(centre);
    run_.drag(start_, first);
    run_.step();
    expect(near(ghost(), first, 1.5f), "a drag did not move the ghost under the finger");
    expect(placement().site_ok, "the ghost over a legal site shows refused");
    // The wanted site is fixed from the ghost's place, although the hold lands 24 points beside
    // it: near the ghost, a hold confirms the ghost where it stands.
    FixedVec3 wanted = site(first);
    run_.hold_release(near_ghost_point());
    verify(wanted, "a hold near the ghost");

    arm();
    const FramePoint second = run_.legal_site_point(first);
    wanted = site(second);
    run_.double_tap(second);
    verify(wanted, "a double tap");

    arm();
    const FramePoint third = run_.legal_site_point(ghost());
    // More than 44 points away, the hold must place under the finger and not at the ghost, the
    // opposite of the near hold. At density 2 that is more than 88 units of the frame, against 48
    // for the near one. A closer site would test the wrong rule.
    run_.require((third - ghost()).length() > 44 * run_.density,
                 "the site found for a hold away from the ghost lies within the ghost's reach");
    wanted = site(third);
    run_.hold_release(third);
    verify(wanted, "a hold away from the ghost");
  }

  void try_refused_site() {
    arm();
    const FramePoint refused = run_.refused_site_point();
    run_.double_tap(refused);
    // The ghost may move to the refused site, but it must stay armed there with no build queued,
    // so that the player can go on looking for a place.
    expect(armed() && builds() == 0, "a double tap on a refused site gave an order or ended the placement");
    expect(near(ghost(), refused, 1.5f) && !placement().site_ok,
           "the ghost on a refused site does not stand there showing refused");
    // The hold lands on ground where a hold otherwise opens the order wheel, so the wheel is
    // checked here too.
    run_.hold_release(refused);
    expect(armed() && builds() == 0 && !placement().site_ok && !run_.hud().radial_open,
           "a hold on a refused site gave an order, ended the placement or opened the wheel");
    run_.tap(Control::clear, "CLEAR");
    expect_ended("CLEAR did not end the placement");
  }

  void place_queued() {
    arm();
    run_.tap(Control::queue, "QUEUE");
    const FramePoint first = run_.legal_site_point();
    // One tap only moves the ghost; the builds are counted after the double tap that follows on
    // the same point.
    run_.tap(first);
    expect(near(ghost(), first, 1.5f) && armed(), "a tap during placement did not move the ghost there");
    run_.double_tap(first);
    expect(builds() == 1 && armed(), "a double tap with QUEUE latched did not queue a MobileBuild and stay armed");
    // With QUEUE latched a placement does not end the mode, so the hold works without arming again
    // and the count goes from 1 to 2. The mode then has to be ended by the cross.
    run_.hold_release(run_.legal_site_point(first));
    expect(builds() == 2 && armed() && !run_.hud().radial_open,
           "a hold with QUEUE latched did not queue a second MobileBuild and stay armed");
    cancel();
  }

  TouchRun& run_;
  std::function<void()> choose_;
  u16 solar_;
  FramePoint start_;
};

}  // namespace

void case_placement(TouchRun& run) {
  run.paused() = true;  // or what is begun would stand in the way of later cases
  PlacementCheck{run,
                 [&run] {
                   run.tap(run.page_tile("ARMSOLAR"));
                   expect(run.armed_building(run.type_of("ARMSOLAR")),
                          "a tap on the ARMSOLAR tile did not arm the building");
                 }}
      .run_all();
}

void case_phone_drawer_placement(TouchRun& run) {
  const auto choose = [&run] {
    run.open_drawer();
    run.tap(run.drawer_cell("ARMSOLAR"));
    expect(run.armed_building(run.type_of("ARMSOLAR")), "the drawer's ARMSOLAR tile did not arm the building");
    expect(run.hud().sheet == Sheet::none, "choosing a building did not close the drawer");
    // The armed building depends on the build page staying loaded, so closing the drawer must not
    // bring back another page.
    expect(run.gadget_named("ARMSOLAR").has_value(),
           "closing the drawer on a building reloaded the panel (the build page is gone)");
  };
  run.paused() = true;
  PlacementCheck check{run, choose};
  check.arm();
  // Lets time pass after the drawer has closed, to catch a placement that is there at first and
  // lost a few steps later.
  run.step(32, 6);
  run.step(8);
  expect(check.armed() && run.gadget_named("ARMSOLAR"),
         "the placement or the armed build did not survive the drawer closing");
  // run_all arms the building itself through the drawer, so the placement opened here is ended
  // first.
  check.cancel();
  check.run_all();
}

void case_factory(TouchRun& run) {
  run.begin_with(run.lab);
  const auto button = run.gadget_named("ARMPW");
  run.require(button.has_value(), "the lab's build page has no ARMPW");
  const FramePoint point = run.gadget_point(*button);
  // The queue is emptied so that the counts below are exact: a tap makes 1, a hold takes it back
  // to 0, the resting finger makes 1 again, the slide leaves 1, and x5 adds five to make 6.
  run.empty_lab();
  run.tap(point);
  expect(run.queued_troopers() == 1, "a tap on ARMPW did not queue one");
  run.hold_release(point);
  expect(run.queued_troopers() == 0, "a hold on ARMPW did not take one off (the right button)");

  const u64 finger = run.put_down(point);
  run.step();
  // The button looks pressed as soon as the finger lands, but the unit is counted after the lift,
  // which is what lets the slide below get away without queueing.
  expect(hud_page(run.runtime).pressed == button,
         "a finger resting on ARMPW does not hold it pressed (left down at landing)");
  run.lift(finger);
  run.step(400);
  expect(run.queued_troopers() == 1, "lifting the resting finger did not queue one");
  run.drag(point, run.overlay_centre());
  expect(run.queued_troopers() == 1, "a finger that slid off ARMPW before lifting queued");

  run.tap(Control::times_five, "x5 (shown with a build page)");
  expect(run.hud().latches.latched(Latch::times_five), "a tap on x5 did not latch it");
  run.tap(point);
  expect(run.queued_troopers() == 6, "with x5 latched a tap on ARMPW did not queue five");
  // Cleared by hand so that x5 does not multiply the taps of a later case.
  run.hud().latches.clear();
  run.empty_lab();
}

void case_phone_drawer_factory(TouchRun& run) {
  run.begin_with(run.lab);
  run.empty_lab();
  run.open_drawer();
  run.tap(run.drawer_cell("ARMPW"));
  expect(run.queued_troopers() == 1, "a tap on the drawer's ARMPW cell did not queue one");
  // Unlike a building, which closes the drawer to free the view for its placement, a unit needs no
  // place, and the drawer stays open for more taps.
  expect(run.hud().sheet == Sheet::drawer, "a factory's cell closed the drawer");
  run.tap(Control::close_drawer, "the drawer's close");
  expect(run.hud().sheet == Sheet::none, "the drawer's close did not close it");
  run.empty_lab();
}

}  // namespace zq::app::controls_check
