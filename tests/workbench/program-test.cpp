// The workbench as a program: its hidden runs, its window under real events, and its line to a running game.
#include <signal.h>

#include <fstream>
#include <set>

#include "platform/forms/dialogs.h"
#include "platform/forms/loop.h"
#include "support/command.h"
#include "support/hand.h"
#include "support/programs/control-client.h"
#include "support/programs/controlled-game.h"
#include "support/virtual-display.h"
#include "workbench/window.h"
#include "workbench/workbench-test.h"

namespace kry::workbench {
namespace {

using Words = std::vector<std::string>;

struct WorkbenchProgram : testing::Test {
  test::TemporaryFolder home;
  std::string output;

  // The test's own options come after the folders, so a test can name a file relatively and find
  // it under home afterwards. A program that gives no exit status counts as -1, which no test here
  // expects. The text stays in output until the next run replaces it.
  int run(Words words, const fs::path& content = content_folder(), const fs::path& visuals = visuals_folder()) {
    words.insert(words.begin(), {"kry-workbench", "--content", content, "--visuals", visuals});
    test::StartedProgram program{words, home.path()};
    const int status = program.finish().value_or(-1);
    output = program.output();
    return status;
  }
};

TEST_F(WorkbenchProgram, ASnapshotIsWrittenOnceAndShowsTheTeam) {
  const auto shoot = [&](const char* team, const char* file) {
    return run({"--unit", "armpw", "--team", team, "--snapshot-size", "160x100", "--snapshot", file});
  };
  // ImageMagick gives the mean of red less the mean of blue. Comparing two pictures of the same
  // unit in the same pose leaves the team colour to decide.
  const auto red_less_blue = [&](const char* file) {
    std::string log;
    test::run("convert " + (home / file).string() + " -format '%[fx:mean.r-mean.b]' info:", &log);
    return std::stod(log);
  };
  ASSERT_EQ(shoot("Red", "red.png"), 0) << output;
  EXPECT_EQ(output, "Shared-renderer snapshot written.\n");
  // A name already in use is refused with 1. Had the blue picture replaced the red one, the last
  // comparison would set blue against blue and fail.
  EXPECT_EQ(shoot("Blue", "red.png"), 1);
  ASSERT_EQ(shoot("Blue", "blue.png"), 0);
  EXPECT_GT(red_less_blue("red.png"), red_less_blue("blue.png"));
}

TEST_F(WorkbenchProgram, ACaptureSequenceIsTheSameEachTime) {
  for (const char* folder : {"a", "b"})
    ASSERT_EQ(run({"--snapshot-size", "96x64", "--self-test", folder}), 0) << output;
  // These runs name no unit, and the number of files is tied to the unit with the last key: 22 and
  // one more for each of its situations. The text behind c_str() lives until the whole expression
  // is done.
  const Controller last = showing(showing("armpw").catalog->unit_keys().back().c_str());
  EXPECT_EQ(std::distance(fs::directory_iterator{home / "a"}, {}), 22 + std::ssize(last.unit->situations));
  for (const auto& file : fs::directory_iterator{home / "a"}) {
    EXPECT_TRUE(test::read_file(file) == test::read_file(home / "b" / file.path().filename())) << file;
  }
  // insert() answers false for bytes already in the set, so each picture must differ from those
  // before it.
  std::set<std::vector<zq::u8>> different;
  for (const std::string name : {"detail-0", "detail-2", "team-3", "view-0", "view-1", "view-2", "view-3", "view-4"}) {
    EXPECT_TRUE(different.insert(test::read_file(home / "a" / (name + ".png"))).second) << name;
  }
  const auto table = test::read_file(home / "a/capture.tsv");
  EXPECT_THAT(std::string(table.begin(), table.end()),
              testing::AllOf(HasSubstr("runtime\tPASS"), testing::Not(HasSubstr("FAIL"))));
  // Folder "a" is filled by now, and a second capture into it is refused.
  EXPECT_EQ(run({"--self-test", "a"}), 1);
}

TEST_F(WorkbenchProgram, BadInputIsToldAndCrashesNothing) {
  const Words shot = {"--unit", "armpw", "--snapshot-size", "16x16", "--snapshot"};
  // The words are taken by value, so shot stays as it is for the next case.
  const auto with = [](Words words, const char* last) { return words.push_back(last), words; };
  // Exit status 2 stands for a request that can't be begun, such as a bad option, an unknown unit
  // or a missing folder. Status 1 further down is work that began and failed.
  EXPECT_EQ(run({"--detail", "9"}), 2);
  EXPECT_EQ(run({"--unit", "nobody", "--snapshot", "x.png"}), 2);
  EXPECT_EQ(output, "Unit key is absent from this catalog.\n");
  EXPECT_EQ(run(with(shot, "x.png"), home / "none"), 2);
  EXPECT_EQ(run(with(shot, "x.png"), content_folder(), home / "none"), 2);

  const fs::path content = home / "content";
  // The folders must exist first, since an ofstream makes none.
  for (const char* folder : {"scripts", "objects3d"}) fs::create_directories(content / folder);
  fs::copy_file(content_folder() / "content.hpi", content / "content.hpi");
  // A loose file is used in place of the one in the archive beside it. The stream is a temporary,
  // closed at the end of this line, so the text is on disk before the program runs. A broken
  // script still lets the unit be drawn.
  std::ofstream{content / "scripts/armpw.cob"} << "no script";
  EXPECT_EQ(run(with(shot, "a.png"), content), 0);
  EXPECT_EQ(output, "Shared-renderer snapshot written.\n");
  // Without a model there is nothing to draw: the run ends with 1 and must leave no picture
  // behind.
  std::ofstream{content / "objects3d/armpw.3do"} << "no model";
  EXPECT_EQ(run(with(shot, "b.png"), content), 1);
  EXPECT_EQ(output, "model did not load\n");
  EXPECT_FALSE(fs::exists(home / "b.png"));
}

// Of this process, so that the test can look at its state.
struct WorkbenchWindow : testing::Test {
  test::TemporaryFolder home;
  // It stands before window and shown because these refer into it, and members are built in this
  // order.
  WindowsWorkbench bench;
  forms::Form& window = bench.window();
  Controller& shown = bench.controller();
  // The window's events are handled in this very process, so the hand gets a callback that runs
  // the form loop while it waits.
  test::Hand hand{test::display_of_this_process().name(), [] { forms::wait(2); }};

