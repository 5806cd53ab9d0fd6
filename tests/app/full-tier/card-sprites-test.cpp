// The flat things of a draw list on the graphics card.
#include "app/drawing/full-tier/card/card-pages.h"
#include "app/drawing/full-tier/sprite-stage.h"
#include "card-window.h"

using namespace zq;
using namespace zq::app;
using formats::gaf::RenderedFrame;

namespace {

// The hot spot is (2, 2), so an unzoomed block begins two pixels left of and above the place it is
// drawn at.
RenderedFrame block(u16 side, u8 colour) {
  const std::size_t pixels = std::size_t{side} * side;
  return {side, side, 2, 2, 0, std::vector<u8>(pixels, colour), std::vector<u8>(pixels, 1)};
}

// Draws a list of sprites, lines and squares over a blue ground through pages that are kept from
// one draw to the next, so a test can see what an earlier frame left behind.
struct CardSprites : test::CardWindow {
  Palette palette{{{0, 0, 0}, {200, 0, 0}, {0, 200, 0}, {66, 66, 66}}};
  // The budget is one page of 64 x 64 at four bytes a pixel, so two blocks of 40 can't be held
  // together.
  present::gpu_world::SpritePages pages{{64, 64, 64 * 64 * 4}};
  CardPages card_pages;
  WorldDrawList list;
  full::SpriteStageInputs inputs{&list, {.width = 128, .height = 128}, {}, &palette};

  CardSprites() {
    std::array<u8, 256> greys;
    // Any colour turns to palette entry 3 when greyed, so (66, 66, 66) in the window can only mean
    // grey.
    greys.fill(3);
    pages.set_palette(palette, 1);
    pages.set_gray_table(greys);
  }

  // Emitting decides which pages are needed, so the upload comes after finish() and before run().
  // The list is cleared at the end, and a test fills it anew for the next draw.
  full::SpriteStageResult draw() {
    clear_to({0, 0, 0.8f, 1});
    full::SpriteFrame stage{inputs, pages, [&](u32 page) { return card_pages.page(executor, pages, page).page.handle; },
                            frame};
    for (const WorldDraw& item : list.draws) stage.emit(item);
    const full::SpriteStageResult result = stage.finish();
    EXPECT_TRUE(card_pages.upload(executor, pages));
    run();
    clear_world_draws(list);
    return result;
  }
};

}  // namespace

TEST_F(CardSprites, LandWhereTheViewHasThemAndFadeWithTheShadows) {
  const RenderedFrame red = block(4, 1);
  // Sprites and squares are placed in window pixels, with only a sprite's size and hot spot
  // zoomed: 10 + 4 - 2 * 2 = 10, and 8 pixels wide. Lines are zoomed throughout: x = 30 becomes 70
  // and 71.
  inputs.view = {.left = 10, .top = 20, .zoom = 2, .width = 100, .height = 100};
  list.shadow_level = 32;
  list.add(WorldDrawKind::sprite, SpriteDraw{&red, {4, 4}});
  list.add(WorldDrawKind::blended_sprite, SpriteDraw{&red, {24, 4}});
  // The flag ties the blend to the shadow level. Plain blending takes half, and level 32 of 64
  // halves that again: 200 / 4 = 50 red and 204 * 3 / 4 = 153 blue.
  list.add(WorldDrawKind::blended_sprite, SpriteDraw{&red, {44, 4}, true});
  list.add(WorldDrawKind::sprite, SpriteDraw{&red, {100, 4}});
  list.add(WorldDrawKind::palette_line, LineDraw{0, 20, 30, 20, {}, 2});
  list.add(SquareDraw{50, 50, 52, 52, {9, 99, 199}});
  EXPECT_EQ(draw().batches, 2u);
  const Rgb3 ground{0, 0, 204};
  const struct {
    int x, y;
    Rgb3 colour;
  } places[] = {{10, 20, {200, 0, 0}},  {17, 27, {200, 0, 0}},  {18, 27, ground},  {30, 20, {100, 0, 102}},
                {50, 20, {50, 0, 153}}, {109, 20, {200, 0, 0}}, {110, 20, ground}, {71, 61, {0, 200, 0}},
                {71, 62, ground},       {61, 71, {9, 99, 199}}};
  for (const auto& place : places) EXPECT_TRUE(shows(place.x, place.y, place.colour));
}

TEST_F(CardSprites, AreGreyOutOfSight) {
  const RenderedFrame red = block(4, 1);
  const std::vector<u16> coverage{1, 0, 1};
  inputs.view.camera_x = 30;
  inputs.sight = {coverage, 3, 1, true};
  // With the camera at 30 these stand at 40, 70 and 100 on the map, in cells 1, 2 and 3 of 32
  // pixels. Cell 1 is out of sight, and cell 3 is beyond the grid and stays in colour.
  for (const i32 x : {10, 40, 70}) list.add(WorldDrawKind::sprite, SpriteDraw{&red, {x, 10}});
  EXPECT_EQ(draw().greyed, 1u);
  EXPECT_TRUE(shows(10, 10, {66, 66, 66}));
  EXPECT_TRUE(shows(40, 10, {200, 0, 0}));
}

TEST_F(CardSprites, AnEffectIsNotTakenForAnotherThatHadItsAddress) {
  const auto picture = std::make_shared<RenderedFrame>();
  const std::array<formats::gaf::Frame, 2> sources{};
  for (const u8 colour : {u8{1}, u8{2}}) {
    *picture = block(4, colour);
    // Both pictures live at one address and differ only in the source frame given here, which has
    // to tell them apart.
    list.kept_frames.push_back({picture, &sources[colour - 1u]});
    list.add(WorldDrawKind::sprite, SpriteDraw{picture.get(), {10, 10}});
    draw();
  }
  EXPECT_TRUE(shows(10, 10, {0, 200, 0}));
}

TEST_F(CardSprites, NoneShowsWhenOneHasTakenThePlaceOfAnother) {
  const RenderedFrame red = block(40, 1), green = block(40, 2);
  list.add(WorldDrawKind::sprite, SpriteDraw{&red, {10, 10}});
  list.add(WorldDrawKind::sprite, SpriteDraw{&green, {60, 10}});
  // The second block pushes the first out of the only page while the frame still needs it, so the
  // whole frame goes without sprites.
  EXPECT_TRUE(draw().dropped);
  EXPECT_TRUE(shows(20, 20, {0, 0, 204}));

  list.add(WorldDrawKind::sprite, SpriteDraw{&red, {10, 10}});
  EXPECT_FALSE(draw().dropped) << "what was pushed out is from an earlier frame";
  EXPECT_TRUE(shows(20, 20, {200, 0, 0}));
}
