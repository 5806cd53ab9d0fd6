/*
 * Builds SDL mouse and key events by hand and sends them through the same dispatch as real ones,
 * so that screens need no second way of input. Two paths go round that dispatch: press_match_key()
 * hands its key straight to the match's hotkeys, and move_pointer() sets the pointer and the hover
 * without any event.
 */
#include "app/controls/touch/made-input.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/input/dispatch.h"
#include "app/controls/input/match-hotkeys.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-hud.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "base/scoped-value.h"
#include "ui/controls/keyboard-profile.h"

namespace zq::app {
namespace {

// The game knows some of its keys by their place, too. On the player's keyboard other ones may lie there.
SDL_Scancode place_of(u32 key) {
  // The game's own table of commands comes first, and only a key it lacks is looked up in the
  // current layout. Plus is taken as the equals key, which bears it on a US keyboard.
  const auto own = std::ranges::find(kry::controls::commands(), key, &kry::controls::Command::keycode);
  if (own != kry::controls::commands().end()) return own->scancode;
  return key == SDLK_PLUS ? SDL_SCANCODE_EQUALS : SDL_GetScancodeFromKey(key, nullptr);
}

}  // namespace

void dispatch_made_event(Runtime& runtime, SDL_Event& event, bool* running) {
  bool goes_on = true;
  dispatch_event(runtime, event, running ? *running : goes_on);
  // Without a caller's flag, a wish to end the program would be lost with the local one, so it is
  // carried over into the state.
  if (!goes_on) runtime.state.quit = true;
}

SDL_Event made_mouse_event(u32 type, u32 mouse, FramePoint at, u8 button, u8 clicks) {
  SDL_Event event{};
  event.type = type;
  event.common.timestamp = SDL_GetTicksNS();
  if (type == SDL_EVENT_MOUSE_MOTION) {
    event.motion.which = mouse;
    // For a motion the parameter is the mask of held buttons, and `clicks` goes unused.
    event.motion.state = button;
    event.motion.x = at.x;
    event.motion.y = at.y;
    return event;
  }
  event.button.which = mouse;
  event.button.button = button;
  event.button.down = type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  event.button.clicks = clicks;
  event.button.x = at.x;
  event.button.y = at.y;
  return event;
}

SDL_Event made_key_event(u32 key, u16 modifiers, bool down) {
  SDL_Event event{};
  event.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
  event.common.timestamp = SDL_GetTicksNS();
  event.key.scancode = place_of(key);
  event.key.key = key;
  event.key.mod = modifiers;
  event.key.down = down;
  return event;
}

void press_match_key(Runtime& runtime, u32 key, u16 modifiers) {
  // The modifiers go into the event and into the touch state, so that a handler finds them in
  // either place. No key-up follows.
  const base::ScopedValue held{touch_state(runtime).virtual_modifiers, modifiers};
  handle_match_hotkey(runtime, made_key_event(key, modifiers, true).key);
}

namespace touch_dispatch_access {

void send_mouse(Runtime& runtime, u32 type, FramePoint at, u8 clicks) {
  // A motion is sent as if no button were held.
  const u8 button = type == SDL_EVENT_MOUSE_MOTION ? 0 : SDL_BUTTON_LEFT;
  SDL_Event event = made_mouse_event(type, SDL_TOUCH_MOUSEID, at, button, clicks);
  dispatch_made_event(runtime, event, touch_state(runtime).running_flag);
}

void send_click(Runtime& runtime, FramePoint at, u8 clicks) {
  // The motion goes first, so that whatever lies under the place knows of the pointer before the
  // press arrives.
  for (const u32 type : {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
    send_mouse(runtime, type, at, clicks);
  }
}

void move_pointer(Runtime& runtime, FramePoint to) {
  update_pointer(runtime, to.x, to.y);
  update_match_pointer(runtime, to.x, to.y);
  hover_match_hud(runtime, to.x, to.y);
}

}  // namespace touch_dispatch_access
}  // namespace zq::app
