// What the player is told on the main menu, and mods that are installed there.
#include "app/screens/notices/player-notices.h"

#include <SDL3/SDL.h>
#include <gmock/gmock.h>

#include <fstream>

#include "../quiet-program.h"
#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/core/services/platform-hooks.h"
#include "app/files/game-folder/game-directory.h"
#include "app/files/mod-packages/pending-change.h"
#include "app/files/mods/install-queue.h"
#include "app/files/user-folder/notice-texts.h"
#include "app/files/user-folder/player-folder.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/mods/running-installs.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/notices/start-notices.h"
#include "app/screens/settings/settings-state.h"
#include "assets/zip/zip.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

struct MainMenu : testing::Test, QuietProgram {
  MainMenu() { options.fixed_clock = false; }
  // Has to run before frames(), told() and asked(), which use the two states made here without
  // testing whether they exist.
  void start() {
    QuietProgram::start();
    rebuild_surface(*runtime);
    runtime->player_notices.make().for_nobody = true;
    runtime->mod_install.make().for_nobody = true;
  }
  // Calls the three tellers once per frame in a fixed order. A single frame is too few for a
  // notice to appear, which the first test checks, hence the default of three.
  void frames(int count = 3) {
    for (int i = 0; i < count; ++i) {
      tell_saves_moved(*runtime);
      tell_found_install(*runtime);
      // Unpacking takes as many frames as the disk needs.
      do tell_mod_installs(*runtime);
      while (runtime->mod_install.get()->stage == ModInstallState::Stage::unpacking);
    }
  }
  // Sends a press and a release unless told otherwise. A held key is played by giving the press
  // twice before the release, as the system repeats it.
  void key(SDL_Keycode code, const std::vector<u32>& types = {SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_UP}) {
    bool running = true;
    for (const u32 type : types) {
      SDL_Event event{};
      event.type = type;
      event.key.key = code;
      dispatch_event(*runtime, event, running);
    }
  }
  // Joins title and paragraphs with bars, so that one comparison covers the wording and the breaks
  // between paragraphs. Without a notice the text is empty.
  std::string told() const {
    const PlayerNotices* notices = runtime->player_notices.get();
    if (!notices->shown) return {};
    std::string text = notices->shown->title;
    for (const auto& paragraph : notices->shown->paragraphs) text += "|" + paragraph.text;
    return text;
  }
  std::string asked() const {
    const auto& shown = runtime->mod_install.get()->shown;
    return shown ? shown->prompt.title : "";
  }
};

// Writes a package with nothing but its manifest in it, replacing what the file held. Tests call
// it again with another version to make an update of the same mod.
void pack_mod(const fs::path& file, const std::string& version) {
  const std::string manifest =
      "zqmod: 1\nid: tanks\nname: Tanks\nversion: " + version + "\nrequires: {base: bm-3.1c, catalogue: 1}\n";
  // The entry only points into the manifest text, which therefore has to live until the archive is
  // written.
  const formats::zip::NewEntry entries[] = {
      {"zqmod.yaml", {reinterpret_cast<const u8*>(manifest.data()), manifest.size()}}};
  std::vector<u8> archive;
  formats::zip::ZipError error;
  // A failure here leaves only this function; the calling test goes on, without a new package.
  ASSERT_TRUE(write_archive(entries, archive, error));
  // The stream is a temporary and closes at the end of the statement, so the package is complete
  // before anyone posts it.
  std::ofstream{file, std::ios::binary}.write(reinterpret_cast<const char*>(archive.data()),
                                              static_cast<std::streamsize>(archive.size()));
}

}  // namespace

