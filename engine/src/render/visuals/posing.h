// A unit's fixed-point pose as the matrices that the renderer draws with.
#pragma once

#include <span>

#include "render/packs/units/visual-model.h"
#include "sim/models/model-runtime.h"

namespace kry::render {

using ModelInstance = zq::sim::model_runtime::Instance;
using zq::formats::objects3d::FixedVector3;
using zq::sim::model_runtime::RotationWords;

struct PiecePose {
  FixedVector3 offset{};
  RotationWords angles{};
};

// Kept by the caller, so that steady frames allocate nothing.
struct PoseScratch {
  std::vector<Mat4> matrices;  // the result: one for each piece, in the model's space
  std::vector<std::uint8_t> visit_state, attached;
  std::vector<std::uint32_t> walk;
};

constexpr Vec3 from_fixed(FixedVector3 v) {
  return Vec3{static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)} * 0x1p-16f;
}

// A vertex or an offset of a 3DO file, in the space of its piece.
constexpr Vec3 model_point(FixedVector3 stored) {
  const Vec3 p = from_fixed(stored);
  return {-p.x, p.y, -p.z};
}

// Turns as the simulation does, with its rounding.
Mat4 piece_matrix(RotationWords angles, Vec3 origin);

// An empty `pose` takes the instance's own. Pieces that do not hang below the root keep the identity.
// Throws `std::invalid_argument` for a broken hierarchy.
void build_piece_matrices(const ModelInstance& instance, RotationWords rotation, std::span<const PiecePose> pose,
                          PoseScratch& scratch);

// Into the world, whose z axis runs against the model's: the result mirrors.
Mat4 placed_piece_matrix(const Mat4& piece, Vec3 position);

// Only the pose, when both have the same pieces of the same model; else everything.
void copy_piece_pose(ModelInstance& target, const ModelInstance& source);

// Of the visible faces of the unit's own 3DO model, in the world.
UnitVisualBounds original_visual_bounds(const ModelInstance& instance, RotationWords rotation, Vec3 position);
UnitVisualBounds original_visual_bounds(const ModelInstance& instance, RotationWords rotation, Vec3 position,
                                        PoseScratch& scratch);

// For a piece that flies by itself.
std::shared_ptr<const zq::formats::objects3d::Model> loose_piece_model(const zq::formats::objects3d::Object& object);

}  // namespace kry::render
