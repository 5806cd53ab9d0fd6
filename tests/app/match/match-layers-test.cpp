/*
 * Checks that a match shown layer by layer on the window looks just like the same match put
 * together as one flat picture. The first test needs no window: it feeds window sizes to
 * hud_strips and compares where the strips are cut from the HUD picture and where they land on the
 * canvas. The second opens a hidden window, switches to the match layout, fills the HUD and the
 * battlefield with made patterns and compares the captured frame with the flat one.
 */
#include "app/drawing/output/match-layers.h"

#include <gtest/gtest.h>

#include "../output-window.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/match/hud/hud-strips.h"
#include "assets/store/asset-store.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;
using ui::display_layout::make_match_layout;
using Picture = present::world_renderer::Surface;

namespace {

Picture pattern(u32 width, u32 height, u32 seed) {
  Picture picture{width, height, {}};
  // With seed 7 the bytes 0 to 4 are 0 and byte 5 is 35 >> 5 = 1. Another seed gives another
  // picture, so a layer that lands in the wrong place is noticed.
  for (u32 i = 0; i < width * height * 3; ++i) picture.pixels.push_back(static_cast<u8>((i * seed) >> 5));
  return picture;
}

}  // namespace

TEST(HudStrips, FollowTheLayout) {
  const SidePageScale no_page, long_page{0, 128, 400, 320};
  const struct {
    i32 width, height;
    i32 picture_rows;
    SidePageScale page;
    HudStrips strips;
  } cases[] = {
      {640,
       480,
       480,
       no_page,
       {{{{0, 0, 128, 480}, {0, 0, 128, 480}},
         {{128, 0, 512, 32}, {128, 0, 512, 32}},
         {{128, 448, 512, 32}, {128, 448, 512, 32}},
         {}}}},
      {1280,
       960,
       480,
       no_page,
       {{{{0, 0, 128, 480}, {0, 0, 256, 960}},
         {{128, 0, 512, 32}, {256, 0, 1024, 64}},
         {{128, 448, 512, 32}, {256, 896, 1024, 64}},
         {}}}},
      // The bars have no more to show than the picture holds.
      {1920,
       1080,
       480,
       no_page,
       {{{{0, 0, 128, 480}, {0, 0, 256, 960}},
         {{128, 0, 512, 32}, {256, 0, 1024, 64}},
         {{128, 448, 512, 32}, {256, 1016, 1024, 64}},
         {}}}},
      // A page of 400 rows pressed into 320: as narrow as it is low.
      {640,
       480,
       528,
       long_page,
       {{{{0, 0, 128, 128}, {0, 0, 128, 128}},
         {{128, 0, 512, 32}, {128, 0, 512, 32}},
         {{128, 448, 512, 32}, {128, 448, 512, 32}},
         {{0, 128, 128, 400}, {0, 128, 102, 320}}}}},
  };
  for (const auto& c : cases) {
    // The pressed page is 128 * 320 / 400 = 102.4 wide, cut to 102. In 1080 rows the bottom bar
    // starts at 1080 - 64 = 1016, while the side column ends at 480 * 2 = 960.
    const HudStrips strips = hud_strips(make_match_layout(c.width, c.height, 2.0), 640, c.picture_rows, c.page);
    for (std::size_t i = 0; i < strips.size(); ++i) {
      EXPECT_EQ(strips[i].source, c.strips[i].source) << c.width << ' ' << c.picture_rows << " strip " << i;
      EXPECT_EQ(strips[i].canvas, c.strips[i].canvas) << c.width << ' ' << c.picture_rows << " strip " << i;
    }
  }
}

TEST(MatchLayers, ShowWhatTheFlatPictureHolds) {
  test::TemporaryFolder folder;
  const auto content = test::program_folder() / "Content";
  AssetStore assets{content, 10'000};
  assets.discover("", {});
  Options options;
  options.game_dir = content;
  options.preferences_file = folder / "preferences.conf";
  options.mute = options.unattended = true;
  test::HiddenWindow hidden{1280, 960};
  Runtime runtime{options, assets, {}, hidden.window, hidden.renderer, nullptr};
  apply_output_mode(runtime);
  // Set before the switch, on a canvas half as wide and half as high as that of the match, so both
  // numbers double.
  runtime.state.pointer_x = 320;
  runtime.state.pointer_y = 120;
  runtime.state.screen = Screen::match;
  switch_output_mode(runtime);
  EXPECT_EQ(runtime.layout.side_width, 256);
  EXPECT_EQ(runtime.state.pointer_x, 640) << "the pointer stays in its place when a match opens";
  EXPECT_EQ(runtime.state.pointer_y, 240);

  Picture shown, flat;
  output_layers(runtime).capture_target = &shown;
  present_match_layers(runtime);
  EXPECT_TRUE(shown.pixels.empty()) << "nothing was drawn yet";

  MatchPictures& pictures = match_pictures(runtime);
  pictures.hud = pattern(640, 480, 7);
  // The battlefield gets what the HUD leaves of the window: 1280 - 256 = 1024 columns and 960 - 2
  // * 64 = 832 rows.
  pictures.battlefield = pattern(1024, 832, 13);
  Picture under_overlays;
  output_layers(runtime).capture_under_overlays = &under_overlays;
  present_match_layers(runtime);
  compose_match_frame(runtime, flat);
  ASSERT_EQ(shown.width, flat.width);
  EXPECT_TRUE(shown.pixels == flat.pixels);
  EXPECT_TRUE(under_overlays.pixels == flat.pixels);
}
