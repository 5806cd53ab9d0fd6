// The program in the full tier: how it gets there, what it shows, and how it falls back.
#include "app/core/options/options.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/settings-state.h"
#include "card-match.h"
#include "checks/frames/presented-frames.h"
#include "present/keyed-picture.h"
#include "support/command.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;
using render_policy::FullDrop;
using ui::engine_settings::AntiAliasing;
using Picture = CardMatch::Picture;

namespace {

// The share of the battlefield's pixels whose colour the other has nowhere around them: edges may be a pixel off.
f64 difference(const Picture& one, const Picture& other) {
  u32 differing = 0;
  // The bounds leave 511 columns and 416 rows, which is the divisor below, and keep a neighbour
  // one pixel off inside the 640 by 480 picture: the furthest column read is 638 + 1 = 639.
  for (u32 y = 32; y < 448; ++y)
    for (u32 x = 128; x < 639; ++x) {
      const u8* a = &one.pixels[(y * 640 + x) * 3];
      bool found = false;
      // One counter walks the three by three neighbourhood: i / 3 picks the row and i % 3 the
      // column. With i = 5 that is row y + 1 - 1 and column x + 2 - 1, the pixel to the right.
      for (u32 i = 0; i < 9 && !found; ++i) {
        const u8* b = &other.pixels[((y + i / 3 - 1) * 640 + x + i % 3 - 1) * 3];
        // All three channels must lie within 24 of each other. The bytes are promoted to int
        // before the subtraction, so a negative result reaches std::abs intact.
        found = std::equal(a, a + 3, b, [](u8 p, u8 q) { return std::abs(p - q) <= 24; });
      }
      differing += !found;
    }
  // Only pixels of the first picture are looked up in the second, so swapping the arguments can
  // change the share. A limit of 0.01 allows about 2125 of the 212576 pixels.
  return differing / (511.0 * 416);
}

// The video driver hint is global to SDL, so the destructor resets it and later tests in the same
// process don't start with it.
struct OpenGlMatch : CardMatch {
  OpenGlMatch() : CardMatch{640, 480, "offscreen"} {}
  ~OpenGlMatch() override { SDL_ResetHint(SDL_HINT_VIDEO_DRIVER); }
};

}  // namespace

TEST_F(CardMatch, TheCardShowsTheBattleAsTheProcessorDoes) {
  ASSERT_TRUE(full().terrain.made_while_loading);
  runtime->options.busy_combat = true;
  fight(8, 150);
  // The two lowest bits are cleared before the first picture and stay so for the second, so both
  // tiers draw under the same sight rules.
  world().sight_rules &= ~3;
  const Picture by_card = frame();
  ASSERT_TRUE(full().facts.drawn);
  const full::ModelStageCounts counts = full().model_stage.counts();
  EXPECT_GT(counts.units, 15u);
  EXPECT_GT(counts.carried_models, 0u);
  EXPECT_GT(full().facts.sprites.placed, 0u);
  // The least zoom follows the tier that is showing: 1/6 here, and 0.5 at the end of the test,
  // after a frame of the basic tier.
  EXPECT_FLOAT_EQ(least_match_zoom(*runtime), 1.0f / 6);

  // Whoever wants a picture of the match gets all of it, not the canvas.
  const std::filesystem::path snapshot = folder / "match.ppm";
  write_shown_match(*runtime, snapshot);
  Picture whole;
  ensure_screen_world(*runtime);
  compose_match_frame(*runtime, whole);
  const std::vector<u8> written = test::read_file(snapshot);
  // The comparison runs from the back, because the file has a header before its pixels and the
  // header's length then doesn't matter. The size is asserted first, since std::equal reads as
  // many bytes from the file as the picture holds.
  ASSERT_GT(written.size(), whole.pixels.size());
  EXPECT_TRUE(std::equal(whole.pixels.rbegin(), whole.pixels.rend(), written.rbegin()));
  // This is a copy, so it keeps the battlefield as it was before the basic tier draws. That frame
  // must then leave the same bytes in the shared picture.
  const Picture for_screenshot = match_pictures(*runtime).battlefield;
  const Picture by_processor = frame(Tier::basic);
  EXPECT_TRUE(for_screenshot.pixels == match_pictures(*runtime).battlefield.pixels);
  EXPECT_LT(difference(by_card, by_processor), 0.01);
  // Falling to the basic tier has to give back the textures of the full tier, not merely stop
  // using them.
  EXPECT_EQ(full().executor.texture_bytes(), 0u);
  EXPECT_EQ(least_match_zoom(*runtime), 0.5f);
}

