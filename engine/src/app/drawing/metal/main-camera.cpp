/*
 * Moves one camera between the map seen from above and a place on the ground, and answers
 * questions about where it is. Entering the ground view stores both the 3D camera and the match's
 * flat camera in `saved_map_view`; leaving it puts both back. Over the map the flat camera leads,
 * and `refresh_metal_map_camera` derives the 3D camera from its place and zoom. Code that writes
 * to `camera` has to call `changed` afterwards, because `project` reads the stored matrix.
 */
#include "app/drawing/metal/main-camera.h"

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "render/cameras/battlefield-camera.h"
#include "render/scene/terrain.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using render::Vec3;

const render::Camera* ground_camera(const Runtime& runtime) {
  const MetalState* state = live_metal_state(runtime);
  return state && state->view.on_ground() ? &state->view.camera : nullptr;
}

Vec3 ground_focus(Runtime& runtime, const MainCamera& view) {
  const u16 selected = pointer_state(runtime).primary_unit;
  if (!match_unit_present(runtime, selected)) return view.camera.target;
  const Unit& unit = runtime.match->world.units[selected];
  return scene_point({unit.x, unit.y, unit.z});
}

// The values follow the field order of `SavedMapView`, so a field added there needs its value at
// the same place here.
SavedMapView current_map_view(Runtime& runtime, const MainCamera& view) {
  const MatchCamera& flat = match_camera(runtime);
  return {view.camera,      view.map_tilted,    flat.position, flat.zoom,
          flat.target_zoom, flat.anchor.active, flat.tracking, flat.tracked_unit};
}

bool enter_ground_view(Runtime& runtime, MetalState& state) {
  constexpr f32 behind_focus = 96;
  MainCamera& view = state.view;
  render::Camera& camera = view.camera;
  const Vec3 focus = ground_focus(runtime, view);
  // The eye goes back from the focus against the direction of view. At yaw 0 that is along z
  // alone: a focus at z 500 puts the eye at z 404.
  const Vec3 wanted{focus.x - behind_focus * std::sin(camera.yaw), state.world.sea_level + eye_clearance,
                    focus.z - behind_focus * std::cos(camera.yaw)};
  const auto eye = render::terrain_safe_eye(*state.world.terrain, wanted, eye_clearance);
  // Nothing has been changed yet, so a refusal leaves the map view as it was.
  if (!eye) return false;

  // Has to come before tracking stops and the camera is overwritten, as the record keeps both.
  view.saved_map_view = current_map_view(runtime, view);
  stop_match_tracking(runtime);
  // `on_ground` is true only for a perspective camera without this flag.
  view.map_tilted = false;
  camera.projection = render::perspective_projection;
  camera.eye = *eye;
  // The eye found may differ from the one wanted, so the yaw is taken anew from the eye to the
  // focus.
  camera.yaw = std::atan2(focus.x - eye->x, focus.z - eye->z);
  camera.pitch = 0;
  camera.fov = render::pi / 3;
  camera.perspective_near = 0.5f;
  camera.perspective_far = 65536;
  view.changed();
  frame_the_action(runtime, state);
  return true;
}

}  // namespace

std::optional<render::Vec2> MainCamera::project(Vec3 point) const {
  const render::Mat4& m = view_projection;
  const f32 depth = m[3] * point.x + m[7] * point.y + m[11] * point.z + m[15];
  // Written as a negated comparison so that a depth that is not a number is refused too.
  if (camera.is_perspective() && !(depth >= camera.perspective_near)) return std::nullopt;
  const Vec3 screen = render::transform_point(m, point);
  if (!render::finite(screen)) return std::nullopt;
  return render::Vec2{screen.x, screen.y};
}

// Leaves tracking alone; `restore_map_view` sets that itself.
void hold_map_view(Runtime& runtime, const SavedMapView& saved) {
  MatchCamera& flat = match_camera(runtime);
  flat.position = saved.position;
  flat.zoom = saved.zoom;
  flat.target_zoom = saved.target_zoom;
  flat.anchor.active = saved.anchored;
}

void restore_map_view(Runtime& runtime, MainCamera& view) {
  if (!view.saved_map_view) return;
  // Emptying the record first makes a second call do nothing.
  const SavedMapView saved = *std::exchange(view.saved_map_view, std::nullopt);
  hold_map_view(runtime, saved);
  match_camera(runtime).tracking = saved.tracking;
  match_camera(runtime).tracked_unit = saved.tracked_unit;
  // The world keeps its own note of the followed unit, which must agree with the camera's
  // tracking.
  if (runtime.match) runtime.match->world.followed_unit = saved.tracking ? UnitRef{saved.tracked_unit} : no_unit;
  view.camera = saved.camera;
  view.map_tilted = saved.map_tilted;
  view.follow_action = false;
  view.changed();
}

