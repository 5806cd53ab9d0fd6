// The wild game from end to end: whatever is odd but valid in players' data starts, saves, loads and goes on.
// Each case runs the real program.
#include <gmock/gmock.h>

#include "support/command.h"
#include "support/places.h"

namespace zq::test {
namespace {

struct WildGame : testing::Test {
  static void SetUpTestSuite() {
    home = std::make_unique<TemporaryFolder>();
    std::string log;
    ASSERT_TRUE(run("'" + (program_folder() / "fixture-game").string() + "' '" +
                        (source_folder() / "tools/fixture-game/content").string() + "' '" + game() + "' --variant wild",
                    &log))
        << log;
  }
  static void TearDownTestSuite() { home.reset(); }

  static std::string game() { return (*home / "game").string(); }

  // True when the program ended well; what it said is in `log`.
  bool plays(const std::string& options) {
    log.clear();
    return run("cd '" + home->path().string() + "' && HOME=$PWD SDL_VIDEO_DRIVER=dummy timeout 250 '" +
                   (program_folder() / "HalveksBrunmark").string() + "' --preferences-file p.conf --mute --skip-intro" +
                   " --game-dir game " + options,
               &log);
  }

  void prefer(const std::string& key, const std::string& value) {
    const std::string text = "zaqmire-preferences 1\n\"" + key + "\" \"" + value + "\"\n";
    write_file(*home / "p.conf", {text.begin(), text.end()});
  }

  // Where the match stood in the end, or what went wrong.
  std::string played(const std::string& options) {
    if (!plays("--headless-check " + options) || log.find("simulation error") != log.npos) return log;
    const std::size_t end = log.rfind("saveload: tick ");
    return end == log.npos ? "nothing was saved: " + log : log.substr(end, log.find('\n', end) - end);
  }

  void saves_and_goes_on(const std::string& options) {
    const std::string whole = played("--match-ticks 60 --save-after 30 --save-file a.sav " + options);
    EXPECT_THAT(whole, testing::StartsWith("saveload: tick 60 "));
    EXPECT_EQ(played("--match-ticks 30 --load a.sav"), whole) << "a loaded match goes on as the saved one did";
  }

  static std::unique_ptr<TemporaryFolder> home;
  std::string log;
};
std::unique_ptr<TemporaryFolder> WildGame::home;

TEST_F(WildGame, EveryScreenOpens) {
  const std::string pack = "--visuals-dir '" + (program_folder() / "fixture-visuals").string() + "' ";
  for (const std::string& with : {std::string{}, pack}) {
    EXPECT_TRUE(plays(with + "--check-navigation")) << log;
    EXPECT_TRUE(plays(with + "--check-frontend-controls")) << log;
  }
}

TEST_F(WildGame, EveryMapPlays) {
  for (const std::string map : {"Knoll", "Mesa", "First Pack", "Second Pack", "Gap", "terse"}) {
    SCOPED_TRACE(map);
    prefer("Brunmark|SkirmishMap", map);
    saves_and_goes_on("--trace-lookups lookups.txt");
    const std::vector<u8> lookups = read_file(*home / "lookups.txt");
    EXPECT_THAT(std::string(lookups.begin(), lookups.end()), testing::HasSubstr(map + ".tnt")) << "another map came";
  }
}

TEST_F(WildGame, EveryMissionPlays) {
  const struct {
    int mission;
    const char* what;
  } cases[] = {
      {0, "hardly any keys"},
      {1, "a title"},
      {2, "no briefing"},
      {8, "no title, as the first"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    saves_and_goes_on("--campaign 'wild campaign' --mission " + std::to_string(c.mission));
  }
}

}  // namespace
}  // namespace zq::test
