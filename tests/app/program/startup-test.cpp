// The program from its command line on, as whoever starts it sees it.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/window/start-settings.h"
#include "app/files/game-folder/failed-starts.h"
#include "app/files/game-folder/game-folder-search.h"
#include "app/program/startup/beside-program.h"
#include "app/program/startup/built-in-extensions.h"
#include "app/program/startup/intro-movies.h"
#include "app/program/startup/lookup-log.h"
#include "app/program/startup/mod-switch-memory.h"
#include "app/program/startup/program-entry.h"
#include "app/program/startup/start-pass.h"
#include "app/screens/settings/apply-settings.h"
#include "platform/storage/preferences.h"
#include "support/command.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

namespace fs = std::filesystem;

// The two streams are kept apart because the tests also check which one a text went to: results
// belong on the output, complaints among the errors.
struct Ended {
  int exit_code = 0;
  std::string output, errors;
};

// Makes the parent folders first, since a stream creates none. An existing file is replaced, not
// extended, and binary mode keeps bytes such as "\r\n" as given. Without a text it leaves an empty
// file.
void write(const fs::path& file, std::string_view text = "") {
  fs::create_directories(file.parent_path());
  std::ofstream{file, std::ios::binary} << text;
}

// Every test gets a folder of its own. Runs within one test share its `preferences.conf`, so a
// test can save a choice there and see what the next `run` makes of it.
struct Program : testing::Test {
  test::TemporaryFolder folder;
  const std::string game = (test::program_folder() / "Content").string();

  // With preferences of its own and without a window.
  Ended run(std::vector<std::string> arguments,
            std::span<const RegisteredExtension> extensions = registered_extensions()) {
    arguments.insert(arguments.begin(), {"game", "--preferences-file", (folder / "preferences.conf").string()});
    // The pointers lead into the strings of `arguments`, so they are taken only after the
    // insertion above, which may move those strings. The vector must stay untouched until
    // `program_entry` returns.
    std::vector<char*> argv;
    for (std::string& argument : arguments) argv.push_back(argument.data());
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    Ended result;
    result.exit_code = program_entry(static_cast<int>(argv.size()), argv.data(), extensions);
    result.output = testing::internal::GetCapturedStdout();
    result.errors = testing::internal::GetCapturedStderr();
    return result;
  }
};

// An empty `part` is found in every text, so a case that expects silence has to check for
// emptiness as well.
bool holds(const std::string& text, const std::string& part) { return text.find(part) != text.npos; }

}  // namespace

TEST_F(Program, ChecksItselfWithoutAWindow) {
  // `this->` is needed because the new variable `run` already hides the method of that name within
  // its own initializer.
  const Ended run = this->run(
      {"--game-dir", game, "--headless-check", "--skip-intro", "--trace-resources", (folder / "trace").string()});
  EXPECT_EQ(run.exit_code, 0) << run.errors;
  EXPECT_TRUE(holds(run.output, "native check: ")) << run.output;
  const auto trace = test::read_file(folder / "trace");
  const std::string text{trace.begin(), trace.end()};
  // Only the beginning of the quoted path is compared, so the closing quote is left out.
  EXPECT_TRUE(text.starts_with("archive-open\t\"" + game));
  EXPECT_TRUE(holds(text, "\tarchive\n"));
}

TEST_F(Program, SaysWhyItCannotStart) {
  const std::string missing = (folder / "missing").string(), empty = folder.path().string();
  // The folder exists and holds a file with an archive's ending but not an archive's content,
  // which sets this case apart from the folder that does not exist. The lookup log below fails for
  // another reason: its parent folder was never made.
  write(folder / "lacking/broken.hpi", "no archive");
  const std::string broken = (folder / "lacking").string();
  const struct {
    std::vector<std::string> arguments;
    std::string error;
  } cases[] = {
      {{"--game-dir", missing},
       "zaqmire: game directory does not exist: " + missing + " (name it with --game-dir PATH)\n"},
      {{"--game-dir", broken},
       "zaqmire: the folder --game-dir names cannot be played: " + broken +
           " (broken.hpi cannot be opened: invalid HPI marker.)\n"},
      {{"--game-dir", game, "--trace-lookups", missing + "/log"},
       "zaqmire: cannot write the lookup log " + missing + "/log\n"},
      {{"--nonsense"}, "zaqmire: unknown option: --nonsense\n"},
  };
  for (const auto& c : cases) {
    auto arguments = c.arguments;
    // Should a case wrongly get past its error, these options keep it from opening a window or
    // playing movies. The copy above is needed because the table is constant.
    arguments.insert(arguments.end(), {"--headless-check", "--skip-intro"});
    const Ended run = this->run(arguments);
    EXPECT_EQ(run.exit_code, 1);
    EXPECT_TRUE(run.errors.ends_with(c.error)) << run.errors;
  }
}

