/*
 * Works out the camera of each film frame from a compiled shot list. Each call of next() first
 * moves on to the shot that holds the frame, then places the camera on a straight line or a
 * spring, and adds the ended shot's last pose while a transition runs. Spring shots change the
 * pose from frame to frame, so frames cannot be skipped.
 */
#include "director/film/camera-rig.h"

namespace zq::media::director {

CameraRig::CameraRig(const ShotList& list) : list_(&list) {
  if (!list.shots.empty()) begin_shot();
}

// Only the view handed out is clamped to the map; the pose itself moves on unclamped.
View CameraRig::on_map(Pose pose) const {
  return clamp_view({pose.x, pose.z, 1 / pose.zoom}, list_->bounds, list_->output);
}

// A shot that continues keeps the pose and speed of the one before.
void CameraRig::begin_shot() {
  if (!shot().continues) {
    pose_ = pose_of(shot().start);
    velocity_ = {};
  }
  if (shot().spring) return;
  // A spring that follows takes this speed over.
  const Rational rate = list_->clock.framerate;
  const f64 fps = static_cast<f64>(rate.num) / static_cast<f64>(rate.den),
            frames = static_cast<f64>(shot().frame_count);
  const Pose end = pose_of(shot().end);
  // From x 100 to 400 in 120 frames at 60 a second: 300 * 60 / 120 = 150 each second.
  for (const auto axis : {&Pose::x, &Pose::z, &Pose::zoom}) velocity_.*axis = (end.*axis - pose_.*axis) * fps / frames;
}

void CameraRig::change_shot() {
  // A straight shot leaves `pose_` at its start, so it is set to the end here, before `shot_`
  // moves on.
  if (!shot().spring) pose_ = pose_of(shot().end);
  outgoing_ = pose_;
  ++shot_;
  begin_shot();
}

void CameraRig::step_spring() {
  const Rational rate = list_->clock.framerate;
  const f64 omega = full_turn * shot().frequency, seconds = static_cast<f64>(rate.den) / static_cast<f64>(rate.num);
  const Pose end = pose_of(shot().end);
  for (const auto axis : {&Pose::x, &Pose::z, &Pose::zoom}) {
    f64 &place = pose_.*axis, &speed = velocity_.*axis;
    // The speed changes first and the place uses the new speed; the other order would add energy
    // to the swing.
    speed += ((end.*axis - place) * (omega * omega) - 2 * shot().damping_ratio * omega * speed) * seconds;
    place += speed * seconds;
  }
}

bool CameraRig::next(FrameCameras& cameras) {
  if (position_ >= list_->frame_count || list_->shots.empty()) return false;
  while (shot_ + 1 < list_->shots.size() && position_ >= list_->shots[shot_ + 1].first_frame) change_shot();

  const u64 within = position_ - shot().first_frame;
  Pose now = pose_;
  if (!shot().spring) {
    // Four frames stand at 0, 1/4, 1/2 and 3/4 of the way. The end itself falls to the next shot's
    // first frame.
    const f64 way = static_cast<f64>(within) / static_cast<f64>(shot().frame_count);
    const Pose end = pose_of(shot().end);
    for (const auto axis : {&Pose::x, &Pose::z, &Pose::zoom}) now.*axis += (end.*axis - now.*axis) * way;
  }
  cameras = {};
  cameras.frame = position_;
  cameras.tick = frame_tick(list_->clock, position_);
  cameras.shot = shot_;
  cameras.camera = on_map(now);
  if (within < shot().transition_frames) {
    cameras.in_transition = true;
    cameras.outgoing = on_map(outgoing_);
    cameras.transition = shot().transition;
    cameras.step = static_cast<u32>(within);
    cameras.count = static_cast<u32>(shot().transition_frames);
  }
  // Stepped after the cameras are filled, so a spring's first frame shows its starting pose.
  if (shot().spring) step_spring();
  ++position_;
  return true;
}

}  // namespace zq::media::director
