/*
 * Plays a demo's set-up through with a made installer: finding it among the downloads, unpacking
 * its archive into the data folder, and using that archive on later starts. The fixture's release
 * describes the made files exactly, so a test spoils one file or one field and looks at the
 * outcome or the wording. The last test is about folder paths that are too long for the system.
 */
#include "app/files/game-folder/demo-setup.h"

#include <gtest/gtest.h>

#include "app/files/game-folder/game-install.h"
#include "app/files/game-folder/path-length.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/pe-program.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

namespace fs = std::filesystem;
using Outcome = DemoSetup::Outcome;

// A small installer with an archive in it, and the folders that its set-up works with.
struct Demo : testing::Test {
  test::TemporaryFolder folder;
  // Only downloads is created by the fixture; data and its demo folder are left for set_up_demo to
  // make.
  const fs::path downloads = folder / "downloads", data = folder / "data", archive = data / "demo/Small.hpi";
  std::vector<u8> game, installer;
  DemoRelease release;

  Demo() {
    fs::create_directory(downloads);
    // These four files are enough for inspect_game_install to call the unpacked folder usable.
    const test::NewFile files[] = {{"guis/mainmenu.gui", test::bytes_of("x")},
                                   {"palettes/palette.pal", test::bytes_of("x")},
                                   {"gamedata/sidedata.tdf", test::bytes_of("x")},
                                   {"gamedata/sound.tdf", test::bytes_of("x")}};
    game = test::write_archive(files);
    installer = test::program_carrying(game);
    // Sizes and digests are computed from the bytes just made, so nothing here needs changing when
    // the archive writer's output does. The resource has to be the one under which
    // program_carrying stores the archive.
    release = {installer.size(), base::sha256::digest_of(installer), {"DATA", 7, 1033},
               game.size(),      base::sha256::digest_of(game),      "demo",
               "Small.hpi"};
  }

  // Each call runs the whole set-up again on the folders as they are now, so two calls in a row
  // can differ, as in unpacked_now.
  DemoSetup set_up() { return set_up_demo(downloads, data, release); }
  std::string problem() { return set_up().problem; }
};

}  // namespace

TEST_F(Demo, IsPlayedFromItsInstaller) {
  test::write_file(downloads / "setup.exe", installer);
  const GameInstall install = inspect_game_install(downloads, {}, {data, release});
  EXPECT_TRUE(usable(install)) << describe_install_problem(install);
  EXPECT_TRUE(install.demo.unpacked_now);
  EXPECT_EQ(install.search_folders, std::vector{data / "demo"});
  EXPECT_EQ(install.archives, std::vector{archive});
  EXPECT_EQ(test::read_file(archive), game);
  EXPECT_EQ(describe_ready(install.demo), "mounted the Brunmark demo (1997) from " + archive.string() +
                                              ", unpacked now from " + (downloads / "setup.exe").string());

  // From now on the installer needn't even be whole.
  installer.front() ^= 1;
  test::write_file(downloads / "setup.exe", installer);
  EXPECT_EQ(set_up().outcome, Outcome::ready);
  EXPECT_FALSE(set_up().unpacked_now);
  // One flipped bit keeps the size and changes the digest. As the installer was spoilt before, the
  // archive can't be unpacked anew either, and set-up has to give up.
  game.front() ^= 1;
  test::write_file(archive, game);
  EXPECT_EQ(set_up().outcome, Outcome::not_recognised);
}

TEST_F(Demo, OtherProgramsAreNamed) {
  EXPECT_EQ(set_up().outcome, Outcome::no_installer);
  EXPECT_EQ(describe_archive_problem(set_up()),
            "It holds no Brunmark archives (.hpi, .ufo, .vmx or rev31.gp3 files) and no installer of the Brunmark demo "
            "(1997).");
  test::write_file(downloads / "SETUP.EXE", {1});
  EXPECT_TRUE(describe_archive_problem(set_up()).ends_with(
      ", and SETUP.EXE is not the release of the Brunmark demo (1997) that Zaqmire recognises."));
  test::write_file(downloads / "b.exe", {1});
  // This file has no .exe ending, yet it is named because its size is the installer's. Only its
  // content tells it apart.
  test::write_file(downloads / "same-size", std::vector<u8>(installer.size()));
  EXPECT_NE(describe_archive_problem(set_up()).find(", and SETUP.EXE, b.exe and same-size are not"), std::string::npos);
}