// Each way of drawing the world, on a renderer that has the blend modes and the smoothing of a real card.
TEST_F(OpenGlMatch, ShowsTheBattleAtEveryZoomWithAndWithoutAntiAliasing) {
  if (host.facts.renderer != "opengl") GTEST_SKIP() << "no OpenGL here";
  fight(8, 100);
  world().sight_rules &= ~3;
  for (const f32 zoom : {0.5f, 0.8f, 1.0f, 1.5f, 2.0f}) {
    set_check_zoom(*runtime, zoom);
    // Centring comes after each change of zoom, so a local unit is in view in each pair of
    // pictures, and both pictures of a pair share one camera.
    center_camera_on_unit(*runtime, first_local_unit(*runtime));
    for (const AntiAliasing samples : {AntiAliasing::off, AntiAliasing::x2}) {
      runtime->settings.get()->settings.anti_aliasing = samples;
      const Picture by_card = frame();
      ASSERT_TRUE(full().facts.drawn);
      // The number behind the enum value is itself the expected factor, so a new level of
      // anti-aliasing needs a value equal to its factor.
      EXPECT_EQ(full_supersample(*runtime), u32(samples));
      ensure_screen_world(*runtime);
      EXPECT_LT(difference(by_card, composed_frame(*runtime)), 0.03) << zoom << " by " << int(samples);
    }
  }
}

TEST_F(CardMatch, ARefusedFrameIsShownByTheBasicTierUntilThePlayerAsksAgain) {
  // The armed fault makes the card refuse the next frame. The drop is kept for the run, so the
  // second frame below doesn't try the card again and shows the same picture.
  runtime->render_run.get()->fault = ArmedFault{RenderFaultPoint::card, 0};
  const Picture refused = frame();
  EXPECT_NE(flat_painter(*runtime), FramePainter::card);
  EXPECT_NE(flat_painter(*runtime), FramePainter::processor);
  EXPECT_EQ(host.tier_inputs.full_failure, FullDrop::stopped_for_run);
  EXPECT_EQ(difference(refused, frame()), 0);
  EXPECT_NE(flat_painter(*runtime), FramePainter::card);

  // Only this call lifts the drop in this test. The next frame is drawn by the full tier again,
  // without a new match.
  forget_render_failures(*runtime);
  frame();
  EXPECT_TRUE(full().facts.drawn);
  teardown_match(*runtime);
  EXPECT_EQ(full().executor.texture_bytes(), 0u);
}

TEST_F(CardMatch, ABattleTooLargeForOneFrameIsShownByTheProcessorWhileItLasts) {
  world().sight_rules &= ~3;
  const Picture by_card = frame();
  // A quad takes four vertices, so this many quads fill the frame's vertex limit before the match
  // adds its own. Their colour is all zero under alpha blending, so they add nothing visible to
  // the comparison.
  full().world_quads.assign(card::most_vertices / 4, {{0, 0, 1, 1}, {0, 0, 0, 0}, card::Blend::alpha});
  Picture shown;
  output_layers(*runtime).capture_target = &shown;
  present_match_layers(*runtime);
  // The target points to a local picture, so it is cleared before that picture can go out of
  // scope.
  output_layers(*runtime).capture_target = nullptr;
  EXPECT_FALSE(full().facts.drawn);
  EXPECT_LT(difference(by_card, shown), 0.01);
  // Unlike a refused frame, an overfull one records no failure, which is why the next frame
  // returns to the full tier by itself.
  EXPECT_EQ(host.tier_inputs.full_failure, FullDrop::none);

  frame();
  EXPECT_TRUE(full().facts.drawn);
}

