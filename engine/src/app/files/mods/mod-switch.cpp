/*
 * Checks whether a folder can be played as a mod and, if so, makes it the choice for the program's
 * next run. check_mod_folder judges, check_chosen_mod also writes the details to stderr, and
 * switch_to_mod starts with that check, so a folder with a problem leaves the settings untouched.
 * The restart is requested last, once the settings are saved.
 */
#include "app/files/mods/mod-switch.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/core/text/text-paths.h"
#include "app/files/user-folder/user-paths.h"
#include "app/match/setup/seats/side-table.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/settings-state.h"
#include "ui/game-files/texts.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// The window goes on answering.
void wait_with_events(u32 milliseconds) {
  constexpr u32 longest_nap = 50;
  // Naps of at most 50 ms with the events pumped before each: a wait of 120 ms becomes 50, 50 and
  // 20.
  while (milliseconds > 0) {
    const u32 nap = std::min(milliseconds, longest_nap);
    SDL_PumpEvents();
    SDL_Delay(nap);
    milliseconds -= nap;
  }
}

}  // namespace

PickedFolderCheck check_mod_folder(Runtime& runtime, const fs::path& folder) {
  const Options& options = runtime.options;
  const fs::path& game = options.content_roots.empty() ? options.game_dir : options.content_roots.back();
  PickedFolderCheck check = check_picked_mod_folder(folder, game,
                                                    {.accept_unimplemented_hacks = options.accept_unimplemented_hacks,
                                                     .preferences = &runtime.preferences.make().values});
  // Runs only when the first check found no problem, so it can't replace an earlier message. The
  // player gets a general sentence, and the exact reason goes into details.
  if (check.problem.empty() && check.folder_only) {  // it may still hide files that the game can't do without
    std::string problem = side_data_problem({folder, game}, data_word_for(runtime, engine_settings(runtime).language));
    if (!problem.empty()) {
      check.problem = "That folder cannot be played; the log says why.";
      check.details.push_back(std::move(problem));
    }
  }
  return check;
}

PickedFolderCheck check_chosen_mod(Runtime& runtime, const fs::path& folder) {
  PickedFolderCheck check = check_mod_folder(runtime, folder);
  for (const std::string& line : check.details) std::fprintf(stderr, "zaqmire: the mod chosen: %s\n", line.c_str());
  return check;
}

std::string switch_to_mod(Runtime& runtime, const fs::path& folder) {
  if (const PickedFolderCheck check = check_chosen_mod(runtime, folder); !check.problem.empty()) {
    return ui::game_files::tr(check.problem);
  }
  // Has to come before the two copies are taken: both start from what it leaves, so they differ in
  // mod_directory alone.
  take_live_settings(runtime);  // what a match that is over had changed for itself is not kept
  const ui::engine_settings::EngineSettings before = engine_settings(runtime);
  ui::engine_settings::EngineSettings after = before;
  std::error_code error;
  // A relative path would hang on the next run's working directory. If no absolute one can be had,
  // the folder is kept as given.
  const fs::path absolute = fs::absolute(folder, error);
  after.mod_directory = path_to_utf8(plain_folder(error ? folder : absolute));
  apply_engine_settings(runtime, after);
  if (const auto problem = save_engine_settings(runtime, before, after)) {
    report_failed_save(runtime, *problem);
    return *problem;
  }
  request_soft_restart(runtime.state);
  return {};
}

mod_install::MoveOptions waiting_moves() { return {.sleep = wait_with_events}; }

}  // namespace zq::app
