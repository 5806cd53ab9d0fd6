// The keys and the wheel that steer the metal view's camera.
#include <SDL3/SDL.h>

#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "app/screens/settings/apply-settings.h"
#include "render/scene/terrain.h"
#include "ui/engine-settings/settings.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace render = kry::render;

// Twenty pitch steps make one radian.
constexpr f32 turn_step = 0.09f, pitch_step = 0.05f;  // radians
constexpr f32 key_stride = 8, wheel_stride = 12;

bool input_is_free(Runtime& runtime) {
  return runtime.state.screen == Screen::match && runtime.match && !writes_in_match(runtime) &&
         !match_question_open(runtime);
}

// Repeats are refused, since a held key would switch the panel on and off. Alt is refused because
// `take_key` has its own use for it.
bool is_close_up_chord(const SDL_KeyboardEvent& key) {
  return key.key == SDLK_C && !key.repeat && (key.mod & SDL_KMOD_SHIFT) && (key.mod & (SDL_KMOD_CTRL | SDL_KMOD_GUI)) &&
         !(key.mod & SDL_KMOD_ALT);
}

// At yaw 0 forward is +z and right is -x. The height asked for starts from sea level, not from the
// present eye, so steps do not add up in height.
void walk(MetalState& state, f32 forward, f32 right) {
  render::Camera& camera = state.view.camera;
  const f32 sine = std::sin(camera.yaw), cosine = std::cos(camera.yaw);
  const render::Vec3 wanted{camera.eye.x + forward * sine - right * cosine, state.world.sea_level + eye_clearance,
                            camera.eye.z + forward * cosine + right * sine};
  // Where the terrain allows no eye, the camera stays where it is.
  camera.eye = render::terrain_safe_eye(*state.world.terrain, wanted, eye_clearance).value_or(camera.eye);
  // A step by hand ends the following of the fight.
  state.view.follow_action = false;
}

// --- Keys ---

void toggle_ground_view(Runtime& runtime) {
  const bool on = !metal_ground_view(runtime);
  // If the view refuses the change, the status text and the picture stay as they were.
  if (!set_metal_ground_view(runtime, on)) return;
  runtime.state.status_text = on ? "Ground observer" : "Map view";
  render_match_surface(runtime);
}

bool walk_by_key(MetalState& state, SDL_Keycode key) {
  // Each difference is 1, -1 or 0, so Up walks 8 forward and Down 8 back. Other keys give two
  // zeros and are left to others.
  const int forward = (key == SDLK_UP) - (key == SDLK_DOWN), right = (key == SDLK_RIGHT) - (key == SDLK_LEFT);
  if (!forward && !right) return false;
  walk(state, key_stride * static_cast<f32>(forward), key_stride * static_cast<f32>(right));
  return true;
}

// From the ground the map comes back as it was left, only not tilted.
void reset_view(Runtime& runtime, MainCamera& view) {
  // Asked before the ground view is switched off, because the answer changes with it.
  const bool from_ground = view.on_ground();
  set_metal_ground_view(runtime, false);
  view.battlefield_angle = view.camera.pitch = map_pitch;
  view.map_tilted = false;
  view.camera.projection = render::orthographic_projection;
  // Coming from the ground, place and zoom are kept. Pressed on the map, the key goes on to reset
  // the camera and bring the zoom back to 1.
  if (from_ground) return;
  view.camera.reset();
  MatchCamera& flat = match_camera(runtime);
  flat.zoom = flat.target_zoom = 1;
  flat.anchor.active = false;
}

// On the ground the camera itself pitches at once. On the map the step goes to the wanted angle,
// held between 0 and the upright `map_pitch`, so Up does nothing more once the map is upright.
void tilt(Runtime& runtime, MainCamera& view, bool down) {
  if (view.on_ground()) return view.camera.orbit(0, down ? pitch_step : -pitch_step);
  view.battlefield_angle = std::clamp(view.battlefield_angle + (down ? -pitch_step : pitch_step), 0.0f, map_pitch);
  runtime.state.status_text = down ? "Battlefield angle limited by zoom and visible terrain"
                                   : "Battlefield angle: Alt+Down lowers, Alt+Up raises";
}

// Left and Right turn opposite ways in the two views: Right adds 0.09 to the yaw on the map and
// takes 0.09 away on the ground.
bool steer_by_key(Runtime& runtime, MainCamera& view, SDL_Keycode key) {
  if (key == SDLK_HOME)
    reset_view(runtime, view);
  else if (key == SDLK_LEFT || key == SDLK_RIGHT)
    view.camera.orbit((key == SDLK_RIGHT) != view.on_ground() ? turn_step : -turn_step, 0);
  else if (key == SDLK_UP || key == SDLK_DOWN)
    tilt(runtime, view, key == SDLK_DOWN);
  else
    return false;
  return true;
}

