// Mod packages on their way to the running game.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include "app/core/options/names.h"
#include "app/files/mod-packages/install-texts.h"
#include "app/files/mods/hand-over.h"
#include "app/files/mods/install-queue.h"
#include "app/files/user-folder/opened-files.h"
#include "support/command.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app::mod_install;

namespace {

namespace fs = std::filesystem;

// Empties the queue, which all tests of the process share.
std::vector<fs::path> take_all() {
  // Taking ends when take_mod_file() hands back nothing, so afterwards the queue is empty for the
  // next test. Only the file names are kept, since the temporary folder differs from run to run.
  std::vector<fs::path> files;
  while (const auto file = take_mod_file()) files.push_back(file->filename());
  // The file taken last still counts as being handled, and posting it again would be ignored. The
  // drop test posts the same package twice and depends on this call in between.
  finish_mod_file();
  return files;
}

}  // namespace

TEST(ModPackages, NamesMustWorkOnEverySystem) {
  // One byte over the 255 that a part may have; the table also holds a name of exactly 255 bytes,
  // which passes.
  const std::string long_part(256, 'x');
  const struct {
    std::string name;
    const char* problem;
  } cases[] = {
      {"mods/", ""},
      {std::string(255, 'x'), ""},
      {"com10/console.txt", ""},
      {"", "the path is empty"},
      {"/", "the path is empty"},
      {"mods//x", "a path has an empty part"},
      {"/x", "a path has an empty part"},
      {long_part, "\"*\" is longer than 255 bytes"},
      {"a/\xC0\x80\t", "\"*\" is not UTF-8"},
      {"a\tb", "\"*\" holds a control character"},
      {"a:b|c", "\"*\" holds a character Windows refuses in a name"},
      {"readme.", "\"*\" ends in a dot or a space, which Windows drops"},
      {"AUX.txt", "\"*\" is a name Windows keeps for a device"},
      {"con .log", "\"*\" is a name Windows keeps for a device"},
      {"com\u00B2", "\"*\" is a name Windows keeps for a device"},
  };
  for (const auto& c : cases) {
    std::string problem = portable_name_problem(c.name);
    // The part a message quotes is the whole name, except in the case that starts with "a/", where
    // it is what follows the slash.
    const std::string part = c.name.substr(c.name.starts_with("a/") ? 2 : 0);
    // Puts a star for the quoted part, so that the table needn't repeat long or unprintable names.
    // Only a message that begins with the part in quotes is changed; the others are compared as
    // they come.
    if (const auto at = problem.find("\"" + part + "\""); at == 0) problem.replace(1, part.size(), "*");
    EXPECT_EQ(problem, c.problem) << c.name;
  }
  EXPECT_EQ(version_folder_part("Version 1.2 (beta)"), "version-1.2-beta");
  // A version with nothing usable in it still needs a folder, so it gets a fixed word.
  EXPECT_EQ(version_folder_part("!!!"), "version");
  // The result is cut to a length and must not end in a dash: of 31 letters, two dashes and a b,
  // only the letters are left.
  EXPECT_EQ(version_folder_part(std::string(31, 'a') + "--b"), std::string(31, 'a'));
  EXPECT_TRUE(names_mod_package("/mods/X.ZqMoD"));
  // The ending alone, with no name before it, is no package, while the case of the ending doesn't
  // matter.
  EXPECT_FALSE(names_mod_package(".zqmod"));
}

// The prompt is made anew in every frame, and fingers seldom land right on its button.
TEST(ModPackages, UnpackingIsCancelledByAFingerBesideTheButton) {
  using namespace ui::engine_settings;
  Prompt shown = unpacking_prompt({}, 1, 4, nullptr).prompt;
  const PlacedNotice placed = place_prompt(shown, nullptr);
  const SourceRect& cancel = placed.button_rects.at(0);
  // Three pixels left of and above the corner of the button, so the finger is outside it on both
  // axes.
  const i32 x = cancel.x - 3, y = cancel.y - 3;
  notice_finger_down(shown, placed, x, y, 10);
  // The prompt moves on from 1 to 2 of 4 between press and release. Handing over the one shown
  // before is what lets the new one know of the finger that is down.
  shown = unpacking_prompt({}, 2, 4, &shown).prompt;
  EXPECT_EQ(notice_pointer_up(shown, placed, x, y).button, 0);
}

