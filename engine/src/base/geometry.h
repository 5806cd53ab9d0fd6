// Geometry: rectangles, vectors, a coarse table of sines and rotations in fixed point.
#pragma once

#include "base/numbers.h"

namespace zq {

// All four edges are inside.
struct Rect32 {
  i32 left = 0;
  i32 top = 0;
  i32 right = 0;
  i32 bottom = 0;

  bool operator==(const Rect32&) const = default;
};

// World units in 16.16: x east, y up, z south.
struct FixedVec3 {
  i32 x = 0, y = 0, z = 0;
  bool operator==(const FixedVec3&) const = default;
};
constexpr FixedVec3 operator+(const FixedVec3& a, const FixedVec3& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr FixedVec3 operator-(const FixedVec3& a, const FixedVec3& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr FixedVec3& operator+=(FixedVec3& a, const FixedVec3& b) { return a = a + b; }

namespace base::geometry {

bool rect_contains_point(const Rect32* rect, i32 x, i32 y);
bool rect_contains_rect(const Rect32* inner, const Rect32* outer);
bool rects_overlap(const Rect32* a, const Rect32* b);  // touching edges overlap

// 8192 is 1. Angles have 65,536 units to the turn, of which 128 share a value.
i32 trig_sin(u16 angle);
i32 trig_cos(u16 angle);

i32 mul_high32(i32 a, i32 b);      // the upper half of the product
i32 mul_div(i32 a, i32 b, i32 c);  // a * b / c, cut towards zero; 0 when c is 0

// Column by column, 8192 is 1.
struct RotationMatrix {
  i32 m[9] = {8192, 0, 0, 0, 8192, 0, 0, 0, 8192};
};
// Turns about z by c, then about y by b, then about x by a.
void rotation_matrix_build(RotationMatrix* matrix, u16 a, u16 b, u16 c);
void rotation_matrix_apply(const RotationMatrix* matrix, const i32 in[3], i32 out[3]);

struct Vec3f {
  f32 x = 0;
  f32 y = 0;
  f32 z = 0;
};
Vec3f vec3f_sub(Vec3f a, Vec3f b);  // b - a
Vec3f vec3f_int_delta(i32 x0, i32 y0, i32 z0, i32 x1, i32 y1, i32 z1);
f64 vec3f_length(Vec3f v);
Vec3f vec3f_normalize(Vec3f v);  // of a zero vector: not numbers
Vec3f vec3f_cross(Vec3f u, Vec3f v);

}  // namespace base::geometry
}  // namespace zq
