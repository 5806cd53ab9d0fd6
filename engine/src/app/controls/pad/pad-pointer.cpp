/*
 * Plays the mouse for the pad: moves and buttons become made SDL mouse events and go through the
 * program's own dispatch. The pad keeps its own pointer beside the game's, and sync_pointer brings
 * the two together before either is relied on. place_pointer is the way to move it, and
 * pointer_button counts who holds a mouse button and sends the press and the release. A press also
 * notes what the click is for, which the release then uses up as a latch.
 */
#include "app/controls/pad/pad-pointer.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/pad/open-pads.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/fingers/battlefield-gestures.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/hud-refresh.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "base/scoped-value.h"
#include "sim/match-runtime/match.h"

namespace zq::app::pad_access {
namespace {

namespace touch = touch_dispatch_access;
using touch_hud::ActionClass;

FramePoint game_pointer(const Runtime& runtime) { return {runtime.state.pointer_x, runtime.state.pointer_y}; }

FramePoint on_canvas(Runtime& runtime, FramePoint at) {
  const FramePoint size = input_frame_size(runtime);
  // Keeps a place from 0 to one less than the extent, so 1919 at most on a width of 1920. NaN
  // fails the comparison and becomes 0.
  const auto within = [](f32 value, f32 extent) { return value > 0 ? std::min(value, std::max(extent - 1, 0.0f)) : 0; };
  return {within(at.x, size.x), within(at.y, size.y)};
}

void send_mouse(Runtime& runtime, u32 type, u8 button, u8 clicks) {
  PadState& state = pad_state(runtime);
  SDL_Event event = made_mouse_event(type, pad_input_id, state.pointer.value_or(game_pointer(runtime)), button, clicks);
  u16& modifiers = touch_state(runtime).virtual_modifiers;
  const bool forced = type != SDL_EVENT_MOUSE_MOTION && pad_force_held(runtime);
  // Force acts as a held Ctrl key for button events, and the former modifiers are back once the
  // event is dispatched.
  const base::ScopedValue control{modifiers, static_cast<u16>(forced ? modifiers | SDL_KMOD_LCTRL : modifiers)};
  dispatch_made_event(runtime, event, state.running);
}

void send_motion(Runtime& runtime) {
  const PadMouse& mouse = pad_state(runtime).mouse;
  constexpr u8 left = 1, right = 4;
  // The pad's pointer must have a value here, so sync_pointer or place_pointer comes first. The
  // copy keeps the place even if the dispatch changes the pointer.
  const FramePoint at = *pad_state(runtime).pointer;
  send_mouse(runtime, SDL_EVENT_MOUSE_MOTION, (mouse.left_held ? left : 0) | (mouse.right_held ? right : 0), 0);
  // A dialog that takes the event tells nobody where the pointer is.
  runtime.state.pointer_x = at.x;
  runtime.state.pointer_y = at.y;
}

// A click that would just miss a unit hits it, and one that can't build is felt.
void aim_click(Runtime& runtime, FramePoint at, bool primary) {
  if (!placing_building(runtime)) {
    if (primary || touch::right_click_interface(runtime)) place_pointer(runtime, touch::fat_finger_point(runtime, at));
  } else if (primary) {
    const auto site = build_site_under(runtime, at.x, at.y);
    if (!site || !site->buildable) play_haptic(runtime, Haptic::refused);
  }
}

void press_mouse(Runtime& runtime, bool primary) {
  PadState& state = pad_state(runtime);
  const FramePoint at = sync_pointer(runtime);
  // Motion goes out before the press, so that what the lines below read as hovered belongs to this
  // place.
  send_motion(runtime);
  const bool on_field = in_match(runtime) && !hud_page(runtime).hovered && touch::on_open_battlefield(runtime, at);
  const bool on_build_button = pointer_on_build_button(runtime);
  if (on_field) aim_click(runtime, at, primary);
  if (!primary) {
    state.mouse.right_on_build_button = on_build_button;
    return send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_BUTTON_RIGHT, 1);
  }
  state.mouse.left_uses = on_build_button ? std::optional{ActionClass::build_button} : std::nullopt;
  if (on_field) {
    // Whether a click gives orders can depend on the modifiers, so they are brought up to date
    // before it is asked.
    refresh_pointer_modifiers(runtime);
    state.mouse.left_uses = touch::click_gives_orders(runtime) ? ActionClass::order : ActionClass::selection;
  }
  state.mouse.drag_felt = false;
  state.mouse.click_count = state.double_click.press(now_ms(runtime), *state.pointer, touch_px_per_point(runtime));
  send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_BUTTON_LEFT, state.mouse.click_count);
  // Who lets go of QUEUE or ADD before the click is over means it all the same.
  if (state.mouse.left_uses && touch_state(runtime).hud.latches.active(touch_hud::latch_for(*state.mouse.left_uses)))
    pointer_state(runtime).press.modifiers |= SDL_KMOD_SHIFT;
}

