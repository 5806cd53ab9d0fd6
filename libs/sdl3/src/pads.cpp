// Gamepads: virtual ones, kept wholly here. Real ones appear as such, too.
#include <SDL3/SDL_gamepad.h>

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "layer.h"

namespace {

// Keeps the gamepads and answers SDL 3's calls about them. The setters for virtual pads write to a
// pad's `now`; pump_gamepads compares it with `told`, queues the differences as events and then
// copies `now` to `told`, which the button and axis getters read. Inputs are stored in the
// device's own order, and each_in_mask maps them to SDL's gamepad numbers. Detached pads move from
// `all` to `gone`, so pointers a program holds stay valid until forget_gamepads. Pads that
// layer::real_controller knows get their type and rumble from SDL 2.
struct Finger {
  bool down = false;
  float x = 0, y = 0, pressure = 0;
  bool operator==(const Finger&) const = default;
};
// Buttons and axes are indexed by the device's input number, not by SDL_GamepadButton or
// SDL_GamepadAxis. Both copies in a pad keep the same sizes after attaching, so they can be
// compared index by index.
struct State {
  std::vector<bool> buttons;
  std::vector<Sint16> axes;
  std::vector<std::vector<Finger>> touchpads;
};

}  // namespace

// Serves as joystick and gamepad at once: SDL_OpenJoystick and SDL_OpenGamepad return the same
// object. The name and the lists are copies, since the description only points to the caller's.
struct SDL_Joystick {
  SDL_JoystickID id = 0;
  SDL_VirtualJoystickDesc description{};
  std::string name;
  std::vector<SDL_VirtualJoystickTouchpadDesc> touchpads;
  std::vector<SDL_VirtualJoystickSensorDesc> sensors;
  State now, told;  // as set, and as last reported
  bool announced = false;
  // One flag for each entry of sensors, at the same index; all are off at first.
  std::vector<bool> sensor_on;
  std::vector<SDL_Event> samples;  // of sensors, not yet reported
};
struct SDL_Gamepad : SDL_Joystick {};