TEST_F(CardMatch, TheSettingChangesTheTierInARunningMatch) {
  // The option is emptied so that the setting applied in the loop decides the tier. The order
  // reaches the full tier from basic and again from off.
  runtime->options.hardware_acceleration.reset();
  for (const Tier tier : {Tier::basic, Tier::full, Tier::off, Tier::full}) {
    ui::engine_settings::EngineSettings settings = engine_settings(*runtime);
    settings.hardware_acceleration = tier;
    apply_engine_settings(*runtime, settings);
    render(*runtime);
    EXPECT_EQ(full().facts.drawn, tier == Tier::full) << int(tier);
    // The basic tier isn't painted by the processor painter either; only off is. Together with the
    // check above, this tells the three tiers apart.
    EXPECT_EQ(flat_painter(*runtime) != FramePainter::processor, tier != Tier::off) << int(tier);
  }
}

TEST_F(CardMatch, OutlineLettersAreMixedWithTheGroundAndNotWithTheKey) {
  ui::engine_settings::EngineSettings settings = engine_settings(*runtime);
  settings.modern_fonts = true;
  apply_engine_settings(*runtime, settings);
  view().display_flags |= display_option::kill_board_pinned;
  for (int i = 0; i < 4; ++i) frame();
  // The projection makes count compare just the blend of each quad, so the number is that of quads
  // mixed by minimum, which the letter edges use.
  const auto edges = std::ranges::count(full().world_quads, card::Blend::minimum, &FullWorldQuad::blend);
  EXPECT_GT(edges, 10);
}

TEST_F(CardMatch, PaintsOverTheBattlefieldReachTheCardAndWhatWasPaintedBefore) {
  frame();
  Picture& canvas = match_pictures(*runtime).battlefield;
  const std::array<u8, 3> key = full_overlay_key(*runtime);
  const auto at = [&](u32 x) {
    return std::array{canvas.pixels[x * 3], canvas.pixels[x * 3 + 1], canvas.pixels[x * 3 + 2]};
  };
  // After a frame of the full tier the canvas holds the key wherever nothing was painted over the
  // ground, and the card's picture shows there.
  ASSERT_EQ(at(1), key);
  std::fill_n(canvas.pixels.begin(), 3, 200);
  // A picture other than the battlefield is turned down with false, which leaves the painting to
  // the caller.
  EXPECT_FALSE(paint_world_level(*runtime, match_pictures(*runtime).hud, {0, 0, 2, 1}, -24));
  EXPECT_TRUE(paint_world_level(*runtime, canvas, {0, 0, 2, 1}, -10)) << "a level that changes nothing";
  EXPECT_TRUE(full().world_quads.empty());
  // The rectangle starts outside the canvas and must be clipped. The painted pixel is darkened
  // from 200 to 110 at once, while the key beside it stays untouched, because the ground under it
  // is only on the card.
  EXPECT_TRUE(paint_world_level(*runtime, canvas, {-5, -5, 7, 6}, -24));
  EXPECT_EQ(at(0), (std::array<u8, 3>{110, 110, 110}));
  EXPECT_EQ(at(1), key);
  EXPECT_TRUE(paint_world_blend(*runtime, canvas, {0, 0, 1, 1}, std::bit_cast<Rgb>(key), 256));
  EXPECT_NE(at(0), key) << "what was painted never turns into a hole";

  // A letter with a soft edge: its body stays on the canvas, the edge is mixed in by the card.
  full().world_quads.clear();
  const present::KeyedPictureScope scope{canvas.pixels.data(), std::bit_cast<Rgb>(key),
                                         [&](const present::TextWorldRun& run) { paint_world_text(*runtime, run); }};
  present::TextLayers letter;
  letter.width = 2;
  letter.height = 1;
  // The first pixel is fully covered and the second about half. At x = 10 the first becomes plain
  // red on the canvas; the second leaves the key at 11 and becomes a quad with alpha 128 / 255,
  // about 0.502.
  letter.glyph = {255, 128};
  letter.outline = letter.shadow = {0, 0};
  lay_text(present::rgb_canvas(canvas.pixels, i32(canvas.width), i32(canvas.height), {}), letter, 10, 0, {255, 0, 0});
  EXPECT_EQ(at(10), (std::array<u8, 3>{255, 0, 0}));
  EXPECT_EQ(at(11), key);
  ASSERT_EQ(full().world_quads.size(), 1u);
  EXPECT_EQ(full().world_quads[0].area, (card::Rect{11, 0, 1, 1}));
  EXPECT_NEAR(full().world_quads[0].colour.a, 0.5, 0.01);
}
