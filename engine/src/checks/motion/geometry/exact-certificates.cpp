/*
 * Reduces geometry to digests and bounds by which an earlier proof can be judged again.
 * `exact_difference` carries the two translation certificates: a centered shape hashes each vertex
 * against the first one, and a pair adds the offset between both anchors. The displacement
 * functions allow for change instead, and bound it with intervals rounded outward.
 */
#include "checks/motion/geometry/exact-certificates.h"

#include <cfenv>

#include "base/sha256.h"

namespace zq::app::motion_clearance {
namespace {

bool rounds_to_nearest() { return std::fegetround() == FE_TONEAREST; }

class Record {
 public:
  Record() { add(version); }

  void add(std::uint64_t number) {
    u8 bytes[8];
    // Lowest byte first whatever the machine, so digests agree between hosts.
    for (int i = 0; i < 8; ++i) bytes[i] = static_cast<u8>(number >> 8 * i);
    base::sha256::update(hasher_, bytes);
  }
  void add(double number) { add(std::bit_cast<std::uint64_t>(number)); }
  void add(const std::string& text) {
    base::sha256::update(hasher_, {reinterpret_cast<const u8*>(text.data()), text.size()});
  }

  std::optional<std::array<ExactDifference, 3>> add_difference(const Point& a, const Point& b) {
    std::array<ExactDifference, 3> all;
    for (int axis = 0; axis < 3; ++axis) {
      const auto one = exact_difference(a[axis], b[axis]);
      if (!one) return std::nullopt;
      add(one->high), add(one->low);
      all[axis] = *one;
    }
    return all;
  }

  std::string digest() const { return base::sha256::digest_text(base::sha256::finish(hasher_)); }

 private:
  static constexpr std::uint64_t version = 1;
  base::sha256::Hasher hasher_;
};

}  // namespace

// The sum of two without error. It needs every step rounded as written.
std::optional<ExactDifference> exact_difference(double a, double b) {
  // `b_part` is what of -b reached `sum`, and `rest` is what rounding lost: a = 1 and b = -2^-60
  // give high 1 and low 2^-60.
  const double sum = -b + a, b_part = sum - a, a_part = sum - b_part;
  const double rest = (a - a_part) + (-b - b_part);
  if (!std::isfinite(sum) || !std::isfinite(rest) || !rounds_to_nearest()) return std::nullopt;
  // Turns -0.0 into 0.0, since the two would hash differently.
  return ExactDifference{sum == 0 ? 0.0 : sum, rest == 0 ? 0.0 : rest};
}

std::optional<ExactCenteredShape> exact_centered_shape(std::span<const Triangle> triangles) {
  if (triangles.empty()) return std::nullopt;
  Record record;
  record.add(triangles.size());
  for (const Triangle& triangle : triangles) {
    for (const Point& vertex : triangle) {
      // Coordinates 1, 2, 4 and 11, 12, 14 both give 0, 1, 3 and so hash alike. The order of
      // triangles and corners counts.
      if (!record.add_difference(vertex, triangles[0][0])) return std::nullopt;
    }
  }
  return ExactCenteredShape{triangles[0][0], record.digest(), triangles.size()};
}

std::optional<ExactTranslationPair> exact_translation_pair(const ExactCenteredShape& a, const ExactCenteredShape& b) {
  Record record;
  record.add(a.digest), record.add(b.digest);
  record.add(a.triangle_count), record.add(b.triangle_count);
  const auto offset = record.add_difference(a.anchor, b.anchor);
  return offset ? std::optional{ExactTranslationPair{*offset, record.digest()}} : std::nullopt;
}

std::optional<ShapeDisplacementBound> shape_displacement_bound(std::span<const Triangle> first,
                                                               std::span<const Triangle> second) {
  if (first.empty() || first.size() != second.size() || !rounds_to_nearest()) return std::nullopt;
  ShapeDisplacementBound bound{0, first[0][0], second[0][0], {}};
  Record record;
  record.add(first.size());
  for (std::size_t i = 0; i < first.size(); ++i) {
    for (int corner = 0; corner < 3; ++corner) {
      const Point &before = first[i][corner], &now = second[i][corner];
      for (int axis = 0; axis < 3; ++axis) record.add(before[axis]), record.add(now[axis]);
      // Movement against the anchor: a surface shifted whole by 5 gives next to nothing here, and
      // the 5 shows in the anchors. Points inside a triangle are weighted means of its corners, so
      // the largest corner movement bounds them too.
      const double moved =
          length_upper(difference(difference(now, bound.second_anchor), difference(before, bound.first_anchor)));
      // Tested here because `std::max` would silently drop a NaN.
      if (!std::isfinite(moved)) return std::nullopt;
      bound.displacement = std::max(bound.displacement, moved);
    }
  }
  record.add(bound.displacement);
  bound.digest = record.digest();
  return bound;
}

double pair_displacement_upper(const ShapeDisplacementBound& p, const ShapeDisplacementBound& q) {
  // Anchors that move together cancel out. A relative shift of 4 with displacements of 1 and 2
  // gives just over 7.
  const double anchors = length_upper(
      difference(difference(q.second_anchor, p.second_anchor), difference(q.first_anchor, p.first_anchor)));
  return up(anchors + up(p.displacement + q.displacement));
}

}  // namespace zq::app::motion_clearance
