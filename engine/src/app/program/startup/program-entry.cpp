/*
 * Takes the program from its command line to its exit code. `program_entry` installs the handlers
 * for failures and calls `start`, which parses the options, completes them and deals with the runs
 * that end early. `run_passes` then runs the game again and again for as long as a pass asks for a
 * new start, as after a change of the mod. Exceptions that no pass can get over come back to
 * `program_entry`, which tells the player and returns 1.
 */
#include "app/program/startup/program-entry.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <memory>
#include <utility>

#include "app/core/extensions/extension-list.h"
#include "app/core/options/option-table.h"
#include "app/core/options/options.h"
#include "app/core/options/parse-options.h"
#include "app/core/runtime/run-modes.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/captures/video-capture.h"
#include "app/drawing/output/window/host-display.h"
#include "app/files/game-files/game-files-start.h"
#include "app/files/game-folder/chooser/native-dialogs.h"
#include "app/files/game-folder/game-directory.h"
#include "app/files/game-folder/game-folder-search.h"
#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/game-folder/mods/profile-report.h"
#include "app/files/game-folder/path-length.h"
#include "app/files/mods/install-queue.h"
#include "app/program/startup/beside-program.h"
#include "app/program/startup/built-in-extensions.h"
#include "app/program/startup/lookup-log.h"
#include "app/program/startup/mods-recovery.h"
#include "app/program/startup/own-files.h"
#include "app/program/startup/running-copy.h"
#include "app/program/startup/start-pass.h"
#include "base/float-precision.h"
#include "platform/error-reports.h"
#include "platform/processes/process.h"
#include "platform/storage/application-folders.h"
#include "platform/storage/log-files.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using base::float_precision::FloatControl;

constexpr const char* title = "Halvek's Brunmark";

// Filled in advance, since the handler for lost memory takes no arguments and is a bad place to
// work out a path.
std::string error_log_folder;
bool nobody_watches = false;  // so no message may wait for an answer

[[noreturn]] void handle_out_of_memory() {
  // Without this, an allocation that fails below would call this handler again, and so on without
  // end; now it throws `bad_alloc`.
  std::set_new_handler(nullptr);  // what follows may want memory, too
  std::fputs(platform::out_of_memory_message, stderr);
  try {
    platform::append_error_log(error_log_folder.c_str(), platform::out_of_memory_message);
  } catch (const std::bad_alloc&) {
  }
  // A window that holds the pointer would keep the player from answering the message box.
  release_pointer(SDL_GetGrabbedWindow());
  if (!nobody_watches) SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title, platform::out_of_memory_message, nullptr);
  // Leaves at once, without destructors or exit handlers, which might need memory themselves.
  std::_Exit(3);
}

void report_float_control_change(void*, const FloatControl& found, const FloatControl& expected) {
  std::fprintf(
      stderr,
      "zaqmire: the floating-point settings had changed and have been put back (found %x %x %llx, started with "
      "%x %x %llx)\n",
      found.x87, found.sse, static_cast<unsigned long long>(found.extra), expected.x87, expected.sse,
      static_cast<unsigned long long>(expected.extra));
}

// In the log, and to the player: in his terminal, or else in a message.
void tell(Notice notice, const std::string& text) {
  const std::string line = "zaqmire: " + text + "\n";
  if (!platform::log_files::current_file().empty()) std::fputs(line.c_str(), stderr);
  // The message box is shown only when the terminal could not be written to and somebody is there
  // to close it.
  if (!platform::log_files::write_to_terminal(line) && !nobody_watches) show_message(notice, text);
}

// A path that is too long gets an explanation that the system doesn't give.
std::string fatal_text(const std::exception& error) {
  // Null for other kinds of exception, which then keep their own text. So does a path for which
  // `path_length_problem` finds nothing to say.
  const auto* of_file = dynamic_cast<const fs::filesystem_error*>(&error);
  if (of_file && of_file->code() == std::errc::filename_too_long) {
    const std::string problem = path_length_problem(of_file->path1(), 0);
    if (!problem.empty()) return path_to_utf8(of_file->path1()) + ": " + problem;
  }
  return error.what();
}

