// The grips of a gamepad stand in for Shift and Ctrl, and its other buttons for keys.
#include "app/match/battle-panels/unit-info.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/squads.h"
#include "base/measures.h"
#include "checks/pad/pad-run.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

namespace zq::app::controls_check {
namespace {

using enum PadButton;

// The button is held rather than tapped: with L5 down a hold stores the selection in the group,
// while a tap selects the group. L5 goes down first and comes up last, so that it covers the whole
// hold.
void store_group(PadRun& run, u16 unit, PadButton button) {
  run.select_alone(unit);
  run.step();
  run.down(l5);
  run.hold(button);
  run.up(button);
  run.up(l5);
}

void look_far_from(PadRun& run, u16 unit) {
  const World& world = run.match().world;
  // The upper 16 bits of a coordinate are whole units. With 100 cells and a plot_size of 16 the
  // middle is 800: a unit at 300 sends the camera to 1600 - 96 = 1504, one at 900 to 96.
  const auto far = [](i32 at, i32 cells) { return at >> 16 < cells * plot_size / 2 ? cells * plot_size - 96 : 96; };
  run.look_at({far(world.units[unit].x, world.width_cells), far(world.units[unit].z, world.height_cells)});
  run.step();
}

// L3 is judged against what Space does from the same starting place, so the camera is sent away
// again between the two.
void check_stick_clicks(PadRun& run) {
  const u16 trooper = run.troopers[0];
  run.select_alone(trooper);
  look_far_from(run, trooper);
  run.tap(l3);
  const MapPoint by_pad = run.camera();
  look_far_from(run, trooper);
  const MapPoint start = run.camera();
  run.type_key(SDLK_SPACE);
  const auto text = [](MapPoint at) { return std::to_string(at.x) + "," + std::to_string(at.y); };
  // If Space left the camera where it was, agreement with it would prove nothing about L3, so this
  // is required first.
  run.require(run.camera() != start, "Space did not move the camera to the Trooper (camera " + text(start) +
                                         ", selected unit " + std::to_string(pointer_state(run.runtime).primary_unit) +
                                         ", followed unit " + std::to_string(match_camera(run.runtime).tracked_unit) +
                                         ", pad's camera " + text(by_pad) + ")");
  expect(run.camera() == by_pad, "L3 did not centre the camera as Space does");
  run.tap(r3);
  expect(match_camera(run.runtime).tracked_unit != 0, "R3 did not follow the selection (T)");
}

void check_select_sheet(PadRun& run) {
  const touch_hud::HudState& hud = run.hud();
  // The R3 tap in check_stick_clicks leaves the camera following a unit; that must end before this
  // part begins.
  stop_match_tracking(run.runtime);
  run.begin_with(run.commander);
  run.select_alone(0);
  run.tap(dpad_left);
  expect(hud.sheet == Sheet::select, "D-pad left did not open SELECT");
  run.snapshot("pad-select.ppm");
  if (!hud.sheet_focus) run.tap(dpad_down);
  // Up brings the mark to the first item from wherever it was. The limit of 12 ends the loop when
  // the mark doesn't move, and the expect below then reports it.
  for (i32 i = 0; i < 12 && hud.sheet_focus > 0; ++i) run.tap(dpad_up);
  expect(hud.sheet_focus == 0, "the D-pad does not mark SELECT's first item (HudState::sheet_focus)");
  run.tap(dpad_down);
  expect(hud.sheet_focus == 1, "D-pad down did not mark SELECT's next item");
  run.tap(dpad_up);
  run.tap(south);
  expect(run.selected({run.commander, run.troopers[0], run.troopers[2]}, {}),
         "A on SELECT's All did not select every unit (Ctrl+A)");
  expect(hud.sheet == Sheet::none, "SELECT stayed open after A");
}

// Asks first whether the menu shows, because the button pressed in it may have closed it already.
void close_menu(PadRun& run) {
  if (match_menu_shown(run.runtime)) resume_match_pause(run.runtime);
  run.step();
}

// Down and A are compared with their keys by the state they leave in the menu. The menu is closed
// before each route, so that the pad and the keyboard both start from a newly opened one.
void check_menu(PadRun& run) {
  run.tap(start);
  expect(match_menu_shown(run.runtime), "Menu did not open the in-game menu (F2)");
  const auto opened = run.menu_state();
  run.tap(dpad_down);
  const auto stepped = run.menu_state();
  close_menu(run);
  run.type_key(SDLK_F2);
  // The states after one step down can be compared only if both ways of opening the menu give the
  // same first state.
  run.require(run.menu_state() == opened, "F2 opened the menu in another state");
  run.type_key(SDLK_DOWN);
  expect(run.menu_state() == stepped, "D-pad down in the in-game menu did not do what the Down key does");
  // If Down changes nothing, the comparison above holds without the focus having moved, so that is
  // noted rather than failed.
  if (stepped == opened) run.notes.push_back("K13: the Down key leaves the in-game menu's focus where it is");
  close_menu(run);

  run.tap(start);
  run.tap(south);
  const auto pressed = run.menu_state();
  close_menu(run);
  run.type_key(SDLK_F2);
  run.type_key(SDLK_SPACE);
  expect(run.menu_state() == pressed, "A in the in-game menu did not press its focused button as Space does");
  close_menu(run);

  run.tap(start);
  expect(match_menu_shown(run.runtime), "Menu did not open the in-game menu again");
  run.tap(east);
  expect(!match_menu_shown(run.runtime), "B did not close the in-game menu (Escape)");
}

}  // namespace

// ADD can be latched by L4 and by the chip, and they share one latch: each must be able to turn
// off what the other turned on. The held grip is tried first, then the taps.
void case_add(PadRun& run) {
  touch_hud::Latches& latches = run.hud().latches;
  run.select_alone(run.commander);
  run.look_at_units({run.commander, run.troopers[0]});
  run.step();
  run.point_at(run.unit_point(run.troopers[0]), "a Trooper");
  run.down(l4);
  run.press(r2);
  run.up(l4);
  expect(run.selected({run.commander, run.troopers[0]}, {}),
         "R2 on a Trooper with L4 held did not add it to the selection");
  // Clears what the held L4 may have left, as a tap toggles the latch and needs it off at the
  // start.
  latches.clear();
  run.tap(l4);
  expect(latches.latched(Latch::add), "a tap of L4 did not latch ADD");

  const touch_hud::Frame& frame = touch_state(run.runtime).frame;
  const touch_hud::ControlRect* chip = frame.find(Control::add);
  expect(chip != nullptr, "the slim pad HUD lays out no ADD chip", lane::hud);
  run.point_at(centre_of(chip->rect), "the ADD chip");
  // A hit test on the laid-out frame shows that the pointer is on the chip, so a failure below is
  // the click's and not the aim's.
  const auto under = hit(frame, floored(run.pointer()), 0);
  run.require(under && under->control == Control::add, "the pointer rests off the ADD chip");
  run.press(south);
  expect(!latches.latched(Latch::add),
         "A with the pointer on the ADD chip did not turn off the ADD that a tap of L4 latched (the touch layer takes "
         "the pad pointer's clicks on its controls)",
         lane::hud);
  run.press(south);
  expect(latches.latched(Latch::add), "A on the ADD chip did not latch ADD", lane::hud);
  run.tap(l4);
  expect(!latches.latched(Latch::add), "a tap of L4 did not turn off the ADD the chip latched");
}

void case_pad_queue(PadRun& run) {
  touch_hud::Latches& latches = run.hud().latches;
  const u16 trooper = run.begin_paused_with_trooper();
  const std::pair<FramePoint, const char*> points[] = {{run.ground_beside(trooper, 0, -96), "a ground point"},
                                                       {run.ground_beside(trooper, -96, -96), "a second ground point"}};
  std::vector<FixedVec3> places;
  run.down(r4);
  for (const auto& [point, name] : points) {
    run.point_at(point, name);
    // The place is read from where the pointer came to rest, not from the point asked for, because
    // the queued order's point is compared with it exactly.
    places.push_back(run.ground_under(run.pointer(), "a test point has no ground"));
    run.press(r2);
  }
  run.up(r4);
  const Queue queue = run.queue_of(trooper);
  // Equal ranges have equal lengths too, so a missing or an extra order fails as well as a wrong
  // place.
  expect(std::ranges::equal(queue, places,
                            [](const QueuedOrder& order, const FixedVec3& place) {
                              return order.kind == ground_move && order.point == place;
                            }),
         "two R2 clicks with R4 held did not queue two moves (queued " + queue_text(queue) + ")");
  latches.clear();
  run.tap(r4);
  expect(latches.latched(Latch::queue), "a tap of R4 did not latch QUEUE");
  run.tap(r4);
  expect(!latches.latched(Latch::queue), "a second tap of R4 left QUEUE on");

  run.begin_with_empty_lab();
  // The pointer goes onto the build button before R4 goes down, since what lies under it decides
  // whether the grip means QUEUE or x5.
  run.point_at_button("ARMPW");
  run.down(r4);
  expect(latches.active(Latch::times_five) && !latches.active(Latch::queue),
         "R4 pressed on a build button did not press x5 instead of QUEUE");
  expect(run.hud().pad.over_build_button, "HudState::pad.over_build_button is off with the pointer on a build button");
  run.press(r2);
  run.up(r4);
  expect(run.queued_troopers() == 5, "R2 on the ARMPW build button with R4 held did not queue five");
  run.empty_lab();
}

void case_force(PadRun& run) {
  const auto control = [&run](ModifierUse use) { return (input_modifiers(run.runtime, use) & SDL_KMOD_CTRL) != 0; };
  run.down(r5);
  expect(pad_force_held(run.runtime), "R5 held does not hold FORCE (pad_force_held)");
  expect(control(ModifierUse::selection) && control(ModifierUse::order),
         "with R5 held input_modifiers gives orders or selection no Ctrl");
  expect(!control(ModifierUse::keys) && !control(ModifierUse::build),
         "with R5 held input_modifiers gives keys or build buttons Ctrl");
  expect(run.hud().pad.force_active, "the FORCE chip is not lit while R5 is held (pad.force_active)");
  run.up(r5);
  expect(!pad_force_held(run.runtime) && !control(ModifierUse::order), "FORCE stayed on after R5 came up");

  const u16 trooper = run.begin_paused_with_trooper();
  const FramePoint ground = run.ground_beside(trooper, 96, 0);
  run.down(r5);
  run.click_at(ground, "open ground");
  run.up(r5);
  const Queue by_pad = run.queue_of(trooper);
  // The pad's order is removed before the mouse gives its own, so that the second queue doesn't
  // hold both.
  stop_orders(run.match(), trooper);
  // The mouse clicks where the pad left the pointer, so both orders aim at the same ground.
  run.mouse_click(run.pointer(), SDL_KMOD_LCTRL);
  const Queue by_mouse = run.queue_of(trooper);
  // Two empty queues would count as the same, so the mouse's must hold something.
  run.require(!by_mouse.empty(), "Ctrl and a click on the ground gave no order");
  expect(same_orders(by_pad, by_mouse),
         "R5 and R2 on the ground gave " + queue_text(by_pad) + " where Ctrl and a click give " + queue_text(by_mouse));
}

void case_pad_groups(PadRun& run) {
  const auto [one, two, three] = run.troopers;
  run.look_at_units({one, two, three});
  store_group(run, one, dpad_up);
  run.select_alone(0);
  // The group is recalled without the pad, so this tests the storing alone; L5 with a tap comes
  // next.
  select_squad(run.runtime, 1, false);
  expect(run.selected({one}, {two}), "L5 with D-pad up held did not store the selection in group 1");
  run.select_alone(three);
  run.tap_with(l5, dpad_up);
  expect(run.selected({one}, {two, three}), "L5 with a tap of D-pad up did not select group 1");
  store_group(run, two, north);
  run.select_alone(one);
  // L5 turns Y into group 5 and L4 makes the recall add: one stays selected and two joins it.
  run.down(l5);
  run.tap_with(l4, north);
  run.up(l5);
  expect(run.selected({one, two}, {three}), "L5 and L4 with a tap of Y did not add group 5 to the selection");

  run.select_alone(0);
  run.down(l5);
  const touch_hud::PadLook& look = run.hud().pad;
  expect(look.groups_layer, "HudState::pad.groups_layer is off while L5 is held");
  expect(look.group_ring_shown, "holding L5 on the Deck shows no group ring (HudState::pad.group_ring)");
  // Wedge 0 belongs to group 1, as groups are counted from 1; the thumb rests 0.35 from the
  // trackpad's centre in its direction.
  const Vec2 top = trackpad_centre + wedge_direction(0, touch_hud::group_count) * 0.35f;
  run.touch(Side::left, top);
  run.step();
  run.snapshot("pad-groups.ppm");
  expect(look.group_ring_shown && look.group_ring.aimed == 1,
         "the left thumb at the ring's top does not aim at group 1");
  // The thumb is lifted only after the press, as the press takes the group at which it aims.
  run.tap(left_trackpad);
  run.lift(Side::left, top);
  run.up(l5);
  expect(run.selected({one}, {two}), "a press of the left trackpad on the ring's group 1 did not select it");
}

void case_buttons(PadRun& run) {
  const auto [one, two, three] = run.troopers;
  run.select_alone(one);
  run.look_at_units({one, two, three});
  run.step();
  // The Trooper gets a move first, since X could not be seen to stop an idle unit.
  run.mouse_click(run.ground_beside(one, 0, -96));
  const Queue moving = run.queue_of(one);
  run.require(!moving.empty(), "a mouse click gave the Trooper no move");
  run.tap(west);
  expect(!same_orders(run.queue_of(one), moving),
         "X did not stop the Trooper (S): its queue stayed " + queue_text(moving));

  run.select_alone(0);
  run.point_at(run.unit_point(one), "a Trooper");
  run.tap(north);
  expect(run.selected({one, two, three}, {}), "Y on a Trooper did not select every Trooper in view");
  run.select_alone(0);
  run.tap(dpad_up);
  expect(run.selected(run.commander) && match_camera(run.runtime).tracked_unit == run.commander,
         "D-pad up did not select and follow the commander (Ctrl+C)");
  stop_match_tracking(run.runtime);
  run.select_alone(0);
  // Cleared so that a unit found after the tap must come from D-pad right.
  run.runtime.view->info_unit = 0;
  run.tap(dpad_right);
  expect(run.runtime.view->info_unit != 0, "D-pad right did not go to the next unit (N)");
  check_stick_clicks(run);
  check_select_sheet(run);
}

void case_view_and_menu(PadRun& run) {
  run.look_at_units({run.troopers[0]});
  run.step();
  run.point_at(run.unit_point(run.troopers[0]), "a Trooper");
  run.tap(back);
  expect(unit_info_open(run.runtime), "a tap of View on a Trooper did not show its unit info (F1)");
  close_unit_info(run.runtime);
  run.step();
  // View alone shows unit info when tapped, but held it makes a layer in which X pauses and the
  // D-pad changes the speed.
  run.down(back);
  run.tap(west);
  const bool paused = run.paused();  // by X, not by View's release
  const i32 speed = run.match().world.game_speed;
  run.tap(dpad_up);
  const i32 raised = run.match().world.game_speed;
  run.tap(dpad_down);
  const i32 lowered = run.match().world.game_speed;
  run.up(back);
  expect(paused, "View held with X did not pause (game layer)");
  expect(raised == speed + 1 && lowered == speed, "View held with D-pad up and down changed the speed from " +
                                                      std::to_string(speed) + " to " + std::to_string(raised) +
                                                      " and " + std::to_string(lowered));
  // Unit info was closed above, so if it is open here, View's release opened it.
  expect(!unit_info_open(run.runtime), "View's release after the game layer gave its tap too");
  run.paused() = false;
  check_menu(run);
}

}  // namespace zq::app::controls_check
