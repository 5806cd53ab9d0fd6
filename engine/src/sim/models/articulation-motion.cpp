// Motion: scripts drive the joints of pieces.
#include "base/unwritten.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::model_runtime {

// False reaches the script side through `ModelHost::drive_piece_motion`, meaning the motion was
// not taken over here.
bool Instance::physical_motion(u32, u32, u32, i32, i32, i32, i32, bool) { return false; }
// True in every case, so nobody waits for a joint.
bool Instance::physical_motion_complete(u32, u32, bool) const { return true; }
void Instance::physical_instant(u32) {}
void Instance::source_frame_duration(u32, u32) {}
// With false, `ModelHost` reads and writes the pose in `PieceState` and does not touch
// `motor_states`.
bool Instance::source_reference_piece(u32) const { return false; }
void Instance::set_gait_scale(i64) {}
bool Instance::prepare_articulation() { return true; }

}  // namespace zq::sim::model_runtime
