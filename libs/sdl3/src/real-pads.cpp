// Real gamepads: each controller of SDL 2 feeds a virtual pad, which is what programs see of it.
#include <map>
#include <vector>

#include "layer.h"

namespace {

using Controller = sdl2::SDL_GameController;

// Pairs an open SDL 2 controller with the SDL 3 number of the virtual pad that stands for it.
struct RealPad {
  Controller* controller = nullptr;
  SDL_JoystickID id = 0;
};
// The key and RealPad::id come from different numberings. add() enters a pad and the Cleanup
// callback takes it out.
std::map<SDL_JoystickID, RealPad> real_pads;  // by their numbers in SDL 2

Controller* controller_of(void* user) { return static_cast<Controller*>(user); }

// Buttons, axes and sensors have the same numbers in both.
SDL_JoystickID attach(Controller* controller) {
  SDL_VirtualJoystickDesc description;
  SDL_INIT_INTERFACE(&description);
  description.vendor_id = sdl2::SDL_GameControllerGetVendor(controller);
  description.product_id = sdl2::SDL_GameControllerGetProduct(controller);
  description.name = sdl2::SDL_GameControllerName(controller);
  // All axes are declared, present or not, so axis numbers can be passed on unchanged.
  description.naxes = SDL_GAMEPAD_AXIS_COUNT;
  // Buttons are packed: the mask names those present and nbuttons counts them. With buttons 0, 1
  // and 6 the mask is 0x43 and the count 3. input_of() has to count in the same way.
  for (int button = 0; button < sdl2::SDL_CONTROLLER_BUTTON_MAX; ++button) {
    if (!sdl2::SDL_GameControllerHasButton(controller, sdl2::SDL_GameControllerButton(button))) continue;
    description.button_mask |= 1u << button;
    ++description.nbuttons;
  }
  std::vector<SDL_VirtualJoystickTouchpadDesc> touchpads;
  for (int i = 0; i < sdl2::SDL_GameControllerGetNumTouchpads(controller); ++i)
    touchpads.push_back({Uint16(sdl2::SDL_GameControllerGetNumTouchpadFingers(controller, i)), {}});
  // The description only points at the touchpads and the gyro, so both have to live until the pad
  // is attached.
  description.touchpads = touchpads.data();
  description.ntouchpads = Uint16(touchpads.size());
  const SDL_VirtualJoystickSensorDesc gyro{SDL_SENSOR_GYRO, 0};
  description.sensors = &gyro;
  // The answer is 0 or 1 and serves as the count, so the gyro is listed only where there is one.
  description.nsensors = sdl2::SDL_GameControllerHasSensor(controller, sdl2::SDL_SENSOR_GYRO);

  // The callbacks below get this pointer back as user.
  description.userdata = controller;
  description.SendEffect = [](void* user, const void* data, int size) {
    return layer::ok(sdl2::SDL_GameControllerSendEffect(controller_of(user), data, size));
  };
  description.SetSensorsEnabled = [](void* user, bool on) {
    return layer::ok(
        sdl2::SDL_GameControllerSetSensorEnabled(controller_of(user), sdl2::SDL_SENSOR_GYRO, sdl2::SDL_bool(on)));
  };
  description.Cleanup = [](void* user) {
    std::erase_if(real_pads, [user](const auto& pad) { return pad.second.controller == user; });
    // SDL 2 closes its controllers itself when that subsystem quits; closing one after that would
    // touch freed memory.
    if (sdl2::SDL_WasInit(SDL_INIT_GAMEPAD)) sdl2::SDL_GameControllerClose(controller_of(user));
  };
  return SDL_AttachVirtualJoystick(&description);
}

void add(int device) {
  // The device index shifts as controllers come and go; the instance number stays, so it is what
  // shows a controller that is already open.
  const auto number = SDL_JoystickID(sdl2::SDL_JoystickGetDeviceInstanceID(device));
  if (real_pads.contains(number)) return;
  if (Controller* controller = sdl2::SDL_GameControllerOpen(device))
    real_pads[number] = {controller, attach(controller)};
}

// The virtual pad has only the buttons that the real one has.
int input_of(const RealPad& pad, int button) {
  const auto has = [&pad](int one) {
    return sdl2::SDL_GameControllerHasButton(pad.controller, sdl2::SDL_GameControllerButton(one));
  };
  // Counts the present buttons before this one. With 0, 1 and 6 present, button 6 is input 2, and
  // button 3 gives -1.
  int input = 0;
  for (int before = 0; before < button; ++before) input += has(before);
  return has(button) ? input : -1;
}

void feed(const RealPad& pad, const sdl2::SDL_Event& event) {
  SDL_Joystick* joystick = SDL_OpenJoystick(pad.id);
  const auto& touch = event.ctouchpad;
  switch (event.type) {
    case sdl2::SDL_CONTROLLERDEVICEREMOVED:
      // This can run Cleanup, which closes the controller and erases its entry in real_pads.
      SDL_DetachVirtualJoystick(pad.id);
      break;
    case sdl2::SDL_CONTROLLERAXISMOTION: {
      // SDL 2 triggers go from 0 to 32767, while the virtual axis uses the full range: 0 becomes
      // -32768, 16384 becomes 0 and 32767 becomes 32766.
      const bool trigger = event.caxis.axis >= SDL_GAMEPAD_AXIS_LEFT_TRIGGER;  // it rests at the end of its axis
      SDL_SetJoystickVirtualAxis(joystick, event.caxis.axis,
                                 trigger ? Sint16(event.caxis.value * 2 - 32768) : event.caxis.value);
      break;
    }
    case sdl2::SDL_CONTROLLERBUTTONDOWN:
    case sdl2::SDL_CONTROLLERBUTTONUP:
      SDL_SetJoystickVirtualButton(joystick, input_of(pad, event.cbutton.button), event.cbutton.state != 0);
      break;
    case sdl2::SDL_CONTROLLERTOUCHPADDOWN:
    case sdl2::SDL_CONTROLLERTOUCHPADMOTION:
    case sdl2::SDL_CONTROLLERTOUCHPADUP:
      SDL_SetJoystickVirtualTouchpad(joystick, touch.touchpad, touch.finger,
                                     event.type != sdl2::SDL_CONTROLLERTOUCHPADUP, touch.x, touch.y, touch.pressure);
      break;
    case sdl2::SDL_CONTROLLERSENSORUPDATE:
      // Microseconds become nanoseconds; the 3 is one value for each direction in space.
      SDL_SendJoystickVirtualSensorData(joystick, SDL_SensorType(event.csensor.sensor),
                                        event.csensor.timestamp_us * 1000, event.csensor.data, 3);
      break;
    default:
      break;
  }
}

}  // namespace

