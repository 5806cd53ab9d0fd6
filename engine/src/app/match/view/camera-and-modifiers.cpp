/*
 * Gathers Shift and Ctrl from keyboard, touch latches and pad into one set of modifier bits, and
 * moves the match camera by pans, zooms, glides and scrolling at the edge. The glide and the edge
 * scroll are stepped with the time elapsed, and both end in the same pan. Panning and zooming
 * share a remainder kept in the touch state, so that movement smaller than a map pixel adds up and
 * isn't lost. A pan that meets the map's edge also stops the glide on that axis.
 */
#include "app/match/view/camera-and-modifiers.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>

#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/made-input.h"
#include "app/core/clocks/frame-pacer.h"
#include "app/core/runtime/runtime.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/apply-settings.h"
#include "base/measures.h"
#include "ui/controls/keyboard-profile.h"
#include "ui/engine-settings/settings.h"
#include "view/world-view.h"

namespace zq::app {

using touch_dispatch_access::in_match;

// An event's own modifiers, when set, are used instead of the live keyboard state. What touch and
// pad hold is only added on top, so it can't take a held key away.
u16 input_modifiers(Runtime& runtime, ModifierUse use) {
  u16 modifiers = kry::controls::effective_modifiers(runtime.state.event_modifiers.value_or(SDL_GetModState()));
  if (const TouchState* touch = runtime.touch.get()) modifiers |= touch->virtual_modifiers;
  if (virtual_shift(runtime, use)) modifiers |= SDL_KMOD_LSHIFT;
  if ((use == ModifierUse::selection || use == ModifierUse::order) && pad_force_held(runtime)) {
    modifiers |= SDL_KMOD_LCTRL;
  }
  return modifiers;
}

bool shift_held(Runtime& runtime, ModifierUse use) { return (input_modifiers(runtime, use) & SDL_KMOD_SHIFT) != 0; }

// Each use has a latch of its own: `add` for selecting, `queue` for orders and `times_five` for
// the rest. Plain keys heed no latch.
bool virtual_shift(const Runtime& runtime, ModifierUse use) {
  using enum touch_hud::Latch;
  const TouchState* touch = runtime.touch.get();
  if (!touch || use == ModifierUse::keys) return false;
  return touch->hud.latches.active(use == ModifierUse::selection ? add
                                   : use == ModifierUse::order   ? queue
                                                                 : times_five);
}

void refresh_pointer_modifiers(Runtime& runtime) {
  if (!in_match(runtime) || match_menu_shown(runtime) || outcome_title_shown(runtime)) return;
  const u16 modifiers = input_modifiers(runtime, ModifierUse::order);
  u8& held = runtime.view->key_state;
  // Only the Shift and Ctrl bits are renewed; the other bits of `key_state` stay.
  held &= static_cast<u8>(~(held_shift | held_control));
  if (modifiers & SDL_KMOD_SHIFT) held |= held_shift;
  if (modifiers & SDL_KMOD_CTRL) held |= held_control;
}

void use_latch(Runtime& runtime, touch_hud::ActionClass action) {
  touch_state(runtime).hud.latches.used(action, engine_settings(runtime).touch_latches);
  refresh_pointer_modifiers(runtime);
}

void remap_command_key(Runtime& runtime, SDL_Event& event) {
  static constexpr struct {
    SDL_Keycode key, replacement;
    SDL_Scancode place;
  } alternates[] = {{SDLK_PERIOD, SDLK_ESCAPE, SDL_SCANCODE_ESCAPE},
                    {SDLK_1, SDLK_F1, SDL_SCANCODE_F1},
                    {SDLK_2, SDLK_F2, SDL_SCANCODE_F2},
                    {SDLK_3, SDLK_F3, SDL_SCANCODE_F3},
                    {SDLK_4, SDLK_F4, SDL_SCANCODE_F4},
                    {SDLK_P, SDLK_PAUSE, SDL_SCANCODE_PAUSE}};
  // Releases are changed as well as presses, so that the replacement key doesn't seem to stay
  // down.
  if (event.type != SDL_EVENT_KEY_DOWN && event.type != SDL_EVENT_KEY_UP) return;
  if (!(event.key.mod & SDL_KMOD_GUI) || !touch_controls_active(runtime)) return;
  for (const auto& alternate : alternates) {
    // No replacement is itself a key in the table, so running on through the loop can't change the
    // event twice.
    if (event.key.key != alternate.key) continue;
    event.key.key = alternate.replacement;
    event.key.scancode = alternate.place;
    event.key.mod &= static_cast<SDL_Keymod>(~SDL_KMOD_GUI);
  }
}

void pan_match_camera_by(Runtime& runtime, f32 dx, f32 dy) {
  if (!in_match(runtime)) return;
  MatchCamera& camera = match_camera(runtime);
  const auto whole_pixels = [&camera](f64& remainder, f64 by) {
    // At zoom 2 a move of 3 screen pixels is 1.5 map pixels: the camera steps 1 and keeps 0.5, and
    // the next such move steps 2.
    remainder += by / (camera.zoom > 0 ? camera.zoom : 1);
    const i32 whole = trunc_i32(remainder, 0);
    remainder -= whole;
    return whole;
  };
  auto& remainder = touch_state(runtime).pan_remainder;
  const MapPoint step{whole_pixels(remainder[0], dx), whole_pixels(remainder[1], dy)};
  stop_match_tracking(runtime);
  camera.anchor.active = false;
  if (step == MapPoint{}) return;
  const MapPoint shown = view_camera(runtime), wanted{shown.x + step.x, shown.y + step.y};
  camera.position = wanted;
  // Read back as `view_camera` shows it, so the position doesn't run on past the edge, and an axis
  // that differs from `wanted` has met it.
  camera.position = view_camera(runtime);
  runtime.state.view_moved = true;
  // At the map's edge it glides no further.
  FramePoint& glide = touch_state(runtime).inertia_velocity;
  if (camera.position.x != wanted.x) glide.x = 0;
  if (camera.position.y != wanted.y) glide.y = 0;
}

void zoom_match_about(Runtime& runtime, f32 factor, f32 x, f32 y) {
  // Written this way round, the test turns away NaN as well as 0 and negative factors.
  if (!in_match(runtime) || !(factor > 0)) return;
  MatchCamera& camera = match_camera(runtime);
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  // The inner max keeps the upper bound from falling below the lower one when the battlefield has
  // no size, which std::clamp doesn't allow.
  const MapPoint at{std::clamp(trunc_i32(x, 0), corner.x, corner.x + std::max(size.width - 1, 0)),
                    std::clamp(trunc_i32(y, 0), corner.y, corner.y + std::max(size.height - 1, 0))};
  const MapPoint before = view_camera(runtime);
  const f64 zoom_before = camera.zoom;
  anchor_match_zoom(runtime, at);
  camera.zoom = camera.target_zoom =
      std::clamp(camera.zoom * factor, least_match_zoom(runtime), MatchCamera::greatest_zoom);
  apply_zoom_anchor(runtime);
  if (!camera.offset.valid && zoom_before > 0) {  // it stands on whole pixels: what is left over goes to the next step
    const auto whole_pixels = [&](f64& remainder, i32 from_corner) {
      // Keeps the map point under `at` in place. Zooming from 1 to 2 at 300 pixels from the corner
      // moves the camera by 300 - 150 = 150.
      remainder += from_corner / zoom_before - from_corner / f64{camera.zoom};
      const i32 whole = static_cast<i32>(std::lround(remainder));
      remainder -= whole;
      return whole;
    };
    auto& remainder = touch_state(runtime).pan_remainder;
    camera.position = {before.x + whole_pixels(remainder[0], at.x - corner.x),
                       before.y + whole_pixels(remainder[1], at.y - corner.y)};
    camera.position = view_camera(runtime);
  }
  camera.anchor.active = false;
  runtime.state.view_moved = true;
  stop_match_tracking(runtime);
}

void play_haptic(Runtime& runtime, Haptic haptic) {
  if (pad_used(runtime)) play_pad_haptic(runtime, haptic);
  if (platform_hooks().haptic && engine_settings(runtime).touch_haptics) platform_hooks().haptic(haptic);
}

namespace touch_dispatch_access {

void step_inertia(Runtime& runtime, u64 elapsed_ns) {
  constexpr f32 friction = 4, resting_points = 20;  // both in a second
  constexpr u64 moment_ns = 100 * ns_in_ms;
  TouchState& touch = touch_state(runtime);
  FramePoint& velocity = touch.inertia_velocity;
  if (velocity == FramePoint{} || elapsed_ns == 0) return;
  // The second finger of a fling lifts a moment after the first. One that stays holds the map.
  if (touch.recogniser.fingers_down() > 0) {
    touch.inertia_waited_ns += elapsed_ns;
    if (touch.inertia_waited_ns > moment_ns) velocity = {};
    return;
  }
  const f32 seconds = static_cast<f32>(static_cast<f64>(elapsed_ns) / 1e9);
  // The camera goes against the fling, so the map follows the finger. The pan may also clear an
  // axis of `velocity`, which refers to the same state.
  pan_match_camera_by(runtime, -velocity.x * seconds, -velocity.y * seconds);
  // Exponential decay keeps the slowing independent of the frame rate: after a quarter of a second
  // exp(-1), about 37%, is left.
  velocity = velocity * std::exp(-friction * seconds);
  if (velocity.length() < points_to_pixels(runtime, resting_points)) velocity = {};
}

void step_auto_scroll(Runtime& runtime, u64 elapsed_ns) {
  TouchState& touch = touch_state(runtime);
  touch.auto_scrolling = false;
  if (touch.drag != FingerDrag::box && touch.drag != FingerDrag::ghost) return;
  const touch_hud::Rect area = touch_viewport(runtime).field();
  const f32 band = points_to_pixels(runtime, 32);
  // With a field from 0 to 1000 and a band of 32 pixels, a point below 32 gives -1, one at 968 or
  // above gives 1, and one between gives 0.
  const auto way = [band](f32 at, i32 low, i32 high) {
    return at < static_cast<f32>(low) + band ? -1.0f : at >= static_cast<f32>(high) - band ? 1.0f : 0.0f;
  };
  const FramePoint direction{way(touch.drag_point.x, area.x, touch_hud::right(area)),
                             way(touch.drag_point.y, area.y, touch_hud::bottom(area))};
  if (direction == FramePoint{}) return;
  touch.auto_scrolling = true;
  const u8 speed = frontend_session(runtime).preferences.scroll_speed;
  const f32 distance = static_cast<f32>(frame_pacing::scroll_distance(speed, elapsed_ns));
  pan_match_camera_by(runtime, direction.x * distance, direction.y * distance);
  if (touch.drag != FingerDrag::box) return;
  // The ground has moved under a finger that may be resting, so the box has to be tracked again to
  // the place now below it.
  move_pointer(runtime, touch.drag_point);
  track_match_drag(runtime);
}

}  // namespace touch_dispatch_access
}  // namespace zq::app
