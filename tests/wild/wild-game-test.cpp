// The wild game from end to end: whatever is odd but valid in players' data starts, saves, loads and goes on.
// Each case runs the real program.
#include <gmock/gmock.h>

#include "support/command.h"
#include "support/places.h"

namespace zq::test {
namespace {

struct WildGame : testing::Test {
  // Building the game once serves all the tests of the suite. `home` has to be set first, since
  // game() looks into it. The paths are quoted for the shell because they may contain spaces.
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
    // Text of an earlier run must not satisfy a search in this one.
    log.clear();
    // The program starts inside the temporary folder, so relative names such as p.conf, a.sav and
    // game are found there, and HOME points there too. The dummy driver of SDL needs no display,
    // and timeout ends a run that hangs after 1500 seconds, which then counts as failed.
    return run("cd '" + home->path().string() + "' && HOME=$PWD SDL_VIDEO_DRIVER=dummy timeout 1500 '" +
                   (program_folder() / "HalveksBrunmark").string() + "' --preferences-file p.conf --mute --skip-intro" +
                   " --game-dir game " + options,
               &log);
  }

  // Replaces the whole file, so only the preference given last is in force, and it stays for later
  // runs until it is replaced.
  void prefer(const std::string& key, const std::string& value) {
    const std::string text = "zaqmire-preferences 1\n\"" + key + "\" \"" + value + "\"\n";
    write_file(*home / "p.conf", {text.begin(), text.end()});
  }

  // Where the match stood in the end, or what went wrong.
  std::string played(const std::string& options) {
    // Returns the whole log on failure, so that the comparison in the caller prints what went
    // wrong.
    if (!plays("--headless-check " + options) || log.find("simulation error") != log.npos) return log;
    // The last such line counts, cut off before its line end.
    const std::size_t end = log.rfind("saveload: tick ");
    return end == log.npos ? "nothing was saved: " + log : log.substr(end, log.find('\n', end) - end);
  }

  void saves_and_goes_on(const std::string& options) {
    // The first run goes 60 ticks and saves at 30; the second loads that and goes 30 more, so both
    // end at tick 60. The whole line is compared and not just the tick.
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
    // The map is chosen through the preferences, since the options name none.
    prefer("Brunmark|SkirmishMap", map);
    saves_and_goes_on("--trace-lookups lookups.txt");
    const std::vector<u8> lookups = read_file(*home / "lookups.txt");
    // A match on some other map would save and load just as well, so the lookups have to show that
    // this one was asked for.
    EXPECT_THAT(std::string(lookups.begin(), lookups.end()), testing::HasSubstr(map + ".tnt")) << "another map came";
  }
}

TEST_F(WildGame, FaultyScriptsAreTold) {
  const struct {
    const char *unit, *fault;
  } cases[] = {
      {"WSPIN", "script tick: instruction budget exhausted\n"},
      {"WMUTE", "WMUTE plays without a script\n"},
  };
  // A unit with a faulty script must not end the match: the program has to finish well and still
  // name the fault.
  for (const auto& c : cases) {
    const std::string stage = std::string("group A\nunit 0 ") + c.unit + " 40 0\n";
    write_file(*home / "stage.txt", {stage.begin(), stage.end()});
    EXPECT_TRUE(plays("--headless-check --match-ticks 60 --stage stage.txt")) << log;
    EXPECT_THAT(log, testing::HasSubstr(c.fault));
  }
}

TEST_F(WildGame, EveryMissionPlays) {
  const struct {
    const char* campaign;
    int mission;
    const char *map, *what;
  } cases[] = {
      {"wild", 0, "WC0", "hardly any keys"},
      {"wild", 1, "WC1", "a title"},
      {"wild", 2, "WC2", "no briefing"},
      {"wild", 3, "WC3", "a third player's unit"},
      {"wild", 4, "WC4", "a unit of nobody"},
      {"wild", 5, "WC5", "a condition for a unit with a digit"},
      {"wild", 6, "WC6", "a limit of 0 units"},
      {"wild", 7, "WC7", "the title of the second"},
      {"wild", 8, "WC8", "no title, as the first"},
      {"torn", 1, "CC03", "the one before it has no map"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The campaign's name contains a space, hence the inner quotes.
    saves_and_goes_on(std::string("--campaign '") + c.campaign + " campaign' --mission " + std::to_string(c.mission));
    // The log is that of the second run, so the map is checked for the loaded match. The space
    // after the name keeps WC1 from matching a longer name such as WC10.
    EXPECT_THAT(log, testing::HasSubstr(std::string("prepared for ") + c.map + " "));
  }
}

}  // namespace
}  // namespace zq::test
