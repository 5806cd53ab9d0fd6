// Model host: lets a script move the pieces of a model instance.
#pragma once

#include "sim/models/model-runtime.h"
#include "sim/models/scripts/script-vm.h"

namespace zq::sim::model_runtime {

// What a script does beyond its own pieces is left to whoever derives from it.
class ModelHost : public script_vm::Host {
 public:
  explicit ModelHost(Instance& instance) : instance_(&instance) {}

  i32 piece_position(u32 piece, u32 axis) const override;
  i32 piece_angle(u32 piece, u32 axis) const override;
  i32 piece_visible(u32 piece) const override;
  i32 piece_cached(u32 piece) const override;
  i32 piece_shaded(u32 piece) const override;
  void set_piece_position(u32 piece, u32 axis, i32 value) override;
  void set_piece_angle(u32 piece, u32 axis, u32 value) override;
  void set_piece_visible(u32 piece, u32 value) override;
  void set_piece_cached(u32 piece, u32 value) override;
  void set_piece_shaded(u32 piece, u32 value) override;
  bool drive_piece_motion(u32 piece, u32 axis, u32 opcode, i32 target, i32 speed, i32 acceleration, i32 time_scale,
                          bool gait) override;
  bool owns_piece_motion(u32 piece, u32 axis) const override;
  bool piece_motion_complete(u32 piece, u32 axis, bool turn) const override;
  void release_gait_motion(u32 piece, u32 axis, bool move, bool turn) override;
  u32 gait_clock_scale() const override;
  void gait_motion_context(u32 context, bool gait) override;
  void gait_frame_duration(u32 context, u32 frames) override;

 protected:
  Instance* instance_;
};

}  // namespace zq::sim::model_runtime