// Everything here needs Alt. With Shift, G switches the view and the arrows walk when on the
// ground; on the map Shift makes no difference to the arrows. False leaves the key to other
// handlers.
bool take_key(Runtime& runtime, MetalState& state, const SDL_KeyboardEvent& key) {
  if (!(key.mod & SDL_KMOD_ALT)) return false;
  const bool shift = key.mod & SDL_KMOD_SHIFT;
  if (key.key == SDLK_G && shift && !key.repeat && !(key.mod & (SDL_KMOD_CTRL | SDL_KMOD_GUI))) {
    toggle_ground_view(runtime);
    return true;
  }
  const bool walking = shift && state.view.on_ground();
  if (!(walking ? walk_by_key(state, key.key) : steer_by_key(runtime, state.view, key.key))) return false;
  // Needed for the turns and tilts too, which do not end the following themselves as `walk` does.
  state.view.follow_action = false;
  render_match_surface(runtime);
  return true;
}

// --- The wheel ---

void trace_wheel(const Runtime& runtime, const char* stage, const SDL_MouseWheelEvent& wheel) {
  if (!runtime.options.trace_input) return;
  std::fprintf(stderr, "input metal wheel stage=%s timestamp_ns=%llu window=%u x=%g y=%g wheel=%g,%g direction=%d\n",
               stage, static_cast<unsigned long long>(wheel.timestamp), wheel.windowID, f64{wheel.mouse_x},
               f64{wheel.mouse_y}, f64{wheel.x}, f64{wheel.y}, static_cast<int>(wheel.direction));
}

// Keeps the ground under the pointer in place: its point is taken with the old zoom, the camera is
// refreshed for the new one, and the map is then panned to bring that point back under the
// pointer. Where the pointer meets no ground, only the zoom changes.
void zoom_at_pointer(Runtime& runtime, f32 turn, f32 x, f32 y) {
  constexpr f32 rate = 0.12f, most_turns = 32;
  stop_match_tracking(runtime);
  const auto ground = metal_world_point(runtime, x, y);
  MatchCamera& flat = match_camera(runtime);
  // The exponent makes equal turns equal ratios: one turn multiplies the zoom by about 1.13, and
  // one back undoes it unless a limit was met. The flat camera gets the same value as its target,
  // so no glide remains.
  flat.zoom = flat.target_zoom = std::clamp(flat.zoom * std::exp(rate * std::clamp(turn, -most_turns, most_turns)),
                                            least_match_zoom(runtime), MatchCamera::greatest_zoom);
  flat.anchor.active = false;
  refresh_metal_map_camera(runtime);
  if (!ground) return;
  render::Vec3 anchor = scene_point(*ground);
  pan_metal_match_camera(runtime, anchor, x, y);
}

// The event is a copy because the conversion rewrites it. `wheel` refers into that copy, so after
// the conversion the same name gives frame coordinates.
bool take_wheel(Runtime& runtime, MetalState& state, SDL_Event event) {
  constexpr f32 most_strides = 4;
  const SDL_MouseWheelEvent& wheel = event.wheel;
  trace_wheel(runtime, "raw", wheel);
  if (wheel.windowID != SDL_GetWindowID(runtime.sdl.window)) return false;
  if (!convert_event_to_frame(runtime, event)) {
    if (runtime.options.trace_input) std::fprintf(stderr, "input metal wheel conversion failed: %s\n", SDL_GetError());
    // Counts as taken, so nobody else acts on a position that could not be converted.
    return true;
  }
  trace_wheel(runtime, "converted", wheel);
  if (!battlefield_contains(runtime, wheel.mouse_x, wheel.mouse_y)) return false;
  // A flipped wheel and the reversing option cancel each other out.
  const bool reversed = (wheel.direction == SDL_MOUSEWHEEL_FLIPPED) != runtime.options.reverse_wheel_zoom;
  const f32 turn = reversed ? -wheel.y : wheel.y;
  // On the ground one event moves at most 4 strides of 12, so 48, however fast the wheel is spun.
  // On the map the wheel is left to others while the megamap shows or wheel zoom is off.
  if (state.view.on_ground())
    walk(state, std::clamp(turn, -most_strides, most_strides) * wheel_stride, 0);
  else if (megamap_shown(runtime) || !engine_settings(runtime).wheel_zoom)
    return false;
  else
    zoom_at_pointer(runtime, turn, wheel.mouse_x, wheel.mouse_y);
  render_match_surface(runtime);
  return true;
}

}  // namespace

// False hands the event on to other handlers. The close-up chord is looked at before the state, so
// it is taken even when no metal view is live or there is no panel to toggle.
bool take_metal_event(Runtime& runtime, const SDL_Event& event) {
  if ((event.type != SDL_EVENT_KEY_DOWN && event.type != SDL_EVENT_MOUSE_WHEEL) || !input_is_free(runtime))
    return false;
  if (event.type == SDL_EVENT_KEY_DOWN && is_close_up_chord(event.key)) {
    toggle_metal_cinematic(runtime);
    return true;
  }
  MetalState* state = live_metal_state(runtime);
  if (!state) return false;
  return event.type == SDL_EVENT_KEY_DOWN ? take_key(runtime, *state, event.key) : take_wheel(runtime, *state, event);
}

}  // namespace zq::app
