// Camera rig: plays a list of shots frame by frame, forwards only. A copy goes on by itself.
#pragma once

#include "director/film/shot-compiler.h"

namespace zq::media::director {

struct FrameCameras {
  u64 frame = 0;
  u32 tick = 0;
  u64 shot = 0;
  View camera;  // on the map, as `outgoing`
  bool in_transition = false;
  View outgoing;  // where the shot before has ended
  TransitionKind transition = TransitionKind::dissolve;
  u32 step = 0, count = 0;  // frames of the transition
};

class CameraRig {
 public:
  explicit CameraRig(const ShotList& list);  // which must outlive it

  bool next(FrameCameras& cameras);  // false when the film is over
  u64 position() const { return position_; }

 private:
  // Heights move as their inverse, so that the picture grows evenly.
  struct Pose {
    f64 x = 0, z = 0, zoom = 0;
  };
  static Pose pose_of(View view) { return {view.x, view.z, 1 / view.height}; }
  View on_map(Pose pose) const;
  void begin_shot();
  void change_shot();
  void step_spring();
  const CompiledShot& shot() const { return list_->shots[shot_]; }

  const ShotList* list_;
  u64 position_ = 0, shot_ = 0;
  Pose pose_;      // stays at the start while a shot moves in a line
  Pose velocity_;  // each second
  Pose outgoing_;
};

}  // namespace zq::media::director
