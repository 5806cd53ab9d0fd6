/*
 * Answers what the rest of the pad code asks about the gamepads: which one is in use, what is held
 * on it, what the player has set and what the time is. The answers are worked out anew from the
 * shared pad state and the engine settings at each call, so a changed setting counts at once.
 * Buttons are judged by the binding stored with them, and left-handed play swaps sides here, so
 * callers can speak of left and right as the player means them.
 */
#include "app/controls/pad/pad-state.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/touch/fingers/gadget-search.h"
#include "app/core/runtime/runtime.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/settings/apply-settings.h"
#include "base/measures.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {

u32 DirectionRepeat::steps(FramePoint wanted, u64 now_ms) {
  // The direction is stored even when it is the middle, so a second push the same way counts as a
  // new press and not as a repeat.
  const bool same = std::exchange(direction, wanted) == wanted;
  if (wanted == FramePoint{}) return 0;
  return same ? repeat.advance(now_ms) : repeat.press(now_ms);
}

PadState::~PadState() {
  for (const OpenPad& pad : pads) {
    // SDL may have shut its gamepads down before this state goes, and a gamepad must not be closed
    // after that.
    if (pad.gamepad && SDL_WasInit(SDL_INIT_GAMEPAD)) SDL_CloseGamepad(pad.gamepad);
  }
}

PadState& pad_state(Runtime& runtime) { return runtime.pad.make(); }

pad_controls::PadSettings pad_settings(Runtime& runtime) {
  using namespace pad_controls;
  const auto& chosen = engine_settings(runtime);
  // Compares as i64, so a stored -5 becomes the lowest value and doesn't wrap to a huge unsigned
  // one.
  const auto within = [](i32 value, u32 lowest, u32 highest) {
    return static_cast<u32>(std::clamp<i64>(value, lowest, highest));
  };
  return {.scheme = chosen.pad_scheme,
          .right_trackpad = chosen.pad_right_trackpad,
          .pointer_speed = within(chosen.pad_pointer_speed, lowest_pointer_speed, highest_pointer_speed),
          .acceleration = chosen.pad_acceleration,
          .glide = chosen.pad_glide,
          .right_stick = chosen.pad_right_stick,
          .magnetism = chosen.pad_magnetism,
          .gyro = chosen.pad_gyro,
          .gyro_speed = within(chosen.pad_gyro_speed, lowest_gyro_speed, highest_gyro_speed),
          .haptics = chosen.pad_haptics,
          .prompts = chosen.pad_prompts,
          .left_handed = chosen.pad_left_handed,
          .hold_ms = touch_dispatch_access::hold_delay_ms(chosen)};
}

namespace pad_access {

u64 now_ns(Runtime& runtime) {
  // Pad timing reads the clock through here, so a fixed time steers holds and repeats alike.
  const auto fixed = pad_state(runtime).clock_override;
  return fixed ? *fixed : SDL_GetTicksNS();
}

u64 now_ms(Runtime& runtime) { return now_ns(runtime) / ns_in_ms; }

OpenPad* active_pad(PadState* state) {
  if (!state) return nullptr;
  OpenPad* found = nullptr;
  for (OpenPad& pad : state->pads) {
    // The first open pad is a fallback that the active one replaces: with pads 7 and 9 open and 9
    // active, 7 is found first and then 9. If the active pad has gone, 7 stays.
    if (pad.id != 0 && (!found || pad.id == state->active_pad)) found = &pad;
  }
  return found;
}

PadTraits traits(PadState* state) {
  const OpenPad* pad = active_pad(state);
  return pad ? pad->traits : PadTraits{};
}

MapContext map_context(Runtime& runtime) {
  const auto& chosen = app::engine_settings(runtime);
  const PadTraits pad = traits(runtime.pad.get());
  // Grips count as missing only while the pad reports none and no grip key has been seen either.
  return {effective_scheme(chosen.pad_scheme, pad), !pad.grips && !pad_state(runtime).grip_keys_seen, pad.touchpads > 1,
          chosen.pad_left_handed};
}

bool in_match(Runtime& runtime) {
  return touch_dispatch_access::in_match(runtime) && !match_menu_shown(runtime) && !outcome_title_shown(runtime) &&
         !touch_dispatch_access::dialog_takes_input(runtime);
}

Layer layer(Runtime& runtime) {
  const touch_hud::HudState& hud = touch_state(runtime).hud;
  return layer_for({in_match(runtime), action_held(pad_state(runtime), Action::groups_layer),
                    action_held(pad_state(runtime), Action::game_layer),
                    action_held(pad_state(runtime), Action::force_layer), hud.radial_open, hud.build_ring_open,
                    hud.sheet == touch_hud::Sheet::select});
}

bool action_held(PadState& pad, Action action) {
  // Several buttons may share an action, and one that is down is enough.
  return std::ranges::any_of(
      pad.buttons, [action](const HeldButton& button) { return button.down && button.binding.action == action; });
}

PadButton physical(const ui::engine_settings::EngineSettings& settings, PadButton button) {
  return settings.pad_left_handed ? mirrored(button) : button;
}

Vec2 stick(PadState& pad, const ui::engine_settings::EngineSettings& settings, Side side) {
  // Index 0 is left and 1 is right. For the right side this gives 1, or 0 for a left-handed
  // player.
  return pad.sticks[(side == Side::right) != settings.pad_left_handed];
}

bool stick_is_pointer(Runtime& runtime) {
  // In the sticks scheme this holds whatever the setting for the right stick says.
  return map_context(runtime).scheme == Scheme::sticks ||
         app::engine_settings(runtime).pad_right_stick == ui::engine_settings::RightStick::pointer;
}

}  // namespace pad_access
}  // namespace zq::app
