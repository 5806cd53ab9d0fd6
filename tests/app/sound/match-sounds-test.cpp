// What a player hears of a match and of the way there.
#include <gtest/gtest.h>

#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/match/view/match-entry.h"
#include "app/outside/control/control-state.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/settings-state.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "audio/music/music-host.h"
#include "audio/test-output.h"
#include "checks/headless/headless-match.h"
#include "checks/sound/briefing-narration-check.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

// Plays matches and briefings with the sound on, into a test output, and reads the results from
// the music host, the settings dialog and the narration's player. Mute has to be off before
// start() brings the program up. Members are destroyed before base classes, so the destructor
// gives up the runtime by hand while the output still exists.
struct MatchSounds : testing::Test, QuietProgram {
  test::TestOutput output;

  MatchSounds() {
    options.mute = false;
    start();
  }
  ~MatchSounds() override { runtime.reset(); }  // before its output goes
};

}  // namespace

TEST_F(MatchSounds, FightsOfThePlayerStirTheMusic) {
  start_benchmark_skirmish(*runtime);
  const auto& mood = music_host(*runtime)->session.mood;
  step_music(*runtime);
  ASSERT_TRUE(match_tells_music_of_combat(*runtime));

  sim::match_runtime::Match& match = *runtime->match;
  sim::unit_spawn::Slot* units[2] = {};
  for (auto& slot : match.slots) {
    // Slots without a type are passed over; of several units of one player the last one found is
    // kept.
    if (slot.legacy.type_index && slot.legacy.player_id < 2) units[slot.legacy.player_id] = &slot;
  }
  ASSERT_TRUE(units[0] && units[1]);
  // One hit between players 0 and 1 raises the activity to 1. The next has player 1's unit on both
  // sides and has to leave it there.
  apply_damage_event(match, *units[0], units[1], 1, 0, 0);
  EXPECT_EQ(mood.activity[mood.slot], 1);
  apply_damage_event(match, *units[1], units[1], 1, 0, 0);
  EXPECT_EQ(mood.activity[mood.slot], 1) << "a quarrel among others";

  leave_match(*runtime);
  // A new match has to be tied to the music again, which is looked at after another step_music.
  start_skirmish(*runtime, run_unit_limit(*runtime));
  step_music(*runtime);
  EXPECT_TRUE(match_tells_music_of_combat(*runtime)) << "the next match, too";
}

TEST_F(MatchSounds, TheSettingsBeginWithTheTrackThatPlays) {
  audio::Mixer& mixer = music_host(*runtime)->mixer;
  // Track and type are set before the dialog opens, because the test reads the values that it
  // began with.
  ASSERT_EQ(audio::cd_select_track(mixer, 2), 2);
  audio::cd_set_track_type(mixer, 2, 3);
  open_engine_settings_dialog(*runtime, ui::engine_settings::DialogKind::engine);
  const auto& shown = engine_settings_dialog(*runtime)->initial.game_options;
  EXPECT_EQ(shown.music_track, 2);
  EXPECT_EQ(shown.track_category, 3);
}

TEST_F(MatchSounds, BriefingsAreReadAloudUntilTheyAreLeft) {
  testing::internal::CaptureStdout();
  EXPECT_NO_THROW(check_briefing_narration(*runtime));
  const std::string told = testing::internal::GetCapturedStdout();
  // Counts every line printed, so one message more or less, 16 or 18 in place of 17, fails.
  EXPECT_EQ(std::count(told.begin(), told.end(), '\n'), 15 + 2) << "the check's lines, and one for each match";
  for (const char* line :
       {"PrevMenu, narration silent", "Escape, narration silent", "Enter, narration silent in the mission",
        "the narration stops whenever the briefing silences it or is left"}) {
    EXPECT_NE(told.find(std::string{"briefing narration check: "} + line + "\n"), std::string::npos) << line;
  }
}

TEST_F(MatchSounds, ClientsThatLeaveABriefingSilenceIt) {
  // A button's sound serves as the voice, as only its playing matters here.
  const std::string voice = interface_sound_resource(*runtime, "BigButton");
  const auto is_read = [&] { return sounds(*runtime).player.stream_busy(); };
  play_briefing_narration(*runtime, voice, 0);
  // Without this, the silence below would prove nothing.
  ASSERT_TRUE(is_read());
  local_control::Request request;
  request.method = "session.return";
  EXPECT_FALSE(local_control_lifecycle(*runtime, request).failed());
  EXPECT_FALSE(is_read());

  start_skirmish(*runtime, run_unit_limit(*runtime));
  play_briefing_narration(*runtime, voice, 0);
  // The second way out of a briefing: entering the match's view has to stop the voice without any
  // request.
  enter_match_view(*runtime);
  EXPECT_FALSE(is_read());
}
