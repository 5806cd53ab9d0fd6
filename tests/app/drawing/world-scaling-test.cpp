/*
 * Checks how the size of the drawn scene follows from zoom, window and pixel budget, and how a
 * view scrolled by fractions of a pixel moves on screen. It is arithmetic throughout and needs no
 * window.
 */
#include "app/match/view/camera/world-scaling.h"

#include <gtest/gtest.h>

using namespace zq::app;
using render_policy::SceneBudget;

TEST(WorldScaling, ChoosesHowTheSceneIsDrawn) {
  const WorldScaling fixed = world_scaling(0.5f, 640, 480, 1.0f);
  EXPECT_EQ(fixed.scene_width, 1282);
  EXPECT_EQ(fixed.scene_height, 962);

  // At zoom 0.5 a 1920 wide window shows 3840 map pixels, and 2 more are drawn: 3842. The smaller
  // budget cuts that to 2734. Magnifying by 2 needs 1280 / 2 + 2 = 642.
  const struct {
    float zoom;
    int width, height;
    SceneBudget budget;
    bool magnify;
    ScalingKind kind;
    int scene_width, scene_height;
  } cases[] = {
      {0.5f, 1920, 1080, SceneBudget::eight_million, false, ScalingKind::reduced, 3842, 2162},
      {0.5f, 1920, 1080, SceneBudget::four_million, false, ScalingKind::reduced, 2734, 1540},
      {0.95f, 1920, 1080, SceneBudget::four_million, false, ScalingKind::at_zoom, 1920, 1080},
      {2.0f, 1280, 720, SceneBudget::four_million, true, ScalingKind::magnified, 642, 362},
      {2.0f, 1280, 720, SceneBudget::four_million, false, ScalingKind::at_zoom, 1280, 720},
  };
  for (const auto& c : cases) {
    const WorldScaling scaling = accelerated_world_scaling(c.zoom, c.width, c.height, c.budget, c.magnify);
    EXPECT_EQ(scaling.kind, c.kind) << c.zoom;
    EXPECT_EQ(scaling.scene_width, c.scene_width) << c.zoom;
    EXPECT_EQ(scaling.scene_height, c.scene_height) << c.zoom;
  }
  EXPECT_EQ(area_scale(0.3f, 1), 32768);
  // Starting a quarter pixel in, the span begins at -0.25 * 2 = -0.5. It needs 641 pixels instead
  // of 640, as 641 * 2 - 0.5 still reaches past 1280.
  const MagnifiedSpan span = magnified_span(1280, 2, 2000, 0.25);
  EXPECT_EQ(span.count, 641u);
  EXPECT_DOUBLE_EQ(span.offset, -0.5);
  EXPECT_DOUBLE_EQ(span.extent, 1282);
}

TEST(WorldScaling, TheViewGlidesEvenlyBetweenPixels) {
  // Steps of 0.3 map pixels: the shown place moves on by about as much each time, and never back.
  double offset = 0, fraction = 0, shown = 0;
  int camera = 0;
  for (int step = 0; step < 40; ++step) {
    const double sum = fraction + 0.3;
    const int moved = static_cast<int>(sum);
    // The function gets the fraction from before this step, so fraction is updated only
    // afterwards. On the fourth step 0.9 + 0.3 = 1.2 moves the camera by 1 and leaves 0.2.
    offset = scrolled_view_offset(offset, 0.3, fraction, moved, 1);
    fraction = sum - moved;
    camera += moved;
    EXPECT_GE(camera + offset, shown);
    EXPECT_LE(camera + offset, shown + 0.61);
    shown = camera + offset;
  }
  EXPECT_NEAR(shown, 12, 0.5);
}