TEST_F(Program, TellsAPlayerWithoutATerminalInAMessageAndNobodyElse) {
  // SDL leaves its messages to a program of this name.
  const fs::path messages = folder / "zenity";
  write(messages, "#!/bin/sh\n[ \"$1\" = --version ] && echo 4.0 || echo \"$*\" >>\"$0.log\"\n");
  fs::permissions(messages, fs::perms::owner_all);
  const std::string home = folder.path().string();
  // An empty `told` means that no message may appear. `CI=1`, `--headless-check`, `--frames` and
  // an option that begins with `--check-` each silence the same kind of error that is told without
  // them.
  const struct {
    std::string environment, arguments, told;
  } cases[] = {
      {"", "--nonsense", "unknown option: --nonsense"},
      {"", "--load a.sav --game-dir none", "--load loads a game only with --headless-check"},
      {"CI=1", "--nonsense", ""},
      {"CI=1", "--game-dir none", ""},
      {"", "--nonsense --headless-check", ""},
      {"", "--nonsense --frames 5", ""},
      {"", "--check-nonsense", ""},
  };
  for (const auto& c : cases) {
    // Runs the built program as a process of its own, since the environment differs from case to
    // case. `env -u` first drops what the test inherited, and the case's own setting comes
    // afterwards, so `CI=1` survives. The folder stands first in PATH so that its `zenity` is
    // found before an installed one.
    EXPECT_FALSE(test::run("env -u CI -u DISPLAY -u WAYLAND_DISPLAY -u SDL_VIDEO_DRIVER -u XDG_DATA_HOME HOME=" + home +
                           " PATH=" + home + ":$PATH " + c.environment + " " +
                           (test::program_folder() / "HalveksBrunmark").string() + " " + c.arguments +
                           " >/dev/null 2>&1"));
    const auto log = test::read_file(messages.string() + ".log");
    const std::string told{log.begin(), log.end()};
    // Both checks are needed: this one catches a message where none is due, the next one a message
    // with the wrong text.
    EXPECT_EQ(told.empty(), c.told.empty()) << c.environment << c.arguments << told;
    EXPECT_TRUE(holds(told, c.told)) << c.arguments << told;
    // The script appends, so a log left here would make the next silent case look as if it had
    // spoken.
    fs::remove(messages.string() + ".log");
  }
}

TEST_F(Program, OutlivesWritesThatFail) {
  const std::string save = (folder / "game.sav").string(), code = (folder / "code").string();
  const std::string match = (test::program_folder() / "HalveksBrunmark").string() + " --preferences-file " +
                            (folder / "preferences.conf").string() +
                            " --headless-check --mute --match-ticks 30 --save-after 30 --save-file " + save + " 2>&1";
  std::string log;
  // The limit breaks the save off while it is being written. Exceeding it raises a signal that
  // ends a process by default, so the message in the log also shows that the program lived on to
  // report the failure.
  EXPECT_FALSE(test::run("ulimit -f 100; " + match, &log));
  EXPECT_TRUE(holds(log, "Could not write " + save)) << log;
  // `true` exits without reading, so what the match prints meets a closed pipe, which by default
  // ends the writer too. A pipeline returns the status of its last command, here `true`; the
  // match's own status is therefore written to a file inside the parentheses.
  EXPECT_TRUE(test::run("(" + match + "; echo $? >" + code + ") | true"));
  EXPECT_EQ(test::read_file(code), (std::vector<u8>{'0', '\n'})) << "its reader has gone";
}

