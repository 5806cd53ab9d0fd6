// The measures by which the program's checks judge its frames.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "app/drawing/scene/world-draw-list.h"
#include "checks/frames/picture-shift.h"
#include "checks/render-tiers/card-draw-mask.h"
#include "present/world/fog-grid.h"

using namespace zq;
using namespace zq::app;

TEST(FrameComparison, CountsWhatDiffersInsideTheArea) {
  const FramePicture a{3, 1, {0, 0, 0, 5, 5, 5, 9, 9, 9}}, b{3, 1, {10, 0, 3, 5, 5, 5, 99, 9, 9}};
  // The area is cut to the 3 by 1 picture, and the last rectangle leaves out the third pixel with
  // its difference of 90. Two pixels remain, and of these the first alone differs.
  const FrameComparison found = compare(a, b, {-4, -4, 20, 20}, {2, 0, 1, 1});
  EXPECT_EQ(std::tuple(found.most, found.pixels, found.differing), std::tuple(10u, 2u, 1u));
  // The mean is taken over colour values, not pixels: differences of 10 and 3, over two pixels of
  // three values.
  EXPECT_DOUBLE_EQ(found.mean, 13.0 / 6);
  EXPECT_EQ(compare(a, b, {5, 0, 2, 1}, {}).pixels, 0u);
  // Pictures of unequal size count as wholly different.
  EXPECT_EQ(compare(a, enlarged(b, 2), whole_area(a), {}).most, 255u);

  const std::vector<u8> mask{0, 0, 1};
  const MaskedFrameComparison parts = compare_masked(a, b, whole_area(a), {}, mask);
  EXPECT_EQ(std::pair(parts.beside.most, parts.under.most), std::pair(10u, 90u));
  // An empty mask does not fit three pixels and gives the greatest difference too.
  EXPECT_EQ(compare_masked(a, b, whole_area(a), {}, {}).beside.most, 255u);
}

TEST(FrameComparison, FindsShiftsOfPartsOfAPixel) {
  const auto waves = [](f64 shift) {
    LumaPicture picture{200, std::vector<f32>(200 * 9)};
    for (std::size_t i = 0; i < picture.values.size(); ++i)
      picture.values[i] = static_cast<f32>(100 * std::sin((static_cast<f64>(i % 200) + shift) / 7));
    return picture;
  };
  // A positive shift means that the first picture shows at x what the second shows at x + shift.
  // The area keeps 20 columns off either side, more than the largest shift.
  for (const f64 shift : {0.0, 0.25, -2.5, 3.0})
    EXPECT_NEAR(picture_shift(waves(shift), waves(0), {20, 0, 160, 9}, {}, 5), shift, 1.0 / 32);
}

TEST(CardDrawMask, MarksWhatTheCardDrawsItsOwnWay) {
  formats::gaf::RenderedFrame picture;
  picture.width = picture.height = 4;
  const struct {
    const char* name;
    f32 scale;
    std::optional<WorldDrawKind> sprite;
    present::world_renderer::FogTile fog;
    // The scaled square with one pixel more on each side: a sprite of 4 at 2.5 gives 10 + 2 = 12,
    // a fog tile of 32 at 1.5 gives 48 + 2 = 50.
    i64 marked;
  } cases[] = {
      {"a plain sprite at a whole scale", 2, WorldDrawKind::sprite, {}, 0},
      {"the same between two", 2.5f, WorldDrawKind::sprite, {}, 12 * 12},
      {"a blended one", 2, WorldDrawKind::blended_sprite, {}, 10 * 10},
      {"a plain one under fog", 2, WorldDrawKind::sprite, {0, 15}, 10 * 10},
      {"fog all over at a whole scale", 2, {}, {15, 15}, 0},
      {"the same between two", 1.5f, {}, {15, 15}, 50 * 50},
      {"the fog's edge", 1, {}, {0, 7}, 34 * 34},
  };
  for (const auto& c : cases) {
    WorldDrawList list;
    if (c.sprite) list.add(*c.sprite, SpriteDraw{&picture, {20, 20}, false});
    const present::world_renderer::FogGrid fog{.columns = 1, .rows = 1, .tiles = {c.fog}};
    EXPECT_EQ(std::ranges::count(card_draw_mask(list, fog, {}, {10, 10}, c.scale, 100, 100), 1), c.marked) << c.name;
  }
}