TEST_F(Demo, WhatGoesWrongIsSaid) {
  test::write_file(downloads / "setup.exe", installer);
  EXPECT_EQ(set_up_demo(downloads, {}, release).problem, "no per-user data folder is known to unpack it to");

  // The good release is kept so that each part below spoils a single field and then puts it back.
  const DemoRelease sound = release;
  release.resource.id = 8;
  EXPECT_TRUE(problem().starts_with("its game data could not be found in it: ")) << problem();
  release = sound;
  // The size is compared with what the installer really holds, so the message names both numbers.
  ++release.archive_size;
  EXPECT_EQ(problem(), "its game data is " + std::to_string(game.size()) + " bytes, where " +
                           std::to_string(game.size() + 1) + " were expected");
  release = sound;
  release.archive_sha256 = {};
  EXPECT_EQ(problem(), "the unpacked game data did not pass its SHA-256 check, so it was not kept");
  // The folder has been made by then, but neither the archive nor a partly written file may stay
  // in it.
  EXPECT_TRUE(fs::is_empty(data / "demo"));
  release = sound;

  // The real folder has to go before a link can take its name. The check at the end makes sure
  // that nothing was written to the link's target.
  fs::remove_all(data / "demo");
  fs::create_directory(folder / "elsewhere");
  fs::create_directory_symlink(folder / "elsewhere", data / "demo");
  EXPECT_EQ(problem(),
            (data / "demo").string() + " or the archive in it is a link, and its game data is not written through one");
  EXPECT_TRUE(fs::is_empty(folder / "elsewhere"));
}

TEST_F(Demo, LeftoversOfAStoppedStartGo) {
  test::write_file(downloads / "setup.exe", installer);
  fs::create_directories(data / "demo");
  const auto old = data / "demo/Small.hpi.unpacking-1-0", young = data / "demo/Small.hpi.unpacking-2-0";
  for (const auto& file : {old, young}) test::write_file(file, {1});
  // The two leftovers differ in age: one is dated back 61 seconds, the other has just been written
  // and may belong to a start that is still running.
  fs::last_write_time(old, fs::file_time_type::clock::now() - std::chrono::seconds{61});
  EXPECT_EQ(set_up().outcome, Outcome::ready);
  EXPECT_FALSE(fs::exists(old));
  EXPECT_TRUE(fs::exists(young)) << "another start may still write it";
}

TEST(PathLength, IsExplained) {
  // The 13 characters for the longest file name count too: 246 + 13 = 259 just fits, 250 + 13 =
  // 263 doesn't, and 260 is too long by itself. The advice to turn on long paths appears only
  // where they are off.
  const struct {
    std::size_t length;
    bool long_paths_off;
    const char *part, *end;
  } cases[] = {
      {246, true, "", ""},
      {250, true, "the names of the files in it make their paths longer than the 259 characters this system opens.",
       "Turn on long paths in Windows (Windows 10, version 1607, or later), or move the folder to one with a shorter "
       "path."},
      {260, false, "this system opens paths of at most 259 characters.", "Move the folder to one with a shorter path."},
  };
  for (const auto& c : cases) {
    const std::string problem = path_length_problem("/" + std::string(c.length - 1, 'x'), 13, {259, c.long_paths_off});
    // An empty part stands for no problem. The two checks after it then hold by themselves, since
    // an empty string is found in and ends any text.
    EXPECT_EQ(problem.empty(), *c.part == 0);
    EXPECT_NE(problem.find(c.part), std::string::npos) << problem;
    EXPECT_TRUE(problem.ends_with(c.end)) << problem;
  }
}
