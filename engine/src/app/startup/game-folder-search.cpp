/*
 * Gathers what is known about the game's folder and hands it to resolve_game_directory, together
 * with a way to tell the player and a way to inspect a folder. The mod is settled before that,
 * because each inspection takes it into account. A run without a player shows no box about a lost
 * mod and searches for no installed games.
 */
#include "app/startup/game-folder-search.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <system_error>

#include "app/startup/text-paths.h"
#include "platform/environment.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// The mod of this run. One that has vanished since it was chosen is left out, and the player is told.
ModChoice choose_mod(const Options& options, const platform::preferences::Map& preferences, bool unattended) {
  ModChoice choice{chosen_mod_directory(options.mod_dir, options.base_game, preferences), options.mod_file,
                   options.accept_unimplemented_hacks};
  std::error_code error;
  // A mod folder named in the options is kept untested. For a remembered one, the error code makes
  // a failed test count as a missing folder instead of throwing.
  if (!options.mod_dir.empty() || choice.mod_folder.empty() || fs::is_directory(choice.mod_folder, error)) {
    return choice;
  }
  const std::string message = "The mod folder chosen earlier can no longer be found:\n\n" +
                              path_to_utf8(choice.mod_folder) +
                              "\n\nThe game starts without it; choose a mod again in the Zaqmire settings.";
  if (unattended) {
    std::fprintf(stderr, "zaqmire: %s\n", message.c_str());
  } else {
    tell_player(Notice::info, message);
  }
  // Cleared only after the message has named the folder; the mod file of the options stays in
  // force.
  choice.mod_folder.clear();
  return choice;
}

}  // namespace

void tell_player(Notice notice, const std::string& message) {
  std::fprintf(stderr, "%s\n", message.c_str());
  // Video is started only when it isn't running yet, and only then stopped below, so a call during
  // play leaves the open window's video alone.
  const bool started = SDL_WasInit(SDL_INIT_VIDEO) == 0 && SDL_InitSubSystem(SDL_INIT_VIDEO);
  const auto kind = notice == Notice::info ? SDL_MESSAGEBOX_INFORMATION : SDL_MESSAGEBOX_WARNING;
  if (!SDL_ShowSimpleMessageBox(kind, "Halvek's Brunmark", message.c_str(), nullptr)) {
    std::fprintf(stderr, "zaqmire: message box: %s\n", SDL_GetError());
  }
  if (started) SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

std::optional<GameDirectory> find_game_directory(const Options& options) {
  GameDirectoryRequest request;
  request.game_dir = options.game_dir;
  request.choose = options.choose_game_dir;
  request.archives_named = !options.archives.empty();
  const char* drivers = SDL_GetHint("SDL_VIDEO_DRIVER");
  request.unattended = options.unattended ||
                       unattended_environment(platform::environment_value("CI").value_or(""), drivers ? drivers : "");
  platform::preferences::Map preferences;
  // An unattended run reads preferences only from a file named in the options. Otherwise the map
  // stays empty, and nothing the player stored affects the run.
  if (!request.unattended || options.preferences_file) {
    preferences = platform::preferences::load(options.preferences_file.value_or(platform::preferences::default_file()));
  }
  // A folder given in the options makes both the stored folder and the search needless.
  if (request.game_dir.empty()) {
    request.stored = stored_game_directory(preferences);
    if (!request.unattended) {
      request.candidates = platform::game_installs::find_candidates(platform::game_installs::default_search_roots());
    }
  }
  const ModChoice choice = choose_mod(options, preferences, request.unattended);
  // The lambda holds `choice` by reference, so it may be called only until this function returns.
  return resolve_game_directory(
      request, {tell_player, [&choice](const fs::path& folder) { return inspect_game_install(folder, choice); }});
}

}  // namespace zq::app
