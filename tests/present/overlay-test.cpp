// Bars, boxes and contour lines over the battlefield.
#include <gtest/gtest.h>

#include "present/world/debug-grid.h"
#include "test-display.h"
#include "view/world-view.h"

namespace zq::present::world_renderer {
namespace {

// Entry 4 holds 4 and entry 10 holds 1, the two digits of the expected bars; the other entries are
// 0.
constexpr u8 colours[16]{0, 0, 0, 0, 4, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0};

TEST(Overlays, MetersAlwaysShowAColumn) {
  // The right edge, column 4, belongs to the bar: 50 of 100 reaches column 4 * 50 / 100 = 2 and so
  // fills three columns. Values below 0 act like 0, and values above 100 like 100.
  const struct {
    i32 value;
    const char* bar;
  } cases[] = {{-5, "14444\n"}, {0, "14444\n"}, {50, "11144\n"}, {100, "11111\n"}, {900, "11111\n"}};
  for (const auto& c : cases) {
    auto surface = create_surface(5, 1);
    overlay_meter_bar(present_overlay_raster(), &surface.surface, c.value, 100, {0, 0, 4, 0}, colours, 0);
    EXPECT_EQ(test::text_of(surface.surface), c.bar) << c.value;
  }
}

struct Lines {
  struct Line {
    i32 x0, y0, x1, y1;
    u8 colour;
  };
  std::vector<Line> lines;
  OverlayRaster raster;
  Lines() {
    // The callback captures nothing and finds its recorder through this pointer, so a copied Lines
    // would still record into the original.
    raster.user = this;
    raster.line = [](void* user, const Surface*, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) {
      static_cast<Lines*>(user)->lines.push_back({x0, y0, x1, y1, colour});
    };
  }
};

TEST(Overlays, ContoursRunWhereTheHeightIsEqual) {
  Lines drawn;
  // The step 2560 is 10 * 256, in the unit of the corner's height 40 * 256. Height grows evenly
  // with y, so the line for 30 lies at 100 * 30 / 40 = 75.
  overlay_contour_triangle(drawn.raster, nullptr, {2560, 0, 0}, {0, 100, 40 * 256}, {0, 0, 0}, {100, 0, 0});
  ASSERT_EQ(drawn.lines.size(), 4u) << "at 40, 30, 20 and 10, not at the lowest corner";
  for (std::size_t i = 0; i < 4; ++i) {
    EXPECT_EQ(drawn.lines[i].y0, 100 - static_cast<i32>(i) * 25);
    EXPECT_EQ(drawn.lines[i].y1, drawn.lines[i].y0);
    EXPECT_EQ(drawn.lines[i].colour, i == 0 ? 86 : i < 3 ? 87 : 88) << i;
  }
  overlay_contour_triangle(drawn.raster, nullptr, {0, 0, 0}, {0, 100, 9}, {0, 0, 0}, {100, 0, 0});
  EXPECT_EQ(drawn.lines.size(), 4u);
}

TEST(Overlays, TheGridStopsAtTheEdgeOfTheMap) {
  Game game;
  const WorldView view{game};
  game.width_cells = game.height_cells = 4;
  std::vector<MapPlot> plots(16);
  DebugGridSources sources;
  sources.mode = DebugGrid::numbers;
  sources.cells = plots.data();
  sources.view_columns = 40;
  sources.view_bottom = 480;
  Lines drawn;
  overlay_debug_grid(view, drawn.raster, nullptr, sources);
  EXPECT_EQ(drawn.lines.size(), 2u * 9);
  sources.mode = DebugGrid::off;
  overlay_debug_grid(view, drawn.raster, nullptr, sources);
  // The recorder is not cleared in between, so an unchanged count means that the second call drew
  // nothing.
  EXPECT_EQ(drawn.lines.size(), 2u * 9);
}

}  // namespace
}  // namespace zq::present::world_renderer