TEST_F(Program, DoesNotPlayWhereNobodyCanSeeIt) {
  unsetenv("CI");
  unsetenv("DISPLAY");
  // Without DISPLAY the first driver cannot start, but `offscreen` can, and would draw a window
  // that nobody sees. The program has to refuse that rather than take any working driver for a
  // display.
  SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "x11,offscreen");
  const Ended run = this->run({"--game-dir", game, "--skip-intro"});
  EXPECT_EQ(run.exit_code, 1);
  EXPECT_TRUE(run.errors.ends_with("zaqmire: there is no display to open the game's window on\n")) << run.errors;
}

TEST_F(Program, PrintsWhatAModSays) {
  EXPECT_EQ(run({"--print-profile", "--game-dir", folder.path().string()}).output,
            folder.path().string() + ": no zqmod.yaml; the folder plays base 3.1c\n");
  const Ended missing = run({"--print-profile", "--mod", (folder / "none.yaml").string()});
  EXPECT_EQ(missing.exit_code, 1);
  EXPECT_EQ(missing.errors, "error: " + (folder / "none.yaml").string() + ": cannot be read\n");

  write(folder / "mod/zqmod.yaml", "zqmod: 1\nid: winter\nname: Winter\nversion: 2.0\n");
  const std::string mod = (folder / "mod").string();
  // `--print-profile` only describes the mod; the run after it resolves the same mod for a game.
  // `--mod-dir` names the folder, whereas `--mod` above names the file itself.
  const Ended described = run({"--print-profile", "--game-dir", game, "--mod-dir", mod});
  EXPECT_EQ(described.exit_code, 0) << described.errors;
  EXPECT_TRUE(holds(described.output, "winter"));
  const Ended played = run({"--game-dir", game, "--mod-dir", mod, "--headless-check", "--skip-intro"});
  EXPECT_EQ(played.exit_code, 0) << played.errors;
  EXPECT_TRUE(holds(played.output, "zaqmire: mod profile winter 2.0 resolved, sim hash ")) << played.output;
}

TEST_F(Program, StartsWithoutAChosenModThatBroke) {
  write(folder / "mod/zqmod.yaml", "format: nonsense\n");
  const std::string mod = (folder / "mod").string();
  write(folder / "preferences.conf");
  platform::preferences::save(folder / "preferences.conf", {{"zaqmire.mod-directory", mod}});
  // The mod comes from the preferences alone, so the program drops it, says so and still succeeds.
  // The same folder named on the command line, further down, is a demand, and there the start
  // fails.
  const Ended chosen = run({"--game-dir", game, "--headless-check", "--skip-intro"});
  EXPECT_EQ(chosen.exit_code, 0) << chosen.errors;
  EXPECT_TRUE(holds(chosen.errors, "The mod folder chosen earlier can no longer be played:\n\n" + mod))
      << chosen.errors;
  const Ended named = run({"--game-dir", game, "--mod-dir", mod, "--headless-check", "--skip-intro"});
  EXPECT_EQ(named.exit_code, 1);
  EXPECT_TRUE(holds(named.errors, "zaqmire: the folder --game-dir names cannot be played: " + game +
                                      " (Its mod profile cannot be used:\n  " + mod + "/zqmod.yaml"))
      << named.errors;
}

TEST_F(Program, GoesOnWithoutAChosenModThatItCannotStart) {
  write(folder / "mod/zqmod.yaml", "zqmod: 1\nid: winter\nname: Winter\nversion: 2.0\n");
  const std::string mod = (folder / "mod").string();
  platform::preferences::save(folder / "preferences.conf", {{"zaqmire.mod-directory", mod}});
  // The profile itself is valid here, so the trouble shows only once the game loads the mod's
  // files. Each file is damaged alone and removed again, so every round tests just the one it
  // names.
  for (const char* file : {"gamedata/sidedata.tdf", "guis/mainmenu.gui", "palettes/palette.pal", "gamedata/sound.tdf",
                           "anims/commongui.gaf"}) {
    write(folder / "mod" / file, "[nonsense");
    const Ended chosen = run({"--game-dir", game, "--headless-check", "--skip-intro"});
    EXPECT_EQ(chosen.exit_code, 0) << file << chosen.errors;
    EXPECT_TRUE(holds(chosen.errors, "can no longer be played:\n\n" + mod)) << file << chosen.errors;
    fs::remove(folder / "mod" / file);
  }
  const auto preferences = platform::preferences::load(folder / "preferences.conf");
  EXPECT_EQ(preferences.at("zaqmire.mod-directory"), mod) << "it may be mended";
}

