/*
 * Runs the program's sound code against a test output and asks whether anything but silence comes
 * out. The fixture owns the output, the preferences folder and the asset store, and each test
 * builds its own runtime on them. The tests then start or stop music and effects, change volumes
 * or settings, and listen after each step. Changed preferences and settings have to be applied
 * before listening.
 */
#include "app/sound/sounds.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/runtime-services.h"
#include "app/screens/frontend/widgets/menu-sounds.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/settings-state.h"
#include "app/sound/music-host.h"
#include "assets/store/asset-store.h"
#include "audio/test-output.h"
#include "support/places.h"

using namespace zq;

namespace {

// The program on the game that the build has made, without a window.
struct ProgramSounds : testing::Test {
  test::TestOutput output;
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};

  ProgramSounds() { assets.discover("", {}); }
  app::Options options() {
    app::Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    return options;
  }
  // Fetches 44,100 samples and looks for one that isn't zero, so it tells sound from silence but
  // not which sound it is.
  bool heard() {
    const auto samples = output.listen(44'100);
    return std::any_of(samples.begin(), samples.end(), [](i16 sample) { return sample != 0; });
  }
};

}  // namespace

TEST_F(ProgramSounds, AreNamedByTheGame) {
  auto quiet = options();
  quiet.headless_check = true;  // no music
  app::Runtime runtime{std::move(quiet), assets, {}, nullptr, nullptr, nullptr};
  EXPECT_FALSE(heard());
  for (const char* name : {"BigButton", "smlButton", "exit", "Previous", "skirmish", "options"}) {
    app::play_interface_sound(runtime, name);
    EXPECT_TRUE(heard()) << name;
    // Without this the rest of one sound could make the check of the next name succeed.
    app::sounds(runtime).player.stop_all();
  }
  app::play_interface_sound(runtime, "no such sound");
  EXPECT_FALSE(heard());
  EXPECT_NE(app::unit_sound_catalog(runtime).choices("ARMCOM", audio::game_audio::UnitAnnouncementCategory::ok),
            nullptr);
}

TEST_F(ProgramSounds, TheMenuHasItsLoop) {
  app::Runtime runtime{options(), assets, {}, nullptr, nullptr, nullptr};
  app::start_menu_music(runtime);
  // Thirty rounds of 44,100 samples are 1,323,000 in all, enough to notice a loop that ends
  // instead of starting again.
  for (int second = 0; second < 30; ++second) ASSERT_TRUE(heard()) << second;
  auto& preferences = app::frontend_session(runtime).preferences;
  // The exchange sets the volume to 0 and keeps the old value, which is put back below.
  const auto volume = std::exchange(preferences.fx_volume, 0);
  app::apply_saved_volumes(runtime);
  EXPECT_FALSE(heard()) << "it is as loud as the effects";
  preferences.fx_volume = volume;
  app::apply_saved_volumes(runtime);
  app::stop_menu_music(runtime);
  EXPECT_TRUE(heard()) << "the music of the match";
  // With the flags cleared, the match music ends only at the next music step, hence the call that
  // follows.
  preferences.music_flags = 0;
  app::step_music(runtime);
  EXPECT_FALSE(heard());
}

TEST_F(ProgramSounds, TheMenuHasItsLoopOnceThereIsADevice) {
  output.broken = true;
  app::Runtime runtime{options(), assets, {}, nullptr, nullptr, nullptr};
  app::start_menu_music(runtime);
  output.broken = false;
  // The loop was asked for while the output was broken. This call is what gets it going, with no
  // second start.
  app::sounds(runtime).player.collect_finished();
  EXPECT_TRUE(heard());
}

TEST_F(ProgramSounds, WithSoundsOffNeitherTheMenuItsButtonsNorABriefingIsHeard) {
  app::Runtime runtime{options(), assets, {}, nullptr, nullptr, nullptr};
  app::start_menu_music(runtime);
  auto settings = app::engine_settings_state(runtime).settings;
  settings.game_options.sound_mode = 0;
  app::apply_engine_settings(runtime, settings);
  EXPECT_FALSE(heard());
  app::start_menu_music(runtime);
  app::play_interface_sound(runtime, "BigButton");
  // Buttons, plain files and briefings reach the player by different calls, so each is tried while
  // sounds are off.
  app::runtime_services.play_sound(&runtime, "fxclick");  // a file that the list of sounds doesn't name so
  app::play_briefing_narration(runtime, app::interface_sound_resource(runtime, "BigButton"), 0);
  EXPECT_FALSE(heard()) << "at the next start";
  settings.game_options.sound_mode = 1;
  app::apply_engine_settings(runtime, settings);
  EXPECT_TRUE(heard()) << "switched on again";
}

TEST_F(ProgramSounds, AMutedProgramIsSilent) {
  auto muted = options();
  muted.mute = true;
  app::Runtime runtime{std::move(muted), assets, {}, nullptr, nullptr, nullptr};
  app::start_menu_music(runtime);
  app::play_interface_sound(runtime, "BigButton");
  // Stopping the menu music otherwise brings on the music of the match, which must be silent here
  // too.
  app::stop_menu_music(runtime);
  EXPECT_FALSE(heard());
}
