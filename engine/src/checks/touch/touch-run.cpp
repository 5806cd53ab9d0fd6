/*
 * Turns gestures into SDL finger events and dispatches them to the program, with time let pass
 * between them. Taps, holds and drags are built from putting a finger down, moving it and lifting
 * it, and these three share a map of the fingers that are down. Other methods find where to tap
 * from the frame the touch controls last laid out, so the program must have run a frame before
 * they are asked. Resetting lifts what is still down and puts back the safe area and the settings
 * before the match itself is reset.
 */
#include "checks/touch/touch-run.h"

#include <algorithm>

#include "app/controls/touch/sheet-gadgets.h"
#include "app/drawing/output/render.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/settings/apply-settings.h"
#include "ui/engine-settings/settings.h"

namespace zq::app::controls_check {

TouchRun::TouchRun(Runtime& program) : ControlsRun(program, "touch", "touch-check") {
  TouchState& touch = touch_state(runtime);
  // The fingers come from own_device, an id chosen by this class and not by SDL, so unknown
  // devices have to be accepted.
  touch.touch_forced = touch.accept_unknown_devices = true;
  // Taken from the dispatcher's own constant, so the cases measure with the same reach as the
  // program.
  control_reach = touch_dispatch_access::reach_points;
}

// Fingers go first, as cancelled and not as lifted, so that a gesture a case left unfinished
// doesn't end as a tap. Each lift removes its entry from held_, which is what ends the loop.
void TouchRun::reset() {
  while (!held_.empty()) lift(held_.begin()->first, SDL_EVENT_FINGER_CANCELED);
  touch_screen_changed(runtime);
  // The exchange clears the override and tells whether there was one, so the output mode is
  // applied again only after a case that imposed a safe area.
  if (std::exchange(touch_state(runtime).safe_area_override, std::nullopt)) apply_output_mode(runtime);
  set_touch_settings();
  pointer_state(runtime).mouse = false;
  reset_match();
}

// Both ends of the motion are converted and then subtracted, so an offset in to_window cancels out
// of the distance. SDL wants finger positions and distances as fractions of the window: x 400 in a
// window 1600 wide is sent as 0.25.
void TouchRun::send_finger(u32 type, u64 finger, const HeldFinger& state, FramePoint moved) {
  const FramePoint at = to_window(state.at), way = at - to_window(state.at - moved);
  int width = 0, height = 0;
  require(SDL_GetWindowSize(runtime.sdl.window, &width, &height) && width > 0 && height > 0,
          std::string{"the window has no size: "} + SDL_GetError());
  SDL_Event event{};
  event.type = type;
  // The time is the run's own clock, which keeps holds and double taps independent of how fast the
  // check really runs.
  event.tfinger.timestamp = now_ns;
  event.tfinger.windowID = SDL_GetWindowID(runtime.sdl.window);
  event.tfinger.touchID = state.device;
  event.tfinger.fingerID = finger;
  event.tfinger.x = at.x / static_cast<f32>(width);
  event.tfinger.y = at.y / static_cast<f32>(height);
  event.tfinger.dx = way.x / static_cast<f32>(width);
  event.tfinger.dy = way.y / static_cast<f32>(height);
  event.tfinger.pressure = type == SDL_EVENT_FINGER_UP ? 0 : 1;
  dispatch(event);
}

u64 TouchRun::put_down(FramePoint at, SDL_TouchID device) {
  // Numbers are never used again, so a finger that was lifted can't be mistaken for a later one.
  const u64 finger = next_finger_++;
  send_finger(SDL_EVENT_FINGER_DOWN, finger, held_[finger] = {device, at});
  return finger;
}

void TouchRun::move(u64 finger, FramePoint to) {
  require(held_.contains(finger), "moved a finger that is not down");
  // The new place is stored before the event is sent, and send_finger gets the old one back by
  // subtraction: from x 100 to 130, moved is 30 and 130 - 30 is 100.
  const FramePoint from = std::exchange(held_[finger].at, to);
  send_finger(SDL_EVENT_FINGER_MOTION, finger, held_[finger], to - from);
}

void TouchRun::lift(u64 finger, u32 type) {
  require(held_.contains(finger), "moved a finger that is not down");
  // extract takes the finger out of held_ before the event is dispatched. The node lives until the
  // call returns, so the reference passed on stays valid.
  send_finger(type, finger, held_.extract(finger).mapped());
}

void TouchRun::tap(FramePoint at, u64 rest_ms) {
  const u64 finger = put_down(at);
  step(60);
  lift(finger);
  step(rest_ms);
}

void TouchRun::tap(Control control, const std::string& label, std::optional<u8> item) {
  tap(control_point(control, label, item));
}

void TouchRun::double_tap(FramePoint at) {
  // Only 60 ms lie between the two taps. The 400 that tap rests by default would set them apart as
  // single ones.
  tap(at, 60);
  tap(at);
}

void TouchRun::hold_release(FramePoint at) {
  const u64 finger = put_down(at);
  step(100, 4);
  lift(finger);
  step();
}

void TouchRun::two_finger_tap(FramePoint at) {
  // The fingers land 40 * density apart around the point: at density 2 and x 500, on 460 and 540.
  const FramePoint half{20 * density, 0};
  const u64 first = put_down(at - half), second = put_down(at + half);
  step(60);
  lift(first);
  lift(second);
  step(400);
}

u64 TouchRun::begin_drag(FramePoint from, FramePoint to, bool hold_first) {
  const u64 finger = put_down(from);
  hold_first ? step(100, 4) : step();
  // The first move covers 16 * density, and eight equal ones cover the rest. Over 160 at density
  // 1, first is 0.1 and the moves reach 0.1, 0.2125 and so on up to 1. The max keeps a drag of no
  // length from dividing by zero, and the min makes a short one go to its end at once.
  const f32 first = std::min(16 * density / std::max((to - from).length(), 1.0f), 1.0f);
  for (f32 eighth = 0; eighth <= 8; ++eighth) {
    move(finger, from + (to - from) * (first + (1 - first) * eighth / 8));
    step();
  }
  return finger;
}

void TouchRun::drag(FramePoint from, FramePoint to, bool hold_first) {
  lift(begin_drag(from, to, hold_first));
  step();
}

const touch_hud::Frame& TouchRun::frame() const {
  expect(touch_state(runtime).frame_valid,
         "the touch controls' frame was never laid out (tick_touch lays it out each frame)");
  return touch_state(runtime).frame;
}

FramePoint TouchRun::control_point(Control control, const std::string& label, std::optional<u8> item) const {
  for (const touch_hud::ControlRect& one : frame().all()) {
    // Without an item the comparison is with itself, so the first rectangle of that control
    // answers.
    if (one.control == control && one.item == item.value_or(one.item)) return centre_of(one.rect);
  }
  fail("the controls' frame has no " + label, lane::touch_ui);
}

FramePoint TouchRun::drawer_cell(const std::string& unit) const {
  const auto gadget = gadget_named(unit);
  expect(gadget.has_value(), "the drawer's page has no " + unit);
  const std::vector<u16> listed = drawer_sheet_gadgets(runtime);
  // A unit's place in this list is also the number of its cell, so the two must keep the same
  // order. The region under the cell's middle is then compared with the gadget, which catches a
  // layout that put another one there.
  const auto cell = static_cast<std::size_t>(std::ranges::find(listed, *gadget) - listed.begin());
  expect(cell < listed.size(), "drawer_sheet_gadgets lists no " + unit + " of the loaded build page", lane::phone);
  const auto cells = frame().drawer_cells.all();
  expect(cell < cells.size(),
         "the drawer lays out " + std::to_string(cells.size()) +
             " cells, too few for the page's gadgets (drawer_cells_wanted)",
         lane::touch_ui);
  const auto* region = region_at(runtime.layout, touch_hud::middle(cells[cell]));
  expect(region && std::cmp_equal(region->gadget, *gadget), "no placed region draws " + unit + " in its drawer cell",
         lane::phone);
  return centre_of(cells[cell]);
}

FramePoint TouchRun::page_tile(const std::string& building) const {
  const auto tile = gadget_named(building);
  require(tile.has_value(), "the commander's build page has no " + building);
  return gadget_point(*tile);
}

void TouchRun::open_drawer() {
  tap(Control::build, "BUILD");
  expect(hud().sheet == Sheet::drawer, "BUILD did not open the drawer");
  step();
}

void TouchRun::impose_safe_area() {
  touch_state(runtime).safe_area_override = {59, 0, 59, 21};
  apply_output_mode(runtime);
  step(16, 2);
}

void TouchRun::set_touch_settings(ui::engine_settings::TouchDrag drag, ui::engine_settings::TouchLatches latches,
                                  bool left_handed) const {
  auto settings = engine_settings(runtime);
  settings.touch_drag = drag;
  settings.touch_latches = latches;
  settings.touch_left_handed = left_handed;
  // reset comes through here each time, so settings that are already right are not applied again.
  if (settings != engine_settings(runtime)) apply_engine_settings(runtime, settings);
}

// A finger's box is read from the left button's state, the one place that tells of a box however
// it was begun.
bool TouchRun::drawing_box() const { return pointer_state(runtime).left.active; }

}  // namespace zq::app::controls_check
