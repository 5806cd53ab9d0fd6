// The megamap: where the map lies in the window, the colours of its ground, and the icons of units.
#include "ui/battle-panels/megamap.h"

#include <gtest/gtest.h>

#include "data/definitions/categories.h"
#include "ui/battle-panels/icon-config.h"

using namespace zq;
using namespace zq::ui::hud;

TEST(Megamap, KeepsTheShapeOfTheMap) {
  // The map fills the longer direction and is centred in the other: 4 by 1 in a square of 100
  // gives 100 by 25, with (100 - 25) / 2 = 37 rows above it.
  const MegamapLayout wide = megamap_layout(0, 0, 100, 100, 4, 1), high = megamap_layout(0, 0, 100, 100, 1, 4);
  EXPECT_EQ(wide, (MegamapLayout{0, 37, 100, 25, 4, 1}));
  EXPECT_EQ(high, (MegamapLayout{37, 0, 25, 100, 1, 4}));
  // A map without width has no shape to keep and would mean a division by zero, so the layout
  // stays empty.
  EXPECT_EQ(megamap_layout(0, 0, 100, 100, 0, 5), MegamapLayout{});
  EXPECT_EQ(megamap_map_point(wide, 0, 37), (MegamapPoint{0, 0}));
  // The last pixel must still give the last column: 99 * 4 / 100 = 3. Column 100 and row 37 + 25 =
  // 62 are the first ones outside and give no point.
  EXPECT_EQ(megamap_map_point(wide, 99, 61), (MegamapPoint{3, 0}));
  EXPECT_FALSE(megamap_map_point(wide, 100, 40));
  EXPECT_FALSE(megamap_map_point(wide, 50, 62));
}

TEST(Megamap, MixesTheGroundFromTheNearestColours) {
  // Four bytes for each of 256 colours, all white at first, so that only the four greys set below
  // come near the ground's average.
  std::vector<u8> palette(1'024, 255);
  const auto set = [&palette](std::size_t index, u8 grey) { std::fill_n(&palette[index * 4], 3, grey); };
  set(1, 0);
  set(2, 100);
  set(3, 52);
  set(4, 40);
  // Blocks of dark and bright pixels, whose average is 50.
  const TerrainSource source{[](i32 x, i32) { return static_cast<u8>(x % 2 ? 1 : 2); }, 4, 4};
  // Each target pixel averages two of 0 and two of 100. The nearest grey to 50 is 52, at index 3;
  // index 4, which is 40, is further off. With mixing switched on the two alternate like a
  // chessboard.
  EXPECT_EQ(downscale_terrain(source, 2, 2, palette, false, nullptr), (std::vector<u8>{3, 3, 3, 3}));
  EXPECT_EQ(downscale_terrain(source, 2, 2, palette, true, nullptr), (std::vector<u8>{3, 4, 4, 3}));
  EXPECT_TRUE(downscale_terrain(source, 0, 2, palette, true, nullptr).empty());
}

TEST(IconConfig, ReadsWhatItKnows) {
  const IconConfig config = parse_icon_config(
      "key=before any section\n[ICON] rest\r\nWalkers = walkers.pcx ; a comment\nVTOL=air.pcx\nSHIP=ship.pcx\n"
      "UnKnow=what.pcx\n; VTOL=no\n[ icon ]\nnothing=lost.pcx\n[Option]\nFillColor=300\nHoverColor=12abc\n"
      "UseCircleHover=TRUE\nUseDefaultIcon=01\n",
      2);
  // Three categories are given but the limit passed above is 2, so SHIP is left out. The line for
  // UnKnow goes to a field of its own and takes no place in the list.
  ASSERT_EQ(config.lines.size(), 2u);
  EXPECT_EQ(config.lines[0].category, "walkers");
  EXPECT_EQ(config.lines[0].file, "walkers.pcx");
  EXPECT_EQ(config.unknown, "what.pcx");
  EXPECT_EQ(config.nothing, "") << "that section has blanks in its name";
  // 300 doesn't fit in a byte and gives 0, not the 44 that would remain after wrapping. In 12abc
  // the leading digits count.
  EXPECT_EQ(config.fill, 0);
  EXPECT_EQ(config.hover, 12);
  EXPECT_TRUE(config.circle_hover);
  // Only the word, in any case, was seen to switch an option on; 01 doesn't.
  EXPECT_FALSE(config.default_icons);
}

TEST(IconConfig, ColoursIconsForTheirPlayers) {
  const IconOptions plain, circles{.circle_hover = true};
  // Pixel 9 is never drawn here, and 0 takes the player's colour, 77. Pixel 89 is the frame: it
  // shows as itself when selected, as 84 when hovered, and not at all otherwise or when hovering
  // is shown by circles.
  const struct {
    const IconOptions& options;
    u8 pixel;
    bool selected, hovered;
    std::optional<u8> shown;
  } cases[] = {{plain, 9, true, true, {}},   {plain, 0, false, false, 77},   {plain, 89, false, false, {}},
               {plain, 89, false, true, 84}, {circles, 89, false, true, {}}, {plain, 89, true, false, 89},
               {plain, 30, false, false, 30}};
  for (const auto& c : cases)
    EXPECT_EQ(icon_pixel(c.options, c.pixel, 77, c.selected, c.hovered), c.shown) << int{c.pixel};

  data::defs::CategoryMaskStorage storage;
  const data::defs::CategoryMask mask = data::defs::category_mask_over(storage, 64);
  data::defs::category_mask_set(mask, 40);
  // An empty entry stands for an icon without a mask. It must be skipped but still counted, so
  // that the index found, 1, fits the list of icons.
  const data::defs::CategoryMask* masks[] = {nullptr, &mask};
  EXPECT_EQ(choose_icon(true, 40, masks).index, 1u);
  // No mask holds 41, which gives the icon for unknown kinds; with false as the first argument the
  // masks don't matter, even for 40.
  EXPECT_EQ(choose_icon(true, 41, masks).choice, IconChoice::unknown);
  EXPECT_EQ(choose_icon(false, 40, masks).choice, IconChoice::nothing);
}
