// The checks of a match's dialogs and of saved games run on the fixture game, in a window that nobody sees.
#include <gmock/gmock.h>

#include <fstream>

#include "../checked-program.h"
#include "app/checks/match-dialogs/match-dialog-check.h"
#include "app/checks/saves/save-checks.h"
#include "app/user-folder/player-folder.h"
#include "app/view/match-camera.h"

using namespace zq;
using namespace zq::app;

namespace {

using DialogChecks = CheckedProgram;

// The second has dialogs whose pixels are no whole number of its own.
constexpr MapSize windows[] = {{640, 480}, {800, 600}};

}  // namespace

TEST_F(DialogChecks, Help) { check_help_dialog(*runtime); }
TEST_F(DialogChecks, Briefing) { check_in_game_briefing(*runtime, windows); }
TEST_F(DialogChecks, PlacedDialogs) { check_placed_dialogs(*runtime, windows); }
TEST_F(DialogChecks, GameSettingsSheet) { check_game_settings_sheet(*runtime); }
TEST_F(DialogChecks, PauseKey) { check_pause_key(*runtime); }
TEST_F(DialogChecks, CloseConfirmation) { check_close_confirmation(*runtime); }
TEST_F(DialogChecks, SaveByPointer) { check_save_by_pointer(*runtime); }
TEST_F(DialogChecks, Options) { check_match_options(*runtime); }
TEST_F(DialogChecks, TeamPanels) { check_team_panels(*runtime); }
TEST_F(DialogChecks, CaptionedSpeech) { check_captioned_speech(*runtime); }
TEST_F(DialogChecks, ReturnLabel) { check_return_label(*runtime); }
TEST_F(DialogChecks, FinalQuit) { check_final_quit(*runtime); }
TEST_F(DialogChecks, PausedSave) { check_paused_save(*runtime); }

TEST_F(DialogChecks, LoadAndSaveLeaveThePlayersGamesAlone) {
  const auto saves = saves_folder(*runtime);
  create_directories(saves);
  std::ofstream{saves / "LSCHECK1.SAV"} << "mine";
  check_load_save_at(*runtime, windows);
  EXPECT_EQ(saves_folder(*runtime), saves);
  EXPECT_EQ(file_size(saves / "LSCHECK1.SAV"), 4u);
  EXPECT_FALSE(exists(saves / "LSCHECK2.SAV"));
}