TEST_F(Program, DoesNotTryAGameFolderAgainThatItCannotStart) {
  Options options;
  options.unattended = true;
  options.preferences_file = folder / "preferences.conf";
  platform::preferences::save(*options.preferences_file, {{"zaqmire.game-directory", game}});
  // No folder is named in the options, so it can only be found through the preference saved above.
  ASSERT_TRUE(find_game_directory(options, nullptr));
  EXPECT_TRUE(note_failed_start({game}, "a.gaf is damaged"));
  // The trailing slash does not make it another folder. True means that the failure is news and
  // another search is worthwhile; false stops the caller from repeating the same start.
  EXPECT_FALSE(note_failed_start({game + "/"}, "a.gaf is damaged")) << "it would try for ever";
  std::string problem;
  try {
    // If this does not throw, `problem` stays empty and the check below fails.
    find_game_directory(options, nullptr);
  } catch (const std::exception& error) {
    problem = error.what();
  }
  EXPECT_TRUE(holds(problem, game + " (The game could not start with it: a.gaf is damaged)")) << problem;
  // The notes outlast the options, so they are also cleared for the sake of later tests in this
  // process.
  forget_failed_starts();
  EXPECT_TRUE(find_game_directory(options, nullptr));
}

TEST_F(Program, BeginsInTheMainMenuOnceTheModWasChanged) {
  // Static, because the extension's lambdas capture nothing and can reach no ordinary local
  // variable. They are set to zero separately, as statics keep their values when a test is
  // repeated in one process.
  static int starts, matches;
  starts = matches = 0;
  constexpr RegisteredExtension change{"change", [](Extension& extension) {
                                         extension.start_scene = [](void*, Runtime& runtime) {
                                           // Only the first start asks for a restart; asking each
                                           // time would never end.
                                           if (++starts == 1) request_soft_restart(runtime.state);
                                           return false;
                                         };
                                         extension.match_game = [](void*, World&) { ++matches; };
                                       }};
  SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "dummy");
  const Ended run = this->run(
      {"--game-dir", game, "--mute", "--skip-intro", "--frames", "1", "--campaign", "arm basics", "--mission", "3"},
      {&change, 1});
  EXPECT_EQ(run.exit_code, 0) << run.errors;
  EXPECT_EQ(starts, 2);
  // Two starts but one match: a mission taken from the command line in both passes would count 2.
  EXPECT_EQ(matches, 1);
}

