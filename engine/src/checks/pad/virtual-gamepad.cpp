/*
 * Plugs a virtual joystick into SDL and drives it with presses, stick positions, trackpad touches
 * and gyroscope samples. attach() registers the device, opens it and copies SDL's gamepad
 * bindings. The setters use those bindings backwards, from the gamepad button or axis that is
 * asked for to the raw joystick input to write. What the game sends back reaches the log through
 * callbacks. attach() has to come before the setters, which fail without it, while detach() and
 * let_go() do nothing when there is no device.
 */
#include "checks/pad/virtual-gamepad.h"

#include <algorithm>
#include <utility>

#include "base/enum-rows.h"
#include "checks/controls/controls-run.h"

namespace zq::app::pad_check {
namespace {

using namespace ui::pad_controls;

// One row for each PadButton, in the enum's order, which the assertion below holds at compile
// time. SDL_GAMEPAD_BUTTON_INVALID is -1, so has() turns those rows down and the loops in attach()
// and let_go() pass over them.
constexpr base::EnumRow<PadButton, SDL_GamepadButton> sdl_buttons[] = {  // the triggers are axes
    {PadButton::none, SDL_GAMEPAD_BUTTON_INVALID},
    {PadButton::south, SDL_GAMEPAD_BUTTON_SOUTH},
    {PadButton::east, SDL_GAMEPAD_BUTTON_EAST},
    {PadButton::west, SDL_GAMEPAD_BUTTON_WEST},
    {PadButton::north, SDL_GAMEPAD_BUTTON_NORTH},
    {PadButton::back, SDL_GAMEPAD_BUTTON_BACK},
    {PadButton::start, SDL_GAMEPAD_BUTTON_START},
    {PadButton::l1, SDL_GAMEPAD_BUTTON_LEFT_SHOULDER},
    {PadButton::r1, SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER},
    {PadButton::l2, SDL_GAMEPAD_BUTTON_INVALID},
    {PadButton::r2, SDL_GAMEPAD_BUTTON_INVALID},
    {PadButton::l3, SDL_GAMEPAD_BUTTON_LEFT_STICK},
    {PadButton::r3, SDL_GAMEPAD_BUTTON_RIGHT_STICK},
    {PadButton::l4, SDL_GAMEPAD_BUTTON_LEFT_PADDLE1},
    {PadButton::l5, SDL_GAMEPAD_BUTTON_LEFT_PADDLE2},
    {PadButton::r4, SDL_GAMEPAD_BUTTON_RIGHT_PADDLE1},
    {PadButton::r5, SDL_GAMEPAD_BUTTON_RIGHT_PADDLE2},
    {PadButton::dpad_up, SDL_GAMEPAD_BUTTON_DPAD_UP},
    {PadButton::dpad_right, SDL_GAMEPAD_BUTTON_DPAD_RIGHT},
    {PadButton::dpad_down, SDL_GAMEPAD_BUTTON_DPAD_DOWN},
    {PadButton::dpad_left, SDL_GAMEPAD_BUTTON_DPAD_LEFT},
    {PadButton::left_trackpad, SDL_GAMEPAD_BUTTON_TOUCHPAD},
    {PadButton::right_trackpad, SDL_GAMEPAD_BUTTON_MISC2},
    {PadButton::left_stick_touch, SDL_GAMEPAD_BUTTON_MISC3},
    {PadButton::right_stick_touch, SDL_GAMEPAD_BUTTON_MISC4}};
static_assert(std::size(sdl_buttons) == button_count && base::rows_in_order(sdl_buttons));

[[noreturn]] void fail(const std::string& text) { controls_check::fail(text, "check"); }

FeedbackLog& log_of(void* user) { return *static_cast<FeedbackLog*>(user); }

// SDL takes plain function pointers, so the lambdas capture nothing and find the log through
// userdata. The log must therefore outlive the device: it is a member of StandIn, whose destructor
// detaches before its members go.
void record_feedback(SDL_VirtualJoystickDesc& description, FeedbackLog& log) {
  description.userdata = &log;
  description.Rumble = [](void* user, Uint16 low, Uint16 high) {
    log_of(user).rumbles.emplace_back(low, high);
    return true;
  };
  description.SendEffect = [](void* user, const void* data, int size) {
    const u8* bytes = static_cast<const u8*>(data);
    // The bytes are copied, as the buffer is only lent for the call. A negative size counts as 0
    // and logs an empty effect. An effect is logged even when the next line refuses it.
    log_of(user).effects.emplace_back(bytes, bytes + std::max(size, 0));
    return !log_of(user).refuses_effects;
  };
  description.SetSensorsEnabled = [](void* user, bool on) {
    log_of(user).sensors_on = on;
    return true;
  };
}

}  // namespace

// deck_ is declared before name_ and so is set first; the choice of name reads it.
StandIn::StandIn(Model model)
    : deck_(model == Model::steam_deck), name_(deck_ ? "the Steam Deck stand-in" : "the Xbox pad stand-in") {}

void StandIn::attach() {
  // Each touchpad has one finger, so 0 is the only finger index that set_thumb() can use.
  static constexpr SDL_VirtualJoystickTouchpadDesc touchpads[] = {{1, {}}, {1, {}}};
  static constexpr SDL_VirtualJoystickSensorDesc sensors[] = {{SDL_SENSOR_GYRO, 250}, {SDL_SENSOR_ACCEL, 250}};
  if (id_) return;
  SDL_VirtualJoystickDesc description;
  SDL_INIT_INTERFACE(&description);
  description.type = SDL_JOYSTICK_TYPE_GAMEPAD;
  description.name = name_.c_str();
  description.vendor_id = deck_ ? 0x28DE : 0x045E;
  description.product_id = deck_ ? 0x1205 : 0x02EA;
  description.naxes = SDL_GAMEPAD_AXIS_COUNT;
  // A bit for each axis or button: 6 axes give 63, and 15 buttons give 0x7FFF. The shift needs
  // counts below 32.
  description.axis_mask = (1u << description.naxes) - 1;
  description.nbuttons = buttons();
  description.button_mask = (1u << description.nbuttons) - 1;
  description.touchpads = touchpads;
  description.sensors = sensors;
  description.ntouchpads = description.nsensors = deck_ ? 2 : 0;
  record_feedback(description, log);
  // Both results are stored before they are tested. If opening fails, id_ is already set, so
  // detach() still removes the device.
  require((id_ = SDL_AttachVirtualJoystick(&description)) != 0, "SDL refused to attach ", "");
  require((joystick_ = SDL_OpenJoystick(id_)) != nullptr, "cannot open ", "'s joystick");
  read_bindings();
  // The numbers found are dropped. The lookup is made for its failure: a button that SDL left
  // unbound is reported here, and not halfway through a check.
  for (const auto& [button, number] : sdl_buttons) {
    if (has(number)) joystick_button(number);
  }
}

// The gamepad is open only while its bindings are read; joystick_ stays open on its own. The
// bindings are copied by value because SDL_free releases the whole list. If SDL returns no list,
// bindings_ stays empty and the lookups in attach() fail.
void StandIn::read_bindings() {
  SDL_Gamepad* gamepad = SDL_OpenGamepad(id_);
  require(gamepad != nullptr, "SDL does not take ", " as a gamepad");
  int count = 0;
  SDL_GamepadBinding** bindings = SDL_GetGamepadBindings(gamepad, &count);
  bindings_.clear();
  for (int i = 0; bindings && i < count; ++i) bindings_.push_back(*bindings[i]);
  SDL_free(bindings);
  SDL_CloseGamepad(gamepad);
}

// The joystick is closed before its device goes. The exchanges clear both members, so a second
// call, such as the destructor's after an explicit detach(), does nothing, and attach() can start
// again.
void StandIn::detach() {
  if (joystick_) SDL_CloseJoystick(std::exchange(joystick_, nullptr));
  if (id_) SDL_DetachVirtualJoystick(std::exchange(id_, 0));
}

void StandIn::set(PadButton button, bool down) {
  require_attached();
  // The bool becomes 1 or 0, a trigger fully pulled or released.
  if (button == PadButton::l2) return set_sdl_axis(SDL_GAMEPAD_AXIS_LEFT_TRIGGER, down);
  if (button == PadButton::r2) return set_sdl_axis(SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, down);
  const int input = joystick_button(base::said_of(sdl_buttons, button));
  require(SDL_SetJoystickVirtualButton(joystick_, input, down), "cannot set ", "'s button");
}

// Only a button bound to a button counts. One that SDL maps from an axis or a hat ends in the
// failure below, since set() writes buttons only.
int StandIn::joystick_button(SDL_GamepadButton button) const {
  for (const SDL_GamepadBinding& binding : bindings_) {
    if (binding.output_type == SDL_GAMEPAD_BINDTYPE_BUTTON && binding.output.button == button &&
        binding.input_type == SDL_GAMEPAD_BINDTYPE_BUTTON) {
      return binding.input.button;
    }
  }
  fail(name_ + " has no binding for gamepad button " + std::to_string(button));
}

void StandIn::set_sdl_axis(SDL_GamepadAxis axis, f32 value) {
  require_attached();
  for (const SDL_GamepadBinding& binding : bindings_) {
    if (binding.output_type != SDL_GAMEPAD_BINDTYPE_AXIS || binding.output.axis.axis != axis) continue;
    if (binding.input_type != SDL_GAMEPAD_BINDTYPE_AXIS) continue;
    // SDL's mapping, backwards.
    const auto& in = binding.input.axis;
    const auto& out = binding.output.axis;
    // The value, from -1 to 1, becomes an SDL axis number, then its share of the output range,
    // then the same share of the input range. With output 0 to 32767 and input -32768 to 32767, a
    // trigger at 0 gives share 0 and raw -32768, and at 1 gives raw 32767. An inverted binding
    // works too, as its difference is negative.
    const f64 part = (value * (value < 0 ? 32768.0 : 32767.0) - out.axis_min) / (out.axis_max - out.axis_min);
    const auto raw = std::clamp(std::lround(in.axis_min + (in.axis_max - in.axis_min) * part), -32768L, 32767L);
    return require(SDL_SetJoystickVirtualAxis(joystick_, in.axis, static_cast<Sint16>(raw)), "cannot set ", "'s axis");
  }
  fail(name_ + " has no axis binding for gamepad axis " + std::to_string(axis));
}

void StandIn::set_stick(Side side, Vec2 to) {
  set_sdl_axis(side == Side::left ? SDL_GAMEPAD_AXIS_LEFTX : SDL_GAMEPAD_AXIS_RIGHTX, to.x);
  set_sdl_axis(side == Side::left ? SDL_GAMEPAD_AXIS_LEFTY : SDL_GAMEPAD_AXIS_RIGHTY, to.y);
}

void StandIn::set_thumb(Side side, bool down, Vec2 at) {
  require_attached();
  if (!deck_) fail(name_ + " has no trackpads");
  // The side's number is the touchpad index. The last argument is the pressure, 1 while touching
  // and 0 once lifted.
  require(SDL_SetJoystickVirtualTouchpad(joystick_, static_cast<int>(side), 0, down, at.x, at.y, down), "cannot touch ",
          "'s trackpad");
}

void StandIn::turn(f32 pitch_rate, f32 yaw_rate) {
  require_attached();
  const f32 rates[] = {pitch_rate, yaw_rate, 0};
  // Each sample is stamped 16 ms after the one before, whatever the real time between calls, so
  // the timestamps always rise.
  require(SDL_SendJoystickVirtualSensorData(joystick_, SDL_SENSOR_GYRO, sensor_time_ns_ += 16'000'000, rates, 3),
          "cannot send ", "'s gyro");
}

void StandIn::let_go() {
  if (!joystick_) return;
  for (const auto& [button, number] : sdl_buttons) {
    if (has(number)) set(button, false);
  }
  // The triggers have no valid row in the table, so the loop above leaves them out.
  for (const PadButton trigger : {PadButton::l2, PadButton::r2}) set(trigger, false);
  for (const Side side : {Side::left, Side::right}) {
    set_stick(side, {});
    if (deck_) set_thumb(side, false, {0.5f, 0.5f});
  }
}

void StandIn::require(bool done, const char* before, const char* after) const {
  if (!done) fail(before + name_ + after + ": " + SDL_GetError());
}

void StandIn::require_attached() const {
  if (!joystick_) fail(name_ + " is not attached");
}

}  // namespace zq::app::pad_check
