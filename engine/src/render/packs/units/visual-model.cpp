// A unit's prepared meshes.
#include "render/packs/units/visual-model.h"

#include <algorithm>

namespace kry::render {
namespace {

// Computes the box and radius around a posed unit at one level of detail. Each visible piece's
// matrix is combined with the rest matrix of its surfaces, and the transformed mesh boxes are
// gathered. One unusable matrix or missing mesh makes the whole result invalid, not merely
// smaller.
constexpr float greatest_element = 1e6f;
constexpr double least_determinant = 1e-8, least_scale = 1e-4, greatest_scale = 100;

bool include_surface(BoundsGatherer& gatherer, const UnitVisualSurface& surface, const Mat4& piece, std::uint64_t lod) {
  const UnitVisualMesh& level = surface.meshes[lod];
  if (level.omitted) return lod > 0 && !level.mesh;
  if (!level.mesh || !affine(surface.rest)) return false;
  const Mat4 world = multiply(piece, surface.rest);
  // All eight corners are needed. Turn a unit square by 45 degrees about z, and its minimum and
  // maximum corners both land on x = 0, while the other two reach -0.71 and 0.71.
  for (const float z : {level.min.z, level.max.z})
    for (const float y : {level.min.y, level.max.y})
      for (const float x : {level.min.x, level.max.x}) gatherer.include(transform_point(world, {x, y, z}));
  return true;
}

}  // namespace

void BoundsGatherer::include(Vec3 point) {
  spoilt_ = spoilt_ || !finite(point);
  if (!box_) box_ = Box{point, point};
  box_->include(point);
}

UnitVisualBounds BoundsGatherer::bounds() const {
  if (!box_ || spoilt_) return {};
  const Vec3 center = box_->center();
  return {box_->minimum, box_->maximum, center, static_cast<float>(length(widen(box_->maximum - center))), true};
}

bool affine(const Mat4& matrix) {
  // The absolute value admits mirrored matrices. This limit also binds small uniform scales: 0.002
  // on each axis gives 8e-9 and fails, though each axis alone would pass.
  if (!finite_affine(matrix) || std::abs(determinant(matrix)) < least_determinant) return false;
  for (unsigned axis = 0; axis < 3; ++axis) {
    const double scale = length(widen(column(matrix, axis)));
    if (scale < least_scale || scale > greatest_scale) return false;
  }
  return std::ranges::all_of(matrix, [](float element) { return std::abs(element) <= greatest_element; });
}

UnitVisualBounds posed_visual_bounds(const UnitVisualModel& model, std::span<const Mat4> piece_matrices,
                                     std::uint64_t lod, std::span<const std::uint8_t> visible) {
  const std::size_t count = model.pieces.size();
  if (lod > 2 || piece_matrices.size() < count || (!visible.empty() && visible.size() != count)) return {};
  BoundsGatherer gatherer;
  for (const UnitVisualPiece& piece : model.pieces) {
    if (piece.identity >= count) return {};
    // Skipped before its matrix is looked at, so a hidden piece may have a flat one.
    if (!visible.empty() && !visible[piece.identity]) continue;
    const Mat4& matrix = piece_matrices[piece.identity];
    if (!affine(matrix)) return {};
    for (const UnitVisualSurface& surface : piece.surfaces)
      if (!include_surface(gatherer, surface, matrix, lod)) return {};
  }
  return gatherer.bounds();
}

}  // namespace kry::render
