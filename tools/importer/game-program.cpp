/*
 * Finds the game program relative to the importer's own executable, names a fallback folder for
 * the game data and starts the game as a detached process. Callers pass the result of
 * `module_path` or another path to `game_executable`, and its answer to `launch_game` once it is
 * not empty.
 */
#include "importer/game-program.h"

#include <stdexcept>

#include "platform/processes/detached-program.h"
#include "platform/processes/process.h"
#include "platform/storage/application-folders.h"

namespace kry::importer::windows {

namespace fs = std::filesystem;

fs::path module_path() {
  const auto file = zq::platform::program_file();
  if (!file) throw std::runtime_error("Cannot locate the importer executable");
  return *file;
}

fs::path game_executable(const fs::path& importer) {
  const fs::path folder = importer.parent_path();
  // The importer's own folder wins. For /b/tools/importer/kry-importer the places are
  // /b/tools/importer and then /b/engine, two levels up.
  for (const fs::path& place : {folder, folder.parent_path().parent_path() / "engine"}) {
    const fs::path program = place / "HalveksBrunmark";
    // With an error code, a place that can't be read counts as having no program instead of
    // throwing.
    if (std::error_code ignored; fs::is_regular_file(program, ignored)) return program;
  }
  return {};
}

fs::path documents_destination() {
  try {
    return zq::platform::preferences::documents_directory() / "Brunmark Game Data";
  } catch (const std::exception&) {
    throw std::runtime_error("The per-user Documents directory is unavailable");
  }
}

bool launch_game(const fs::path& program, const fs::path& game_folder, std::string& message) {
  int error = 0;
  // The path is made absolute here, against the importer's working directory, so it doesn't depend
  // on the game's.
  const bool started =
      zq::platform::start_detached(program, {"--remember-game-dir", fs::absolute(game_folder).string()},
                                   program.parent_path(), error) != 0;
  message = started ? "" : "The game could not start (error " + std::to_string(error) + ").";
  return started;
}

}  // namespace kry::importer::windows
