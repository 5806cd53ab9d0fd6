// What fingers and gamepads do in place of a keyboard: hold its modifiers, and move the camera.
#pragma once

#include "app/core/services/platform-hooks.h"
#include "base/numbers.h"

union SDL_Event;
namespace zq::ui::touch_hud {
enum class ActionClass : u8;
}

namespace zq::app {

class Runtime;

// Each use but that of keys has a latch of its own, which counts as Shift. FORCE is Control for selections and orders.
enum class ModifierUse : u8 { keys, selection, order, build };

// SDL's bits of the modifier keys that are held.
u16 input_modifiers(Runtime&, ModifierUse use = ModifierUse::keys);
bool shift_held(Runtime&, ModifierUse use);  // the key, or the latch of that use
bool virtual_shift(const Runtime&, ModifierUse use);
void refresh_pointer_modifiers(Runtime&);                     // of the match, after a latch or FORCE has changed
void use_latch(Runtime&, ui::touch_hud::ActionClass action);  // after an action that it may have served

// The keyboards of tablets lack Escape, Pause and the function keys; the Command key makes them of others.
void remap_command_key(Runtime&, SDL_Event&);

// In pixels of the canvas, and at once.
void pan_match_camera_by(Runtime&, f32 dx, f32 dy);
void zoom_match_about(Runtime&, f32 factor, f32 x, f32 y);

void play_haptic(Runtime&, Haptic haptic);

namespace touch_dispatch_access {

void step_inertia(Runtime&, u64 elapsed_ns);      // a camera that was flung comes to rest
void step_auto_scroll(Runtime&, u64 elapsed_ns);  // while a box or a building is dragged to an edge

}  // namespace touch_dispatch_access
}  // namespace zq::app
