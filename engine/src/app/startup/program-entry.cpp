/*
 * Runs the program from command line to exit code. The options are parsed once, completed by what
 * lies beside the program, and then copied for each pass of run_once until a pass returns
 * something other than start_again. The display and the extension outlive the passes. Standard
 * exceptions that escape end in report_fatal and exit code 1, while exhausted memory ends the
 * process in its own handler.
 */
#include "app/startup/program-entry.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <fstream>
#include <new>

#include "app/extensions/extension.h"
#include "app/options/parse-options.h"
#include "app/startup/host-display.h"
#include "app/startup/start-pass.h"
#include "app/startup/text-paths.h"
#include "platform/application-folders.h"
#include "platform/error-reports.h"
#include "platform/log-files.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr const char* title = "Halvek's Brunmark";
constexpr std::uintmax_t longest_folder_file = 16384;

// Set before the handler is installed, so that the handler needn't work out a path when memory has
// run out.
std::string error_log_folder;

[[noreturn]] void handle_out_of_memory() {
  platform::append_error_log(error_log_folder.c_str(), platform::out_of_memory_message);
  // The pointer is let go before the box opens, as a grabbed one might not reach its button.
  release_pointer(SDL_GetGrabbedWindow());
  SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title, platform::out_of_memory_message, nullptr);
  // Leaves at once, without destructors or exit handlers, which could ask for memory again.
  std::_Exit(3);
}

void report_fatal(const std::string& text) {
  const std::string line = "zaqmire: " + text + "\n";
  // The error stream gets the line only while a log file is in use; the terminal is written to
  // separately, and the box is the last resort when that fails.
  if (!platform::log_files::current_file().empty()) std::fputs(line.c_str(), stderr);
  if (!platform::log_files::write_to_terminal(line)) {
    SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title, text.c_str(), nullptr);
  }
}

void use_game_folder(Options& options, const fs::path& folder) {
  options.game_dir = folder;
  // With a mod file or mod folder in the options, base_game keeps its value.
  if (options.mod_file.empty() && options.mod_dir.empty()) options.base_game = true;
}

// The game that lies in a folder "Content" beside the program, or the folder that a file beside it names.
void use_what_lies_beside_the_program(Options& options) {
  const char* base = SDL_GetBasePath();
  // A folder given in the options, or the wish to choose one, goes before anything found here.
  if (!base || options.choose_game_dir || !options.game_dir.empty()) return;
  const fs::path program_folder = path_from_utf8(base);
  std::error_code error;
  if (fs::is_regular_file(program_folder / "Content/gamedata/content-root.tdf", error)) {
    use_game_folder(options, program_folder / "Content");
    std::printf("bundled content: %s\n", path_to_utf8(options.game_dir).c_str());
    return;
  }
  const fs::path file = program_folder / "game-folder.txt";
  // A size that can't be read comes back as the largest number and so fails the limit too; a file
  // of exactly 16384 bytes still passes.
  if (!options.visuals_dir.empty() || !fs::is_regular_file(file, error) ||
      fs::file_size(file, error) > longest_folder_file) {
    return;
  }
  std::ifstream stream{file};
  std::string line;
  if (!std::getline(stream, line) || line.empty()) return;
  // A file with Windows line ends can leave a carriage return, which would become part of the
  // folder's name.
  if (line.back() == '\r') line.pop_back();
  use_game_folder(options, path_from_utf8(line));
}

void begin_log(const Options& options) {
  // A log that can't be opened is only reported, and the start goes on without it.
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

int start(int argument_count, char** arguments) {
  const Extension extension;
  Options options = parse_options(argument_count, arguments, extension);
  use_what_lies_beside_the_program(options);
  begin_log(options);
  HostDisplay display;
  for (u32 pass = 0;; ++pass) {
    // run_once takes its options by value, so each pass gets a fresh copy and no change made in
    // one pass reaches the next.
    Options of_pass = options;
    of_pass.start_pass = pass;
    of_pass.native_density_forced = false;
    // Pass 0 follows the options about the intro; from pass 1 on it is skipped.
    if (pass > 0) of_pass.skip_intro = true;
    const int result = run_once(std::move(of_pass), extension, display);
    if (result != start_again) return result;
  }
}

}  // namespace

int program_entry(int argument_count, char** arguments) {
  const char* base = SDL_GetBasePath();
  error_log_folder = platform::error_log_directory(base ? base : "");
  std::set_new_handler(handle_out_of_memory);
  platform::preferences::set_application_folders("HalveksBrunmark", title);
  try {
    return start(argument_count, arguments);
  } catch (const std::exception& error) {
    report_fatal(error.what());
    return 1;
  }
}

}  // namespace zq::app
