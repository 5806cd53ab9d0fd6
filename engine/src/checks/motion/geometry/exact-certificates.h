// Exact certificates: the evidence on which a proof of an earlier tick may stand again.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "checks/motion/geometry/intervals.h"

// Nothing is certified of numbers that are not finite, or while the processor does not round to nearest.
namespace zq::app::motion_clearance {

struct ExactDifference {
  double high = 0, low = 0;  // their sum is exact
  bool operator==(const ExactDifference&) const = default;
};
std::optional<ExactDifference> exact_difference(double a, double b);

// Shapes of equal digests are exact translates of each other.
struct ExactCenteredShape {
  Point anchor;  // the first vertex
  std::string digest;
  std::uint64_t triangle_count = 0;
};
std::optional<ExactCenteredShape> exact_centered_shape(std::span<const Triangle> triangles);

// Pairs of equal digests are equally far apart.
struct ExactTranslationPair {
  std::array<ExactDifference, 3> difference;
  std::string digest;
};
std::optional<ExactTranslationPair> exact_translation_pair(const ExactCenteredShape& a, const ExactCenteredShape& b);

// Between two states of one surface no point has moved farther against the anchor.
struct ShapeDisplacementBound {
  double displacement = 0;
  Point first_anchor, second_anchor;
  std::string digest;
};
std::optional<ShapeDisplacementBound> shape_displacement_bound(std::span<const Triangle> first,
                                                               std::span<const Triangle> second);

// The distance between two surfaces has changed by no more.
double pair_displacement_upper(const ShapeDisplacementBound& p, const ShapeDisplacementBound& q);

}  // namespace zq::app::motion_clearance
