// The panel of the combat cameras, as the rest of the program sees it.
#pragma once

union SDL_Event;

namespace zq {
struct FixedVec3;
}

namespace zq::app {

class Runtime;

bool metal_cinematic_available(const Runtime&);
bool metal_cinematic_visible(const Runtime&);
bool metal_cinematic_active(const Runtime&);                            // visible and not paused
bool metal_cinematic_contains(const Runtime&, const FixedVec3& point);  // what stands there may show in it

bool toggle_metal_cinematic(Runtime&);  // false when there is no panel; the status text says what happened
void poll_cinematic_panel(Runtime&);    // once a frame

bool take_cinematic_pointer_event(Runtime&, const SDL_Event&);
bool metal_cinematic_pointer(const Runtime&);  // the pointer is the docked panel's

}  // namespace zq::app
