/*
 * Checks the tables that map palette indices to the index of a fitting palette colour, and the
 * brightness-sorted search for the nearest one. The tables live in the display context, where a
 * test reads them directly after they are built or loaded. Two-colour tables are indexed as first
 * x 256 + second.
 */
#include "present/colour-tables.h"

#include <gtest/gtest.h>

#include "test-display.h"

namespace zq::present {
namespace {

TEST(ColourTables, HoldTheNearestColour) {
  test::TestDisplay display;
  const DisplayContext& context = display.context;
  const Palette palette = test::cube_palette();
  for (std::size_t a = 0; a < 256; ++a) {
    // a x 257 is a x 256 + a, a colour mixed with itself, which must stay the same.
    ASSERT_EQ(context.alpha_table[a * 257], a);
    ASSERT_EQ(context.shade_table[a], 0) << "black";
    for (std::size_t b = 0; b < a; ++b) ASSERT_EQ(context.alpha_table[a * 256 + b], context.alpha_table[b * 256 + a]);
  }
  EXPECT_EQ(context.light_table[43], 43);
  const PaletteEntry grey = palette[context.gray_table[30]];  // pure green
  EXPECT_EQ(grey.red, grey.blue);
  // Green alone gives (0 + 255 + 0) / 3 = 85.
  EXPECT_NEAR(grey.red, 85, 3);
  EXPECT_EQ(palette[context.blue_table[30]], (PaletteEntry{0, 102, 51, 0}));
}

TEST(ColourTables, FallBackBesideTheWindow) {
  Palette palette;
  palette.fill({200, 200, 200, 0});
  palette[7] = {100, 100, 100, 0};
  std::array<i32, 256> values;
  std::array<u8, 256> order;
  sort_palette_by_brightness(palette, values.data(), order.data());
  EXPECT_EQ(find_nearest_sorted_color(palette, values.data(), order.data(), 0, 0, 0), 7)
      << "the first that is brighter";
  EXPECT_EQ(find_nearest_sorted_color(palette, values.data(), order.data(), 255, 255, 255), 7)
      << "none is bright enough";
}

TEST(ColourTables, PreparedFilesAreTakenWhenTheirSizeIsRight) {
  test::TestDisplay display;
  // The first table needs 256 x 256 = 65,536 bytes and gets one less, so it is built instead. The
  // empty one is built too, but reported differently.
  const std::vector<u8> alpha(65'535, 1), light(8192, 3);
  const auto sources = load_session_tables(display.context, test::cube_palette(), {alpha, {}, light});
  EXPECT_EQ(sources[0], TableSource::built_for_wrong_size);
  EXPECT_EQ(sources[1], TableSource::built);
  EXPECT_EQ(sources[2], TableSource::file);
  EXPECT_EQ(display.context.light_table[99], 3);
  EXPECT_EQ(display.context.alpha_table[257], 1);
}

}  // namespace
}  // namespace zq::present
