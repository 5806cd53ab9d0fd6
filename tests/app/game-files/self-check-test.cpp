// The program's own check of its game-files screen, on each of its routes.
#include "import-ground.h"
#include "support/command.h"

using namespace zq;
using namespace zq::app::game_files;
using testing::HasSubstr;

namespace {

// Each test runs the built program as its own process inside a temporary folder. The constructor
// lays out the source game there, and the tests then read the program's exit result and its log.
struct GameFilesCheck : ImportGround {
  std::string log;

  // The fixture game, as a player's installed copy would look.
  GameFilesCheck() {
    // These bytes are a valid archive with one small note in it. They are written below under
    // three names, so those files differ in name only.
    const test::NewFile note[] = {{"note.txt", test::bytes_of("x")}};
    const std::vector<u8> archive = test::write_archive(note);
    write_tree(folder / "source", {{"music/02.mp3", "x"},
                                   {"Data/9.zrb", "x"},
                                   {"setup.exe", "x"},
                                   {"manual.pdf", "x"},
                                   {"Thumbs.db", "x"},
                                   {".DS_Store", "x"},
                                   {"unins000.dat", "x"}});
    for (const char* name : {"rev31.gp3", "sordane1.hpi", "vmdata.vmx"})
      test::write_file(folder / "source" / name, archive);
    // This one has to be a real archive with content: staging-test.cpp shows that a brunma1.hpi
    // with junk in it ends the copy as cannot_play.
    fs::copy_file(test::program_folder() / "Content/content.hpi", folder / "source/brunma1.hpi");
  }

  // The command changes into the test's folder first, so that relative paths such as data, user
  // and source/music stay inside it. The log is cleared so that a line from an earlier run can't
  // satisfy a later expectation. The dummy video driver lets it run without a display.
  bool check(const std::string& options) {
    log.clear();
    return test::run("cd '" + folder.path().string() + "' && SDL_VIDEODRIVER=dummy '" +
                         (test::program_folder() / "HalveksBrunmark").string() +
                         "' --check-game-files --mute --skip-intro --frames 2 --data-dir data --user-folder user "
                         "--preferences-file preferences.conf " +
                         options,
                     &log);
  }
  // The exit result alone isn't enough: the log must also name the route, so a run that passed by
  // another route still fails here.
  void expect_passed(const std::string& route, const std::string& options) {
    EXPECT_TRUE(check(options)) << log;
    EXPECT_THAT(log, HasSubstr("game-files check: " + route + ": passed"));
  }
};

}  // namespace

TEST_F(GameFilesCheck, Folder) {
  expect_passed("folder", "--resolution 1024x768");
  EXPECT_TRUE(fs::exists(folder / "game-files-folder-03-first-run-language-window.png"));
  // The second run starts in the folder that the first one left behind. It must fail, and say why,
  // instead of passing without having seen the screen.
  EXPECT_FALSE(check(""));
  EXPECT_THAT(log, HasSubstr("failed: the Game files screen never opened"));
}

TEST_F(GameFilesCheck, Phone) { expect_passed("phone", "--resolution 852x393"); }

TEST_F(GameFilesCheck, CopyYourself) { expect_passed("copy-yourself", "--game-files-route copy-yourself"); }

TEST_F(GameFilesCheck, StopAndResume) {
  // The order matters. Both runs share one folder, and the second can only resume what the first
  // stopped and kept.
  expect_passed("stop", "--game-files-expect stopped-kept --game-files-stop-after 1000");
  expect_passed("resume", "--game-files-expect resumed --game-files-copy-rate 100000");
}

TEST_F(GameFilesCheck, NoGameAndNoRoom) {
  expect_passed("not-game", "--game-files-expect not-a-game --game-files-source source/music");
  expect_passed("short-space", "--game-files-expect short-space --game-files-free-bytes 1000");
}

TEST_F(GameFilesCheck, ManageAndNextStart) {
  // The rename needs the parent folder to exist. It makes the source the installed game and frees
  // the name "source", which then takes a single mod.
  fs::create_directory(paths.destination_parent);
  fs::rename(folder / "source", paths.destination);
  write_tree(folder / "source", {{"zqmod.yaml", mod_profile_text("winter")}});
  expect_passed("manage", "--game-files-route manage");
  expect_passed("manage-next-start", "--game-files-route manage --game-files-expect next-start");
}