namespace {

struct Pads {
  // Recursive because pump_gamepads calls the program's Update while holding it, and Update will
  // usually call the setters, which lock again.
  std::recursive_mutex lock;
  std::map<SDL_JoystickID, std::unique_ptr<SDL_Gamepad>> all;
  std::vector<std::unique_ptr<SDL_Gamepad>> gone;  // a program may still hold them
  // Counted up before use, so the first pad is 1 and 0 can mean "none". Numbers of detached pads
  // are not given out again.
  SDL_JoystickID last = 0;
};
Pads& pads() {
  static auto* all = new Pads;
  return *all;
}

// Sets the error itself when there is no such pad, so callers can simply pass the null on.
SDL_Gamepad* find(SDL_JoystickID id) {
  const auto at = pads().all.find(id);
  if (at != pads().all.end()) return at->second.get();
  layer::failed("Joystick has not been opened yet");
  return nullptr;
}

bool is_trigger(int axis) { return axis == SDL_GAMEPAD_AXIS_LEFT_TRIGGER || axis == SDL_GAMEPAD_AXIS_RIGHT_TRIGGER; }

// The nth button of the device is the nth that its mask names; without a mask they are in order.
template <class F>
void each_in_mask(Uint32 mask, int inputs, int outputs, F&& use) {
  int input = 0;
  // With mask 0b1011 and three inputs, input 0 goes to output 0, 1 to 1 and 2 to 3. Stopping at
  // `inputs` keeps the input number within the pad's vectors, even if the mask names more.
  for (int output = 0; output < outputs && input < inputs; ++output)
    if (!mask || (mask >> output & 1)) use(input++, output);
}

// The way back from a gamepad number to the device's input, or -1 if the pad lacks it. With mask
// 0b1011, button 3 is input 2 and button 2 gives -1.
int input_of(const SDL_Joystick& pad, bool button, int wanted) {
  int found = -1;
  each_in_mask(button ? pad.description.button_mask : pad.description.axis_mask,
               button ? pad.description.nbuttons : pad.description.naxes,
               button ? int(SDL_GAMEPAD_BUTTON_COUNT) : int(SDL_GAMEPAD_AXIS_COUNT), [&](int input, int output) {
                 if (output == wanted) found = input;
               });
  return found;
}

// A virtual trigger is set over the whole range but reported from 0 up: -32768 becomes 0, 0
// becomes 16384 and 32767 stays 32767. The sum is made as int, since it reaches 65535.
Sint16 axis_out(int axis, Sint16 value) { return is_trigger(axis) ? Sint16((int(value) + 32768) / 2) : value; }

SDL_Event pad_event(SDL_EventType type, SDL_JoystickID id) {
  SDL_Event event{};
  event.type = type;
  // The pad's id lies at the same place in the button, axis, touchpad and sensor events, so
  // writing it through gdevice serves them all. The time stays 0 until the queue stamps it.
  event.gdevice.which = id;
  return event;
}

// Only the states at two pumps are compared, so a press and release between them leaves no event.
void report_buttons(SDL_Gamepad& pad, std::vector<SDL_Event>& events) {
  each_in_mask(pad.description.button_mask, pad.description.nbuttons, SDL_GAMEPAD_BUTTON_COUNT, [&](int in, int out) {
    const bool down = pad.now.buttons[std::size_t(in)];
    if (down == pad.told.buttons[std::size_t(in)]) return;
    SDL_Event event = pad_event(down ? SDL_EVENT_GAMEPAD_BUTTON_DOWN : SDL_EVENT_GAMEPAD_BUTTON_UP, pad.id);
    event.gbutton.button = Uint8(out);
    event.gbutton.down = down;
    events.push_back(event);
  });
}

void report_axes(SDL_Gamepad& pad, std::vector<SDL_Event>& events) {
  each_in_mask(pad.description.axis_mask, pad.description.naxes, SDL_GAMEPAD_AXIS_COUNT, [&](int in, int out) {
    const Sint16 value = pad.now.axes[std::size_t(in)];
    // Leaves only this call of the lambda; the remaining axes are still looked at. The raw values
    // are compared, and the conversion is done just for the event.
    if (value == pad.told.axes[std::size_t(in)]) return;
    SDL_Event event = pad_event(SDL_EVENT_GAMEPAD_AXIS_MOTION, pad.id);
    event.gaxis.axis = Uint8(out);
    event.gaxis.value = axis_out(out, value);
    events.push_back(event);
  });
}

void report_touchpads(SDL_Gamepad& pad, std::vector<SDL_Event>& events) {
  for (std::size_t t = 0; t < pad.now.touchpads.size(); ++t)
    for (std::size_t f = 0; f < pad.now.touchpads[t].size(); ++f) {
      const Finger &now = pad.now.touchpads[t][f], &told = pad.told.touchpads[t][f];
      if (now == told) continue;
      // A change of `down` decides between down and up, even if the finger has moved as well. If
      // it is the same, position or pressure must differ, which is motion.
      const auto type = now.down == told.down ? SDL_EVENT_GAMEPAD_TOUCHPAD_MOTION
                        : now.down            ? SDL_EVENT_GAMEPAD_TOUCHPAD_DOWN
                                              : SDL_EVENT_GAMEPAD_TOUCHPAD_UP;
      SDL_Event event = pad_event(type, pad.id);
      event.gtouchpad = {type, 0, 0, pad.id, Sint32(t), Sint32(f), now.x, now.y, now.pressure};
      events.push_back(event);
    }
}

template <class T>
T* list_in_one_block(std::size_t count, std::size_t extra = 0) {
  // The zeroed memory makes the entry after the last one the terminator, 0 or null. `extra` bytes
  // follow it for records the list points to. The caller of the public function owns the block.
  return static_cast<T*>(sdl2::SDL_calloc(1, (count + 1) * sizeof(T) + extra));
}

}  // namespace

namespace layer {

void pump_gamepads() {
  std::vector<SDL_Event> events;
  {
    std::lock_guard guard{pads().lock};
    for (auto& [id, pad] : pads().all) {
      // A pad is announced by the first pump after attaching, ahead of its first input events, so
      // a program hears of it before it hears from it.
      if (!pad->announced) {
        events.push_back(pad_event(SDL_EVENT_JOYSTICK_ADDED, id));
        events.push_back(pad_event(SDL_EVENT_GAMEPAD_ADDED, id));
        pad->announced = true;
      }
      // Runs before the comparison, so what the program sets here is reported by this same pump.
      if (pad->description.Update) pad->description.Update(pad->description.userdata);
      report_buttons(*pad, events);
      report_axes(*pad, events);
      report_touchpads(*pad, events);
      events.insert(events.end(), pad->samples.begin(), pad->samples.end());
      pad->samples.clear();
      // From here on the getters show the new state. It must follow the reports, which need the
      // old one.
      pad->told = pad->now;
    }
  }
  // Done after the lock is released: adding events runs the program's watches, which shouldn't run
  // while other threads are kept from the pads.
  if (!events.empty()) SDL_PeepEvents(events.data(), int(events.size()), SDL_ADDEVENT, SDL_EVENT_FIRST, SDL_EVENT_LAST);
}

void forget_gamepads() {
  // The ids are gathered first, as detaching erases from the map that would otherwise be iterated.
  std::vector<SDL_JoystickID> ids;
  for (const auto& [id, pad] : pads().all) ids.push_back(id);
  for (const SDL_JoystickID id : ids) SDL_DetachVirtualJoystick(id);
  // The pointers to detached pads that a program may still hold end here.
  pads().gone.clear();
}

}  // namespace layer

