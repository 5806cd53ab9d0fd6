// Model host: a script reads and moves pieces.
#include "sim/models/model-host.h"

namespace zq::sim::model_runtime {

namespace {

// Map axis 0, 1, 2 to the fields x, y, z. There is no entry for a larger axis, so the methods test
// for `axis > 2` before they look one up.
i32 FixedVector3::*const move_axes[] = {&FixedVector3::x, &FixedVector3::y, &FixedVector3::z};
u16 RotationWords::*const turn_axes[] = {&RotationWords::x, &RotationWords::y, &RotationWords::z};

// Gives exactly 1 or 0 whatever bit `which` is, and 0 for a missing piece.
i32 flag(const PieceState* piece, PieceFlag which) { return piece && (piece->flags & which); }

// Only the lowest bit of `value` counts: 3 sets the flag, 2 clears it. The cast is there because
// the bit operations widen to `int`.
void set_flag(PieceState& piece, PieceFlag which, u32 value) {
  piece.flags = static_cast<u16>(value & 1 ? piece.flags | which : piece.flags & ~which);
}

}  // namespace

// Pieces that follow their script directly while others have bodies keep its pose apart from their own.

i32 ModelHost::piece_position(u32 piece, u32 axis) const {
  if (axis > 2) return 0;
  // `motor_states` is indexed without a check, so `source_reference_piece` may be true only for
  // pieces that have an entry there.
  if (instance_->source_reference_piece(piece)) return instance_->motor_states[piece].source_position[axis];
  const PieceState* const p = instance_->find_piece(piece);
  return p ? p->move.*move_axes[axis] : 0;
}

i32 ModelHost::piece_angle(u32 piece, u32 axis) const {
  if (axis > 2) return 0;
  // The mask brings the answer into 0 to 65535, the same range as the `u16` turn in the other
  // branch: -16384 would read as 49152.
  if (instance_->source_reference_piece(piece)) return instance_->motor_states[piece].source_angle[axis] & 0xFFFF;
  const PieceState* const p = instance_->find_piece(piece);
  return p ? p->turn.*turn_axes[axis] : 0;
}

i32 ModelHost::piece_visible(u32 piece) const {
  return flag(instance_->find_piece(piece), model_runtime::piece_visible);
}
i32 ModelHost::piece_cached(u32 piece) const { return flag(instance_->find_piece(piece), model_runtime::piece_cached); }
i32 ModelHost::piece_shaded(u32 piece) const { return flag(instance_->find_piece(piece), model_runtime::piece_shaded); }

void ModelHost::set_piece_position(u32 piece, u32 axis, i32 value) {
  // The script's pose is stored apart and the method ends here, so the visible piece, its marks
  // and `transforms_dirty` stay as they are.
  if (axis <= 2 && instance_->source_reference_piece(piece)) {
    instance_->motor_states[piece].source_position[axis] = value;
    return;
  }
  PieceState* const p = instance_->find_piece(piece);
  // Setting the value a piece already has marks nothing, which spares a rebuild for scripts that
  // repeat themselves.
  if (p && axis <= 2 && p->move.*move_axes[axis] != value) {
    p->move.*move_axes[axis] = value;
    p->pose_mark = 0;
    instance_->transforms_dirty = true;
  }
  // Reached even if the value did not change or the piece is unknown, so `physical_instant` has to
  // cope with any index.
  instance_->physical_instant(piece);
}

void ModelHost::set_piece_angle(u32 piece, u32 axis, u32 value) {
  // Angles wrap at 16 bits before they are compared: 0x14000 counts as 0x4000 and changes nothing
  // if the piece already stands there.
  const auto angle = static_cast<u16>(value);
  if (axis <= 2 && instance_->source_reference_piece(piece)) {
    instance_->motor_states[piece].source_angle[axis] = angle;
    return;
  }
  PieceState* const p = instance_->find_piece(piece);
  if (p && axis <= 2 && p->turn.*turn_axes[axis] != angle) {
    p->turn.*turn_axes[axis] = angle;
    p->pose_mark = 0;
    instance_->transforms_dirty = true;
  }
  instance_->physical_instant(piece);
}

void ModelHost::set_piece_visible(u32 piece, u32 value) {
  PieceState* const p = instance_->find_piece(piece);
  if (!p || value == (p->flags & u32{PieceFlag::piece_visible})) return;
  set_flag(*p, model_runtime::piece_visible, value);
  // Showing or hiding moves no piece, so only the mark is cleared and `transforms_dirty` is left
  // alone.
  p->pose_mark = 0;
}

// Changes the flag and nothing else: unlike visibility, neither this nor shading clears
// `pose_mark`.
void ModelHost::set_piece_cached(u32 piece, u32 value) {
  if (PieceState* const p = instance_->find_piece(piece)) set_flag(*p, model_runtime::piece_cached, value);
}

void ModelHost::set_piece_shaded(u32 piece, u32 value) {
  if (PieceState* const p = instance_->find_piece(piece)) set_flag(*p, model_runtime::piece_shaded, value);
}

// --- Pieces with bodies ---

bool ModelHost::drive_piece_motion(u32 piece, u32 axis, u32 opcode, i32 target, i32 speed, i32 acceleration,
                                   i32 time_scale, bool gait) {
  return instance_->physical_motion(piece, axis, opcode, target, speed, acceleration, time_scale, gait);
}

bool ModelHost::owns_piece_motion(u32 piece, u32 axis) const {
  // `bindings` may be shorter than the list of pieces, or empty; the size test makes such pieces
  // count as not owned.
  return axis <= 2 && piece < instance_->bindings.size() &&
         instance_->bindings[piece].body != rigid_dynamics::no_handle;
}

bool ModelHost::piece_motion_complete(u32 piece, u32 axis, bool turn) const {
  return instance_->physical_motion_complete(piece, axis, turn);
}

// Clears the sync and frame marks of one axis, for moves and turns separately. An unknown axis or
// a piece without a motor is ignored.
void ModelHost::release_gait_motion(u32 piece, u32 axis, bool move, bool turn) {
  if (axis > 2 || piece >= instance_->motor_states.size()) return;
  ArticulationMotorState& motor = instance_->motor_states[piece];
  if (move) {
    motor.move_synced[axis] = 0;
    motor.move_frame[axis] = -1;
  }
  if (turn) {
    motor.turn_synced[axis] = 0;
    motor.turn_frame[axis] = -1;
  }
}

u32 ModelHost::gait_clock_scale() const { return static_cast<u32>(instance_->gait_scale); }
// `no_piece_index` stands for "no gait", so a call with `gait` false also ends an earlier context.
void ModelHost::gait_motion_context(u32 context, bool gait) { instance_->gait_frame = gait ? context : no_piece_index; }
void ModelHost::gait_frame_duration(u32 context, u32 frames) { instance_->source_frame_duration(context, frames); }

}  // namespace zq::sim::model_runtime