void release_mouse(Runtime& runtime, bool primary) {
  // A copy, so the use worked out for a box below holds for this release alone.
  PadMouse mouse = pad_state(runtime).mouse;
  sync_pointer(runtime);
  if (!primary) {
    send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_UP, SDL_BUTTON_RIGHT, 1);
    if (!mouse.right_on_build_button || !in_match(runtime)) return;
    play_haptic(runtime, Haptic::armed);
    return use_latch(runtime, ActionClass::build_button);
  }
  // A drag is asked about before the button goes up, while it still exists. Its box may have
  // another use than the click noted at the press.
  if (in_match(runtime) && !match_drag_is_click(runtime)) {
    mouse.left_uses = touch::box_gives_orders(runtime) ? ActionClass::order : ActionClass::selection;
  }
  send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_UP, SDL_BUTTON_LEFT, mouse.click_count);
  if (mouse.left_uses) use_latch(runtime, *mouse.left_uses);
}

}  // namespace

// The game's pointer wins when it is more than half a pixel away, as after a move of the real
// mouse. Less is taken as the same place and keeps the pad's fraction: 100.4 stays against 100 but
// gives way to 103.
FramePoint sync_pointer(Runtime& runtime) {
  auto& pointer = pad_state(runtime).pointer;
  const FramePoint game = game_pointer(runtime);
  if (!pointer && game == FramePoint{}) {  // nobody has moved it yet
    pointer = input_frame_size(runtime) * 0.5f;
    runtime.state.pointer_x = pointer->x;
    runtime.state.pointer_y = pointer->y;
  } else if (!pointer || std::max(std::abs(game.x - pointer->x), std::abs(game.y - pointer->y)) > 0.5f) {
    pointer = game;
  }
  return *(pointer = on_canvas(runtime, *pointer));
}

void place_pointer(Runtime& runtime, FramePoint at) {
  PadState& state = pad_state(runtime);
  at = on_canvas(runtime, at);
  // Nothing is sent when both pointers are there already, and last_move_ns stays as it was, so
  // feel_hover doesn't take it for a move.
  if (state.pointer == at && game_pointer(runtime) == at) return;
  state.pointer = at;
  state.last_move_ns = now_ns(runtime);
  touch_state(runtime).hover_point.reset();
  send_motion(runtime);
}

// A position is absolute and goes before the delta, which is added to the synced pointer.
void apply_step(Runtime& runtime, const PointerStep& step, bool with_feel) {
  if (step.position || step.delta != Vec2{})
    place_pointer(runtime, step.position.value_or(sync_pointer(runtime) + step.delta));
  if (with_feel && step.ticks > 0) play_pad_feel(runtime, Feel::pointer_tick);
}

void pointer_button(Runtime& runtime, bool primary, bool down) {
  PadMouse& mouse = pad_state(runtime).mouse;
  // Several pad buttons can hold the same mouse button: the first down presses, the last up
  // releases, and an up without a down does nothing. The count changes before the call, so the
  // motion sent with a press already shows the button as held.
  u8& holders = primary ? mouse.left_held : mouse.right_held;
  if (down && holders++ == 0) press_mouse(runtime, primary);
  if (!down && holders > 0 && --holders == 0) release_mouse(runtime, primary);
}

bool pointer_on_build_button(Runtime& runtime) {
  if (!in_match(runtime)) return false;
  const auto hovered = hud_page(runtime).hovered;
  return hovered && is_build_button(runtime, *hovered);
}

}  // namespace zq::app::pad_access