TEST_F(MainMenu, TellsOnceWhereSavedGamesWent) {
  // Prepares the preferences as a run that moved one saved game would leave them: the counts, and
  // the mark that the player hasn't been told yet.
  std::ofstream{*options.preferences_file}
      << "zaqmire-preferences 1\n\"zaqmire.saves-moved\" \"1 0\"\n\"zaqmire.saves-moved-notice\" \"due\"\n";
  start();
  frames(1);
  EXPECT_EQ(told(), "") << "the menu has to be there first";
  frames();
  EXPECT_THAT(told(), HasSubstr("SAVED GAMES MOVED|1 saved game has moved to:|"));
  key(SDLK_RETURN);
  EXPECT_EQ(told(), "");
  EXPECT_EQ(runtime->state.screen, Screen::main_menu) << "the key was for the notice";
  // Starts once more on the same preferences file. The notice stays away only if closing it was
  // written down there.
  start();
  frames();
  EXPECT_EQ(told(), "");
}

TEST_F(MainMenu, TellsWhichGameWasFoundAndRemembersIt) {
  // The line break in the text becomes a break between paragraphs, which told() shows as a bar
  // between the sentence and the folder.
  options.found_install_notice = "Brunmark was found in your Steam library.\n" + folder.path().string();
  options.remember_game_dir = options.game_dir;
  start();
  frames();
  EXPECT_THAT(told(),
              HasSubstr("GAME FOLDER FOUND|Brunmark was found in your Steam library.|" + folder.path().string() + "|"));
  // Moves the focus to the button that opens the folder, which Space then presses.
  key(SDLK_TAB);
  // Two presses without a release between them are one held key, and must open one folder. The
  // separate stroke below counts again and makes it two.
  key(SDLK_SPACE, {SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_UP});
  EXPECT_EQ(runtime->user_folder.get()->opened_folders.size(), 1u) << "a key that is held opens it once";
  key(SDLK_SPACE);
  EXPECT_EQ(runtime->user_folder.get()->opened_folders.size(), 2u);
  // Ends the program before its preferences are read back, so the folder has to come from the
  // file.
  runtime.reset();
  // Only the stored folder is given as a source. A match with the game folder therefore proves
  // that the first run saved it.
  const auto again = resolve_game_directory(
      {.stored = stored_game_directory(platform::preferences::load(*options.preferences_file))},
      {[](Notice, const std::string&) {}, [](const fs::path& path) { return inspect_game_install(path, {}); }});
  ASSERT_TRUE(again);
  EXPECT_EQ(again->folder, options.game_dir);
}

// As where the system lends files instead of letting programs read them.
TEST_F(MainMenu, InstallsWhatTheDeviceMadeOfAPackage) {
  const std::string copy = (folder / "copy.zip").string();
  std::vector<std::string> released;
  PlatformHooks hooks;
  // Fills in both the path and the error whatever the outcome, so that only the returned value can
  // tell success from failure. It succeeds for tanks.zqmod and refuses locked.zqmod.
  hooks.open_package = [&](const std::string& package, std::string& path, std::string& error) {
    path = copy;
    error = "it is locked";
    return package.ends_with("tanks.zqmod");
  };
  hooks.release_package = [&](const std::string& path) { released.push_back(path); };
  set_platform_hooks(hooks);
  start();
  // Only the copy is written. tanks.zqmod itself never exists, so the install can succeed only by
  // reading the path the hook gave.
  pack_mod(copy, "1.0");
  mod_install::post_mod_file(folder / "tanks.zqmod");
  frames(6);
  EXPECT_EQ(asked(), "MOD INSTALLED");
  // The copy is given back exactly once, and by the time the result is shown.
  EXPECT_THAT(released, ElementsAre(copy));
  key(SDLK_ESCAPE);

  mod_install::post_mod_file(folder / "locked.zqmod");
  frames();
  EXPECT_EQ(asked(), "MOD NOT INSTALLED");
  // A package that could not be opened has nothing to give back, even though the hook set a path:
  // the count stays at the one from before.
  EXPECT_EQ(released.size(), 1u);
  // The hooks refer to variables of this test, so they have to be replaced before those variables
  // end.
  set_platform_hooks({});
}