SDL_JoystickID SDL_AttachVirtualJoystick(const SDL_VirtualJoystickDesc* description) {
  // The version field holds the size of the struct the caller was built with; another size would
  // mean another layout.
  if (!description || description->version != sizeof *description) {
    layer::failed("Invalid desc");
    return 0;
  }
  std::lock_guard guard{pads().lock};
  auto pad = std::make_unique<SDL_Gamepad>();
  pad->id = ++pads().last;
  pad->description = *description;
  pad->name = description->name ? description->name : "Virtual Joystick";
  if (description->touchpads)
    pad->touchpads.assign(description->touchpads, description->touchpads + description->ntouchpads);
  if (description->sensors) pad->sensors.assign(description->sensors, description->sensors + description->nsensors);
  pad->sensor_on.resize(pad->sensors.size());
  pad->now.buttons.resize(description->nbuttons);
  pad->now.axes.resize(description->naxes);
  each_in_mask(description->axis_mask, description->naxes, SDL_GAMEPAD_AXIS_COUNT, [&](int in, int out) {
    if (is_trigger(out)) pad->now.axes[std::size_t(in)] = -32768;  // at rest; 0 would be half pressed
  });
  for (const auto& touchpad : pad->touchpads) pad->now.touchpads.emplace_back(touchpad.nfingers);
  // Both start equal, so the resting triggers don't show up as motion in the first pump.
  pad->told = pad->now;
  // Read before the pad is moved into the map, after which this pointer is null.
  const SDL_JoystickID id = pad->id;
  pads().all.emplace(id, std::move(pad));
  return id;
}

bool SDL_DetachVirtualJoystick(SDL_JoystickID id) {
  SDL_VirtualJoystickDesc description{};
  {
    std::lock_guard guard{pads().lock};
    SDL_Gamepad* pad = find(id);
    if (!pad) return false;
    // The pad in `gone` keeps an empty description. Calls through an old pointer then find no
    // callbacks and no inputs: rumble fails, buttons read as up and axes as 0.
    description = std::exchange(pad->description, {});
    // Only the ownership moves; the pad itself stays at its address.
    pads().gone.push_back(std::move(pads().all[id]));
    pads().all.erase(id);
  }
  // Called without the lock, as it is the program's code. Afterwards userdata may be gone, which
  // is why the description was taken from the pad first.
  if (description.Cleanup) description.Cleanup(description.userdata);
  SDL_Event events[2] = {pad_event(SDL_EVENT_GAMEPAD_REMOVED, id), pad_event(SDL_EVENT_JOYSTICK_REMOVED, id)};
  SDL_PeepEvents(events, 2, SDL_ADDEVENT, SDL_EVENT_FIRST, SDL_EVENT_LAST);
  return true;
}
// The map may hold real pads, too; those are the ones with a controller behind them.
bool SDL_IsJoystickVirtual(SDL_JoystickID id) { return pads().all.contains(id) && !layer::real_controller(id); }
// Nothing is counted: opening twice gives the same pointer, and closing does nothing, so one user
// can't close the pad for another.
SDL_Joystick* SDL_OpenJoystick(SDL_JoystickID id) { return find(id); }
void SDL_CloseJoystick(SDL_Joystick*) {}

