/*
 * Paints shapes on a small canvas and reads single pixels back, to check blending, smooth edges
 * and clipping. The shape tests share a fixture whose painter writes straight into its canvas, so
 * a test clears the canvas between shapes. The last test takes captions through a paint context
 * with the bundled fonts and checks their letters and width in both font modes.
 */
#include "app/core/painting/painter.h"

#include <gtest/gtest.h>

#include <numbers>

#include "app/controls/touch/layer/paint-context.h"
#include "present/text/game-text.h"

using namespace zq;
using namespace zq::app::touch_paint;

namespace {

constexpr Rgba red{255, 0, 0, 255};

struct Painting : testing::Test {
  Canvas canvas = make_canvas(40, 40);
  Painter painter{canvas};
  // Opaque red on an empty canvas leaves its coverage as alpha, so this one channel tells how far
  // a shape covers a pixel.
  u8 alpha(i32 x, i32 y) const { return pixel_at(canvas, x, y).a; }
};

}  // namespace

TEST(Painter, BlendsOverWhatIsThere) {
  // Coverage scales the alpha of the colour: 127 at coverage 1 of 255 rounds to nothing and leaves
  // the pixel as it was. Over a half-clear pixel the alphas add up to 128 + 128 * 127 / 255 = 192,
  // and red is divided by that sum, which gives 170 instead of 255.
  const struct {
    Rgba below, colour;
    u32 coverage;
    Rgba result;
  } cases[] = {
      {{9, 9, 9, 9}, {1, 2, 3, 255}, 255, {1, 2, 3, 255}},
      {{9, 9, 9, 9}, {1, 2, 3, 127}, 1, {9, 9, 9, 9}},
      {{0, 0, 0, 0}, {1, 2, 3, 128}, 255, {1, 2, 3, 128}},
      {{255, 255, 255, 255}, {0, 100, 255, 128}, 255, {127, 177, 255, 255}},
      {{0, 0, 0, 128}, {255, 0, 0, 128}, 255, {170, 0, 0, 192}},
  };
  for (const auto& c : cases) {
    u8 pixel[4] = {c.below.r, c.below.g, c.below.b, c.below.a};
    blend_pixel(pixel, c.colour, c.coverage);
    EXPECT_EQ((Rgba{pixel[0], pixel[1], pixel[2], pixel[3]}), c.result);
  }
}

TEST_F(Painting, ShapesHaveSmoothEdges) {
  painter.fill_circle({20, 20}, 10, red);
  EXPECT_EQ(alpha(20, 20), 255);
  EXPECT_GT(alpha(20, 10), 250);
  EXPECT_EQ(alpha(20, 9), 0);
  // The centre of this pixel is about 9.92 from the middle of the circle, so the edge at 10 runs
  // through it.
  EXPECT_GT(alpha(12, 13), 0);
  EXPECT_LT(alpha(12, 13), 255);
  // A box is a corner with width and height, so a radius of 10 around (20, 20) gives 10, 10, 20,
  // 20.
  EXPECT_EQ(painter.painted(), (Box{10, 10, 20, 20}));

  painter.clear_box({0, 0, 40, 40});
  painter.fill_sector({20, 20}, 5, 15, std::numbers::pi_v<f32> / 2, 0.5f, red);
  EXPECT_EQ(alpha(30, 20), 255) << "a quarter of a turn is to the right";
  // Left and above lie outside the angle, and (22, 20) lies in the hole, nearer than the inner
  // radius of 5.
  EXPECT_EQ(alpha(10, 20) + alpha(20, 10) + alpha(22, 20), 0);

  painter.clear_box({0, 0, 40, 40});
  const Spot triangle[] = {{5, 5}, {35, 5}, {5, 35}};
  painter.fill_polygon(triangle, red);
  EXPECT_EQ(alpha(10, 10), 255);
  EXPECT_EQ(alpha(30, 30), 0);
}

TEST_F(Painting, StaysInsideItsClip) {
  // The clip reaches past the canvas, whose edge still has to hold.
  painter.set_clip({30, 30, 100, 100});
  painter.fill_rect({0, 0, 40, 40}, red);
  EXPECT_EQ(alpha(29, 30), 0);
  EXPECT_EQ(alpha(39, 39), 255);
  // This clip ends before the canvas begins, so nothing of the line may appear.
  painter.set_clip({-10, -10, 5, 5});
  painter.stroke_line({0, 0}, {40, 40}, 9, red);
  EXPECT_EQ(alpha(10, 10), 0);
  painter.reset_clip();
  painter.outline_rect({0, 0, 6, 4}, 9, red);
  EXPECT_EQ(alpha(3, 2), 255) << "a line as thick as the box fills it";
}

// With the interface in outline fonts a caption has one capital, its first letter.
TEST_F(Painting, FontsCanWriteAllTextsOfTheTouchControls) {
  // Static, so that the hook can read it without a capture and sees each change made in the loop
  // below.
  static bool modern;
  present::GameTextHooks hooks;
  hooks.settings = [](void*) { return present::GameTextSettings{{}, false, modern}; };
  present::set_game_text_hooks(hooks);
  const auto fonts = FontStack::open(platform::text_font::bundled_font_directory());
  ASSERT_TRUE(fonts);
  const HudState hud;
  const Frame frame;
  const PaintContext context{painter, fonts.get(), {1, 1}, 1, [](const std::string& text) { return text; }, hud, frame};
  const struct {
    std::string text, plain, in_sentence_case;
  } cases[] = {
      {status_hint(tap_action(Order::move), tap_action(Order::attack)), "TAP: MOVE · ENEMY: ATTACK",
       "Tap: move · enemy: attack"},
      {"TAP A TARGET · ✕ TAKES IT BACK", "TAP A TARGET · ✕ TAKES IT BACK", "Tap a target · ✕ takes it back"},
      {"Place Sp\xE4her", "Place Späher", "Place späher"},
  };
  for (const auto& c : cases) {
    for (const bool now : {false, true}) {
      modern = now;
      EXPECT_EQ(context.caption_words(c.text), modern ? c.in_sentence_case : c.plain);
      EXPECT_GT(context.text_width(context.caption_words(c.text), 10), 50) << c.plain << modern;
    }
  }
  // The hooks are global and would otherwise stay set for later tests.
  present::set_game_text_hooks({});
}