TEST_F(Program, UsesWhatLiesBesideIt) {
  const fs::path beside = folder / "program";
  // Takes the options by value, so each call starts afresh, and swallows what the function prints.
  const auto start_with = [&](Options options = {}) {
    testing::internal::CaptureStdout();
    use_what_lies_beside_the_program(options, beside);
    testing::internal::GetCapturedStdout();
    return options;
  };
  // Only the first line names the folder, and its carriage return is not part of the name.
  write(beside / "game-folder.txt", "/games/brunmark\r\nmore");
  EXPECT_EQ(start_with().game_dir, "/games/brunmark");
  EXPECT_TRUE(start_with().base_game);
  Options with_mod;
  with_mod.mod_file = "a.yaml";
  EXPECT_FALSE(start_with(with_mod).base_game);
  Options with_visuals;
  with_visuals.visuals_dir = "/visuals";
  EXPECT_TRUE(start_with(with_visuals).game_dir.empty());
  // 7 characters and 16,378 spaces make 16,385, one more than 16 KiB. The whole file is then
  // ignored, although its first line is short.
  write(beside / "game-folder.txt", "/games\n" + std::string(16'378, ' '));
  EXPECT_TRUE(start_with().game_dir.empty()) << "no folder needs such a long file";

  write(beside / "Content/gamedata/content-root.tdf");
  write(beside / "Visuals/presentation.tdf");
  EXPECT_EQ(start_with().game_dir, beside / "Content");
  EXPECT_EQ(start_with().visuals_dir, beside / "Visuals");
  write(beside / "Visuals/runtime-motion.txt", std::string(65, 'x'));
  // Called directly, because an exception inside `start_with` would leave its capture of the
  // output open.
  Options with_motion;
  EXPECT_THROW(use_what_lies_beside_the_program(with_motion, beside), std::runtime_error);
}

TEST_F(Program, BeginsWithItsMovies) {
  const Ended run = this->run({"--game-dir", game, "--headless-check"});
  EXPECT_TRUE(holds(run.output, "intro 1.zrb: decoded ")) << run.output << run.errors;
  // The second movie may be absent, but then its absence has to be reported.
  EXPECT_TRUE(holds(run.output, "intro 2.zrb: decoded ") || holds(run.errors, "intro missing: ")) << run.errors;

  // Only exactly "8" silences the movies: "8x" is not read as 8, and an empty value counts as
  // sound.
  const struct {
    const char* sound_mode;
    bool silent;
  } cases[] = {{"8", true}, {"8x", false}, {"9", false}, {"", false}};
  for (const auto& c : cases) {
    Options options;
    options.preferences_file = folder / "volume.conf";
    platform::preferences::save(*options.preferences_file, {{"Brunmark|Sound Mode", c.sound_mode}});
    EXPECT_EQ(starting_movie_volume(options) == 0, c.silent) << c.sound_mode;
  }
}

TEST(StartSettings, TheDisplaysOwnPixelsAreForThoseWhoAskForThem) {
  constexpr u64 gigabyte = 1 << 30;
  // The same options and settings are changed step by step, so each check builds on those before
  // it: the command line outranks the setting, and too little memory or no acceleration outranks
  // both.
  Options options;
  ui::engine_settings::EngineSettings settings;
  EXPECT_EQ(native_density_reason(options, settings, 8 * gigabyte), "");
  settings.native_density = true;
  EXPECT_EQ(native_density_reason(options, settings, 8 * gigabyte), "the Native pixel density setting");
  options.native_density = true;
  EXPECT_EQ(native_density_reason(options, settings, 8 * gigabyte), "--native-density");
  EXPECT_EQ(native_density_reason(options, settings, gigabyte), "");
  options.hardware_acceleration = ui::engine_settings::HardwareAcceleration::off;
  EXPECT_EQ(native_density_reason(options, settings, 8 * gigabyte), "");
}

TEST(LookupLog, QuotesNames) {
  const test::TemporaryFolder folder;
  {
    // The inner scope ends the log before its file is read. A mere lookup, "nowhere", leaves no
    // line in this file.
    LookupLog log{{}, folder / "resources"};
    const LookupObserver observer = log.observer();
    observer.on_lookup(observer.context, "nowhere");
    observer.on_found(observer.context, "a\"b", "/x", false);
    observer.on_missing(observer.context, "c");
  }
  const auto bytes = test::read_file(folder / "resources");
  EXPECT_EQ((std::string{bytes.begin(), bytes.end()}), "read\t\"a\\\"b\"\t\"/x\"\tloose\nmissing\t\"c\"\n");
}

TEST(ModSwitchMemory, MustNotGrowFromRoundToRound) {
  testing::internal::CaptureStdout();
  ModSwitchMemory memory;
  // Entry 8 is 65,536 above the 600 of entry 2, which is still allowed; one more is not. The zeros
  // between them do no harm.
  memory.heap_in_use = {1, 500, 600, 700, 0, 0, 0, 0, 600 + 65'536, 700, 500};
  EXPECT_EQ(judge_mod_switch_memory(memory), 0);
  ++memory.heap_in_use[8];
  EXPECT_EQ(judge_mod_switch_memory(memory), 1);
  // Ten entries fail by their number alone, and the last line printed names that reason.
  memory.heap_in_use.pop_back();
  EXPECT_EQ(judge_mod_switch_memory(memory), 1);
  EXPECT_TRUE(testing::internal::GetCapturedStdout().ends_with("FAILED, 10 runs instead of 11\n"));
}