f32 battlefield_aspect(const ui::display_layout::MatchLayout& layout) {
  const MapSize size = battlefield_size(layout);
  return static_cast<f32>(size.width) / static_cast<f32>(std::max(size.height, 1));
}

bool metal_ground_view(const Runtime& runtime) { return ground_camera(runtime); }

bool metal_map_tilted(const Runtime& runtime) {
  const MetalState* state = live_metal_state(runtime);
  return state && state->view.map_tilted;
}

f32 metal_map_pitch(const Runtime& runtime) {
  const MetalState* state = live_metal_state(runtime);
  return state && !state->view.on_ground() ? state->view.camera.pitch : 0;
}

std::optional<Vec3> metal_ground_eye(const Runtime& runtime) {
  const render::Camera* camera = ground_camera(runtime);
  return camera ? std::optional{camera->eye} : std::nullopt;
}

f32 metal_ground_fov(const Runtime& runtime) {
  const render::Camera* camera = ground_camera(runtime);
  return camera ? camera->fov : 0;
}

f32 metal_ground_pitch(const Runtime& runtime) {
  const render::Camera* camera = ground_camera(runtime);
  return camera ? camera->pitch : 0;
}

std::optional<f32> metal_ground_clearance(const Runtime& runtime) {
  const auto eye = metal_ground_eye(runtime);
  if (!eye) return std::nullopt;
  // An eye exists only while the state is live, so the state needs no check of its own here.
  const auto ground = render::terrain_height(*metal_state(runtime)->world.terrain, eye->x, eye->z);
  return ground ? std::optional{eye->y - *ground} : std::nullopt;
}

FinePoint map_view_centre(Runtime& runtime) {
  const MapPoint corner = view_camera(runtime);
  const FinePoint offset = view_offset(runtime);
  const MapSize visible = visible_map_size(runtime);
  return {corner.x + offset.x + visible.width / 2.0, corner.y + offset.y + visible.height / 2.0};
}

void refresh_metal_map_camera(Runtime& runtime) {
  MetalState* state = live_metal_state(runtime);
  if (!state || state->view.on_ground()) return;
  MainCamera& view = state->view;
  render::Camera above = view.camera;
  // Counted in pixels of the map: a battlefield 600 high at zoom 2 spans 300. The floor of 0.01
  // keeps a zoom of 0 from dividing.
  above.view_height =
      static_cast<f32>(battlefield_size(runtime.layout).height) / std::max(match_camera(runtime).zoom, 0.01f);
  above.aspect = battlefield_aspect(runtime.layout);
  const FinePoint centre = map_view_centre(runtime);
  above.target = {static_cast<f32>(centre.x), 0, static_cast<f32>(centre.y)};
  view.camera = render::battlefield_camera(above, *state->world.terrain, view.battlefield_angle);
  // Kept in step with the projection; a perspective map camera without the flag would pass for the
  // ground view.
  view.map_tilted = view.camera.is_perspective();
  view.changed();
}

bool set_metal_ground_view(Runtime& runtime, bool on) {
  MetalState* state = live_metal_state(runtime);
  if (!state) return false;
  if (state->view.on_ground() == on) return true;
  if (on) return enter_ground_view(runtime, *state);
  if (!state->view.saved_map_view) return false;
  restore_map_view(runtime, state->view);
  return true;
}

bool place_metal_ground_camera(Runtime& runtime, Vec3 eye, f32 yaw, f32 pitch) {
  constexpr f32 greatest_pitch = 1.5f;
  MetalState* state = live_metal_state(runtime);
  if (!state || !std::isfinite(yaw) || !std::isfinite(pitch)) return false;
  // Checked before the view is switched, so an unusable eye does not throw the player out of the
  // map view.
  const auto safe = render::terrain_safe_eye(*state->world.terrain, eye, eye_clearance);
  if (!safe || !set_metal_ground_view(runtime, true)) return false;
  MainCamera& view = state->view;
  view.follow_action = false;
  view.camera.eye = *safe;
  // Folds the yaw into half a turn either way: 7 becomes about 0.717.
  view.camera.yaw = std::remainder(yaw, 2 * render::pi);
  view.camera.pitch = std::clamp(pitch, -greatest_pitch, greatest_pitch);
  view.changed();
  return true;
}

bool follow_metal_ground_action(Runtime& runtime) {
  if (!runtime.match || !set_metal_ground_view(runtime, true)) return false;
  metal_state(runtime)->view.follow_action = true;
  // Preparing a frame can end in the classic view, hence the question afterwards instead of a
  // plain true.
  prepare_metal_frame(runtime);
  return metal_ground_view(runtime);
}

}  // namespace zq::app
