// The check of saved games runs among the player's own.
#include <gmock/gmock.h>

#include <fstream>

#include "../checked-program.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/view/camera/match-camera.h"
#include "checks/saves/save-checks.h"

using namespace zq;
using namespace zq::app;

namespace {

using DialogChecks = CheckedProgram;

// Puts a player's file under a name the check of saved games might use, runs that check, and makes
// sure the folder is left as it was.
constexpr MapSize windows[] = {{640, 480}};

}  // namespace

TEST_F(DialogChecks, LoadAndSaveLeaveThePlayersGamesAlone) {
  const auto saves = saves_folder(*runtime);
  create_directories(saves);
  std::ofstream{saves / "LSCHECK1.SAV"} << "mine";
  check_load_save_at(*runtime, windows);
  EXPECT_EQ(saves_folder(*runtime), saves);
  // Four bytes are the word written above; a real saved game would have changed the size.
  EXPECT_EQ(file_size(saves / "LSCHECK1.SAV"), 4u);
  EXPECT_FALSE(exists(saves / "LSCHECK2.SAV"));
}
