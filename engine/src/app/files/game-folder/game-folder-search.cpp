/*
 * Gathers what is known from the options, the preferences, the device's hooks and the installs of
 * launchers into a GameDirectoryRequest, and leaves the decision to resolve_game_directory.
 * NativeHost supplies the callbacks: it inspects folders together with the chosen mod and falls
 * back to the game alone when a remembered mod is broken. It is built first, because its
 * preferences give both the mod and the stored folder. The callbacks point into it, so it has to
 * outlive the decision.
 */
#include "app/files/game-folder/game-folder-search.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <system_error>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/services/platform-hooks.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-files/hooks.h"
#include "app/files/game-folder/chooser/native-dialogs.h"
#include "app/files/game-folder/failed-starts.h"
#include "platform/environment.h"
#include "platform/launchers/steam-deck.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

bool nobody_watches() {
  const char* drivers = SDL_GetHint("SDL_VIDEO_DRIVER");
  // Either value may be missing and then counts as empty text; a null pointer must not reach the
  // string_view.
  return unattended_environment(platform::environment_value("CI").value_or(""), drivers ? drivers : "");
}

// What all inspections of a search share.
struct NativeHost {
  NativeDialogs dialogs;
  fs::path data_folder;
  std::string data_folder_problem;  // why there is none
  platform::preferences::Map preferences;
  ModChoice mod;
  bool unattended, interactive;
  bool mod_was_named;             // on the command line, so that it's that mod or nothing
  bool told_of_lost_mod = false;  // once is enough

  NativeHost(const Options& options, bool nobody_answers, bool may_ask)
      : unattended(nobody_answers), interactive(may_ask), mod_was_named(!options.mod_dir.empty()) {
    // A run that nobody watches must not depend on what a player once chose.
    if (!unattended || options.preferences_file) {
      preferences = platform::preferences::load(preference_file(options.preferences_file));
    }
    // Holds the address of `preferences`, so this object must not be copied or moved once built.
    mod = {chosen_mod_directory(options.mod_dir, options.base_game, preferences), options.mod_file,
           options.accept_unimplemented_hacks, &preferences};
    if (!mod_was_named) drop_vanished_mod();
    try {
      data_folder = data_folder_of(options);
    } catch (const std::exception& error) {
      data_folder_problem = error.what();  // only a demo would need it
    }
  }

  GameInstall inspect_with(const ModChoice& choice, const fs::path& folder) const {
    GameInstall install = inspect_game_install(folder, choice, {.data_folder = data_folder});
    if (install.demo.outcome == DemoSetup::Outcome::failed && !data_folder_problem.empty()) {
      install.demo.problem += " (" + data_folder_problem + ")";
    }
    // Looked up for the pair: a start that failed with the mod doesn't count against the folder
    // without it.
    install.start_problem = failed_start_reason({folder, choice.mod_folder});
    return install;
  }

  // A mod that was chosen earlier and has broken since must not keep the player out of the game: only the game's
  // settings can choose another.
  GameInstall inspect(const fs::path& folder) {
    GameInstall install = inspect_with(mod, folder);
    // Here the first result is final: it works, the mod was named, or there is no mod to leave
    // out.
    if (usable(install) || mod_was_named || mod.mod_folder.empty()) return install;
    // A copy, so `mod` keeps its folder and the next candidate is tried with the mod first.
    ModChoice no_mod = mod;
    no_mod.mod_folder.clear();
    GameInstall alone = inspect_with(no_mod, folder);
    if (usable(alone)) {
      tell_of_lost_mod("played", describe_install_problem(install));
      return alone;
    }
    // Neither way works, so one report has to be picked. If the profile has no errors and the game
    // alone has archives, it's the one with the mod. In an empty folder `alone.archives` is empty,
    // and the player hears about the folder, not the mod.
    const bool lacks_files_only = install.profile_errors.empty() && !alone.archives.empty();
    return lacks_files_only ? install : alone;
  }

  void drop_vanished_mod() {
    std::error_code error;
    // An error counts as not being a directory, so a folder that can't be reached is dropped too.
    // Clearing comes last, as the message names the folder.
    if (mod.mod_folder.empty() || fs::is_directory(mod.mod_folder, error)) return;
    tell_of_lost_mod("found");
    mod.mod_folder.clear();
  }