// Takes the device's axis number. The value waits in `now`; events and SDL_GetGamepadAxis show it
// after the next pump.
bool SDL_SetJoystickVirtualAxis(SDL_Joystick* pad, int axis, Sint16 value) {
  std::lock_guard guard{pads().lock};
  if (axis < 0 || axis >= int(pad->now.axes.size())) return layer::failed("Invalid axis index");
  pad->now.axes[std::size_t(axis)] = value;
  return true;
}
bool SDL_SetJoystickVirtualButton(SDL_Joystick* pad, int button, bool down) {
  std::lock_guard guard{pads().lock};
  if (button < 0 || button >= int(pad->now.buttons.size())) return layer::failed("Invalid button index");
  pad->now.buttons[std::size_t(button)] = down;
  return true;
}
bool SDL_SetJoystickVirtualHat(SDL_Joystick* pad, int hat, Uint8) {
  return (hat >= 0 && hat < pad->description.nhats) || layer::failed("Invalid hat index");
}
bool SDL_SetJoystickVirtualTouchpad(SDL_Joystick* pad, int touchpad, int finger, bool down, float x, float y,
                                    float pressure) {
  std::lock_guard guard{pads().lock};
  if (touchpad < 0 || touchpad >= int(pad->now.touchpads.size())) return layer::failed("Invalid touchpad index");
  auto& fingers = pad->now.touchpads[std::size_t(touchpad)];
  if (finger < 0 || finger >= int(fingers.size())) return layer::failed("Invalid finger index");
  // Replaces the finger as a whole, so the caller must give position and pressure for a lift as
  // well.
  fingers[std::size_t(finger)] = {down, x, y, pressure};
  return true;
}
bool SDL_SendJoystickVirtualSensorData(SDL_Joystick* pad, SDL_SensorType type, Uint64 timestamp, const float* data,
                                       int count) {
  std::lock_guard guard{pads().lock};
  for (std::size_t i = 0; i < pad->sensors.size(); ++i) {
    if (pad->sensors[i].type != type) continue;
    // Data for a sensor that is switched off is dropped, and this counts as success. Only a
    // missing sensor is an error.
    if (!pad->sensor_on[i]) return true;
    SDL_Event event = pad_event(SDL_EVENT_GAMEPAD_SENSOR_UPDATE, pad->id);
    event.gsensor.sensor = type;
    event.gsensor.sensor_timestamp = timestamp;
    // At most three values fit. With fewer, the rest stay 0 from pad_event.
    std::copy_n(data, std::min(count, 3), event.gsensor.data);
    // Samples are kept one by one rather than as a state, so several between two pumps all arrive,
    // in order.
    pad->samples.push_back(event);
    return true;
  }
  return layer::failed("This joystick has no such sensor");
}

