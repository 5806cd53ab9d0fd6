// ./run, as a player calls it: which game it starts, and that it locks no mod.
#include <gmock/gmock.h>

#include <fstream>
#include <sstream>

#include "support/command.h"
#include "support/places.h"
#include "support/programs/started-program.h"

namespace zq::test {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

struct RunScript : testing::Test {
  TemporaryFolder home;

  // Answers what it has printed.
  std::string run(std::vector<std::string> words, int status = 0) {
    // The path of the script becomes the first word, so callers pass only what a player would type
    // behind it.
    words.insert(words.begin(), source_folder() / "run");
    // With SDL's dummy driver no real window is opened.
    StartedProgram script{words, home.path(), {"ZQ_PROGRAMS=" + program_folder().string(), "SDL_VIDEODRIVER=dummy"}};
    EXPECT_EQ(script.finish(), status) << script.output();
    return script.output();
  }

  std::string play(std::vector<std::string> words) {
    // All plays of a test share this preferences file, so each sees what an earlier one
    // remembered.
    words.insert(words.end(), {"--frames", "2", "--mute", "--skip-intro", "--preferences-file", home / "p.conf"});
    return run(words);
  }
};

TEST_F(RunScript, PlaysTheSmallGameUntilAnotherIsRemembered) {
  // The game tells that this one's data is of another version.
  constexpr const char* other_game = "does not name Revision.GPF";
  // The blank and the quotes in the name show whether the script passes paths on unbroken.
  fs::copy(program_folder() / "Content", home / "my \"game\"", fs::copy_options::recursive);
  // Replaces the version file of the copy, so that the output tells which of the two games was
  // started.
  std::ofstream{home / "my \"game\"/gamedata/version.tdf"} << "[Version]{GPFVersion=v9;}";

  const std::string first = play({"small"});
  EXPECT_THAT(first, Not(HasSubstr(other_game)));
  EXPECT_THAT(first, Not(HasSubstr("bundled content")));  // which would lock the mods
  std::ostringstream preferences;
  preferences << std::ifstream{home / "p.conf"}.rdbuf();
  EXPECT_THAT(preferences.str(), HasSubstr((program_folder() / "Content").string()))
      << "for a mod that the desktop opens";
  // From here on the order counts. Nothing else is remembered yet, so a call without words still
  // plays the small game.
  EXPECT_THAT(play({}), Not(HasSubstr(other_game)));
  EXPECT_THAT(play({"--remember-game-dir", home / "my \"game\""}), HasSubstr(other_game));
  EXPECT_THAT(play({}), HasSubstr(other_game));
  // Naming the small game plays it once but does not displace the remembered one, as the next call
  // shows.
  EXPECT_THAT(play({"small"}), Not(HasSubstr(other_game)));
  EXPECT_THAT(play({}), HasSubstr(other_game));
  EXPECT_THAT(play({"small", "--windowless-control"}), Not(HasSubstr(other_game)));

  // Nobody watches a few frames: the program itself then reads no preferences.
  const fs::path usual = home / ".local/share/HalveksBrunmark";
  fs::create_directories(usual);
  // The run below names no preferences file, so what was remembered has to be found in this usual
  // place.
  fs::copy(home / "p.conf", usual / "preferences.conf");
  EXPECT_THAT(run({"--frames", "2", "--mute", "--skip-intro"}), HasSubstr(other_game));
}

TEST_F(RunScript, StartsTheTools) {
  EXPECT_THAT(run({"workbench", "--snapshot", "a.png", "--snapshot-size", "16x16"}), HasSubstr("snapshot written"));
  // Status 1 is expected here, and the usage text shows that the editor itself has answered.
  EXPECT_THAT(run({"editor", "--self-test"}, 1), HasSubstr("Usage: editor"));
  EXPECT_THAT(run({"editor", "--help"}), HasSubstr("Usage: kry-editor"));
  EXPECT_THAT(run({"importer", "--check-game-executable"}), HasSubstr("HalveksBrunmark"));
  EXPECT_THAT(run({"room", "--help"}), HasSubstr("kry-room list"));
}

}  // namespace
}  // namespace zq::test
