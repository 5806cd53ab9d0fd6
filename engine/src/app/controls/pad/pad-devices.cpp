/*
 * Takes the gamepad events of SDL and does the work of the pad in each frame. take_pad_event finds
 * the open pad that an event belongs to and passes its sticks, triggers, buttons, touchpads and
 * sensors on. All pads share one state for buttons and sticks; the pad that was used last is the
 * active one, and touchpads and sensors are heard from it alone. tick_pad first makes up for
 * events that were lost, then moves holds, pointer and rings on, and writes what the HUD shows at
 * the end. The remaining functions answer questions about that state or play a haptic.
 */
#include "app/controls/pad/pad-devices.h"

#include <SDL3/SDL.h>
#include <SDL3/SDL_gamepad.h>

#include <algorithm>

#include "app/controls/pad/open-pads.h"
#include "app/controls/pad/pad-actions.h"
#include "app/controls/pad/pad-buttons.h"
#include "app/controls/pad/pad-motion.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/pad/pad-rings.h"
#include "app/controls/touch/finger-dispatch.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/screens/settings/apply-settings.h"
#include "base/enum-rows.h"
#include "base/measures.h"
#include "base/scoped-value.h"

namespace zq::app {
namespace {

using namespace pad_access;

// The last three mean this on a Steam Deck only.
PadButton button_of(u8 button, PadType type) {
  using enum PadButton;
  // SDL's button number is the index into this table, so a row must stand at its own number; the
  // assertion below holds the order.
  constexpr base::EnumRow<SDL_GamepadButton, PadButton> buttons[] = {{SDL_GAMEPAD_BUTTON_SOUTH, south},
                                                                     {SDL_GAMEPAD_BUTTON_EAST, east},
                                                                     {SDL_GAMEPAD_BUTTON_WEST, west},
                                                                     {SDL_GAMEPAD_BUTTON_NORTH, north},
                                                                     {SDL_GAMEPAD_BUTTON_BACK, back},
                                                                     {SDL_GAMEPAD_BUTTON_GUIDE, none},
                                                                     {SDL_GAMEPAD_BUTTON_START, start},
                                                                     {SDL_GAMEPAD_BUTTON_LEFT_STICK, l3},
                                                                     {SDL_GAMEPAD_BUTTON_RIGHT_STICK, r3},
                                                                     {SDL_GAMEPAD_BUTTON_LEFT_SHOULDER, l1},
                                                                     {SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER, r1},
                                                                     {SDL_GAMEPAD_BUTTON_DPAD_UP, dpad_up},
                                                                     {SDL_GAMEPAD_BUTTON_DPAD_DOWN, dpad_down},
                                                                     {SDL_GAMEPAD_BUTTON_DPAD_LEFT, dpad_left},
                                                                     {SDL_GAMEPAD_BUTTON_DPAD_RIGHT, dpad_right},
                                                                     {SDL_GAMEPAD_BUTTON_MISC1, none},
                                                                     {SDL_GAMEPAD_BUTTON_RIGHT_PADDLE1, r4},
                                                                     {SDL_GAMEPAD_BUTTON_LEFT_PADDLE1, l4},
                                                                     {SDL_GAMEPAD_BUTTON_RIGHT_PADDLE2, r5},
                                                                     {SDL_GAMEPAD_BUTTON_LEFT_PADDLE2, l5},
                                                                     {SDL_GAMEPAD_BUTTON_TOUCHPAD, left_trackpad},
                                                                     {SDL_GAMEPAD_BUTTON_MISC2, right_trackpad},
                                                                     {SDL_GAMEPAD_BUTTON_MISC3, left_stick_touch},
                                                                     {SDL_GAMEPAD_BUTTON_MISC4, right_stick_touch}};
  static_assert(base::rows_in_order(buttons));
  // A Steam Deck knows all 24 rows and other pads the first 21, so button 21 is the right trackpad
  // on the one and nothing on the others. The added zero only turns the enum into a size.
  const std::size_t known =
      type == PadType::steam_deck ? std::size(buttons) : SDL_GAMEPAD_BUTTON_MISC2 + std::size_t{0};
  return button < known ? buttons[button].said : none;
}

f32 axis_of(const OpenPad& pad, SDL_GamepadAxis axis) {
  // The range of SDL is not even: -32768 / 32767 is a little below -1 and is cut to -1.
  return std::max(SDL_GetGamepadAxis(pad.gamepad, axis) / 32767.0f, -1.0f);
}

// The left stick is at index 0 and the right one at 1, which take_axis counts on.
std::array<Vec2, 2> sticks_of(const OpenPad& pad) {
  return {Vec2{axis_of(pad, SDL_GAMEPAD_AXIS_LEFTX), axis_of(pad, SDL_GAMEPAD_AXIS_LEFTY)},
          Vec2{axis_of(pad, SDL_GAMEPAD_AXIS_RIGHTX), axis_of(pad, SDL_GAMEPAD_AXIS_RIGHTY)}};
}

// The sticks are those of the pad that was used last.
void note_input(Runtime& runtime, const OpenPad& pad) {
  PadState& state = pad_state(runtime);
  state.input_seen = true;
  // This must come before active_pad is set, or the pad would always seem to be the active one
  // already. The sticks are read from the device because earlier moves of a pad that was not
  // active were not kept.
  if (active_pad(runtime.pad.get()) != &pad) state.sticks = sticks_of(pad);
  state.active_pad = pad.id;
}

// Steam Input sends the grips of a pad as the keys F13 to F16.
bool take_grip_key(Runtime& runtime, const SDL_KeyboardEvent& key, bool& running) {
  constexpr std::pair<SDL_Keycode, PadButton> grips[] = {
      {SDLK_F13, PadButton::r4}, {SDLK_F14, PadButton::r5}, {SDLK_F15, PadButton::l4}, {SDLK_F16, PadButton::l5}};
  const auto* grip = std::ranges::find(grips, key.key, &std::pair<SDL_Keycode, PadButton>::first);
  // Without an active pad the key is not taken, and F13 to F16 stay ordinary keys.
  const OpenPad* pad = grip != std::end(grips) ? active_pad(runtime.pad.get()) : nullptr;
  if (!pad) return false;
  pad_state(runtime).grip_keys_seen = true;
  // Key repeat is swallowed: the grip is down already, and its hold is timed by advance_holds.
  if (key.repeat) return true;
  const base::ScopedValue flag{pad_state(runtime).running, &running};
  const bool down = key.type == SDL_EVENT_KEY_DOWN;
  if (down) note_input(runtime, *pad);
  take_button(runtime, grip->second, down);
  return true;
}

void take_axis(Runtime& runtime, const OpenPad& pad, const SDL_GamepadAxisEvent& event) {
  PadState& state = pad_state(runtime);
  const f32 value = std::max(event.value / 32767.0f, -1.0f);
  if (event.axis <= SDL_GAMEPAD_AXIS_RIGHTY) {
    // Half of the axis number gives the stick and its remainder the direction: axis 3, the right
    // stick's Y, gives stick 1 and y. For a pad that is not active the other direction comes from
    // the device.
    Vec2 moved = (active_pad(runtime.pad.get()) == &pad ? state.sticks : sticks_of(pad))[event.axis / 2];
    (event.axis % 2 ? moved.y : moved.x) = value;
    // Only a real deflection makes a pad the active one, so a stick that trembles at rest does not
    // take over from the pad in use.
    if (stick_deflection(moved) > 0) note_input(runtime, pad);
    // This is asked again because note_input may just have made the pad active. It has then read
    // the sticks itself, and the value of the event goes on top.
    if (active_pad(runtime.pad.get()) == &pad) state.sticks[event.axis / 2] = moved;
  } else if (event.axis <= SDL_GAMEPAD_AXIS_RIGHT_TRIGGER) {
    const bool right = event.axis == SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, was_down = state.triggers[right].down();
    // A trigger sends many values on its way, but only the change between up and down counts as a
    // button.
    if (state.triggers[right].update(value) == was_down) return;
    if (!was_down) note_input(runtime, pad);
    take_button(runtime, right ? PadButton::r2 : PadButton::l2, !was_down);
  }
}

void take_event_of(Runtime& runtime, OpenPad& pad, const SDL_Event& event) {
  // SDL lets go of all buttons of a pad that is gone, which the player has not done.
  if (!SDL_GamepadConnected(pad.gamepad)) return close_pad(runtime, pad.id);
  switch (event.type) {
    case SDL_EVENT_GAMEPAD_AXIS_MOTION:
      return take_axis(runtime, pad, event.gaxis);
    case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
    case SDL_EVENT_GAMEPAD_BUTTON_UP:
      if (const PadButton button = button_of(event.gbutton.button, pad.traits.type); button != PadButton::none) {
        // Only a press makes a pad the active one. A release is passed on from any pad, so that no
        // button stays down.
        if (event.type == SDL_EVENT_GAMEPAD_BUTTON_DOWN) note_input(runtime, pad);
        take_button(runtime, button, event.type == SDL_EVENT_GAMEPAD_BUTTON_DOWN);
      }
      return;
    case SDL_EVENT_GAMEPAD_TOUCHPAD_DOWN:
      // A finger that comes down makes the pad active; moves and lifts count only if it is so
      // already.
      note_input(runtime, pad);
      [[fallthrough]];
    case SDL_EVENT_GAMEPAD_TOUCHPAD_MOTION:
    case SDL_EVENT_GAMEPAD_TOUCHPAD_UP:
      if (active_pad(runtime.pad.get()) == &pad) take_touchpad(runtime, event.gtouchpad);
      return;
    case SDL_EVENT_GAMEPAD_SENSOR_UPDATE:
      if (active_pad(runtime.pad.get()) == &pad) take_sensor(runtime, event.gsensor);
      return;
    case SDL_EVENT_GAMEPAD_REMOVED:
      return close_pad(runtime, pad.id);
    case SDL_EVENT_GAMEPAD_REMAPPED:
    case SDL_EVENT_GAMEPAD_STEAM_HANDLE_UPDATED:
      // A new mapping or Steam handle can change the type, the grips or the way through Steam
      // Input.
      return read_traits(pad);
    default:
      return;
  }
}

// What told of a stick or a trigger may have been dropped with other events.
void read_axes(Runtime& runtime) {
  const OpenPad* pad = active_pad(runtime.pad.get());
  if (!pad) return;
  PadState& state = pad_state(runtime);
  state.sticks = sticks_of(*pad);
  // The result is left unused on purpose: a trigger that is held through a change of screen
  // becomes known as down without pressing anything, and acts again only after it has come up.
  state.triggers[0].update(axis_of(*pad, SDL_GAMEPAD_AXIS_LEFT_TRIGGER));
  state.triggers[1].update(axis_of(*pad, SDL_GAMEPAD_AXIS_RIGHT_TRIGGER));
}

// A loading screen or a movie throws events away, and with them the news that a button has come up. Its next press
// would do nothing, nor would any click while it seems to hold the mouse's. The grips have no part in menus.
void forget_lost_releases(Runtime& runtime) {
  if (SDL_HasEvent(SDL_EVENT_GAMEPAD_BUTTON_UP)) return;  // it is only late
  PadState& state = pad_state(runtime);
  // The loop covers buttons 0 to 14, up to the D-pad, for which the table is the same on all pads.
  for (u8 button = 0; button < SDL_GAMEPAD_BUTTON_MISC1; ++button) {
    // One pad that holds the button is enough, since the state does not tell whose press it was.
    const bool held = std::ranges::any_of(state.pads, [button](const OpenPad& pad) {
      return pad.gamepad && SDL_GetGamepadButton(pad.gamepad, static_cast<SDL_GamepadButton>(button));
    });
    // One lost release clears everything that is held, so there is no need to look further.
    if (!held && state[button_of(button, PadType::unknown)].down) return forget_held(runtime, true);
  }
}

void write_look(Runtime& runtime) {
  PadState& state = pad_state(runtime);
  touch_hud::HudState& hud = touch_state(runtime).hud;
  const Prompts prompts = pad_settings(runtime).prompts;
  // The look is built from nothing in each frame, so whatever is not set below is off.
  touch_hud::PadLook& look = hud.pad = {};
  look.hud = !touch_controls_active(runtime);
  look.badges = prompts_shown(prompts);
  look.glyphs = glyph_style_for(prompts, traits(runtime.pad.get()).type);
  look.map = map_context(runtime);
  look.force_shown = !look.map.no_grips;
  look.force_active = pad_force_held(runtime);
  look.groups_layer = in_match(runtime) && action_held(state, Action::groups_layer);
  look.over_build_button = pointer_on_build_button(runtime);
  // The group ring is shown only with two trackpads; other pads keep the layer without it.
  if (look.groups_layer && look.map.two_trackpads) {
    look.group_ring_shown = true;
    look.group_ring = make_group_ring(touch_viewport(runtime));
    look.group_ring.aimed = state.group_pick;
  }
  for (const HeldButton& button : state.buttons) {
    if (button.binding.action != Action::self_destruct) continue;
    look.hold_progress = button.hold.progress(now_ms(runtime), self_destruct_hold_ms);
    // The progress is shown at the pointer, and only while a button with self-destruct is held.
    look.hold_at = rounded(sync_pointer(runtime));
  }
  write_ring_look(runtime, look);
  if (hud.sheet != touch_hud::Sheet::select) hud.sheet_focus.reset();
}

}  // namespace

// True means that the event is used up. Grip keys are asked about first, since they arrive as
// keyboard events outside the range of pads.
bool take_pad_event(Runtime& runtime, const SDL_Event& event, bool& running) {
  if (event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP) {
    return take_grip_key(runtime, event.key, running);
  }
  if (event.type < SDL_EVENT_JOYSTICK_AXIS_MOTION || event.type >= SDL_EVENT_FINGER_DOWN) return false;
  if (event.type < SDL_EVENT_GAMEPAD_AXIS_MOTION) return true;  // a pad tells it all once more as a joystick
  const base::ScopedValue flag{pad_state(runtime).running, &running};
  if (event.type == SDL_EVENT_GAMEPAD_ADDED) open_pad(runtime, event.gdevice.which);
  // The id is at the same place in all gamepad events, so gdevice can be read whatever the type. A
  // pad that was added just above is found here, too.
  if (OpenPad* pad = find_pad(pad_state(runtime), event.gdevice.which)) take_event_of(runtime, *pad, event);
  return true;
}

void tick_pad(Runtime& runtime) {
  // The event that told of a pad, or of its end, may have been dropped with a change of the screen.
  if (!active_pad(runtime.pad.get()) && SDL_WasInit(SDL_INIT_GAMEPAD) && SDL_HasGamepad()) open_present_pads(runtime);
  if (!runtime.pad) return;
  const u64 now = now_ns(runtime), last = std::exchange(pad_state(runtime).last_tick, now);
  // The first tick, or a clock that did not move on, counts as 0, and a long pause as 100 ms at
  // most: after 250 ms the pointer moves as if 100 had passed, and does not leap.
  const u64 elapsed = last != 0 && last < now ? std::min(now - last, 100 * ns_in_ms) : 0;
  for (const OpenPad& pad : pad_state(runtime).pads) {
    // Closing empties the slot where it is, so the loop can go on over the same pads.
    if (pad.gamepad && !SDL_GamepadConnected(pad.gamepad)) close_pad(runtime, pad.id);
  }
  sync_sensors(runtime);
  if (!pad_used(runtime)) return;
  // Lost releases are dealt with before the holds advance, or a button that came up long ago could
  // still reach its hold.
  forget_lost_releases(runtime);
  configure_pointers(runtime);
  refresh_targets(runtime);
  advance_holds(runtime);
  tick_pointer(runtime, elapsed);
  refresh_rings(runtime);
  aim_ring(runtime);
  // noting_placement sets this flag, and it must not outlast the building, or the next one would
  // follow the pointer even when a finger places it.
  if (!placing_building(runtime)) touch_state(runtime).placement_with_pointer = false;
  write_look(runtime);
}

void pad_screen_changed(Runtime& runtime) {
  if (!runtime.pad) return;
  // With false a mouse press in the match lives on. The axes are read afterwards, since
  // forget_held leaves sticks and triggers as they were.
  forget_held(runtime, false);
  read_axes(runtime);
}

bool pad_used(const Runtime& runtime) {
  const PadState* state = runtime.pad.get();
  // A pad that is only plugged in does not count until it has given input, unless its use is
  // forced.
  return state && (state->input_seen || state->forced_used);
}

bool pad_force_held(const Runtime& runtime) {
  // The force of the touch HUD counts as well, so this can be true without a pad.
  return (runtime.pad && runtime.pad.get()->force_held) || (runtime.touch && runtime.touch.get()->hud.force_held);
}

bool pad_moved_pointer(const PadState* pad, const RunState& state) {
  // The places must be exactly equal, so any other move of the pointer since then makes this
  // false.
  return pad && pad->pointer == Vec2{state.pointer_x, state.pointer_y};
}

bool pad_steam_input(PadState* pad) { return traits(pad).steam_input; }

bool pad_input_held(const PadState* state) {
  if (!state) return false;
  // A trackpad is busy while a finger is on it and also while its pointer still glides after the
  // finger has left. Triggers need no test of their own, as they are among the buttons.
  const auto busy = [](const PadPointer& pad) { return pad.touched() || pad.gliding(); };
  return std::ranges::any_of(state->buttons, &HeldButton::down) ||
         std::ranges::any_of(state->sticks, [](Vec2 at) { return stick_deflection(at) > 0; }) ||
         busy(state->left_pad) || busy(state->right_pad) || state->ring.kind != PadRing::Kind::none;
}

void play_pad_haptic(Runtime& runtime, Haptic haptic) {
  constexpr base::EnumRow<Haptic, Feel> feels[] = {{Haptic::tap, Feel::confirm},
                                                   {Haptic::drag, Feel::drag},
                                                   {Haptic::refused, Feel::refuse},
                                                   {Haptic::armed, Feel::hud_hold}};
  // The order of the rows is checked when compiling, so a new Haptic in the middle needs its row
  // at the same place.
  static_assert(base::rows_in_order(feels));
  play_pad_feel(runtime, base::said_of(feels, haptic));
}

}  // namespace zq::app