void begin_log(const Options& options) {
  // Runs without a player, and those whose output is already captured, keep their output where it
  // is. In the others a log that can't be opened is mentioned but stops nothing.
  if (options.headless_check || options.unattended || platform::log_files::output_captured()) return;
  try {
    const fs::path folder = platform::preferences::data_directory() / "logs";
    if (!platform::log_files::begin(folder, {})) {
      std::fprintf(stderr, "zaqmire: cannot open a log in %s; the output stays here\n", path_to_utf8(folder).c_str());
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: no log: %s\n", error.what());
  }
}

// What the player chose in the game must not keep him out of it: the next pass goes on without it.
bool can_go_on_without(const StartAttempt& attempt, const std::string& reason) {
  // The order matters: `note_failed_start` is reached only when the start was under way and its
  // choice was made in the game. In all other cases the failure ends the program.
  if (!attempt.under_way || !attempt.chosen_in_game || !note_failed_start(attempt.choice, reason)) return false;
  std::fprintf(stderr, "zaqmire: the game cannot start: %s\n", reason.c_str());
  return true;
}

// What is made before the loop lasts over all passes: the display, the game files, the lookup log
// and the memory samples. `options` is the common base, from which `options_of_pass` derives those
// of each pass.
int run_passes(Options options, const Extension& extension) {
  GameFilesStart game_files = begin_game_files(options);
  HostDisplay display;
  std::unique_ptr<LookupLog> lookups;
  if (!options.trace_lookups.empty() || !options.trace_resources.empty()) {
    lookups = std::make_unique<LookupLog>(options.trace_lookups, options.trace_resources);
  }
  ModSwitchMemory memory;
  for (u32 pass = 0;; ++pass) {
    settle_mods_folder(options);
    // Declared outside the `try`, because the handler needs to see how far the pass got and what
    // was chosen.
    StartAttempt attempt;
    try {
      const int result =
          run_once(options_of_pass(options, pass), {extension, display, game_files, lookups.get(), memory, attempt});
      // Any other value is the program's exit code.
      if (result != start_again) return result;
      options.campaign.clear();  // what the game was started for is over
      // Only a pass that asked for a new start clears these; after a failed start the next pass
      // still has the mission and the campaign.
      options.mission.reset();
      // Empties the option and looks at its old value in one step, so the capture's sound is ended
      // at the first new start and not again at later ones.
      if (!std::exchange(options.capture_video, {}).empty()) end_capture_audio();
    } catch (const std::exception& error) {
      // The bare `throw` passes on the same exception with its type, which `fatal_text` needs to
      // recognise a path that is too long.
      if (!can_go_on_without(attempt, fatal_text(error))) throw;
      if (attempt.choice.mod_folder.empty()) options.choose_game_dir = false;  // it asks again, and now says why
    }
    // Reached after a new start and after a failed one alike, when `run_once` has returned or
    // thrown.
    finish_mod_change_between_runs();
  }
}

// Checks are known by their names, also those of extensions and mistyped ones.
bool needs_no_player(std::string_view argument) {
  const OptionRow* const option = find_option(argument);
  // `--check-moives` counts although no such option exists, so its refusal opens no message box. A
  // plain file name such as `check.sav` doesn't count, as it lacks the dashes.
  return (option && (option->run & run_trait::unattended)) ||
         (argument.starts_with("--") && argument.find("check") != std::string_view::npos);
}

int start(int argument_count, char** arguments, std::span<const RegisteredExtension> registered) {
  platform::preferences::set_application_folders("HalveksBrunmark", title);
  const ExtensionList extensions{registered};
  // Before all is read, since some of it may be refused.
  nobody_watches =
      unattended_run({}) || std::ranges::any_of(std::span{arguments, arguments + argument_count}, needs_no_player);
  Options options = parse_options(argument_count, arguments, extensions.combined());
  // The parsed options replace the guess made from the bare words above, which had to serve while
  // parsing could still fail.
  nobody_watches = options.headless_check || unattended_run(options);
  // Stands ahead of all that uses the preferences, and as a local it outlives `run_passes`, so the
  // check's files are there to the end.
  const OwnFiles own_files{options, argument_count, arguments};
  // After the parsing, so that what the command line names is already there and wins. SDL may know
  // no base path; then this step is left out.
  if (const char* base = SDL_GetBasePath()) use_what_lies_beside_the_program(options, path_from_utf8(base));
  if (options.check_game_files) run_modes().game_files.install(options);
  // Only prints, and so returns before a log is begun or the player's preferences are touched.
  if (options.print_profile) {
    return print_mod_profile(options.mod_file, options.mod_dir.empty() ? options.game_dir : options.mod_dir,
                             options.accept_unimplemented_hacks, stdout, stderr);
  }
  platform::outlive_failed_writes();
  begin_log(options);
  // Told after `begin_log`, so that the warning can reach the log as well.
  if (!options.load_file.empty() && !options.headless_check)
    tell(Notice::warning, "--load loads a game only with --headless-check");
  if (!options.preferences_file) set_aside_damaged_preferences();
  // Kept in a local until the passes are over, not just for the test below.
  const RunningCopy running_copy = take_part_of_running_copy(options);
  if (running_copy.handed_over) {
    std::fprintf(stderr, "zaqmire: the mod packages went to the copy already running\n");
    return 0;
  }
  // Queued before the first pass. When the packages went to another copy this line is not reached,
  // so they aren't installed twice.
  for (const fs::path& package : options.install_mods) mod_install::post_mod_file(package);
  register_file_type(options);
  return run_passes(std::move(options), extensions.combined());
}

}  // namespace

int program_entry(int argument_count, char** arguments) {
  return program_entry(argument_count, arguments, registered_extensions());
}

int program_entry(int argument_count, char** arguments, std::span<const RegisteredExtension> extensions) {
  const char* base = SDL_GetBasePath();
  // Must be set before the handler is installed, which reads it; a missing base path becomes an
  // empty text.
  error_log_folder = platform::error_log_directory(base ? base : "");
  std::set_new_handler(handle_out_of_memory);
  base::float_precision::program_float_control().on_change = report_float_control_change;
  try {
    return start(argument_count, arguments, extensions);
  } catch (const std::exception& error) {
    tell(Notice::error, fatal_text(error));
    return 1;
  }
}

}  // namespace zq::app
