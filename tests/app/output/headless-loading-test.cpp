// The loading screen of runs that have no window.
#include <gtest/gtest.h>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "assets/store/asset-store.h"
#include "support/places.h"

namespace zq::app {
namespace {

TEST(HeadlessLoading, IsDrawnIntoTheFrameOfAHeadlessCheckOnly) {
  const test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  assets.discover("", {});
  for (const bool headless : {true, false}) {
    Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = true;
    options.headless_check = headless;
    // Exactly one of the two switches is on in each pass, so a difference between the passes comes
    // from the kind of run.
    options.windowless_control = !headless;
    Runtime runtime{std::move(options), assets, Extension{}, nullptr, nullptr, nullptr};
    // A reference, so it shows what is drawn into the frame later; empty_bars below is a copy to
    // hold against it.
    const auto& pixels = frontend_view(runtime).frame.pixels;
    {
      // The loading screen lasts as long as this block; behind it the main menu must be back in
      // both passes.
      const LoadingScreenScope loading{runtime};
      EXPECT_EQ(runtime.state.screen == Screen::loading, headless);
      const auto empty_bars = pixels;
      // One bar half full must leave the picture alone; it may change once the loop below has
      // filled them all.
      set_load_progress(runtime, LoadingBar::terrain, 50);
      EXPECT_EQ(pixels, empty_bars) << "nobody sees it before the match is loaded";
      for (u32 bar = 0; bar < loading_bar_count; ++bar) set_load_progress(runtime, static_cast<LoadingBar>(bar), 100);
      EXPECT_EQ(pixels != empty_bars, headless);
    }
    EXPECT_EQ(runtime.state.screen, Screen::main_menu);
  }
}

}  // namespace
}  // namespace zq::app
