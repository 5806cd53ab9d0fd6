// The renderer's vectors and matrices. World space is right-handed with y up.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace kry::render {

inline constexpr float pi = 3.1415927f;

struct Vec2 {
  float x = 0, y = 0;
  bool operator==(const Vec2&) const = default;
};

template <class Number>
struct Vector3 {
  Number x = 0, y = 0, z = 0;

  bool operator==(const Vector3&) const = default;
  friend constexpr Vector3 operator+(Vector3 a, Vector3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend constexpr Vector3 operator-(Vector3 a, Vector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend constexpr Vector3 operator-(Vector3 a) { return {-a.x, -a.y, -a.z}; }
  friend constexpr Vector3 operator*(Vector3 a, Number k) { return {a.x * k, a.y * k, a.z * k}; }
  friend constexpr Vector3 operator/(Vector3 a, Number k) { return {a.x / k, a.y / k, a.z / k}; }
  constexpr Vector3& operator+=(Vector3 b) { return *this = *this + b; }
};
using Vec3 = Vector3<float>;
using Vec3d = Vector3<double>;

struct Vec4 {
  float x = 0, y = 0, z = 0, w = 0;
  bool operator==(const Vec4&) const = default;
};

// Column after column: element 4 * c + r is row r of column c. The translation lies in elements 12 to 14.
using Mat4 = std::array<float, 16>;

constexpr Vec3d widen(Vec3 v) { return {v.x, v.y, v.z}; }
constexpr Vec3 narrow(Vec3d v) { return {static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)}; }

constexpr float dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr double dot(Vec3d a, Vec3d b) { return a.x * b.x + a.y * b.y + a.z * b.z; }

template <class Number = float>
constexpr Vector3<Number> cross(Vector3<Number> a, Vector3<Number> b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

template <class Number = float>
Number length(Vector3<Number> v) {
  return std::sqrt(dot(v, v));
}

inline bool finite(Vec2 v) { return std::isfinite(v.x) && std::isfinite(v.y); }
inline bool finite(Vec3 v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }
inline bool finite(Vec3d v) { return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z); }
inline bool finite(Vec4 v) { return finite(Vec3{v.x, v.y, v.z}) && std::isfinite(v.w); }

// A vector shorter than this has no direction.
inline constexpr double least_length = 1e-8;

// Straight up for a vector without a direction.
inline Vec3 normalize(Vec3 v) {
  const float size = length(v);
  return size <= static_cast<float>(least_length) ? Vec3{0, 1, 0} : v / size;
}

// Nothing for a vector that has no direction or is not finite.
std::optional<Vec3d> direction_of(Vec3d v);
std::optional<Vec3> finite_unit(Vec3d v);

// A box along the axes.
struct Box {
  Vec3 minimum{}, maximum{};

  constexpr void include(Vec3 p) {
    minimum = {std::min(minimum.x, p.x), std::min(minimum.y, p.y), std::min(minimum.z, p.z)};
    maximum = {std::max(maximum.x, p.x), std::max(maximum.y, p.y), std::max(maximum.z, p.z)};
  }
  constexpr Vec3 center() const { return minimum * 0.5f + maximum * 0.5f; }
  constexpr Vec3 size() const { return maximum - minimum; }
};

constexpr Mat4 from_columns(Vec3 x, Vec3 y, Vec3 z, Vec3 origin) {
  return {x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, origin.x, origin.y, origin.z, 1};
}
// Columns 0 to 2 are the axes, column 3 is the origin.
constexpr Vec3 column(const Mat4& m, unsigned index) { return {m[4 * index], m[4 * index + 1], m[4 * index + 2]}; }

constexpr Mat4 translation(Vec3 v) { return from_columns({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, v); }
constexpr Mat4 identity() { return translation({}); }
constexpr Mat4 scaling(Vec3 k) { return from_columns({k.x, 0, 0}, {0, k.y, 0}, {0, 0, k.z}, {}); }

// Right-handed turns about an axis, in radians.
Mat4 rotation_x(float angle);
Mat4 rotation_y(float angle);
Mat4 rotation_z(float angle);

// Applies `b` first, then `a`.
Mat4 multiply(const Mat4& a, const Mat4& b);

// Divides by w without a guard: the result may not be finite.
inline Vec3 transform_point(const Mat4& m, Vec3 p) {
  const auto row = [&](unsigned r) { return m[r] * p.x + m[r + 4] * p.y + m[r + 8] * p.z + m[r + 12]; };
  return Vec3{row(0), row(1), row(2)} / row(3);
}

constexpr Vec3 transform_direction(const Mat4& m, Vec3 v) {
  return column(m, 0) * v.x + column(m, 1) * v.y + column(m, 2) * v.z;
}

// Nothing when `m` is singular, or when it or its inverse is not finite.
std::optional<Mat4> inverse(const Mat4& m);

// All elements are finite and the bottom row is (0, 0, 0, 1).
bool finite_affine(const Mat4& m);

// Of the upper 3 x 3 part.
double determinant(const Mat4& m);

}  // namespace kry::render