SDL_JoystickID* SDL_GetGamepads(int* count) {
  std::lock_guard guard{pads().lock};
  // Ids come in ascending order, followed by a 0. If memory runs out, the result is null and the
  // count is 0.
  auto* list = list_in_one_block<SDL_JoystickID>(pads().all.size());
  int n = 0;
  if (list)
    for (const auto& [id, pad] : pads().all) list[n++] = id;
  if (count) *count = n;
  return list;
}
bool SDL_HasGamepad() { return !pads().all.empty(); }
Uint64 SDL_GetGamepadSteamHandle(SDL_Gamepad*) { return 0; }
bool SDL_IsGamepad(SDL_JoystickID id) { return pads().all.contains(id); }
const char* SDL_GetGamepadNameForID(SDL_JoystickID id) {
  const SDL_Gamepad* pad = find(id);
  return pad ? pad->name.c_str() : nullptr;
}
SDL_Gamepad* SDL_OpenGamepad(SDL_JoystickID id) { return find(id); }
SDL_Gamepad* SDL_GetGamepadFromID(SDL_JoystickID id) { return find(id); }
void SDL_CloseGamepad(SDL_Gamepad*) {}
SDL_JoystickID SDL_GetGamepadID(SDL_Gamepad* pad) { return pad ? pad->id : 0; }
const char* SDL_GetGamepadName(SDL_Gamepad* pad) { return pad->name.c_str(); }
SDL_GamepadType SDL_GetGamepadType(SDL_Gamepad* pad) {
  if (auto* controller = layer::real_controller(pad->id)) return layer::type_of_controller(controller);
  static const struct {  // of pads that a program has attached
    Uint16 vendor, product;
    SDL_GamepadType type;
  } known[] = {{0x054c, 0x05c4, SDL_GAMEPAD_TYPE_PS4},
               {0x054c, 0x09cc, SDL_GAMEPAD_TYPE_PS4},
               {0x054c, 0x0ce6, SDL_GAMEPAD_TYPE_PS5},
               {0x054c, 0x0df2, SDL_GAMEPAD_TYPE_PS5},
               {0x045e, 0x028e, SDL_GAMEPAD_TYPE_XBOX360},
               {0x045e, 0x02ea, SDL_GAMEPAD_TYPE_XBOXONE},
               {0x057e, 0x2009, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO}};
  for (const auto& one : known)
    if (one.vendor == pad->description.vendor_id && one.product == pad->description.product_id) return one.type;
  // A pad with unknown numbers still counts as a standard gamepad.
  return SDL_GAMEPAD_TYPE_STANDARD;
}
SDL_GamepadType SDL_GetRealGamepadType(SDL_Gamepad* pad) { return SDL_GetGamepadType(pad); }
Uint16 SDL_GetGamepadVendor(SDL_Gamepad* pad) { return pad->description.vendor_id; }
Uint16 SDL_GetGamepadProduct(SDL_Gamepad* pad) { return pad->description.product_id; }
bool SDL_GamepadConnected(SDL_Gamepad* pad) {
  // Looks for the pointer among the attached pads without reading through it, so it gives false
  // for a detached pad.
  return std::any_of(pads().all.begin(), pads().all.end(), [=](const auto& one) { return one.second.get() == pad; });
}
bool SDL_GamepadHasButton(SDL_Gamepad* pad, SDL_GamepadButton button) { return input_of(*pad, true, button) >= 0; }
bool SDL_GamepadHasAxis(SDL_Gamepad* pad, SDL_GamepadAxis axis) { return input_of(*pad, false, axis) >= 0; }
bool SDL_GetGamepadButton(SDL_Gamepad* pad, SDL_GamepadButton button) {
  const int input = input_of(*pad, true, button);
  // Reads what was last reported, so the answer agrees with the events already sent. A button set
  // since then shows after the next pump; one the pad lacks reads as up.
  return input >= 0 && pad->told.buttons[std::size_t(input)];
}
Sint16 SDL_GetGamepadAxis(SDL_Gamepad* pad, SDL_GamepadAxis axis) {
  const int input = input_of(*pad, false, axis);
  return input >= 0 ? axis_out(axis, pad->told.axes[std::size_t(input)]) : Sint16(0);
}
SDL_GamepadButtonLabel SDL_GetGamepadButtonLabel(SDL_Gamepad* pad, SDL_GamepadButton button) {
  // Only the four face buttons have labels. They are numbered 0 to 3 as south, east, west and
  // north, which lets them index the tables below.
  if (button < SDL_GAMEPAD_BUTTON_SOUTH || button > SDL_GAMEPAD_BUTTON_NORTH) return SDL_GAMEPAD_BUTTON_LABEL_UNKNOWN;
  const SDL_GamepadType type = SDL_GetGamepadType(pad);
  // Relies on the PlayStation types standing next to each other in the enum; the next test takes
  // every type from the Switch Pro on as Nintendo's.
  if (type >= SDL_GAMEPAD_TYPE_PS3 && type <= SDL_GAMEPAD_TYPE_PS5) {
    constexpr SDL_GamepadButtonLabel labels[] = {SDL_GAMEPAD_BUTTON_LABEL_CROSS, SDL_GAMEPAD_BUTTON_LABEL_CIRCLE,
                                                 SDL_GAMEPAD_BUTTON_LABEL_SQUARE, SDL_GAMEPAD_BUTTON_LABEL_TRIANGLE};
    return labels[button];
  }
  if (type >= SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO) {
    // A and B, and X and Y, have changed places against the last table: the south button is B here
    // and A there.
    constexpr SDL_GamepadButtonLabel labels[] = {SDL_GAMEPAD_BUTTON_LABEL_B, SDL_GAMEPAD_BUTTON_LABEL_A,
                                                 SDL_GAMEPAD_BUTTON_LABEL_Y, SDL_GAMEPAD_BUTTON_LABEL_X};
    return labels[button];
  }
  constexpr SDL_GamepadButtonLabel labels[] = {SDL_GAMEPAD_BUTTON_LABEL_A, SDL_GAMEPAD_BUTTON_LABEL_B,
                                               SDL_GAMEPAD_BUTTON_LABEL_X, SDL_GAMEPAD_BUTTON_LABEL_Y};
  return labels[button];
}
SDL_GamepadBinding** SDL_GetGamepadBindings(SDL_Gamepad* pad, int* count) {
  // Gathered first, as the number of bindings must be known before the block is allocated.
  std::vector<SDL_GamepadBinding> found;
  each_in_mask(pad->description.button_mask, pad->description.nbuttons, SDL_GAMEPAD_BUTTON_COUNT, [&](int in, int out) {
    SDL_GamepadBinding binding{};
    binding.input_type = binding.output_type = SDL_GAMEPAD_BINDTYPE_BUTTON;
    binding.input.button = in;
    binding.output.button = SDL_GamepadButton(out);
    found.push_back(binding);
  });
  each_in_mask(pad->description.axis_mask, pad->description.naxes, SDL_GAMEPAD_AXIS_COUNT, [&](int in, int out) {
    SDL_GamepadBinding binding{};
    binding.input_type = binding.output_type = SDL_GAMEPAD_BINDTYPE_AXIS;
    binding.input.axis = {in, -32768, 32767};
    // Matches axis_out: a trigger's full input range ends up as 0 to 32767, while a stick's range
    // stays as it is.
    binding.output.axis = {SDL_GamepadAxis(out), is_trigger(out) ? 0 : -32768, 32767};
    found.push_back(binding);
  });
  auto** list = list_in_one_block<SDL_GamepadBinding*>(found.size(), found.size() * sizeof(SDL_GamepadBinding));
  if (!list) return nullptr;
  // The records start behind the pointers and their null terminator, so a single free releases
  // everything. With two bindings and 8-byte pointers, they begin at byte 24.
  auto* records = reinterpret_cast<SDL_GamepadBinding*>(list + found.size() + 1);
  for (std::size_t i = 0; i < found.size(); ++i) {
    records[i] = found[i];
    list[i] = &records[i];
  }
  if (count) *count = int(found.size());
  return list;
}
int SDL_GetNumGamepadTouchpads(SDL_Gamepad* pad) { return int(pad->touchpads.size()); }
int SDL_GetNumGamepadTouchpadFingers(SDL_Gamepad* pad, int touchpad) {
  return touchpad >= 0 && touchpad < int(pad->touchpads.size()) ? pad->touchpads[std::size_t(touchpad)].nfingers : 0;
}

