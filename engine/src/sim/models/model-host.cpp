// Model host: a script reads and moves pieces.
#include "sim/models/model-host.h"

#include "base/unwritten.h"

namespace zq::sim::model_runtime {

i32 ModelHost::piece_position(u32, u32) const { unwritten("ModelHost::piece_position"); }
i32 ModelHost::piece_angle(u32, u32) const { unwritten("ModelHost::piece_angle"); }
i32 ModelHost::piece_visible(u32) const { unwritten("ModelHost::piece_visible"); }
i32 ModelHost::piece_cached(u32) const { unwritten("ModelHost::piece_cached"); }
i32 ModelHost::piece_shaded(u32) const { unwritten("ModelHost::piece_shaded"); }
void ModelHost::set_piece_position(u32, u32, i32) { unwritten("ModelHost::set_piece_position"); }
void ModelHost::set_piece_angle(u32, u32, u32) { unwritten("ModelHost::set_piece_angle"); }
void ModelHost::set_piece_visible(u32, u32) { unwritten("ModelHost::set_piece_visible"); }
void ModelHost::set_piece_cached(u32, u32) { unwritten("ModelHost::set_piece_cached"); }
void ModelHost::set_piece_shaded(u32, u32) { unwritten("ModelHost::set_piece_shaded"); }
bool ModelHost::drive_piece_motion(u32, u32, u32, i32, i32, i32, i32, bool) {
  unwritten("ModelHost::drive_piece_motion");
}
bool ModelHost::owns_piece_motion(u32, u32) const { unwritten("ModelHost::owns_piece_motion"); }
bool ModelHost::piece_motion_complete(u32, u32, bool) const { unwritten("ModelHost::piece_motion_complete"); }
void ModelHost::release_gait_motion(u32, u32, bool, bool) { unwritten("ModelHost::release_gait_motion"); }
u32 ModelHost::gait_clock_scale() const { unwritten("ModelHost::gait_clock_scale"); }
void ModelHost::gait_motion_context(u32, bool) { unwritten("ModelHost::gait_motion_context"); }
void ModelHost::gait_frame_duration(u32, u32) { unwritten("ModelHost::gait_frame_duration"); }

}  // namespace zq::sim::model_runtime