  void SetUp() override {
    std::string error;
    ASSERT_TRUE(bench.create(true, error) && bench.open(content_folder(), visuals_folder(), error)) << error;
    hand.await(program_title);
    // A fixed size keeps the point 400, 300 inside the preview for the drag below.
    window.resize(900, 600);
    window.click(id::sky_lighting);  // it is most of a frame's time
  }

  // Control rectangles start below the menu bar and the hand counts from above it, hence the 26
  // added. The default y of 10 falls on the first row of a list.
  void click(int control, int y = 10) {
    constexpr int menu_bar = 26;
    hand.click(window.at(control).rect.x + 12, window.at(control).rect.y + y + menu_bar);
  }
  bool status_shows(const char* text) {
    return hand.until([&] { return window.text(id::status).find(text) != std::string::npos; });
  }
};

TEST_F(WorkbenchWindow, AUnitIsFoundTurnedAndTested) {
  click(id::filter);
  hand.type("armpw");
  // With one item left, a click near the top of the list can only hit armpw.
  ASSERT_TRUE(hand.until([&] { return window.at(id::unit_list).items.size() == 1; }));
  click(id::unit_list);
  // A tick shows that the script is playing, not merely that the unit was chosen.
  ASSERT_TRUE(hand.until([&] { return shown.unit && shown.unit->ticks > 0; }));
  click(id::run_tests);
  ASSERT_TRUE(status_shows("Shared runtime tests completed"));
  EXPECT_THAT(window.text(id::test_results), HasSubstr("PASS Weapon and aim points"));
  click(id::pause);
  ASSERT_TRUE(hand.until([&] { return window.text(id::pause) == "Play"; }));

  const render::Camera before = shown.camera;
  hand.drag(400, 300, 450, 300);
  // Button 4 is the wheel turned up in X11. Its effect is awaited, and by then the drag before it
  // has been handled too: 50 pixels turn the camera by 0.5, so 0.01 for each.
  hand.click(400, 300, 4);
  ASSERT_TRUE(hand.until([&] { return shown.camera.view_height < before.view_height; }));
  EXPECT_NEAR(shown.camera.yaw, before.yaw + 0.5f, 1e-4);
  hand.resize(1200, 826);
  ASSERT_TRUE(hand.until([&] { return window.at(id::preview).picture.w == 632; }));
  EXPECT_FLOAT_EQ(shown.camera.aspect, 632.0f / 620);

  // The scripted answer takes the place of the file dialog. It has no ending, and the saved file
  // gets ".png".
  forms::scripted_answers() = {home / "unit"};
  window.click(id::save_snapshot);
  EXPECT_TRUE(fs::exists(home / "unit.png"));
}

TEST_F(WorkbenchWindow, FollowsALinkedGameUntilItIsKilled) {
  // The game has a display of its own, apart from the one the hand works on. Declared first, it
  // also outlives the game.
  const test::VirtualDisplay games_display{800, 600};
  test::ControlledGame game{{"--workbench"}, {"DISPLAY=" + games_display.name(), "KRY_RENDERER=classic"}};
  // The variable is set just for the click that links, which finds the game through its home
  // folder.
  setenv("TMPDIR", game.home.path().c_str(), 1);
  bench.link().timeout = std::chrono::seconds{60};
  window.click(id::link);
  unsetenv("TMPDIR");
  // The process number shows that the link reached this game and no other.
  ASSERT_THAT(window.text(id::status), testing::StartsWith("pid " + std::to_string(game.program.id())));

  test::ControlClient player{game.found.socket_path};
  player.ask("instance.hello");
  const std::string map = test::json_at(player.ask("catalog.maps", R"({"limit":1})"), "items.0.id");
  const auto started = player.carry_out(
      "session.start_skirmish",
      test::filled(R"({"map":%,"faction":"arm","enemy_faction":"core","opponents":1,"difficulty":0,"unit_limit":200})",
                   map));
  ASSERT_EQ(started.message, "");
  std::string error;
  ASSERT_TRUE(bench.select("armcom", error));
  window.click(id::pause);
  window.click(id::show_in_game);
  EXPECT_EQ(test::integer_at(player.ask("selection.get"), "total"), 1) << window.text(id::status);
  // Another unit is chosen first, so that following has something to change: the game still has
  // its commander selected, and the workbench must come back to armcom.
  ASSERT_TRUE(bench.select("armpw", error));
  window.click(id::follow);
  EXPECT_TRUE(hand.until([&] { return shown.model->key == "armcom"; }));
  EXPECT_TRUE(status_shows("Linked game: "));

  // SIGKILL can't be caught, so the game says no goodbye and the link must notice the loss itself.
  game.program.signal(SIGKILL);
  EXPECT_TRUE(hand.until([&] { return !bench.link().connected(); }));
  EXPECT_THAT(window.text(id::status), testing::Not(HasSubstr("Linked game: ")));
}

}  // namespace
}  // namespace kry::workbench