  void tell_of_lost_mod(const char* what_fails, const std::string& reason = {}) {
    // The flag is set even when no message goes out, as in a watched run that isn't interactive.
    if (std::exchange(told_of_lost_mod, true)) return;
    const std::string message = std::string{"The mod folder chosen earlier can no longer be "} + what_fails + ":\n\n" +
                                path_to_utf8(mod.mod_folder) + (reason.empty() ? "" : "\n\n" + reason) +
                                "\n\nThe game starts without it; choose a mod again in the Zaqmire settings.";
    if (unattended) {
      std::fprintf(stderr, "zaqmire: %s\n", message.c_str());
    } else if (interactive) {
      dialogs.tell(Notice::info, message);
    }
  }

  GameDirectoryHost callbacks() {
    GameDirectoryHost host;
    host.tell = [this](Notice notice, const std::string& message) { dialogs.tell(notice, message); };
    host.inspect = [this](const fs::path& folder) { return inspect(folder); };
    return host;
  }
};

std::optional<fs::path> folder_of_the_device() {
  const PlatformHooks& hooks = platform_hooks();
  const auto folder = hooks.game_folder ? hooks.game_folder() : std::nullopt;
  return folder && !folder->empty() ? std::optional{path_from_utf8(*folder)} : std::nullopt;
}

bool import_offered(const Options& options, bool unattended) {
  if (!game_files_import_offered(game_files_hooks()) || options.no_game_files_screen) return false;
  return !unattended || options.check_game_files;
}

}  // namespace

bool unattended_run(const Options& options) { return options.unattended || nobody_watches(); }

bool folder_chooser_offered(const Options& options) {
  return !options.headless_check && !unattended_run(options) && !game_files_import_offered(game_files_hooks());
}

fs::path data_folder_of(const Options& options) {
  return options.data_dir ? *options.data_dir : platform::preferences::data_directory();
}

std::optional<GameDirectory> find_game_directory(const Options& options, GameFilesNeeded* needed) {
  GameDirectoryRequest request;
  request.game_dir = options.game_dir;
  request.choose = options.choose_game_dir;
  request.archives_named = !options.archives.empty();
  request.unattended = unattended_run(options);
  NativeHost native{options, request.unattended, true};
  if (request.game_dir.empty()) request.stored = stored_game_directory(native.preferences);
  // Has to follow the line above, so that the latest failure replaces the stored folder.
  if (const auto failed = failed_game_folder()) request.stored = path_to_utf8(*failed);  // the player chooses again
  const PlatformHooks& hooks = platform_hooks();
  request.default_folder = folder_of_the_device().value_or(fs::path{});
  if (hooks.folder_advice) request.command_line_hint = hooks.folder_advice();
  if (hooks.retry_label) request.retry_text = hooks.retry_label();
  request.files_screen_offered = needed && import_offered(options, request.unattended);
  // An unattended run thus gets no candidates and no chooser, and depends on the default and
  // stored folders.
  if (!request.unattended && request.game_dir.empty()) {
    request.candidates = platform::game_installs::find_candidates(platform::game_installs::default_search_roots());
    request.chooser_offered = needed && folder_chooser_offered(options);
    request.steam_game_mode = platform::running_in_steam_game_mode();
  }
  GameDirectoryHost host = native.callbacks();
#ifndef ZQ_WITHOUT_FOLDER_DIALOG
  // Failures without a mod are forgotten before the dialog opens, since the picked folder is
  // inspected right after and would still carry its old reason.
  host.pick = [&native](const fs::path& start, fs::path& picked, std::string& error) {
    forget_failed_games();
    return native.dialogs.pick_folder(start, picked, error);
  };
#endif
  host.ask = [&native](Notice notice, const std::string& message, const std::string& button) {
    return native.dialogs.ask(notice, message, button);
  };
  // Passed as a function, so that each retry asks the device anew.
  host.find_default = folder_of_the_device;
  return resolve_game_directory(request, host, needed);
}

std::optional<GameDirectory> take_chosen_folder(const Options& options, const fs::path& folder, std::string& problem) {
  // Not interactive: a lost mod is dropped without a dialog here, and `problem` carries why the
  // folder was refused.
  NativeHost native{options, unattended_run(options), false};
  return take_picked_folder(native.callbacks(), folder, &problem);
}

}  // namespace zq::app
