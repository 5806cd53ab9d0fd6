/*
 * Gives a self-check a fresh temporary folder and points the options into it. The constructor has
 * to run before anything reads the preferences, and the object must outlive everything that uses
 * those paths, because the destructor deletes the folder.
 */
#include "app/program/startup/own-files.h"

#include <algorithm>
#include <random>
#include <stdexcept>
#include <string_view>

#include "app/core/options/options.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

fs::path make_folder() {
  std::random_device random;
  for (int attempt = 0; attempt < 64; ++attempt) {
    const fs::path folder = fs::temp_directory_path() / ("zaqmire-check-" + std::to_string(random()));
    // False means that the name is already taken, so a folder returned from here is new and the
    // later removal can't hit anybody else's files.
    if (fs::create_directory(folder)) return folder;
  }
  throw std::runtime_error("the check found no free name for its files in " + fs::temp_directory_path().string());
}

}  // namespace

OwnFiles::OwnFiles(Options& options, int argument_count, char** arguments) {
  const auto is_check = [](const char* word) { return std::string_view{word}.starts_with("--check-"); };
  // A preferences file named by the caller, or no argument that begins with `--check-`, leaves
  // `folder_` empty and the options untouched.
  if (options.preferences_file || std::none_of(arguments, arguments + argument_count, is_check)) return;
  folder_ = make_folder();
  options.preferences_file = folder_ / "preferences.conf";
  if (options.check_game_files && !options.data_dir) options.data_dir = folder_ / "data";
}

OwnFiles::~OwnFiles() {
  // Takes up file system errors, which must not leave a destructor as exceptions.
  std::error_code ignored;
  if (!folder_.empty()) fs::remove_all(folder_, ignored);
}

}  // namespace zq::app
