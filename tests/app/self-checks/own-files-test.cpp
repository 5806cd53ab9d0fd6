// A self-check leaves the player's own files as they are, the choice of a mod among them.
#include <gmock/gmock.h>

#include "support/folder-tree.h"
#include "support/places.h"
#include "support/programs/started-program.h"

namespace zq::test {
namespace {

// Runs two self-checks of the real program over a home folder that already holds preferences and a
// mod, and compares its whole tree with the one read before. The program works in a second folder,
// while HOME and the XDG variables point into the first, so a file changed or added there shows up
// as a difference.
TEST(SelfCheckFiles, ThePlayersOwnStayAsTheyAre) {
  const TemporaryFolder home, reports;
  write_tree(home.path(), {{"data/HalveksBrunmark/preferences.conf",
                            "zaqmire-preferences 1\n\"zaqmire.mod-directory\" \"/mods/my own\"\n"},
                           {"Documents/Halvek's Brunmark/Mods/my own/zqmod.yaml", "mine"}});
  const Tree before = read_tree(home.path());
  for (const std::string check : {"--check-mod-switch", "--check-unit-page-memory"}) {
    StartedProgram game{{"HalveksBrunmark", "--game-dir", program_folder() / "Content", "--mute", check},
                        reports.path(),
                        {"HOME=" + home.path().string(), "XDG_DATA_HOME=" + (home / "data").string(),
                         "XDG_CONFIG_HOME=" + (home / "config").string(), "SDL_VIDEO_DRIVER=dummy"}};
    EXPECT_EQ(game.finish(), 0) << game.output();
    EXPECT_EQ(read_tree(home.path()), before) << check;
  }
}

}  // namespace
}  // namespace zq::test