namespace layer {

bool take_controller_event(const sdl2::SDL_Event& event) {
  // Relies on SDL 2 numbering its controller events in one unbroken range. False leaves the event
  // to the caller.
  if (event.type < sdl2::SDL_CONTROLLERAXISMOTION || event.type > sdl2::SDL_CONTROLLERSENSORUPDATE) return false;
  if (event.type == sdl2::SDL_CONTROLLERDEVICEADDED) {
    // Here which is a device index; in the other controller events it is the instance number, at
    // the same place in each struct.
    add(event.cdevice.which);
  } else if (const auto pad = real_pads.find(SDL_JoystickID(event.cdevice.which)); pad != real_pads.end()) {
    // Passes a copy, since a removal can erase the map's entry while feed() still uses its pad.
    feed(RealPad{pad->second}, event);
  }
  pump_gamepads();  // at once, or a short press would be over before anyone is told
  return true;
}

SDL_GamepadType type_of_controller(sdl2::SDL_GameController* controller) {
  constexpr std::pair<sdl2::SDL_GameControllerType, SDL_GamepadType> types[] = {
      {sdl2::SDL_CONTROLLER_TYPE_XBOX360, SDL_GAMEPAD_TYPE_XBOX360},
      {sdl2::SDL_CONTROLLER_TYPE_XBOXONE, SDL_GAMEPAD_TYPE_XBOXONE},
      {sdl2::SDL_CONTROLLER_TYPE_PS3, SDL_GAMEPAD_TYPE_PS3},
      {sdl2::SDL_CONTROLLER_TYPE_PS4, SDL_GAMEPAD_TYPE_PS4},
      {sdl2::SDL_CONTROLLER_TYPE_PS5, SDL_GAMEPAD_TYPE_PS5},
      {sdl2::SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_PRO, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO},
      {sdl2::SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_LEFT, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_LEFT},
      {sdl2::SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_RIGHT, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_RIGHT},
      {sdl2::SDL_CONTROLLER_TYPE_NINTENDO_SWITCH_JOYCON_PAIR, SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_PAIR}};
  const auto old_type = sdl2::SDL_GameControllerGetType(controller);
  // A type that is not in the table ends up as STANDARD.
  for (const auto& [old, type] : types)
    if (old == old_type) return type;
  return SDL_GAMEPAD_TYPE_STANDARD;
}

// The map is keyed by SDL 2's numbers, so an SDL 3 number needs a search. Null means that no real
// controller feeds this pad.
sdl2::SDL_GameController* real_controller(SDL_JoystickID id) {
  for (const auto& [number, pad] : real_pads)
    if (pad.id == id) return pad.controller;
  return nullptr;
}

}  // namespace layer