TEST(ModPackages, WaitOnceEach) {
  const test::TemporaryFolder folder;
  // Only a.zqmod is written; the queue takes b.zqmod without looking whether it exists.
  test::write_file(folder / "a.zqmod", {});
  post_mod_file(folder / "a.zqmod");
  post_mod_file(folder / "b.zqmod");
  // Names the first file by a detour through a folder that was never made, and still has to count
  // as the same file.
  post_mod_file(folder / "x/../a.zqmod");
  const auto current = take_mod_file();
  post_mod_file(folder / "a.zqmod");  // is being handled
  EXPECT_TRUE(mod_files_waiting());
  // The returned file goes back to the front, ahead of b.zqmod, which had been waiting behind it.
  return_mod_file(*current);
  EXPECT_EQ(take_all(), (std::vector<fs::path>{"a.zqmod", "b.zqmod"}));
}

TEST(ModPackages, GoFromOneCopyOfTheProgramToAnother) {
  const test::TemporaryFolder folder;
  const auto handoff = folder / "opened-mods";
  for (const char* name : {"a.zqmod", "b.zqmod", "c.zqmod"}) test::write_file(folder / name, {});
  // Handed over out of alphabetical order, so that the check below sees whether the order given is
  // kept.
  const auto requests = hand_files_over(handoff, {folder / "b.zqmod", folder / "a.zqmod", folder / "c.zqmod"});
  EXPECT_EQ(requests.size(), 3u);
  // Goes missing after its request was written, so the receiving side has to find that out. It
  // names the file on stderr and still hands on the other two.
  fs::remove(folder / "c.zqmod");
  // Stands for a request that is still being written: taking must neither read it nor clear it
  // away.
  test::write_file(handoff / "half.tmp", {'x'});

  testing::internal::CaptureStderr();
  EXPECT_EQ(take_handed_files(handoff), (std::vector<fs::path>{folder / "b.zqmod", folder / "a.zqmod"}));
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "zaqmire: mod install: a handed-over package is gone: " + (folder / "c.zqmod").string() + "\n");
  EXPECT_FALSE(fs::exists(requests[0])) << "whoever wrote it waits for that";
  EXPECT_TRUE(fs::exists(handoff / "half.tmp"));
  EXPECT_TRUE(take_handed_files(handoff).empty());
  // No folder can be made below a regular file. The failure shows as an empty list of requests.
  EXPECT_TRUE(hand_files_over(folder / "a.zqmod/below-a-file", {folder / "b.zqmod"}).empty());
}

TEST(ModPackages, AreTakenWhenDroppedOnTheGame) {
  const test::TemporaryFolder folder;
  const std::string package = (folder / "dropped.zqmod").string(), other = (folder / "text.txt").string();
  const auto drop = [](const std::string& file) {
    SDL_Event event{};
    event.type = SDL_EVENT_DROP_FILE;
    // The event carries a bare pointer, and pushing it doesn't copy the text. The strings
    // therefore belong to the test itself and outlive every event made from them.
    event.drop.data = file.c_str();
    SDL_PushEvent(&event);
  };
  SDL_Init(SDL_INIT_EVENTS);
  drop(package);
  // Watching starts after the first drop on purpose: files the system sent while the program was
  // starting must be picked up too.
  app::watch_opened_files();
  EXPECT_EQ(take_all(), std::vector<fs::path>{"dropped.zqmod"}) << "it was dropped before";
  testing::internal::CaptureStderr();
  // Nothing polls for events between the push and the checks, so the package has to be taken while
  // it is being pushed.
  drop(package);
  drop(other);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "zaqmire: a file opened in the game is no mod package and is left: " + other + "\n");
  EXPECT_EQ(take_all(), std::vector<fs::path>{"dropped.zqmod"});
  SDL_Quit();
}
