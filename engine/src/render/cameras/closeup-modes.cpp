// Where the close-up cameras stand in each mode, and how they glide from one place to the next.
#include "render/cameras/aiming.h"
#include "render/cameras/closeup-planner.h"
#include "render/scene/terrain.h"

namespace kry::render {
namespace {

constexpr float steepest_closeup = 1.35f;
constexpr float orbit_radius = 128, orbit_height = 64;
// At this rate the focus covers 1 - e^-0.5, about 39%, of its way in a second.
constexpr double focus_rate = 0.5, transition_seconds = 2;

// The result lies between -pi and pi: three quarters of a turn become a quarter the other way.
float shorter_turn(float angle) { return std::remainder(angle, 2 * pi); }
float finite_or(float value, float otherwise) { return std::isfinite(value) ? value : otherwise; }

// Keeps the eye above the ground and aims it. False, with nothing changed, when the ground has no place for it.
bool settle(Camera& camera, Vec3 eye, const Terrain* terrain) {
  const auto safe = terrain ? terrain_safe_eye(*terrain, eye, least_eye_clearance) : eye;
  if (!safe) return false;
  camera.eye = *safe;
  aim_at_target(camera, steepest_closeup);
  return true;
}

Camera blend(const Camera& from, const Camera& to, float share) {
  if (share <= 0) return from;
  // Orthographic and perspective views have no sensible middle, so a change of projection is a
  // cut.
  if (share >= 1 || from.projection != to.projection) return to;
  Camera camera = to;
  for (const auto value :
       {&Camera::pitch, &Camera::view_height, &Camera::fov, &Camera::perspective_near, &Camera::perspective_far})
    camera.*value = std::lerp(from.*value, to.*value, share);
  for (const auto point : {&Camera::target, &Camera::eye})
    camera.*point = from.*point + (to.*point - from.*point) * share;
  // From yaw 3 to -3 this turns by 0.28 across the half turn, not by -6 through zero.
  camera.yaw = from.yaw + shorter_turn(to.yaw - from.yaw) * share;
  return camera;
}

}  // namespace

// Needs a current shot. Storing the place each time lets the cameras stay on the last one once the
// unit is gone.
const CombatSubject* CloseupCameraState::follow_target(const Frame& frame) {
  const CombatSubject* target = live_subject(frame.subjects, current_->id);
  if (target) {
    current_->focus = target->centre;
    current_->focus_radius = target->radius;
  }
  return target;
}

CameraPair CloseupCameraState::impact_cameras(const Frame& frame, bool changed) {
  if (!current_) {
    // Clears the subjects and roles of the last shot while the picture stands still on the last
    // output.
    combat_ = {.has_cameras = true};
    return output_.value_or(CameraPair{frame.map, frame.map});
  }
  follow_target(frame);
  if (const CombatSubject* source =
          current_->has_source ? live_subject(frame.subjects, current_->source_id) : nullptr) {
    current_->second_point = source->centre;
  } else {
    // Forgotten for good, so a unit that turns up later under the same id isn't taken for the
    // attacker. `second_point` keeps its last place.
    current_->has_source = false;
    current_->source_id = 0;
  }
  // Comes before the new pair is made, so that a new shot's eyes aren't compared with the old
  // shot's.
  if (changed) combat_.reset();
  re_aimed_ |= changed && output_;
  return stabilized_combat_cameras(frame.map, current_, combat_, frame.terrain, frame.subjects, frame.clock);
}

CameraPair CloseupCameraState::orbit_cameras(const Frame& frame, bool mode_changed) {
  // Without a shot the subject is the present focus itself, so the orbit rests where it is.
  CombatSubject subject{0, smoothed_focus_.value_or(frame.map.target)};
  if (current_) {
    const CombatSubject* target = follow_target(frame);
    subject = target ? *target : CombatSubject{current_->id, current_->focus, current_->focus_radius};
  }
  if (mode_changed || !smoothed_focus_) {
    smoothed_focus_ = subject.centre;
  } else {
    // The exponential makes the glide independent of the frame rate: two steps of half a second
    // move as far as one of a second. A clock that runs backwards gives a share of 0.
    const double share = 1 - std::exp(-focus_rate * std::max(0.0, frame.clock - last_time_));
    *smoothed_focus_ += (subject.centre - *smoothed_focus_) * static_cast<float>(share);
  }

  CameraPair pair;
  for (std::size_t view = 0; view < pair.size(); ++view) {
    Camera& camera = pair[view] = frame.map;
    camera.target = *smoothed_focus_;
    camera.projection = perspective_projection;
    camera.fov = Camera{}.fov;
    camera.perspective_near = combat_near_plane;
    const Vec3 eye = camera.target + direction_at(pair_headings[view], 0) * orbit_radius + Vec3{0, orbit_height, 0};
    // With no place for the eye, this view keeps its last output, or the map's camera if there is
    // none yet.
    if (!settle(camera, eye, frame.terrain)) camera = output_ ? (*output_)[view] : frame.map;
  }
  combat_.subjects = {subject, subject};
  combat_.roles = {SubjectRole::target, SubjectRole::target};
  combat_.has_cameras = true;
  return pair;
}

CameraPair CloseupCameraState::transition_cameras(const CameraPair& pair, const Frame& frame, bool start, bool hold) {
  // Starts from what was last shown, so a glide begun during another doesn't jump. Both views must
  // keep their projection, or the new pair appears at once.
  if (start && output_ && std::ranges::equal(pair, *output_, {}, &Camera::projection, &Camera::projection)) {
    transition_from_ = *output_;
    transition_to_ = pair;
    transition_start_ = frame.clock;
    transitioning_ = true;
  }
  // `hold` needs an earlier output.
  if (!transitioning_) return hold ? *output_ : pair;

  // The end follows a moving subject while the start and the clock stay, so the glide still ends
  // on time.
  if (!hold) transition_to_ = pair;
  const auto time = static_cast<float>(std::clamp((frame.clock - transition_start_) / transition_seconds, 0.0, 1.0));
  CameraPair blended;
  for (std::size_t view = 0; view < blended.size(); ++view) {
    // Eased: after half a second of the two, time is 0.25 and the share 0.16.
    Camera& camera = blended[view] = blend(transition_from_[view], transition_to_[view], time * time * (3 - 2 * time));
    // A straight path can cross a hill, so each blended eye is settled again. If that fails, the
    // glide ends and the last output stays.
    if (camera.is_perspective() && frame.terrain && !settle(camera, camera.eye, frame.terrain)) {
      transitioning_ = false;
      transition_blocked_ = true;
      return *output_;
    }
  }
  transitioning_ = time < 1;
  return blended;
}

Camera fixed_camera(Camera camera, const CloseupCameraControls& controls, const Terrain* terrain) {
  constexpr float lowest_elevation = -1.25f, flattest_orbit = 0.02f, farthest = 65536;
  const float turn = shorter_turn(finite_or(controls.yaw_offset, 0)), tilt = finite_or(controls.pitch_offset, 0);
  const float scale = std::clamp(finite_or(controls.distance_scale, 1), 0.25f, 4.0f);
  // Returns before settle, which would move or re-aim even an untouched camera.
  if (turn == 0 && tilt == 0 && scale == 1) return camera;
  if (!camera.is_perspective()) {
    camera.yaw += turn;
    camera.pitch = std::clamp(camera.pitch + tilt, flattest_orbit, steepest_closeup);
    camera.view_height = std::clamp(camera.view_height * scale, 8.0f, farthest);
    return camera;
  }
  const Vec3 offset = camera.eye - camera.target;
  // How far the camera looks past its target. settle aims straight at the target, so this is added
  // back afterwards.
  const float looks_aside = shorter_turn(camera.yaw - heading_of(-offset));
  const Vec3 direction = direction_at(heading_of(offset) + turn,
                                      std::clamp(elevation_of(offset) + tilt, lowest_elevation, steepest_closeup));
  // The eye circles the target at the scaled distance. If the ground has no place for it, the
  // camera comes back as it was.
  if (settle(camera, camera.target + direction * std::clamp(scale * length(offset), 2.0f, farthest), terrain))
    camera.yaw += looks_aside;
  return camera;
}

}  // namespace kry::render
