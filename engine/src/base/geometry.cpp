/*
 * Tests rectangles, looks up sines, rotates in fixed point and does small vector arithmetic, with
 * no state kept between calls. A 16-bit angle is cut to one of 512 steps and looked up in a table
 * of a quarter turn. The rotation matrix is built from those sines, and each product goes back to
 * 13 fraction bits at once. Vector lengths and cross products are worked out in f64 instead.
 */
#include "base/geometry.h"

#include <algorithm>

#include "base/game-math.h"

namespace zq::base::geometry {
namespace {

// 8192 * sin(2 pi i / 512), rounded to nearest. The other quarters of the turn mirror the first.
constexpr i16 first_quarter[129] = {
    0,    101,  201,  302,  402,  502,  603,  703,  803,  903,  1003, 1102, 1202, 1301, 1401, 1499, 1598, 1697, 1795,
    1893, 1990, 2088, 2185, 2282, 2378, 2474, 2570, 2665, 2760, 2854, 2948, 3042, 3135, 3228, 3320, 3411, 3503, 3593,
    3683, 3773, 3862, 3950, 4038, 4125, 4212, 4297, 4383, 4467, 4551, 4634, 4717, 4799, 4880, 4960, 5040, 5119, 5197,
    5274, 5351, 5427, 5501, 5575, 5649, 5721, 5793, 5863, 5933, 6002, 6070, 6137, 6203, 6268, 6333, 6396, 6458, 6519,
    6580, 6639, 6698, 6755, 6811, 6867, 6921, 6974, 7027, 7078, 7128, 7177, 7225, 7272, 7317, 7362, 7405, 7448, 7489,
    7529, 7568, 7606, 7643, 7679, 7713, 7746, 7779, 7809, 7839, 7868, 7895, 7921, 7946, 7970, 7993, 8014, 8035, 8054,
    8071, 8088, 8103, 8117, 8130, 8142, 8153, 8162, 8170, 8177, 8182, 8186, 8190, 8191, 8192};

// The half turn is folded at its middle, so the index stays within 0 to 128, and bit 256 marks the
// negative half. Steps from 512 on wrap by themselves, which `trig_cos` needs: it passes up to
// 639.
i32 sine(u32 step) {
  const u32 in_half = step % 256;
  const i32 height = first_quarter[std::min(in_half, 256 - in_half)];
  return step & 256 ? -height : height;
}

// The product is taken in 64 bits, and the shift rounds down, not towards zero: -1 times 1 gives
// -1.
i32 scaled(i32 a, i32 b) { return static_cast<i32>(i64{a} * b >> 13); }

}  // namespace

bool rect_contains_point(const Rect32* rect, i32 x, i32 y) {
  return rect->left <= x && x <= rect->right && rect->top <= y && y <= rect->bottom;
}

// Two opposite corners are enough, since the edges are parallel to the axes.
bool rect_contains_rect(const Rect32* inner, const Rect32* outer) {
  return rect_contains_point(outer, inner->left, inner->top) && rect_contains_point(outer, inner->right, inner->bottom);
}

// Apart when one ends before the other begins on either axis. This relies on left <= right and top
// <= bottom.
bool rects_overlap(const Rect32* a, const Rect32* b) {
  return !(b->right < a->left || a->right < b->left || b->bottom < a->top || a->bottom < b->top);
}

i32 trig_sin(u16 angle) { return sine(angle / 128); }

// A quarter turn is 128 steps: angle 32768 gives step 384, hence -8192.
i32 trig_cos(u16 angle) { return sine(angle / 128 + 128); }

// Not called by the engine.
i32 mul_high32(i32 a, i32 b) { return static_cast<i32>(i64{a} * b >> 32); }

// Not called by the engine.
i32 mul_div(i32 a, i32 b, i32 c) { return c == 0 ? 0 : static_cast<i32>(i64{a} * b / c); }

// Not called by the engine.
void rotation_matrix_build(RotationMatrix* matrix, u16 a, u16 b, u16 c) {
  const i32 sa = trig_sin(a), ca = trig_cos(a);
  const i32 sb = trig_sin(b), cb = trig_cos(b);
  const i32 sc = trig_sin(c), cc = trig_cos(c);
  const i32 t1 = scaled(sb, sa), t2 = scaled(sb, ca);
  *matrix = {{scaled(cc, cb), scaled(sc, ca) + scaled(t1, cc), scaled(sa, sc) - scaled(t2, cc),   //
              -scaled(sc, cb), scaled(ca, cc) - scaled(t1, sc), scaled(cc, sa) + scaled(t2, sc),  //
              sb, -scaled(sa, cb), scaled(ca, cb)}};
}

// Not called by the engine.
void rotation_matrix_apply(const RotationMatrix* matrix, const i32 in[3], i32 out[3]) {
  // Read before anything is written, so `out` may be the same array as `in`.
  const i32 x = in[0], y = in[1], z = in[2];
  const i32* m = matrix->m;
  for (int row = 0; row < 3; ++row) out[row] = scaled(x, m[row]) + scaled(z, m[row + 6]) + scaled(y, m[row + 3]);
}

// Not called by the engine.
Vec3f vec3f_sub(Vec3f a, Vec3f b) { return {b.x - a.x, b.y - a.y, b.z - a.z}; }

// Not called by the engine.
Vec3f vec3f_int_delta(i32 x0, i32 y0, i32 z0, i32 x1, i32 y1, i32 z1) {
  // Subtracted as i32, so each difference must fit; beyond 2^24 the f32 may round it.
  return {static_cast<f32>(x1 - x0), static_cast<f32>(y1 - y0), static_cast<f32>(z1 - z0)};
}

f64 vec3f_length(Vec3f v) {
  const f64 x = v.x, y = v.y, z = v.z;
  return game_math::square_root(x * x + (z * z + y * y));
}

Vec3f vec3f_normalize(Vec3f v) {
  const f64 x = v.x, y = v.y, z = v.z;
  // Squares of f32 values are exact in f64 and can't overflow there. (3, 4, 0) has length 5 and
  // gives (0.6, 0.8, 0).
  const f64 length = game_math::square_root((y * y + z * z) + x * x);
  return {static_cast<f32>(x / length), static_cast<f32>(y / length), static_cast<f32>(z / length)};
}

Vec3f vec3f_cross(Vec3f u, Vec3f v) {
  const f64 ux = u.x, uy = u.y, uz = u.z, vx = v.x, vy = v.y, vz = v.z;
  return {static_cast<f32>(uy * vz - uz * vy), static_cast<f32>(uz * vx - ux * vz),
          static_cast<f32>(ux * vy - uy * vx)};
}

}  // namespace zq::base::geometry
