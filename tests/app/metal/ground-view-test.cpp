// The real program in the metal view: the ground view's self-check, and the camera panel worked by hand.
#include <gmock/gmock.h>

#include <fstream>

#include "control/documents.h"
#include "support/command.h"
#include "support/hand.h"
#include "support/places.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace json = local_control;
using testing::HasSubstr;

// As cheaply as the view can be drawn.
struct NativeProgram : testing::Test {
  // Members are destroyed from the last to the first, so the program goes before the display and
  // the home folder that it uses.
  test::TemporaryFolder home;
  test::VirtualDisplay display;
  std::optional<test::StartedProgram> game;

  void start(std::vector<std::string> words, std::vector<std::string> environment = {}) {
    // Put in front, since the first word is the program's name. The words of the test follow the
    // common ones.
    words.insert(words.begin(), {"HalveksBrunmark", "--mute", "--draw-threads", "1", "--skip-intro", "--resolution",
                                 "640x480", "--campaign", "arm campaign", "--mission", "0"});
    environment.insert(environment.end(),
                       {"DISPLAY=" + display.name(), "KRY_RENDERER=native", "KRY_MESH_LOD=2", "KRY_GRAPHICS_PRESET=low",
                        "KRY_RENDER_SCALE=0.25", "KRY_MATERIALS=classic", "LP_NUM_THREADS=0"});
    // A program from an earlier call is destroyed before the new one starts.
    game.emplace(words, home.path(), environment);
  }
};

// A file that cannot be opened gives no lines, so a test can wait on the count before the program
// has written it.
std::vector<std::string> lines_of(const fs::path& file) {
  std::vector<std::string> lines;
  std::ifstream in{file};
  for (std::string line; std::getline(in, line);) lines.push_back(line);
  return lines;
}

// Splits at every comma and knows no quotes. An empty field at the very end is not counted: "a,b,"
// gives two fields.
std::vector<std::string> fields_of(const std::string& row) {
  std::vector<std::string> fields;
  std::istringstream in{row};
  for (std::string field; std::getline(in, field, ',');) fields.push_back(field);
  return fields;
}

TEST_F(NativeProgram, PassesTheGroundViewCheck) {
  start({"--check-ground-view", "--snapshot", home / "x.ppm"}, {"SDL_VIDEODRIVER=dummy"});
  ASSERT_EQ(game->finish(), 0) << game->output();
  EXPECT_THAT(game->output(), AllOf(HasSubstr("first state mismatch 0\n"), HasSubstr("\nnative foliage capture: ")));

  const fs::path evidence = home / "x-ground-view";
  const auto checkpoints = lines_of(evidence / "state-checkpoints.csv");
  // One heading and 480 checkpoints, so index 1 below is the first of them.
  ASSERT_EQ(checkpoints.size(), 481u);
  const auto last = fields_of(checkpoints.back());
  // Three equal columns would prove little if the state had stood still, so the last value must
  // also differ from the first checkpoint's.
  EXPECT_TRUE(last[1] == last[2] && last[1] == last[3] && last[1] != fields_of(checkpoints[1])[1]);
  for (const fs::directory_entry& entry : fs::directory_iterator{evidence}) {
    const fs::path& file = entry.path();
    if (file.extension() == ".json") {
      const auto bytes = test::read_file(file);
      EXPECT_TRUE(json::read_json({reinterpret_cast<const char*>(bytes.data()), bytes.size()})) << file;
    } else if (file.extension() == ".csv") {
      const auto rows = lines_of(file);
      ASSERT_GT(rows.size(), 1u) << file;
      // The last row is compared with the heading, which shows up a file that was cut off in the
      // middle of a row.
      EXPECT_EQ(fields_of(rows.back()).size(), fields_of(rows.front()).size()) << file;
    }
  }
  const auto decisions = lines_of(evidence / "subjects.jsonl");
  // The CSV file has a heading and the other has none, hence the one line of difference.
  EXPECT_EQ(decisions.size() + 1, lines_of(evidence / "framing.csv").size());
  EXPECT_TRUE(json::read_json(decisions.back()));

  // The same snapshot name again, so the folder left by the first run is in the way, and the
  // program has to refuse with exit code 1.
  start({"--check-ground-view", "--snapshot", home / "x.ppm"});
  EXPECT_EQ(game->finish(), 1);
  EXPECT_THAT(game->output(), HasSubstr("ground view check: the output folder already exists: "));
}

TEST_F(NativeProgram, KeepsAViewpointOfTheCameraPanelOverARestart) {
  const fs::path feeds = home / ".local/share/HalveksBrunmark/camera-feeds.txt";
  test::Hand hand{display.name()};
  const auto await_picture = [&] {
    hand.await("Live combat cameras");
    // The window's title can be there before its picture. Wait until the point inside is no longer
    // black and differs from the one at the left edge.
    ASSERT_TRUE(hand.until([&] { return hand.pixel(210, 500) != 0 && hand.pixel(210, 500) != hand.pixel(5, 500); }));
  };
  const auto start_with_panel = [&] {
    start({"--frames", "1000000"}, {"KRY_CINEMATIC_PANEL=1"});  // so it runs on while the hand has the panel
    await_picture();
  };
  start_with_panel();
  hand.await("Brunmark");
  // The same keys close the panel and bring it back.
  hand.key("Control_L+Shift_L+c");
  ASSERT_TRUE(hand.until([&] { return !hand.find("Live combat cameras"); }));
  hand.key("Control_L+Shift_L+c");
  await_picture();
  hand.click(50, 146);  // Save POV
  // The first line holds settings and the second the new viewpoint. Until the file exists there
  // are 0 lines, and the wait goes on.
  ASSERT_TRUE(hand.until([&] { return lines_of(feeds).size() == 2; })) << game->output();
  const std::string saved = lines_of(feeds)[1];
  EXPECT_THAT(saved, testing::StartsWith("\"Custom POV 1\" 1 "));
  game.reset();
  // Wait for the old window to go, or the next search for the title could find that one instead of
  // the new program's.
  ASSERT_TRUE(hand.until([&] { return !hand.find("Live combat cameras"); }));

  start_with_panel();
  hand.click(340, 86);  // Enabled, which writes the whole list anew
  ASSERT_TRUE(hand.until([&] { return lines_of(feeds)[0] == "1 0 1 1"; }));
  // The list was written from what the second program holds in memory, so the line survives only
  // if it was loaded at the start. The first line has just changed and may be anything.
  EXPECT_THAT(lines_of(feeds), testing::ElementsAre(testing::_, saved));
}

}  // namespace
}  // namespace zq::app
