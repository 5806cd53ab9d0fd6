// Fingers on the battlefield select units and give them orders.
#include <algorithm>

#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "checks/touch/touch-run.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::controls_check {
namespace {

using touch_hud::Order;
using touch_hud::radial_item;
using touch_hud::RadialItem;
using touch_hud::RadialSlot;

// Points 8 and 20 points beyond the commander, on a side where no other unit is near.
std::pair<FramePoint, FramePoint> beside_commander(TouchRun& run) {
  const f32 d = run.density;
  const FramePoint centre = run.unit_point(run.commander);
  // The four sides are tried in turn. Swapping x and y of a way gives the direction across it: {1,
  // 0} gives {0, 1}.
  for (const FramePoint way : {FramePoint{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
    // Walks outwards in steps of one from a line shifted sideways, until the hit test no longer
    // answers the commander. That is the distance to its edge on this line; it stops at 200 points
    // should the edge never come.
    const auto reach = [&](f32 aside) {
      f32 t = 0;
      while (t < 200 * d && run.unit_at(centre + FramePoint{way.y, way.x} * aside + way * t) == run.commander) ++t;
      return t;
    };
    // The outline can bulge beside the middle line, and the ring around the far point could touch
    // it there. So the longest reach over a strip of 12 points to either side is kept; at density
    // 2 that is 49 lines, from -24 to 24.
    f32 furthest = 0;
    for (f32 aside = -12 * d; aside <= 12 * d; ++aside) furthest = std::max(furthest, reach(aside));
    // Looks at eight places, 45 degrees apart, on a circle just outside the 12 point ring that a
    // tap searches. The commander may be found there, since the close point has to have it within
    // the ring; another unit would make the result of the tap ambiguous.
    const auto lonely = [&](FramePoint point) {
      for (f32 eighth = 0; eighth < 8; ++eighth) {
        const FramePoint around{std::cos(eighth * 0.785398f), std::sin(eighth * 0.785398f)};
        if (const u16 unit = run.unit_at(point + around * (2 + 12 * d)); unit && unit != run.commander) return false;
      }
      return run.clear_ground(point, false);
    };
    // The close point counts from the edge on the middle line, the far one from the furthest edge
    // in the strip. With density 2, a reach of 30 and a furthest of 36, they lie 30 + 16 = 46 and
    // 36 + 40 = 76 from the centre: one within 12 points of the edge, the other beyond it.
    const FramePoint close = centre + way * (reach(0) + 8 * d), far = centre + way * (furthest + 20 * d);
    if (lonely(close) && lonely(far)) return {close, far};
  }
  fail("found no side of the commander clear of other units", "touch-check");
}

void look_at_troopers(TouchRun& run) {
  // The camera is moved and a step run before the callers ask for points, which depend on where
  // the units stand in the view.
  run.look_at_units({run.troopers[0], run.troopers[1], run.troopers[2]});
  run.step();
}

// True when it has selected them alone.
bool box_two_troopers(TouchRun& run, bool hold_first) {
  const auto [first, second, third] = run.troopers;
  const auto [from, to] = run.box_around({first, second});
  run.drag(from, to, hold_first);
  // The second list names units that must not be selected, so a box that takes too much fails as
  // well as one that takes too little.
  return run.selected({first, second}, {third, run.commander});
}

// Answers where the finger was held.
FramePoint open_wheel(TouchRun& run, f32 dx, f32 dy) {
  const FramePoint held = run.ground_beside(run.troopers[0], dx, dy);
  run.hold_release(held);
  expect(run.hud().radial_open, "a hold released on open ground opened no radial");
  expect(near(frame_point(run.hud().radial.origin), held, 2), "the radial opened away from the held point");
  // Gives the radial's own origin, which may differ from the held point by up to 2. Its orders are
  // then compared with the ground under the place it really uses.
  return frame_point(run.hud().radial.origin);
}

// Hands out a copy, so the rectangle stays usable after the tap has closed or changed the radial.
RadialSlot wedge(TouchRun& run, RadialItem item) {
  const RadialSlot* slot = run.hud().radial.slot_of(item);
  expect(slot, "the radial has no wedge for an item it must show", lane::touch_ui);
  return *slot;
}

void check_only_lit(TouchRun& run, std::size_t patrol) {
  expect(match_command_lit(run.runtime, patrol), "the 3.1c PATROL button is not lit after the radial armed PATROL");
  const auto& gadgets = hud_gadgets(run.runtime);
  // Index 0 is left out. Gadgets with ORD, ONOFF or CLOAK in the name may be lit beside PATROL, so
  // they are not held against it; any other lit one fails.
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    const std::string& name = gadgets[i].common.name;
    const auto shows = [&name](const char* state) { return name.find(state) != std::string::npos; };
    expect(i == patrol || shows("ORD") || shows("ONOFF") || shows("CLOAK") || !match_command_lit(run.runtime, i),
           "another order button is lit with PATROL: " + name);
  }
}

}  // namespace

void case_tap_selects(TouchRun& run) {
  run.tap(run.unit_point(run.commander));
  expect(run.selected(run.commander) && pointer_state(run.runtime).primary_unit == run.commander,
         "a tap on the commander did not select it (battlefield tap: synthetic left click)");
  // Both points are found before the selection is dropped. Before each tap the selection is
  // emptied, or a commander still selected from the tap before would pass for one that was taken.
  const auto [close, far] = beside_commander(run);
  run.select_alone(0);
  run.tap(close);
  expect(run.selected(run.commander), "a tap 8 pt off the commander did not take it (the 12 pt ring a tap searches)");
  run.select_alone(0);
  run.tap(far);
  expect(!run.any_selected(), "a tap 20 pt off the commander took it (the ring reaches past 12 pt)");
}

void case_double_tap(TouchRun& run) {
  const auto [first, second, third] = run.troopers;
  look_at_troopers(run);
  run.double_tap(run.unit_point(first));
  expect(run.selected({first, second, third}, {run.commander}),
         "a double tap on a Trooper did not select every Trooper (a click of 2)");
}

void case_tap_moves(TouchRun& run) {
  run.begin_with(run.commander);
  const FramePoint point = run.ground_beside(run.commander, 0, -96);
  // The ground is read before the tap, while the point still means the same place on the map. The
  // queue must then hold that one move and nothing else.
  const FixedVec3 ground = run.ground_under(point, "the test point has no ground");
  run.tap(point);
  expect(same_orders(run.queue_of(run.commander), {{ground_move, ground}}) && run.selected(run.commander),
         "a tap on open ground did not move the selected commander there");
}

void case_box(TouchRun& run) {
  const auto [first, second, third] = run.troopers;
  look_at_troopers(run);
  expect(box_two_troopers(run, false), "a one-finger drag around two Troopers did not select both alone (box)");
  // The first two Troopers are still selected here. Boxing only the third with ADD latched must
  // leave three selected; without the latch the box would stand for a new selection.
  run.tap(Control::add, "ADD");
  expect(run.hud().latches.latched(Latch::add), "a tap on ADD did not latch it");
  const auto [from, to] = run.box_around({third});
  run.drag(from, to);
  expect(run.selected({first, second, third}, {}),
         "a drag with ADD latched did not add the third Trooper to the selection");
}

void case_hold_box_and_scroll(TouchRun& run) {
  look_at_troopers(run);
  expect(box_two_troopers(run, true), "a hold then a drag did not box the two Troopers");
  // The boxed Troopers have to go, because the end of the case takes any selection as a sign that
  // the drag drew a box.
  run.select_alone(0);
  run.set_touch_settings(ui::engine_settings::TouchDrag::scroll);
  // From the middle of the map the camera has room to move; at an edge the drag could leave it
  // where it was.
  run.centre_on_map();
  const FramePoint from = run.open_ground(run.overlay_centre());
  const i32 before = run.camera().x;
  // The map follows the finger, so dragging 150 points to the left must make the camera's x grow.
  run.drag(from, from - FramePoint{150 * run.density, 0});
  expect(run.camera().x > before, "with the Touch setting Scroll a plain drag did not move the camera");
  expect(!run.any_selected() && !run.drawing_box(), "with the Touch setting Scroll a plain drag drew a box");
}

void case_phone_scroll(TouchRun& run) {
  const FramePoint from = run.open_ground(run.overlay_centre());
  const i32 before = run.camera().x;
  // The finger stays down after the drag, because a box would be visible only while it is being
  // drawn. The camera is compared after the lift.
  const u64 finger = run.begin_drag(from, from - FramePoint{100 * run.density, 0});
  expect(!run.drawing_box(), "a one-finger drag on a phone drew a box");
  run.lift(finger);
  run.step();
  expect(run.camera().x > before, "a one-finger drag on a phone did not scroll the camera");
  expect(!run.any_selected(), "a one-finger drag on a phone selected units");
}

void case_phone_hold_box(TouchRun& run) {
  run.look_at_units({run.troopers[0], run.troopers[1]});
  run.step();
  // The hold is what tells this drag from the scrolling one in case_phone_scroll.
  expect(box_two_troopers(run, true), "a hold then a drag on a phone did not box the two Troopers");
}

void case_queue(TouchRun& run) {
  const u16 trooper = run.troopers[0], other = run.troopers[2];
  // Paused, the Trooper does not carry out its moves, so the queue still holds all three when it
  // is compared.
  run.paused() = true;
  run.select_alone(trooper);
  run.look_at_units({trooper, other});
  run.step();
  run.tap(Control::queue, "QUEUE");
  expect(run.hud().latches.latched(Latch::queue), "a tap on QUEUE did not latch it");
  Queue wanted;
  for (const FramePoint offset : {FramePoint{0, -96}, {-96, -96}, {-96, 0}}) {
    const FramePoint point = run.ground_beside(trooper, offset.x, offset.y);
    // The expected queue is built in step with the taps, with the ground read just before each
    // one, so order counts as well as place.
    wanted.push_back({ground_move, run.ground_under(point, "a test point has no ground")});
    run.tap(point);
  }
  expect(same_orders(run.queue_of(trooper), wanted), "with QUEUE latched three ground taps did not queue three moves");
  expect(virtual_shift(run.runtime, ModifierUse::order),
         "with QUEUE latched the queued orders' overlays get no Shift (virtual_shift(order))");
  // QUEUE affects orders, not selection: the tap must drop the Trooper and take the other unit.
  // Adding to a selection is what the ADD latch is for.
  run.tap(run.unit_point(other));
  expect(run.selected({other}, {trooper}),
         "with QUEUE latched a tap on another own unit added it rather than switching to it");

  run.hud().latches.clear();
  run.set_touch_settings({}, ui::engine_settings::TouchLatches::one_action);
  // Three moves are still queued from the first half. They are dropped so that a size of 1 below
  // can only mean the one new move.
  stop_orders(run.match(), trooper);
  run.begin_with(trooper);
  run.tap(Control::queue, "QUEUE");
  expect(run.hud().latches.latched(Latch::queue), "in One action mode a tap on QUEUE did not latch it");
  run.tap(run.ground_beside(trooper, 0, -96));
  expect(run.queue_of(trooper).size() == 1,
         "in One action mode a ground tap with QUEUE latched did not queue one move");
  expect(!run.hud().latches.latched(Latch::queue),
         "in One action mode QUEUE stayed latched after an order (Latches::used)");
}

void case_two_finger_clear(TouchRun& run) {
  run.begin_with(run.troopers[0]);
  run.require(arm_match_command(run.runtime, "ATTACK", false) && run.armed() == OrderCommand::attack,
              "ATTACK could not be armed for the Trooper");
  const FramePoint point = run.open_ground(run.overlay_centre());
  run.two_finger_tap(point);
  // The taps undo one layer at a time: the first drops the armed order, back to
  // OrderCommand::click, and keeps the Trooper selected; the second drops the selection.
  expect(run.armed() == OrderCommand::click && run.selected(run.troopers[0]),
         "a two-finger tap did not take back the armed ATTACK alone");
  run.two_finger_tap(point);
  expect(!run.any_selected(), "a second two-finger tap did not clear the selection");
}

void case_radial(TouchRun& run) {
  const u16 trooper = run.troopers[0];
  // A reference to the live radial, not a copy, so the checks below see each newly opened wheel
  // through it.
  const touch_hud::Radial& wheel = run.hud().radial;
  run.paused() = true;  // a patrol that begins adds the way back
  run.begin_with(trooper);
  const auto patrol = run.gadget_named("PATROL");
  run.require(patrol.has_value(), "the Trooper's orders page has no PATROL");

  const FixedVec3 ground = run.ground_under(open_wheel(run, 96, 0), "the radial's point has no ground");
  // The count rules out a second ringed wedge, and the other half makes sure that the single one
  // is Move.
  expect(std::ranges::count(wheel.slots, true, &RadialSlot::armed) == 1 && wedge(run, radial_item(Order::move)).armed,
         "the radial over open ground does not ring Move alone, the order a tap would give");
  expect(wedge(run, radial_item(Order::patrol)).available, "the radial greyed Patrol for a Trooper");
  run.tap(centre_of(wedge(run, radial_item(Order::patrol)).rect));
  const Queue patrols = run.patrols_of(trooper);
  expect(patrols.size() == 1 && same_place(patrols[0].point, ground),
         "tapping Patrol in the radial did not patrol the Trooper to the held point");
  expect(!run.hud().radial_open, "the radial stayed open after a pick");

  open_wheel(run, 96, 96);
  run.tap(frame_point(wheel.centre));
  // The hub is a switch and not a pick: it must leave the wheel open, so that the next tap still
  // finds the Patrol wedge.
  expect(run.hud().radial_open && wheel.queue, "a tap on the radial's hub did not turn on its QUEUE");
  run.tap(centre_of(wedge(run, radial_item(Order::patrol)).rect));
  // The first patrol is still in the queue, as the match is paused. Two therefore means that the
  // pick was added; one would mean that it replaced the first.
  expect(run.patrols_of(trooper).size() == 2, "Patrol picked with the hub's QUEUE did not queue a second patrol");
  check_only_lit(run, *patrol);

  // PATROL is still armed from the last pick. The end of the case expects OrderCommand::click, so
  // it has to be taken back before the wheel is opened again.
  reset_match_command(run.runtime);
  open_wheel(run, -96, 0);
  expect(wedge(run, RadialItem::info).available, "the radial greyed Info with a unit selected");
  run.tap(centre_of(wedge(run, RadialItem::info).rect));
  expect(unit_info_open(run.runtime), "Info in the radial did not open the unit info panel");
  close_unit_info(run.runtime);

  open_wheel(run, -96, -96);
  // Whichever greyed wedge comes first will do. The tap on it is judged by what stays the same:
  // the open wheel, the unarmed command and the length of the queue.
  const auto greyed = std::ranges::find(wheel.slots, false, &RadialSlot::available);
  expect(greyed != wheel.slots.end(), "the radial greys nothing for a Trooper");
  const std::size_t orders = run.queue_of(trooper).size();
  run.tap(centre_of(greyed->rect));
  expect(run.hud().radial_open && run.armed() == OrderCommand::click && run.queue_of(trooper).size() == orders,
         "a tap on a greyed wedge did something, or closed the radial");
}

void case_same_as_mouse(TouchRun& run) {
  const u16 trooper = run.begin_paused_with_trooper();
  const FramePoint points[] = {run.ground_beside(trooper, 0, -96), run.ground_beside(trooper, -96, -96),
                               run.ground_beside(trooper, -96, 96)};
  run.tap(points[0]);
  run.tap(Control::queue, "QUEUE");
  run.tap(points[1]);
  run.tap(points[2]);
  // QUEUE is tapped again to let the latch go, so that in the mouse half Shift alone makes the
  // orders queue.
  run.tap(Control::queue, "QUEUE");
  const Queue by_touch = run.queue_of(trooper);
  stop_orders(run.match(), trooper);
  // Comparing addresses picks out the first point, which is clicked without Shift just as it was
  // tapped without QUEUE. The other two are clicked with Shift.
  for (const FramePoint& point : points) run.mouse_click(point, &point == points ? SDL_KMOD_NONE : SDL_KMOD_LSHIFT);
  // The size is required as well, because two empty queues would also be equal.
  expect(by_touch.size() == 3 && same_orders(by_touch, run.queue_of(trooper)),
         "the orders a tap and a QUEUE sequence gave differ from the same mouse clicks'");
}

}  // namespace zq::app::controls_check
