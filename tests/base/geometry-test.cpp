/*
 * Pins down the edge rules of rectangles, the rounding of fixed-point products and table-like
 * sines, the order of turns in a rotation matrix, and small vector helpers.
 */
#include "base/geometry.h"

#include <gtest/gtest.h>

namespace zq::base::geometry {

TEST(Geometry, EdgesAreInside) {
  const Rect32 a{0, 0, 10, 10}, touching{10, 10, 20, 20}, apart{11, 0, 20, 10}, column{5, 0, 5, 10};
  EXPECT_TRUE(rects_overlap(&a, &touching));
  EXPECT_FALSE(rects_overlap(&a, &apart));
  EXPECT_TRUE(rect_contains_rect(&a, &a));
  EXPECT_FALSE(rect_contains_rect(&touching, &a));
  EXPECT_TRUE(rect_contains_point(&column, 5, 10));
  EXPECT_FALSE(rect_contains_point(&column, 6, 10));
}

TEST(Geometry, ProductsAndQuotients) {
  // Angles drop to steps of 128, and 8192 stands for 1. So 127 is still step 0, and 65535 is step
  // 511, just short of a full turn, whose cosine is 8191.
  EXPECT_EQ(trig_sin(127), 0);
  EXPECT_EQ(trig_sin(128), 101);
  EXPECT_EQ(trig_cos(32768), -8192);
  EXPECT_EQ(trig_cos(65535), 8191);
  EXPECT_EQ(mul_div(-7, 1, 2), -3);
  EXPECT_EQ(mul_div(5, 5, 0), 0);
  EXPECT_EQ(mul_high32(INT32_MIN, 4), -2);
}

TEST(Geometry, TurnsAboutZThenYThenX) {
  const i32 in[3] = {1000, 0, 0};
  i32 out[3];
  RotationMatrix matrix;
  rotation_matrix_build(&matrix, 0, 0, 0);
  rotation_matrix_apply(&matrix, in, out);
  EXPECT_EQ(out[0], 1000);
  // A quarter about z turns x into y; then one about x turns that into z.
  rotation_matrix_build(&matrix, 16384, 0, 16384);
  rotation_matrix_apply(&matrix, in, out);
  EXPECT_EQ(out[0], 0);
  EXPECT_EQ(out[1], 0);
  EXPECT_EQ(out[2], 1000);
}

TEST(Geometry, Vectors) {
  const Vec3f cross = vec3f_cross({1, 0, 0}, {0, 1, 0});
  EXPECT_EQ(cross.z, 1);
  // The first vector is taken from the second: 5 - 2 = 3.
  EXPECT_EQ(vec3f_sub({1, 2, 3}, {5, 5, 5}).y, 3);
  EXPECT_EQ(vec3f_length({2, 3, 6}), 7);
  EXPECT_EQ(vec3f_normalize({0, 0, 5}).z, 1);
  // The difference 2^32 - 1 does not fit and wraps to -1.
  EXPECT_EQ(vec3f_int_delta(INT32_MIN, 0, 0, INT32_MAX, 0, 0).x, -1);
}

}  // namespace zq::base::geometry
