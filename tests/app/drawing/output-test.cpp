/*
 * Starts the program on a hidden SDL window, or without one, and compares the picture that comes
 * out with the one that was composed inside. A test points capture_target at a local picture
 * before it draws, and the drawing call fills it. The same route is used to check black borders,
 * 8-bit screens shown through their palette, and gamma applied on the way out. The PPM writer is
 * tested by itself on a temporary folder.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "../output-window.h"
#include "../quiet-program.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/session-display.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/settings/menu-host.h"
#include "checks/frames/presented-frames.h"
#include "checks/headless/headless-match.h"

using namespace zq;
using Picture = present::world_renderer::Surface;

TEST(Output, ShowsTheMenuInTheWindow) {
  test::HiddenWindow hidden{640, 480};
  app::QuietProgram program;
  app::Runtime& runtime = program.start(hidden.window, hidden.renderer);
  Picture shown;
  app::output_layers(runtime).capture_target = &shown;

  app::render(runtime);
  ASSERT_EQ(shown.width, 640u);
  EXPECT_EQ(shown.pixels, app::frontend_view(runtime).frame.pixels);
  // Two black pictures would be equal as well, so at least one byte must differ from 0.
  EXPECT_NE(std::count(shown.pixels.begin(), shown.pixels.end(), 0), static_cast<std::ptrdiff_t>(shown.pixels.size()));
}

// Whatever was drawn before, as the edges of letters in a match.
TEST(Output, IsBlackBesideTheMenu) {
  test::HiddenWindow hidden{800, 480};
  app::QuietProgram program;
  app::Runtime& runtime = program.start(hidden.window, hidden.renderer);
  Picture shown;
  app::output_layers(runtime).capture_target = &shown;
  app::output_layers(runtime).native_readback = true;

  // SDL clears with the current draw colour, so this red would fill the borders if the frame did
  // not set its own colour first.
  SDL_SetRenderDrawColor(hidden.renderer, 250, 10, 10, 255);
  app::render(runtime);
  ASSERT_EQ(shown.width, 800u);
  // The window is 160 pixels wider than the menu, so the first and the last byte lie in the strips
  // beside it.
  EXPECT_EQ(shown.pixels.front(), 0);
  EXPECT_EQ(shown.pixels.back(), 0);
}

TEST(Ppm, WritesAPictureOrSaysWhyNot) {
  test::TemporaryFolder folder;
  const Picture picture{2, 1, {1, 2, 3, 4, 5, 6}};
  app::write_ppm(folder / "picture.ppm", picture);
  std::ostringstream written;
  written << std::ifstream{folder / "picture.ppm", std::ios::binary}.rdbuf();
  // Three header lines are followed by the raw bytes. None of the samples is 0, because the string
  // made from this literal would end there.
  EXPECT_EQ(written.str(), std::string("P6\n2 1\n255\n\1\2\3\4\5\6"));

  const std::string nowhere = (folder / "no" / "picture.ppm").string();
  try {
    app::write_ppm(nowhere, picture);
    // Reached when nothing was thrown; it ends the test as failed.
    FAIL();
  } catch (const std::runtime_error& error) {
    EXPECT_EQ(error.what(), "cannot create snapshot: " + nowhere);
  }
}

TEST(Output, ShowsTheGamesOwn8BitScreens) {
  test::HiddenWindow hidden{640, 480};
  app::QuietProgram program;
  // With a window the frame is read from the capture; without one it is read from the frontend's
  // own picture.
  for (const bool windowless : {false, true}) {
    program.options.headless_check = windowless;
    app::Runtime& runtime = windowless ? program.start() : program.start(hidden.window, hidden.renderer);
    Picture shown;
    app::output_layers(runtime).capture_target = &shown;
    // Fills the screen with palette index 37, so the pixel in the middle must have the colour of
    // that entry.
    ASSERT_TRUE(present::clear_surface(nullptr, 37));
    app::show_display_frame(runtime);
    const Picture& picture = windowless ? app::frontend_view(runtime).frame : shown;
    const PaletteEntry& colour = runtime.session_display.get()->display.palette[37];
    ASSERT_EQ(picture.pixels.size(), 640u * 480 * 3) << windowless;
    // Row 240, column 320 at three bytes a pixel, which is byte 461760.
    const std::size_t middle = (240 * 640 + 320) * 3;
    EXPECT_EQ(picture.pixels[middle], colour.red) << windowless;
    EXPECT_EQ(picture.pixels[middle + 1], colour.green) << windowless;
    EXPECT_EQ(picture.pixels[middle + 2], colour.blue) << windowless;
    if (windowless) {
      app::write_display_pcx(runtime, program.folder / "screen.pcx");
      EXPECT_GT(std::filesystem::file_size(program.folder / "screen.pcx"), 1000u);
    }
  }
  // The display context has to go with the runtime, or it would outlast the program that made it.
  program.runtime.reset();
  EXPECT_EQ(present::display_context(), nullptr);
}

TEST(DisplayGamma, BrightensEverythingThatIsShown) {
  EXPECT_EQ(app::gamma_factor_of_setting(12), 1.0f);
  EXPECT_EQ(app::gamma_factor_of_setting(20), 1.3333334f);
  test::HiddenWindow hidden{640, 480};
  app::QuietProgram program;
  app::Runtime& runtime = program.start(hidden.window, hidden.renderer);
  Picture shown;
  app::output_layers(runtime).capture_target = &shown;
  // Without a change of gamma there is no table at all, so callers must expect null.
  EXPECT_EQ(app::display_gamma_table(runtime), nullptr);
  app::set_display_gamma(runtime, 2);
  app::render(runtime);
  const Picture& drawn = app::frontend_view(runtime).frame;
  ASSERT_EQ(shown.pixels.size(), drawn.pixels.size());
  // The composed frame keeps its values and the shown one is doubled with a limit: 100 becomes
  // 200, and 200 becomes 255.
  for (std::size_t i = 0; i < shown.pixels.size(); ++i) ASSERT_EQ(shown.pixels[i], std::min(drawn.pixels[i] * 2, 255));
}

// One picture is what was presented and the other is composed to be kept; both must be brightened
// alike while the settings lie over a match.
TEST(DisplayGamma, IsThatOfTheWindowInAKeptPictureWithTheSettingsOverAMatch) {
  test::HiddenWindow hidden{640, 480};
  app::QuietProgram program;
  app::Runtime& runtime = program.start(hidden.window, hidden.renderer);
  app::start_benchmark_skirmish(runtime);
  app::request_engine_settings(runtime);
  app::set_display_gamma(runtime, 1.5f);
  app::park_pointer(runtime);
  const Picture shown = app::presented_frame(runtime), kept = app::composed_frame(runtime);
  EXPECT_EQ(app::compare(shown, kept, {0, 0, 640, 480}, app::pointer_square(runtime)).differing, 0u);
}