namespace {

// Gives the first sensor of the type, or -1. The index is good for sensor_on as well.
int sensor_index(const SDL_Gamepad* pad, SDL_SensorType type) {
  for (std::size_t i = 0; i < pad->sensors.size(); ++i)
    if (pad->sensors[i].type == type) return int(i);
  return -1;
}

}  // namespace

bool SDL_GamepadHasSensor(SDL_Gamepad* pad, SDL_SensorType type) { return sensor_index(pad, type) >= 0; }
bool SDL_SetGamepadSensorEnabled(SDL_Gamepad* pad, SDL_SensorType type, bool enabled) {
  const int index = sensor_index(pad, type);
  if (index < 0) return layer::failed("That operation is not supported");
  // Nothing changes, so the program's callback is not called again.
  if (pad->sensor_on[std::size_t(index)] == enabled) return true;
  const auto& description = pad->description;
  // The callback isn't told which sensor is meant. If it refuses, the flag stays as it was;
  // without a callback the flag alone decides whether samples are kept.
  if (description.SetSensorsEnabled && !description.SetSensorsEnabled(description.userdata, enabled)) return false;
  pad->sensor_on[std::size_t(index)] = enabled;
  return true;
}
bool SDL_GamepadSensorEnabled(SDL_Gamepad* pad, SDL_SensorType type) {
  const int index = sensor_index(pad, type);
  return index >= 0 && pad->sensor_on[std::size_t(index)];
}
bool SDL_RumbleGamepad(SDL_Gamepad* pad, Uint16 low_frequency, Uint16 high_frequency, Uint32 milliseconds) {
  // A real pad's rumble goes to SDL 2 with its duration. The callback of a virtual pad takes no
  // duration, so only the two strengths reach it.
  if (auto* controller = layer::real_controller(pad->id))
    return layer::ok(sdl2::SDL_GameControllerRumble(controller, low_frequency, high_frequency, milliseconds));
  const auto& description = pad->description;
  if (!description.Rumble) return layer::failed("That operation is not supported");
  return description.Rumble(description.userdata, low_frequency, high_frequency);
}
bool SDL_SetGamepadLED(SDL_Gamepad* pad, Uint8 red, Uint8 green, Uint8 blue) {
  const auto& description = pad->description;
  if (!description.SetLED) return layer::failed("That operation is not supported");
  return description.SetLED(description.userdata, red, green, blue);
}
bool SDL_SendGamepadEffect(SDL_Gamepad* pad, const void* data, int size) {
  const auto& description = pad->description;
  if (!description.SendEffect) return layer::failed("That operation is not supported");
  // The bytes are passed on unread; their meaning is between the program and its callback.
  return description.SendEffect(description.userdata, data, size);
}
