// Pad motion: sticks, trackpads and the gyroscope move the pointer and the camera.
#pragma once

#include "app/controls/pad/pad-state.h"

struct SDL_GamepadSensorEvent;
struct SDL_GamepadTouchpadEvent;

namespace zq::app::pad_access {

// Each frame, in this order.
void configure_pointers(Runtime&);
void refresh_targets(Runtime&);
void tick_pointer(Runtime&, u64 elapsed_ns);

void take_touchpad(Runtime&, const SDL_GamepadTouchpadEvent& event);
void take_sensor(Runtime&, const SDL_GamepadSensorEvent& event);
void minimap(Runtime&, bool on);  // the left trackpad stands for the whole map meanwhile

}  // namespace zq::app::pad_access
