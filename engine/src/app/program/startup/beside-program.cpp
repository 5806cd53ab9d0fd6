/*
 * Fills gaps in the options from files in the program's folder. A game folder is taken only while
 * the options name none and don't ask for the chooser, a presentation folder only while none is
 * named. Whether a folder counts is decided by one marker file inside it, not by the folder's
 * existence. `use_game_folder` sets `game_dir`, and so the first source that is found shuts out
 * the later one.
 */
#include "app/program/startup/beside-program.h"

#include <cstdio>
#include <fstream>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/options/value-parsers.h"
#include "app/core/text/text-paths.h"
#include "platform/storage/what-is-there.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::is_file;

// Limits in bytes, checked before anything is read; a file of exactly that size still passes.
constexpr std::uintmax_t longest_folder_file = 16384, longest_motion_file = 64;

bool asks_for_a_folder(const Options& options) { return options.game_dir.empty() && !options.choose_game_dir; }

void use_game_folder(Options& options, const fs::path& folder) {
  options.game_dir = folder;
  // Without a mod on the command line the folder is played as the base game; a named mod file or
  // mod folder keeps that choice open.
  if (options.mod_file.empty() && options.mod_dir.empty()) options.base_game = true;
}

void read_motion_profile(const fs::path& file) {
  if (!is_file(file)) return;
  if (fs::file_size(file) > longest_motion_file) throw std::runtime_error("bundled motion profile is too large");
  std::ifstream stream{file, std::ios::binary};
  // As large as the limit, so the whole file fits. The text isn't terminated by a zero, which is
  // why its length is passed along.
  char text[longest_motion_file];
  stream.read(text, sizeof text);
  // A file shorter than the buffer sets the fail bit together with the end bit, and that is no
  // error. With 20 bytes in the file, `gcount` gives 20 and only those are validated.
  if (!stream && !stream.eof()) throw std::runtime_error("bundled motion profile could not be read");
  validate_bundled_motion_profile({text, static_cast<std::size_t>(stream.gcount())});
  std::printf("bundled motion profile: close-up presentation only\n");
}

// Its first line names the game's folder. A file that can't be that is passed over.
void read_folder_file(Options& options, const fs::path& file) {
  std::error_code error;
  // On an error `file_size` returns the largest possible value, which is above the limit, so such
  // a file is passed over without an exception.
  if (!is_file(file) || fs::file_size(file, error) > longest_folder_file) return;
  std::ifstream stream{file, std::ios::binary};
  std::string line;
  if (!std::getline(stream, line) || line.empty()) return;
  // `getline` drops the line feed only; a file with Windows line ends leaves the carriage return,
  // which would become part of the path.
  if (line.back() == '\r') line.pop_back();
  use_game_folder(options, path_from_utf8(line));
}

}  // namespace

void use_what_lies_beside_the_program(Options& options, const fs::path& program_folder) {
  if (asks_for_a_folder(options) && is_file(program_folder / "Content/gamedata/content-root.tdf")) {
    use_game_folder(options, program_folder / "Content");
    std::printf("bundled content: %s\n", path_to_utf8(options.game_dir).c_str());
  }
  if (!options.visuals_dir.empty()) return;
  const fs::path visuals = program_folder / "Visuals";
  if (is_file(visuals / "presentation.tdf")) {
    options.visuals_dir = visuals;
    std::printf("bundled presentation: %s\n", path_to_utf8(visuals).c_str());
    read_motion_profile(visuals / "runtime-motion.txt");
  }
  if (asks_for_a_folder(options)) read_folder_file(options, program_folder / "game-folder.txt");
}

}  // namespace zq::app
