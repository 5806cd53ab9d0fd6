// The renderer's vectors and matrices.
#include "render/scene/math.h"

#include <algorithm>
#include <limits>

namespace kry::render {
namespace {

constexpr double least_pivot = 0x1p-46;  // as a share of its row's greatest element

// A row of the matrix with the row of the inverse to its right.
struct Row {
  std::array<double, 8> cells{};
  double scale = 0;

  // Pivots are compared by this share, so a row of large numbers does not win by its units alone.
  // The scale comes from the row as first filled and must not be 0.
  double share(unsigned index) const { return std::abs(cells[index]) / scale; }
};

bool all_finite(const Mat4& m) {
  return std::ranges::all_of(m, [](float value) { return std::isfinite(value); });
}

// One Gauss-Jordan step: column `j` becomes 1 in row `j` and 0 elsewhere. Call it for `j` from 0
// to 3 in order, since only rows from `j` on may still give the pivot.
bool eliminate(std::array<Row, 4>& rows, unsigned j) {
  unsigned best = j;
  for (unsigned k = j + 1; k < 4; ++k)
    if (rows[k].share(j) > rows[best].share(j)) best = k;
  if (rows[best].share(j) <= least_pivot) return false;
  std::swap(rows[best], rows[j]);
  // Copied, because the division below turns this very cell into 1. The factor further down is
  // copied for the same reason.
  const double pivot = rows[j].cells[j];
  for (double& cell : rows[j].cells) cell /= pivot;
  for (unsigned k = 0; k < 4; ++k) {
    if (k == j) continue;
    const double factor = rows[k].cells[j];
    for (unsigned c = 0; c < 8; ++c) rows[k].cells[c] -= factor * rows[j].cells[c];
  }
  return true;
}

}  // namespace

std::optional<Vec3d> direction_of(Vec3d v) {
  if (!finite(v)) return std::nullopt;
  // `hypot` avoids the overflow or loss of small values that squaring the parts could bring.
  const double size = std::hypot(v.x, v.y, v.z);
  if (!(size >= least_length)) return std::nullopt;
  return v / size;
}

std::optional<Vec3> finite_unit(Vec3d v) {
  const auto unit = direction_of(v);
  return unit ? std::optional{narrow(*unit)} : std::nullopt;
}

Mat4 rotation_x(float angle) {
  const float c = std::cos(angle), s = std::sin(angle);
  return from_columns({1, 0, 0}, {0, c, s}, {0, -s, c}, {});
}

Mat4 rotation_y(float angle) {
  const float c = std::cos(angle), s = std::sin(angle);
  return from_columns({c, 0, -s}, {0, 1, 0}, {s, 0, c}, {});
}

Mat4 rotation_z(float angle) {
  const float c = std::cos(angle), s = std::sin(angle);
  return from_columns({c, s, 0}, {-s, c, 0}, {0, 0, 1}, {});
}

Mat4 multiply(const Mat4& a, const Mat4& b) {
  Mat4 product;
  for (unsigned c = 0; c < 16; c += 4)
    for (unsigned r = 0; r < 4; ++r)
      product[c + r] = a[r] * b[c] + a[r + 4] * b[c + 1] + a[r + 8] * b[c + 2] + a[r + 12] * b[c + 3];
  return product;
}

// The left half of the rows is reduced to the identity, which turns the right half from the
// identity into the inverse. The work is done in double and narrowed at the end.
std::optional<Mat4> inverse(const Mat4& m) {
  if (!all_finite(m)) return std::nullopt;
  std::array<Row, 4> rows;
  for (unsigned r = 0; r < 4; ++r) {
    for (unsigned c = 0; c < 4; ++c) {
      rows[r].cells[c] = m[4 * c + r];
      rows[r].scale = std::max(rows[r].scale, std::abs(rows[r].cells[c]));
    }
    if (rows[r].scale == 0) return std::nullopt;
    rows[r].cells[4 + r] = 1;
  }
  for (unsigned j = 0; j < 4; ++j)
    if (!eliminate(rows, j)) return std::nullopt;
  Mat4 result;
  for (unsigned index = 0; index < 16; ++index) {
    // Back to column order: index 13 is row 1 of column 3, so it comes from cell 7 of row 1.
    const double value = rows[index % 4].cells[4 + index / 4];
    // Tested before the cast, as a double beyond the range of float must not be converted. The
    // negated form also rejects NaN.
    if (!(std::abs(value) <= std::numeric_limits<float>::max())) return std::nullopt;
    result[index] = static_cast<float>(value);
  }
  return result;
}

bool finite_affine(const Mat4& m) { return m[3] == 0 && m[7] == 0 && m[11] == 0 && m[15] == 1 && all_finite(m); }

double determinant(const Mat4& m) { return dot(widen(column(m, 0)), cross(widen(column(m, 1)), widen(column(m, 2)))); }

}  // namespace kry::render
