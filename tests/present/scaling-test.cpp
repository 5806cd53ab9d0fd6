// The scaling filters and the area filter against what they promise.
#include <gtest/gtest.h>

#include <cmath>

#include "platform/processes/job-pool.h"
#include "present/world/area-filter.h"

namespace zq::present::world_renderer {
namespace {

// Pixels start as zeros, so a target left alone compares equal to a vector of zeros. The views
// point into pixels and must not outlive the Picture.
struct Picture {
  u32 width, height;
  std::vector<u8> pixels;
  Picture(u32 w, u32 h) : width(w), height(h), pixels(std::size_t{w} * h * 3) {}
  RgbSource source() const { return {pixels.data(), width, height, width}; }
  RgbTarget target() { return {pixels.data(), width, height, width}; }
};

// The start is fixed, so the same size gives the same bytes on each run.
Picture noise(u32 width, u32 height) {
  Picture picture{width, height};
  u32 state = 5;
  for (u8& value : picture.pixels) value = static_cast<u8>((state = state * 1'664'525 + 1'013'904'223) >> 24);
  return picture;
}

TEST(ScalingFilters, WholeScalesRepeatPixels) {
  const Picture from = noise(9, 7);
  for (const u32 scale : {1u, 2u, 3u}) {
    const ScenePlacement placement{static_cast<f64>(scale), static_cast<f64>(scale), 0, 0};
    Picture nearest{9 * scale, 7 * scale}, sharp = nearest, art = nearest;
    nearest_rgb24(from.source(), placement, nearest.target());
    sharp_bilinear_rgb24(from.source(), placement, scale, sharp.target());
    pixelart_rgb24(from.source(), placement, art.target());
    EXPECT_EQ(nearest.pixels, sharp.pixels) << scale;
    EXPECT_EQ(nearest.pixels, art.pixels) << scale;
    // This ties the filters to the source rather than to each other: at scale 2 the target pixel
    // (2, 2) must be the source pixel (1, 1).
    EXPECT_EQ(nearest.pixels[(scale * 9 * scale + scale) * 3], from.pixels[(9 + 1) * 3]);
  }
}

TEST(ScalingFilters, MixOnlyWhatLiesOnASeam) {
  Picture from{2, 1}, to{3, 1};
  from.pixels = {0, 0, 0, 200, 100, 50};
  // The middle pixel covers the source from 0.67 to 1.33, half on either side of the seam at 1,
  // and gets half of 200, 100 and 50. The outer two lie within one source pixel.
  pixelart_rgb24(from.source(), {1.5, 1, 0, 0}, to.target());
  EXPECT_EQ(to.pixels, (std::vector<u8>{0, 0, 0, 100, 50, 25, 200, 100, 50}));
}

TEST(ScalingFilters, TwoLevelsMeetInTheMiddle) {
  const Picture from = noise(16, 12);
  Picture two{24, 18}, one{24, 18};
  two_level_rgb24(from.source(), {1.5, 1.5, 0, 0}, two.target());
  bilinear_rgb24(from.source(), {1.5, 1.5, 0, 0}, one.target());
  EXPECT_EQ(two.pixels, one.pixels);
  Picture half{8, 6};
  two_level_rgb24(from.source(), {0.5, 0.5, 0, 0}, half.target());
  // A pixel at 0.5 covers 2 x 2 of the source; 0.51 leaves room for rounding the mean to a whole
  // byte.
  for (u32 y = 0; y < 6; ++y)
    for (u32 x = 0; x < 8; ++x)
      ASSERT_NEAR(half.pixels[(y * 8 + x) * 3 + 1], area_sample_reference(from.source(), 0.5, x, y, 1), 0.51);
}

// The calls share one target, so a byte written by one of them fails the check at the end. That
// holds for a zero scale, one that is not a number, and a source without pixels.
TEST(ScalingFilters, AnythingUnsoundLeavesTheTarget) {
  const Picture from = noise(4, 4);
  Picture to{4, 4};
  nearest_rgb24(from.source(), {0, 1, 0, 0}, to.target());
  bilinear_rgb24(from.source(), {std::nan(""), 1, 0, 0}, to.target());
  sharp_bilinear_rgb24(from.source(), {1, 1, 0, 0}, 0, to.target());
  two_level_rgb24({nullptr, 4, 4, 4}, {1, 1, 0, 0}, to.target());
  const std::vector<u32> overlay(16, 0xFE123456);
  overlay_rgb24(to.target(), overlay.data(), 4);
  EXPECT_EQ(to.pixels, std::vector<u8>(48));
}

TEST(ScalingFilters, ShimmerIsTheChangeOfTheError) {
  Picture still{2, 1}, moved{2, 1};
  moved.pixels[0] = 10;
  const std::array frames{still.source(), moved.source(), still.source()};
  const ExactChannel black{{0, 0}, 2, 1};
  const std::array exact{black, black, black};
  // One pixel's error goes 0, 10, 0: a change of 20, shared among 2 pixels times 2 steps between
  // frames.
  EXPECT_DOUBLE_EQ(shimmer(frames, exact, 0), 20.0 / 4);
  EXPECT_DOUBLE_EQ(shimmer(std::span{frames}.first(1), std::span{exact}.first(1), 0), 0);
  EXPECT_DOUBLE_EQ(line_energy(moved.source(), 0), 10 / 255.0);
}

TEST(AreaFilter, IsTheTrueMeanOnAnyNumberOfThreads) {
  platform::job_pool::Pool pool{4};
  // Scale and phase count in 65536ths. At 0x8000 a pixel covers two of the scene; a phase of
  // 0x4000 shifts it by 0.25 / 0.5 = 0.5 of a scene pixel, so it touches three.
  const struct {
    u32 scale, phase;
    i32 taps;
  } cases[] = {{0x10000, 0, 1},     {0x10000, 0x4000, 2}, {0x8000, 0, 2},
               {0x8000, 0x4000, 3}, {0xC123, 0x8000, 3},  {0xC123, 0xC123, 3}};
  for (const auto& c : cases) {
    AreaPlan plan;
    ASSERT_EQ(plan_area_filter(plan, c.scale, 300, 70, c.phase, c.phase), AreaError::none);
    EXPECT_EQ(plan.max_taps_x, c.taps) << c.scale << " " << c.phase;
    // The plan tells how much scene is needed, so it has to be made first.
    const Picture scene = noise(plan.scene_width, plan.scene_height);
    Picture picture{300, 70}, alone{300, 70};
    ASSERT_EQ(area_filter_rgb24(plan, scene.source(), picture.target(), &pool), AreaError::none);
    ASSERT_EQ(area_filter_rgb24(plan, scene.source(), alone.target(), nullptr), AreaError::none);
    EXPECT_EQ(picture.pixels, alone.pixels);
    const f64 scale = c.scale / 65536.0, offset = -(c.phase / 65536.0);
    for (u32 y = 0; y < 70; y += 3)
      for (u32 x = 0; x < 300; ++x)
        ASSERT_NEAR(picture.pixels[(y * 300 + x) * 3 + 2],
                    footprint_sample_reference(scene.source(), {scale, scale, offset, offset}, x, y, 2), 0.52)
            << x << ", " << y << " at " << c.scale;
  }
}

TEST(AreaFilter, RefusesWhatItHasNoPlanFor) {
  AreaPlan plan;
  // Most cases lie next to a limit: 0x7FFF and 0x8000 for the scale, 8193 and 8192 for the side,
  // 0x8001 and 0x8000 for a phase at scale 0x8000. The last case must stay last, because the calls
  // below use the plan it leaves.
  const struct {
    u32 scale, side, phase;
    AreaError error;
  } cases[] = {{0x7FFF, 9, 0, AreaError::bad_scale},
               {0x8000, 0, 0, AreaError::empty_picture},
               {0x8000, 8193, 0, AreaError::picture_too_large},
               {0x8000, 9, 0x8001, AreaError::bad_phase},
               {0x8000, 8192, 0x8000, AreaError::none},
               {0x8000, 9, 0, AreaError::none}};
  for (const auto& c : cases) EXPECT_EQ(plan_area_filter(plan, c.scale, c.side, c.side, c.phase, 0), c.error);
  Picture scene = noise(18, 18), picture{9, 9};
  RgbSource narrow = scene.source();
  // The row distance stays; the width shrinks to 17 where 9 / 0.5 = 18 are needed.
  --narrow.width;
  EXPECT_EQ(area_filter_rgb24(plan, narrow, picture.target(), nullptr), AreaError::scene_too_small);
  EXPECT_EQ(area_filter_rgb24({}, scene.source(), picture.target(), nullptr), AreaError::no_plan);
  EXPECT_EQ(area_filter_rgb24_rows(plan, scene.source(), picture.target(), 3, 10), AreaError::bad_band);
  EXPECT_EQ(picture.pixels, std::vector<u8>(243));
}

TEST(Resampling, RepeatsOrSkipsPixels) {
  const Picture scene = noise(40, 40);
  for (const f32 zoom : {0.0f, 1.0f, 2.0f, 0.5f, 1.7f}) {
    // A zoom of 0 counts as 1; others are rounded to 65536ths, so 1.7 is 111411 / 65536.
    const f64 step = zoom > 0 ? std::round(zoom * 65536.0) / 65536 : 1;
    const u32 side = 20;
    Picture picture{side, side};
    ASSERT_EQ(resample_nearest_rgb24(scene.source(), zoom, picture.target(), nullptr), AreaError::none);
    for (u32 y = 0; y < side; ++y)
      for (u32 x = 0; x < side; ++x)
        ASSERT_EQ(picture.pixels[(y * side + x) * 3], scene.pixels[(u32(y / step) * 40 + u32(x / step)) * 3]) << zoom;
    EXPECT_LE(resample_scene_extent(zoom, side), 40u);
  }
  // At 0.5, 20 pixels take the scene's whole 40 and 21 would take 42.
  Picture large{21, 21};
  EXPECT_EQ(resample_nearest_rgb24(scene.source(), 0.5f, large.target(), nullptr), AreaError::scene_too_small);
  EXPECT_EQ(scene_line_thickness(2, 1), 2);
  EXPECT_EQ(scene_line_thickness(2, 1.5f), 1);
}

}  // namespace
}  // namespace zq::present::world_renderer
