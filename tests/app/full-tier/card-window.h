// An executor on a small window that nobody sees, and what it has drawn there.
#pragma once

#include "../output-window.h"
#include "app/drawing/full-tier/card/card-executor.h"

namespace zq::test {

// Batches gather in the frame until run() executes them; only then do pixel() and shows() have
// something to read.
struct CardWindow : testing::Test {
  using Rgb3 = std::array<int, 3>;

  // Declared before the executor, so that the window and its renderer outlive it.
  HiddenWindow hidden{128, 128};
  app::card::Executor executor;
  app::card::CardFrame frame;

  CardWindow() { EXPECT_TRUE(executor.open(hidden.renderer, 8192)) << executor.error(); }

  void clear_to(const app::card::Colour& colour) { frame.batches.push_back(app::card::clear_batch(0, colour)); }
  void run() {
    // A failure returns from run() alone: the test goes on, and the frame keeps its batches.
    ASSERT_TRUE(executor.execute(frame, nullptr)) << executor.error();
    frame.clear();
  }
  Rgb3 pixel(int x, int y) {
    const SDL_Rect place{x, y, 1, 1};
    // SDL hands over a new surface, which has to be destroyed here.
    SDL_Surface* read = SDL_RenderReadPixels(hidden.renderer, &place);
    u8 red = 0, green = 0, blue = 0;
    SDL_ReadSurfacePixel(read, 0, 0, &red, &green, &blue, nullptr);
    SDL_DestroySurface(read);
    return {red, green, blue};
  }
  // The tolerance is for each channel and takes up the rounding of blends; colours that are copied
  // unblended can be checked with 0.
  testing::AssertionResult shows(int x, int y, Rgb3 expected, int tolerance = 2) {
    const Rgb3 seen = pixel(x, y);
    for (std::size_t i = 0; i < 3; ++i) {
      if (std::abs(seen[i] - expected[i]) > tolerance)
        return testing::AssertionFailure() << seen[0] << " " << seen[1] << " " << seen[2] << " at " << x << ", " << y;
    }
    return testing::AssertionSuccess();
  }
};

}  // namespace zq::test
