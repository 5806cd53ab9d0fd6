#include "checks/pad/pad-run.h"

#include <algorithm>
#include <cstdio>
#include <numbers>

#include "app/screens/settings/apply-settings.h"
#include "base/enum-rows.h"
#include "ui/engine-settings/settings.h"

namespace zq::app::controls_check {

Vec2 wedge_direction(u32 wedge, u32 count) {
  // Wedges run clockwise from the top, and y grows downward. Wedge 0 gives (0, -1), which is up;
  // wedge 3 of 12 or 2 of 8 gives an angle of pi / 2 and so (1, 0), to the right.
  const f32 angle = 2 * std::numbers::pi_v<f32> * static_cast<f32>(wedge) / static_cast<f32>(count);
  return {std::sin(angle), -std::cos(angle)};
}

std::string number_text(f64 number) {
  char text[48];
  std::snprintf(text, sizeof text, "%.1f", number);
  return text;
}

// Buttons are let go and three frames pass first, so the releases are played out in the old match
// and not in the new one. The logs are emptied last, which also drops what the reset itself set
// off. sensors_on is carried over because it is a state and not a list of events.
void PadRun::reset() {
  pad = &deck;
  deck.let_go();
  xbox.let_go();
  step(16, 3);
  pad_screen_changed(runtime);
  set_pad_settings();
  reset_match();
  for (StandIn* one : {&deck, &xbox}) one->log = {.rumbles = {}, .effects = {}, .sensors_on = one->log.sensors_on};
}

// Puts the touch and pad settings listed here back to their defaults, apart from the two
// arguments, and keeps the other engine settings. They are applied only if something differs.
void PadRun::set_pad_settings(ui::engine_settings::GyroPointer gyro, pad_controls::Haptics haptics) const {
  const ui::engine_settings::EngineSettings usual;
  auto settings = engine_settings(runtime);
  settings.touch_hold_delay = usual.touch_hold_delay;
  settings.touch_latches = usual.touch_latches;
  settings.pad_scheme = usual.pad_scheme;
  settings.pad_right_trackpad = usual.pad_right_trackpad;
  settings.pad_pointer_speed = usual.pad_pointer_speed;
  settings.pad_acceleration = usual.pad_acceleration;
  settings.pad_glide = usual.pad_glide;
  settings.pad_right_stick = usual.pad_right_stick;
  settings.pad_magnetism = usual.pad_magnetism;
  settings.pad_gyro = gyro;
  settings.pad_gyro_speed = usual.pad_gyro_speed;
  settings.pad_haptics = haptics;
  settings.pad_prompts = usual.pad_prompts;
  settings.pad_left_handed = usual.pad_left_handed;
  if (settings != engine_settings(runtime)) apply_engine_settings(runtime, settings);
}

// --- Buttons, sticks and trackpads ---

void PadRun::down(PadButton button) {
  pad->set(button, true);
  step();
}

void PadRun::up(PadButton button) {
  pad->set(button, false);
  step();
}

// The button is down for about 60 ms: one frame of 16 ms in down() and 44 ms more.
void PadRun::tap(PadButton button) {
  down(button);
  step(44);
  up(button);
}

void PadRun::press(PadButton button) {
  tap(button);
  // Keeps this tap from joining the next one as a double press. For a double press use tap() and a
  // short step, as case_click does.
  step(400);
}

void PadRun::hold(PadButton button) {
  down(button);
  step(50, 9);
}

void PadRun::tap_with(PadButton held, PadButton button) {
  down(held);
  tap(button);
  up(held);
}

void PadRun::push_stick(Side side, Vec2 to) {
  pad->set_stick(side, to);
  step(16, 25);
  pad->set_stick(side, {});
  step();
}

void PadRun::touch(Side side, Vec2 at) {
  deck.set_thumb(side, true, at);
  step();
}

void PadRun::lift(Side side, Vec2 at) {
  deck.set_thumb(side, false, at);
  step();
}

// --- The pointer ---

void PadRun::point_at(FramePoint target, const std::string& what) {
  // Steers in a loop: each pass reads where the pointer is, moves the thumb by the way still to go
  // and lets a frame pass. An error in the assumed gain is thus made up in later passes.
  constexpr f32 reach = 1.5f, longest_step = 0.2f, border = 0.08f;
  using ui::engine_settings::PointerAcceleration;
  constexpr base::EnumRow<PointerAcceleration, f32> acceleration[] = {
      {PointerAcceleration::off, 1}, {PointerAcceleration::low, 2.5f}, {PointerAcceleration::high, 4}};
  static_assert(base::rows_in_order(acceleration));
  const pad_controls::PadSettings settings = pad_settings(runtime);
  // Pixels of pointer travel for a thumb crossing the whole pad. With a speed of 100, a canvas
  // 1280 wide and low acceleration this is 640 * 2.5 = 1600, so a target 800 px away asks for 0.5
  // of the pad and is cut to a step of 0.2.
  const f32 gain = static_cast<f32>(settings.pointer_speed * runtime.layout.canvas_width) / 200 *
                   base::said_of(acceleration, settings.acceleration);
  Vec2 thumb = trackpad_centre;
  touch(Side::right, thumb);
  step();
  // The limit of 200 passes ends the loop if the pointer never arrives; the expect below then
  // fails with both places.
  for (i32 pass = 0; pass < 200 && !near(pointer(), target, reach); ++pass) {
    const Vec2 way = (target - pointer()) * (1 / gain);
    Vec2 next =
        thumb + Vec2{std::clamp(way.x, -longest_step, longest_step), std::clamp(way.y, -longest_step, longest_step)};
    // Too near the rim, the thumb is lifted and set down in the centre, as a hand would do. From
    // 0.8 a step of 0.2 would end 0.5 from the centre, beyond the 0.42 allowed.
    if (!near(next, trackpad_centre, 0.5f - border)) {
      lift(Side::right, thumb);
      touch(Side::right, next = trackpad_centre);
    }
    touch(Side::right, thumb = next);
  }
  // Lifted where it lies, so the lift brings no movement of its own.
  lift(Side::right, thumb);
  expect(near(pointer(), target, reach), "the right trackpad did not bring the pointer onto " + what + " (at " +
                                             number_text(pointer().x) + "," + number_text(pointer().y) + ", wanted " +
                                             number_text(target.x) + "," + number_text(target.y) +
                                             "; the pad pointer's synthetic mouse motion)");
}

void PadRun::point_at_button(const std::string& unit) {
  point_at(gadget_point(build_button(unit)), "the " + unit + " build button");
}

void PadRun::click_at(FramePoint target, const std::string& what) {
  point_at(target, what);
  press(PadButton::r2);
}

// --- Rings and build pages ---

std::size_t PadRun::build_button(const std::string& unit) const {
  const auto button = gadget_named(unit);
  require(button.has_value(), "the build page has no " + unit + " button");
  return *button;
}

u8 PadRun::radial_slot(touch_hud::RadialItem item) const {
  expect(hud().radial_open, "the order ring is not open");
  const touch_hud::RadialSlot* slot = hud().radial.slot_of(item);
  expect(slot != nullptr, "the order ring has no wedge for an item it must show", lane::hud);
  expect(slot->available, "the order ring greys an order a Trooper takes");
  // The wedge number is the slot's place in the array, which is why slot must be known not to be
  // null first.
  return static_cast<u8>(slot - hud().radial.slots.data());
}

void PadRun::aim_radial(touch_hud::RadialItem item) {
  const u8 wedge = radial_slot(item);
  // 0.35 from the centre is well off the middle and still on the pad: wedge 3 puts the thumb at
  // (0.85, 0.5).
  touch(Side::right, trackpad_centre + wedge_direction(wedge, 12) * 0.35f);
  step();
  expect(hud().pad.radial_aim == wedge,
         "the right thumb toward a wedge does not aim the order ring at it (pad.radial_aim)");
}

void PadRun::aim_build(const std::string& unit) {
  expect(hud().build_ring_open, "the build ring is not open");
  const auto& slots = hud().build_ring.slots;
  // Wedges are matched by gadget index, so the unit has to be on the build page now shown.
  const auto slot = std::ranges::find(slots, static_cast<i16>(build_button(unit)), &touch_hud::BuildSlot::gadget);
  expect(slot != slots.end(), "the build ring has no wedge for " + unit);
  const auto wedge = static_cast<u8>(slot - slots.begin());
  touch(Side::right, trackpad_centre + wedge_direction(wedge, 8) * 0.35f);
  step();
  expect(hud().pad.build_aim == wedge,
         "the right thumb toward a wedge does not aim the build ring at it (pad.build_aim)");
}

void PadRun::begin_with_empty_lab() {
  // Emptying the queue lets the cases count queued Troopers from zero.
  begin_with(lab);
  empty_lab();
}

}  // namespace zq::app::controls_check