TEST_F(MainMenu, InstallsModPackages) {
  const fs::path package = folder / "tanks.zqmod";
  start();
  const fs::path mods = user_folder(*runtime) / "Mods";
  pack_mod(package, "1.0");
  mod_install::post_mod_file(package);
  frames(6);
  EXPECT_EQ(asked(), "MOD INSTALLED");
  EXPECT_TRUE(fs::exists(mods / "tanks/zqmod.yaml"));
  // The list in the settings has to know the new mod at once, without another start.
  EXPECT_THAT(engine_settings_state(*runtime).mods.names, testing::Contains("Tanks"));

  pack_mod(package, "2.0");
  // Posted while the result of the first install is still on screen, so it has to wait until that
  // is closed.
  mod_install::post_mod_file(package);
  frames();
  EXPECT_EQ(asked(), "MOD INSTALLED") << "one after the other";
  key(SDLK_ESCAPE);
  frames();
  EXPECT_EQ(asked(), "ANOTHER VERSION");
  // Escape answers the question with no: the installed mod stays at 1.0.
  key(SDLK_ESCAPE);
  EXPECT_EQ(mod_install::read_installed_mod(mods / "tanks").mod.version, "1.0");
  // The declined package is posted anew, which works only because declining it ended its handling.
  mod_install::post_mod_file(package);
  frames();
  key(SDLK_Y);
  frames(6);
  EXPECT_EQ(asked(), "MOD UPDATED");
  key(SDLK_ESCAPE);
  // The update kept the version it replaced, and that is the one offered.
  EXPECT_EQ(mod_install::roll_back_offer(mods / "tanks").to, "1.0");
  EXPECT_EQ(roll_back_mod(*runtime, mods / "tanks"), RollBack::done);
  // Rolling back swaps the two versions rather than dropping the newer one, so 2.0 is now on offer
  // and the step can be undone.
  EXPECT_EQ(mod_install::roll_back_offer(mods / "tanks").to, "2.0");

  std::ofstream{package} << "no archive";
  mod_install::post_mod_file(package);
  frames();
  EXPECT_EQ(asked(), "MOD NOT INSTALLED");
  // A package that fails is dropped from the queue; put back, it would fail again in every frame.
  EXPECT_FALSE(mod_install::mod_files_waiting());
}

TEST(ModStartGaps, AMatchNeedsUnitsAndCommanders) {
  const std::vector<SideCommander> commanders{{"ARM", "armcom"}, {"CORE", "corcom"}, {"EXTRA", ""}};
  // Unit names match whatever their case: ARMCOM serves for armcom. EXTRA, which no unit here
  // serves, is no gap.
  EXPECT_FALSE(find_mod_start_gaps({"ARMCOM", "corcom"}, commanders).any());
  EXPECT_TRUE(find_mod_start_gaps({}, commanders).no_units);
  // cortank is a unit but not the commander corcom, so CORE alone has a gap and its games are
  // refused.
  const ModStartGaps gaps = find_mod_start_gaps({"armcom", "cortank"}, commanders);
  ASSERT_TRUE(gaps.games_refused());
  std::vector<std::string> paragraphs;
  for (const auto& paragraph : mod_files_missing_notice("Tanks", gaps, "/mods/tanks/").paragraphs) {
    paragraphs.push_back(paragraph.text);
  }
  // The folder is shown without the slash it was given with.
  EXPECT_THAT(paragraphs,
              ElementsAre("Tanks is missing files.", "The CORE commander (corcom) isn't in this mod's units.",
                          "Its games can't start until the mod's files are added to its folder:", "/mods/tanks"));
}

TEST(WebLinks, AreNamedWithoutTheirScheme) {
  EXPECT_EQ(web_link_caption("https://zaqmire.example/"), "Go to zaqmire.example");
  // Only a slash at the very end goes; a path behind the host stays.
  EXPECT_EQ(web_link_caption("http://a/b"), "Go to a/b");
}

}  // namespace zq::app
