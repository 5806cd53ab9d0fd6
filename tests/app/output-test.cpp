/*
 * Draws the menu through a whole runtime into a hidden window and compares the captured picture
 * with the frontend's own frame, then writes a tiny PPM file to check its exact bytes and the
 * error for a path that cannot be created.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "app/frontend/frontend-view.h"
#include "app/output/output-layers.h"
#include "app/output/ppm.h"
#include "app/output/render.h"
#include "app/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "output-window.h"
#include "support/places.h"

using namespace zq;
using Picture = present::world_renderer::Surface;

TEST(Output, ShowsTheMenuInTheWindow) {
  test::TemporaryFolder folder;
  const auto content = test::program_folder() / "Content";
  AssetStore assets{content, 10'000};
  assets.discover("", {});
  app::Options options;
  options.game_dir = content;
  options.preferences_file = folder / "preferences.conf";
  options.mute = options.unattended = true;
  test::HiddenWindow hidden{640, 480};
  app::Runtime runtime{options, assets, {}, hidden.window, hidden.renderer, nullptr};
  Picture shown;
  app::output_layers(runtime).capture_target = &shown;

  app::render(runtime);
  ASSERT_EQ(shown.width, 640u);
  // The window has the menu's own size, so the picture must arrive byte for byte, without scaling.
  EXPECT_EQ(shown.pixels, app::frontend_view(runtime).frame.pixels);
  // Two black pictures would be equal as well, so at least one byte must differ from 0.
  EXPECT_NE(std::count(shown.pixels.begin(), shown.pixels.end(), 0), static_cast<std::ptrdiff_t>(shown.pixels.size()));
}

TEST(Ppm, WritesAPictureOrSaysWhyNot) {
  test::TemporaryFolder folder;
  const Picture picture{2, 1, {1, 2, 3, 4, 5, 6}};
  app::write_ppm(folder / "picture.ppm", picture);
  std::ostringstream written;
  written << std::ifstream{folder / "picture.ppm", std::ios::binary}.rdbuf();
  // Two pixels of three bytes each follow the header directly, with nothing after them.
  EXPECT_EQ(written.str(), std::string("P6\n2 1\n255\n\1\2\3\4\5\6"));

  // The folder "no" was never made, so the file cannot be opened.
  const std::string nowhere = (folder / "no" / "picture.ppm").string();
  try {
    app::write_ppm(nowhere, picture);
    FAIL();
  } catch (const std::runtime_error& error) {
    EXPECT_EQ(error.what(), "cannot create snapshot: " + nowhere);
  }
}
