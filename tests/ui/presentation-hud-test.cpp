// The column and the bars of a match in high resolution: which columns it can show, and the pictures of units.
#include "ui/presentation/hud/presentation-hud.h"

#include <gtest/gtest.h>

#include "panel-fixture.h"

using namespace zq;
using namespace zq::ui::frontend_renderer;
using test::gadget;
using ui::gui_layout::Layout;
namespace kinds = ui::gui_layout::kinds;

namespace {

constexpr u8 unit_picture = 4;

// A column that the HUD accepts: a header 128 wide at 128 down, a command, a unit's picture and a
// label. The tests change these by index, 0 to 3, so the order has to stay.
Layout column() {
  Layout layout{gadget(kinds::panel_header, "HEADER", 0, 128, 128, 352),
                gadget(kinds::button, "ARMATTACK", 4, 140, 60, 20), gadget(kinds::button, "ARMSOLAR", 64, 170, 64, 64),
                gadget(kinds::label, "Anything", 4, 400)};
  std::get<ui::gui_layout::ButtonFields>(layout[1].fields).text = "Attack";
  layout[2].common.commonattribs = unit_picture;
  return layout;
}

struct Column : testing::Test {
  std::string message;
  // Opening writes into message, which must therefore be declared before hud. If hud is null, the
  // tests print that message.
  std::unique_ptr<PresentationHud> hud = PresentationHud::open(message);
  ScreenResources screen;
  present::world_renderer::Surface picture{640, 480, std::vector<u8>(640 * 480 * 3, 77)};
  // The first part goes from 128 x 480 to 256 x 960, twice its size. The second has a target of no
  // width.
  std::vector<HudPart> parts{{{0, 0, 128, 480}, {0, 0, 256, 960}}, {{128, 0, 512, 32}, {256, 0, 0, 64}}};
  std::vector<HudPaint> paints;
  std::vector<HudPictureOverride> overrides;

  Column() { screen.layout = column(); }
  std::span<const HudRegion> draw() { return hud->draw({screen, {}, picture, parts, paints, {}, overrides}); }
  static Colour at(const HudRegion& region, u32 x, u32 y) {
    const u8* pixel = &region.surface.pixels[(y * region.surface.width + x) * 3];
    return {pixel[0], pixel[1], pixel[2]};
  }
};

}  // namespace

TEST(PresentationHudColumns, OnlyCommandsAndUnitsAreKnown) {
  EXPECT_TRUE(presentation_hud_applicable(column()));
  // Each case changes one thing in the accepted column. A command must end within 128, and 4 + 125
  // is 129. A unit's picture may reach 16 further: 64 + 80 is 144 and passes, 64 + 81 doesn't. The
  // list is refused although its name is that of a command.
  const struct {
    const char* what;
    void (*change)(Layout& layout);
  } refused[] = {{"another panel", [](Layout& l) { l[0].common.name = "OPTIONS"; }},
                 {"a wide panel", [](Layout& l) { l[0].common.width = 129; }},
                 {"a panel higher up", [](Layout& l) { l[0].common.ypos = 127; }},
                 {"a button of a mod", [](Layout& l) { l[1].common.name = "ARMDANCE"; }},
                 {"a command beyond the column", [](Layout& l) { l[1].common.width = 125; }},
                 {"a unit far beyond it", [](Layout& l) { l[2].common.width = 81; }},
                 {"a list", [](Layout& l) { l.push_back(gadget(kinds::list_box, "ATTACK", 0, 200)); }},
                 {"nothing", [](Layout& l) { l.clear(); }}};
  for (const auto& c : refused) {
    Layout layout = column();
    c.change(layout);
    EXPECT_FALSE(presentation_hud_applicable(layout)) << c.what;
  }
  Layout wide = column();
  wide[2].common.width = 80;
  EXPECT_TRUE(presentation_hud_applicable(wide)) << "pictures may reach over the edge";
}

TEST_F(Column, PartsAreDrawnAtTheirSizeOnTheWindow) {
  ASSERT_TRUE(hud) << message;
  paints.push_back({.kind = HudPaint::Kind::fill, .rect = {10, 20, 5, 2}, .colour = {1, 2, 3}, .text = {}});
  const auto regions = draw();
  ASSERT_EQ(regions.size(), 1u) << "the other part has no size";
  const HudRegion& region = regions.front();
  EXPECT_EQ(region.surface.width, 256u);
  EXPECT_EQ(at(region, 20, 40), (Colour{1, 2, 3}));
  // At twice the size the fill covers 20 to 29 across and 40 to 43 down, so this is its last pixel
  // and 30, 44 is already outside.
  EXPECT_EQ(at(region, 29, 43), (Colour{1, 2, 3}));
  EXPECT_NE(at(region, 30, 44), (Colour{1, 2, 3}));
  // The point is 95, 200 in the layout, inside ARMSOLAR, which has no override here.
  EXPECT_EQ(at(region, 190, 400), (Colour{77, 77, 77})) << "the game's own picture of the unit";

  // One part that is too wide stops them all, even the first, which was drawn before.
  parts[1] = {{128, 0, 512, 32}, {256, 0, 8000, 64}};
  EXPECT_TRUE(draw().empty()) << "beyond what a window may have";
  parts.assign(5, parts[0]);
  EXPECT_TRUE(draw().empty());
}

TEST_F(Column, UnitsHaveLargePicturesWherePacksDo) {
  ASSERT_TRUE(hud) << message;
  std::vector<u8> pixels(256 * 256 * 4, 255);
  // The picture refers to pixels, so the change to one of them further down reaches it.
  RgbaPicture good{256, 256, pixels};
  overrides = {{"ARMSOLAR", &good, 7}};
  for (int frame = 0; frame < 3; ++frame) EXPECT_EQ(at(draw().front(), 190, 400), (Colour{255, 255, 255}));
  const auto kept = hud->picture_cache_statistics();
  EXPECT_EQ(kept.examined, 1u);
  EXPECT_EQ(kept.resampled, 1u) << "only once";
  EXPECT_EQ(kept.reused, 2u);
  // The unit is 64 wide and high and drawn at twice that, with four bytes for a pixel.
  EXPECT_EQ(kept.retained_bytes, 128u * 128 * 4);

  parts[0].target = {0, 0, 128, 480};
  draw();
  // The picture of the former size is no longer kept; both together would be more than this.
  EXPECT_EQ(hud->picture_cache_statistics().retained_bytes, 64u * 64 * 4) << "the window has another size now";

  pixels[3] = 254;
  // The picture was examined once for three frames with the same key. The new key has it examined
  // again, and a single pixel below 255 is enough to refuse it.
  overrides[0].key = 8;
  EXPECT_EQ(at(draw().front(), 95, 200), (Colour{77, 77, 77})) << "one can see through it";
}

TEST_F(Column, LabelsShowLettersOfTheGamesCodePage) {
  ASSERT_TRUE(hud) << message;
  // The label is still empty here, so any difference afterwards comes from its text.
  const std::vector<u8> without = draw().front().surface.pixels;
  std::get<ui::gui_layout::LabelFields>(screen.layout[3].fields).text = "L\xE4uft";
  EXPECT_NE(draw().front().surface.pixels, without);
}
