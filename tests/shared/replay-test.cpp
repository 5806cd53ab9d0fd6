// The program records a match between machines and plays it again.
#include <fstream>

#include "app/front-end/checked-program.h"
#include "support/free-port.h"

namespace zq::test {
namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// Each check runs the program anew in the test's folder and then reads what it printed from log,
// which therefore holds the latest run only.
struct Replays : CheckedProgram {
  // Both machines of the check record: the second file's name has a number.
  void record() {
    // One run plays both sides over the loopback and leaves two files, a.bmd and a (2).bmd.
    ASSERT_TRUE(passes("--net-loopback-check 900 --net-loopback-computer --net-record a.bmd --dplay-port " +
                       std::to_string(free_port())))
        << log;
  }
  // The options must begin with the recording's name, as they directly follow --play-demo. A name
  // with a blank needs its own quotes.
  bool replays(const std::string& options) {
    return passes("--headless-check --check-recording-hook --match-ticks 10000 --play-demo " + options);
  }
  // Empty if the text is missing, since npos is cut down to the length of the log.
  std::string last_line() const { return log.substr(std::min(log.find("recording hook tick"), log.size())); }
};

TEST_F(Replays, OtherBytesAreDeclinedAndACutHeaderIsRefused) {
  EXPECT_TRUE(passes("--check-recording-hook")) << log;
  EXPECT_THAT(log, HasSubstr("recording hook: script.txt is declined\n"
                             "recording hook: truncated.bmd: the recording's header is truncated\n"));
  EXPECT_FALSE(replays("missing.bmd"));
  EXPECT_THAT(log, HasSubstr("cannot open missing.bmd"));
}

TEST_F(Replays, EachMachinesRecordingPlaysAlikeEveryTime) {
  record();
  for (const char* file : {"a.bmd", "'a (2).bmd'"}) {
    EXPECT_TRUE(replays(file)) << log;
    EXPECT_THAT(log, AllOf(HasSubstr(", 3 players\n"), HasSubstr(", finished, clean, paced, 0 errors\n")));
    // Kept before the second run replaces the log. Both runs must end in the same words.
    const std::string first = last_line();
    EXPECT_TRUE(replays(file));
    EXPECT_EQ(last_line(), first);
  }
  EXPECT_TRUE(passes("--headless-check --play-demo a.bmd --replay-viewer 1")) << log;
  EXPECT_THAT(log, AllOf(HasSubstr("replay tick 600: "), HasSubstr("not finished, clean")));
  EXPECT_FALSE(replays("a.bmd --replay-viewer 7"));
  EXPECT_THAT(log, HasSubstr("a.bmd: nobody sits in seat 7"));

  // Only the first three quarters are left, 3000 of 4000 bytes for example. What is there still
  // plays to its end, but it isn't called clean.
  fs::resize_file(folder / "a.bmd", fs::file_size(folder / "a.bmd") * 3 / 4);
  EXPECT_FALSE(replays("a.bmd"));
  EXPECT_THAT(log, HasSubstr("finished, not clean, paced, 0 errors; last error: the recording is cut short"));
}

TEST_F(Replays, OtherUnitsAreRefusedUnlessThatIsIgnored) {
  record();
  make_game("--files files");
  // The unpacked game must play the recording before anything is changed, so that the refusals
  // below can only come from the changes.
  EXPECT_TRUE(replays("a.bmd --game-dir game")) << log;
  // Even an added comment line counts as a difference in the unit files.
  fs::copy(folder / "files/units", folder / "game/units");
  for (const auto& unit : fs::directory_iterator{folder / "game/units"})
    std::ofstream{unit.path(), std::ios::app} << "\n// changed\n";
  EXPECT_FALSE(replays("a.bmd --game-dir game"));
  EXPECT_THAT(log, AllOf(HasSubstr("a.bmd: its unit definitions differ"), Not(HasSubstr("opened"))));
  EXPECT_TRUE(replays("a.bmd --game-dir game --demo-unit-table ignore")) << log;
  EXPECT_THAT(log, HasSubstr(", unit definitions differ\n"));
  // The units are as before again, so only the map can be the reason for the next refusal.
  fs::remove_all(folder / "game/units");

  fs::create_directories(folder / "game/maps");
  for (const auto& map : fs::directory_iterator{folder / "files/maps"}) {
    if (map.path().extension() != ".ota") continue;
    std::ifstream file{map.path()};
    std::string text{std::istreambuf_iterator{file}, {}};
    // Put right after the first brace, so it becomes part of the map's outermost section.
    text.insert(text.find('{') + 1, "maxmetal=1;");
    std::ofstream{folder / "game/maps" / map.path().filename()} << text;
  }
  EXPECT_FALSE(replays("a.bmd --game-dir game"));
  EXPECT_THAT(log, HasSubstr("differs from the one that was played on"));
  // The unchanged maps go into the folder of the language, while the changed ones stay in
  // game/maps. With German chosen, the recording plays again.
  fs::copy(folder / "files/maps", folder / "game/maps-German");
  EXPECT_TRUE(replays("a.bmd --game-dir game German")) << log << "as older programs recorded it there";
}

}  // namespace
}  // namespace zq::test
