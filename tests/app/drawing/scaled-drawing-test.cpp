// Pictures enlarged by the renderer, against what the processor computes for them.
#include <gtest/gtest.h>

#include "../output-window.h"
#include "app/drawing/output/pixels/prescale-target.h"
#include "app/drawing/output/pixels/software-linear.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/renderer/function-test.h"
#include "present/world/viewport.h"

using namespace zq;
using namespace zq::app;
using render_policy::ScaleFilter;

// The four numbers of a run are the first source pixel, how many pixels it covers, where it starts
// on the enlarged picture and its length there. With 4 as the factor, 5 to 17 gives a cut pixel 1
// (5 to 8), whole pixels 2 and 3 (8 to 16) and one column of pixel 4. Pixels outside the visible
// range and empty ranges give no run.
TEST(PrescaleRuns, CutPixelsAtTheirEnds) {
  using Runs = std::vector<PrescaleRun>;
  const struct {
    u32 first, end, visible_first, visible_end;
    Runs runs;
  } cases[] = {
      {5, 17, 0, 10, {{1, 1, 5, 3}, {2, 2, 8, 8}, {4, 1, 16, 1}}},
      {5, 7, 0, 10, {{1, 1, 5, 2}}},
      {5, 7, 2, 10, {}},
      {4, 12, 0, 10, {{1, 2, 4, 8}}},
      {0, 16, 1, 3, {{1, 2, 4, 8}}},
      {7, 7, 0, 10, {}},
  };
  for (const auto& c : cases)
    EXPECT_EQ(prescale_runs(c.first, c.end, 4, c.visible_first, c.visible_end), c.runs) << c.first << ' ' << c.end;
}

TEST(ScaledDrawing, IsWhatTheProcessorComputes) {
  constexpr u32 width = 40, height = 30;
  test::HiddenWindow hidden{100, 75};
  present::world_renderer::Surface picture{width, height, {}};
  // The product wraps at 32 bits and its top byte is kept, so the bytes run 0, 158, 60 and so on.
  // Neighbours differ widely, and a shifted or wrongly smoothed texel shows up.
  for (u32 i = 0; i < width * height * 3; ++i) picture.pixels.push_back(static_cast<u8>(i * 2654435761u >> 24));
  ScaledWorldCounts counts;
  for (const u32 limit : {0u, 50u}) {  // one texture, and many
    TiledTexture texture;
    texture.ensure(hidden.renderer, SDL_PIXELFORMAT_XRGB8888, width, height, 0, SDL_BLENDMODE_NONE);
    texture.upload_rgb24(picture, nullptr, nullptr);
    PrescaleTarget target;
    target.ensure(hidden.renderer, nullptr, width * 3, height * 3, limit, counts);
    const CardScale scale = accelerated_card_scale(ScaleFilter::prescaled, 2.5, width, height, target);
    // 2.5 is rounded up to 3: the card enlarges to 120 by 90 first, then reduces that linearly to
    // 100 by 75.
    EXPECT_EQ(scale.factor, 3u);
    const SharpPart whole{{0, 0, width, height}, {0, 0, 100, 75}};
    const u64 fills = counts.fills;
    // The generation says whether the picture has changed. The first 1 fills the target, the
    // second 1 reuses it and 2 fills it again, which counts as two even when the target is made of
    // several tiles.
    for (const u64 generation : {1, 1, 2})
      sharp_draw({hidden.renderer, nullptr, scale, target, counts}, texture.pieces.front().get(), width, height,
                 {&whole, 1}, generation);
    EXPECT_EQ(counts.fills - fills, 2u) << "an unchanged picture is enlarged once";

    std::vector<u8> expected(100 * 75 * 3);
    software_linear_rgb24({picture.pixels.data(), width, height, width}, 3, {0, 0, 100, 75},
                          {expected.data(), 100, 75, 100});
    // Both surfaces belong to the caller. Rows are stepped by pitch below, as SDL may pad them,
    // while the expected rows are exactly 300 bytes.
    SDL_Surface* read = SDL_RenderReadPixels(hidden.renderer, nullptr);
    SDL_Surface* rgb = SDL_ConvertSurface(read, SDL_PIXELFORMAT_RGB24);
    int most = 0;
    for (int y = 0; y < 75; ++y)
      for (int x = 0; x < 300; ++x)
        most = std::max(most, std::abs(static_cast<const u8*>(rgb->pixels)[y * rgb->pitch + x] -
                                       expected[static_cast<std::size_t>(y * 300 + x)]));
    // Where tiles meet, their smoothing starts anew.
    if (limit) {
      EXPECT_LT(most, 256);
    } else {
      EXPECT_EQ(most, 0);
    }
    SDL_DestroySurface(rgb);
    SDL_DestroySurface(read);
    target.destroy();
  }
  EXPECT_EQ(counts.made, counts.destroyed) << "every texture is given back";

  // A limit of 0 meant a single texture above, but a limit of 2 for a side of 10 is refused with
  // an exception.
  PrescaleTarget none;
  EXPECT_THROW(none.ensure(hidden.renderer, nullptr, 10, 10, 2, counts), AccelerationError);
}

TEST(FunctionTest, FindsRenderersThatDrawWrongly) {
  test::HiddenWindow hidden{64, 64};
  // An unusual colour is set first, to see that the test puts back the renderer's state, its
  // target included.
  SDL_SetRenderDrawColor(hidden.renderer, 1, 2, 3, 4);
  const FunctionTestResult sound = run_function_test(hidden.renderer);
  EXPECT_TRUE(sound.ok) << sound.message;
  EXPECT_EQ(SDL_GetRenderTarget(hidden.renderer), nullptr);
  u8 red = 0, green = 0, blue = 0, alpha = 0;
  SDL_GetRenderDrawColor(hidden.renderer, &red, &green, &blue, &alpha);
  EXPECT_EQ(red, 1);
  // The options spoil one kind of filtering on purpose, so that each check is seen to fail with
  // its own message.
  EXPECT_EQ(run_function_test(hidden.renderer, {.nearest_reduction = true}).message,
            "a LINEAR reduction by half did not read back the texels' average");
  EXPECT_EQ(run_function_test(hidden.renderer, {.nearest_magnified = true}).message,
            "the known pattern did not read back as the processor computes it");
  EXPECT_EQ(run_function_test(nullptr).message, "there is no renderer");

  // The name is what stands before the colon, with each run of other characters turned into one
  // hyphen and none left at the end. If nothing remains it is "unnamed", and it is cut at 64
  // characters.
  const struct {
    const char *error, *name;
  } names[] = {{"SDL_RenderTexture of the prescale target: device removed", "SDL_RenderTexture-of-the-prescale-target"},
               {":x", "unnamed"},
               {"a  b", "a-b"},
               {"abc-", "abc"},
               {"  ?", "unnamed"}};
  for (const auto& c : names) EXPECT_EQ(failing_call_name(c.error), c.name);
  EXPECT_EQ(failing_call_name(std::string(100, 'x')), std::string(64, 'x'));
}
