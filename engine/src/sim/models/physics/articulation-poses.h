// Private: vectors of the rigid world, and where a model's pieces stand in it when they follow their script.
#pragma once

#include "sim/models/model-runtime.h"
#include "sim/models/physics/wide-products.h"

namespace zq::sim::model_runtime {

using rigid_dynamics::rotate_vector;  // beside the one for the game's own vectors

inline constexpr i64 fixed_one = 65536, gravity = 642908;  // 9.81

inline rigid_dynamics::Vector sum(const rigid_dynamics::Vector& a, const rigid_dynamics::Vector& b) {
  return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
inline rigid_dynamics::Vector difference(const rigid_dynamics::Vector& a, const rigid_dynamics::Vector& b) {
  return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}

struct PiecePose {
  FixedVector3 move;
  RotationWords turn;
};

// Where a piece stands on its parent piece or, without one, on the root body.
rigid_dynamics::BodyState pose_on(const rigid_dynamics::BodyState& base, bool on_piece, const FixedVector3& offset,
                                  const PiecePose& pose, rigid_dynamics::WorldScale scale);

// One for each piece; `pose_of` gives the pose of a piece.
template <class PoseOf>
std::vector<rigid_dynamics::BodyState> piece_poses(const Instance& instance, const rigid_dynamics::BodyState& root,
                                                   PoseOf&& pose_of) {
  std::vector<rigid_dynamics::BodyState> poses(instance.pieces.size());
  for (const u32 piece : instance.object_pieces) {  // parents first
    const PieceState& state = instance.pieces[piece];
    const bool on_piece = state.parent != no_piece_index;
    poses[piece] =
        pose_on(on_piece ? poses[state.parent] : root, on_piece, instance.model->objects[state.object].offset,
                pose_of(piece), instance.articulation_profile.scale);
  }
  return poses;
}

inline std::vector<rigid_dynamics::BodyState> source_poses(const Instance& instance,
                                                           const rigid_dynamics::BodyState& root) {
  return piece_poses(instance, root, [&](u32 piece) {
    return PiecePose{instance.pieces[piece].move, instance.pieces[piece].turn};
  });
}

inline const ArticulationPieceProfile& profile_of(const Instance& instance, u32 piece) {
  return instance.articulation_profile.pieces[instance.pieces[piece].object];
}

inline bool has_body(const Instance& instance, u32 piece) {
  return piece < instance.bindings.size() && instance.bindings[piece].body != rigid_dynamics::no_handle;
}

// The body that a piece's joint hangs from.
inline u32 parent_body(const Instance& instance, const ArticulationBinding& binding) {
  return binding.parent == rigid_dynamics::no_handle ? instance.articulation_root
                                                     : instance.bindings[binding.parent].body;
}

}  // namespace zq::sim::model_runtime
