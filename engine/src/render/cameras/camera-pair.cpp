/*
 * Chooses what two perspective cameras film and puts each at a fixed heading from its subject. The
 * first takes the shot's target, its last known focus, the unit nearest the map view's middle or
 * bare ground, in that order; the second takes the attacker or the same subject again. The caller
 * keeps the state between calls, since the last pair in it tells whether an eye has moved.
 */
#include "render/cameras/camera-pair.h"

#include "render/cameras/aiming.h"
#include "render/scene/terrain.h"

namespace kry::render {
namespace {

constexpr float elevation = 0.5f;
constexpr float radii_away = 3.2f, least_reach = 64, least_far_plane = 8192;

bool can_be_filmed(const CombatSubject& subject) { return !subject.scenery && finite(subject.centre); }

CombatSubject primary_subject(const Camera& map, const std::optional<CombatShot>& shot, const Terrain* terrain,
                              std::span<const CombatSubject> subjects) {
  if (shot) {
    if (const CombatSubject* target = live_subject(subjects, shot->id)) return *target;
    // The target is no longer among the subjects, so the shot's own focus stands in for it.
    if (finite(shot->focus)) return {shot->id, shot->focus, clamped_radius(shot->focus_radius)};
  }
  const Vec3 middle = finite(map.target) ? map.target : Vec3{};
  const CombatSubject* nearest = nullptr;
  for (const CombatSubject& one : subjects)
    if (can_be_filmed(one) && (!nearest || length(one.centre - middle) < length(nearest->centre - middle)))
      nearest = &one;
  // Id 0 marks a place without a unit; live_subject never finds it.
  return nearest ? *nearest : CombatSubject{0, above_ground(middle, terrain, usual_subject_radius)};
}

// High enough that the line to `centre` clears every hill between.
Vec3 clear_of_ground(const Terrain& terrain, Vec3 eye, Vec3 centre) {
  constexpr int stretches = 9;
  eye = terrain_safe_eye(terrain, eye, least_eye_clearance).value_or(eye);
  float raise = 0;
  for (int i = 1; i < stretches; ++i) {
    const float share = static_cast<float>(i) / stretches;
    const Vec3 point = eye + (centre - eye) * share;
    if (const auto ground = terrain_height(terrain, point.x, point.z))
      raise = std::max(raise, (*ground + least_eye_clearance - point.y) / (1 - share));
  }
  return eye + Vec3{0, raise, 0};
}

Camera camera_on(const CombatSubject& subject, float heading, const Camera& map, const Terrain* terrain) {
  const float extent = clamped_radius(has_box(subject) ? length(subject.half_extents) : subject.radius);
  // An extent of 30 gives 96; one of 10 gives 32, which is raised to 64.
  const float reach = std::max(radii_away * extent, least_reach);
  Camera camera{.target = subject.centre,
                .view_height = map.view_height,
                .aspect = combat_aspect,
                .near = map.near,
                .far = map.far,
                .projection = perspective_projection,
                .eye = subject.centre + direction_at(heading, elevation) * reach,
                .perspective_near = combat_near_plane,
                .perspective_far = std::max(4 * reach, least_far_plane)};
  if (terrain) camera.eye = clear_of_ground(*terrain, camera.eye, subject.centre);
  // Must follow clear_of_ground, which may have lifted the eye and so changed the pitch.
  aim_at_target(camera);
  return camera;
}

}  // namespace

const CombatSubject* live_subject(std::span<const CombatSubject> subjects, std::uint32_t id) {
  const auto found =
      std::ranges::find_if(subjects, [id](const auto& one) { return one.id == id && can_be_filmed(one); });
  // Points into the caller's array and is valid only as long as that is.
  return id && found != subjects.end() ? &*found : nullptr;
}

// Not called by the engine.
CameraPair combat_cameras(const Camera& map, const std::optional<CombatShot>& shot, const Terrain* terrain,
                          std::span<const CombatSubject> subjects) {
  CombatCameraState passing;
  return stabilized_combat_cameras(map, shot, passing, terrain, subjects);
}

CameraPair stabilized_combat_cameras(const Camera& map, const std::optional<CombatShot>& shot, CombatCameraState& state,
                                     const Terrain* terrain, std::span<const CombatSubject> subjects,
                                     std::optional<double> seconds) {
  constexpr float least_move = 0.01f;
  if (seconds && std::isfinite(*seconds)) {
    // A clock that runs backwards makes the last pair meaningless, so neither view counts as
    // still.
    if (*seconds < state.time) state.reset();
    state.time = *seconds;
  }
  const CombatSubject primary = primary_subject(map, shot, terrain, subjects);
  // A lethal shot gets no attacker view; both cameras then show the target.
  const CombatSubject* attacker =
      shot && shot->has_source && !shot->lethal ? live_subject(subjects, shot->source_id) : nullptr;
  state.subjects = {primary, attacker ? *attacker : primary};
  state.roles = {SubjectRole::target, attacker ? SubjectRole::source : SubjectRole::target};
  for (std::size_t view = 0; view < state.cameras.size(); ++view) {
    const Camera camera = camera_on(state.subjects[view], pair_headings[view], map, terrain);
    // Compared before the old camera is overwritten. `has_cameras` is set only after the loop, so
    // in a first pair both views count as moved.
    state.still[view] = state.has_cameras && length(camera.eye - state.cameras[view].eye) < least_move;
    state.cameras[view] = camera;
  }
  state.has_cameras = true;
  return state.cameras;
}

}  // namespace kry::render
