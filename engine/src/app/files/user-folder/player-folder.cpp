/*
 * Settles where the player's files go, moves in what an earlier release kept elsewhere, and
 * answers with paths for saved games and other files. start_user_folder has to run first and needs
 * the preferences to exist: it fills the state that user_folder reads, on which the other paths
 * build. Each kind of move is recorded in the preferences, and that record keeps it from running
 * again.
 */
#include "app/files/user-folder/player-folder.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/game-directory.h"
#include "app/files/user-folder/earlier-files.h"
#include "app/files/user-folder/opened-files.h"
#include "app/files/user-folder/user-paths.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "data/mods/mod-profile.h"
#include "platform/environment.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::preferences::Map;
using ui::frontend::SavePathUse;
using ui::frontend::SaveRoots;

UserFolderState& user_folder_state(Runtime& runtime) { return runtime.user_folder.make(); }

// Where an earlier release kept its files.
fs::path earlier_folder(const Runtime& runtime) {
  // A bare file name has an empty parent_path, so the path is made absolute before its folder is
  // taken.
  return absolute_or_same(runtime.preferences.get()->file).lexically_normal().parent_path();
}

// Notes the folder and reports success without opening anything. The opener keeps a reference to
// state, so it must not outlive it; start_user_folder stores it in that very state.
FolderOpener note_down(UserFolderState& state) {
  return [&state](const fs::path& folder) -> FolderOpening {
    state.opened_folders.push_back(folder);
    return {true, "", ""};
  };
}

// Prints a move. False when there was nothing to move, so that it is tried again at the next start.
bool report_move(const FilesMove& move, const char* what, const fs::path& folder) {
  for (const std::string& line : move.lines) std::fprintf(stderr, "zaqmire: %s\n", line.c_str());
  // Files that were left count as something to move: a move in which every file failed is recorded
  // too and not tried again.
  if (!move.moved && !move.left && !move.others_moved) return false;
  std::string text =
      std::to_string(move.moved) + " " + what + (move.moved == 1 ? "" : "s") + " moved to " + path_to_utf8(folder);
  if (move.left) text += ", " + std::to_string(move.left) + " left where they were";
  std::fprintf(stderr, "zaqmire: %s\n", text.c_str());
  return true;
}

void save_move_records(Runtime& runtime, const char* what) {
  runtime.preferences.get()->changed = true;
  try {
    write_preference_file(runtime.preferences.get());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the move of the %s is not recorded: %s\n", what, error.what());
  }
}

void move_saves_once(Runtime& runtime, const fs::path& folder) {
  Map& preferences = runtime.preferences.get()->values;
  const fs::path target = saves_folder(folder, "");
  bool recorded = false;
  const auto move_once = [&](const MoveKeys& keys, const auto& move_files) {
    // The key's presence decides, not its value, so a record that can't be read also stops another
    // try.
    if (preferences.contains(keys.counts)) return;
    const FilesMove move = move_files();
    if (!report_move(move, "saved game", target)) return;
    record_move(preferences, keys, move);
    recorded = true;
  };
  // Each move has a record of its own, so one that is done doesn't hold back the other. The
  // preferences are written once for both.
  move_once(saves_keys, [&] { return move_earlier_saves(earlier_folder(runtime), folder); });
  move_once(loose_saves_keys, [&] { return move_loose_saves(folder); });
  if (recorded) save_move_records(runtime, "saved games");
}

void move_recordings_once(Runtime& runtime, const fs::path& folder) {
  Map& preferences = runtime.preferences.get()->values;
  if (preferences.contains(recordings_keys.counts)) return;
  const FilesMove move = move_earlier_recordings(earlier_folder(runtime), folder);
  if (!report_move(move, "recording", folder / "Recordings")) return;
  record_move(preferences, recordings_keys, move);
  save_move_records(runtime, "recordings");
}

}  // namespace

void start_user_folder(Runtime& runtime) {
  const Options& options = runtime.options;
  const PreferenceStore& preferences = *runtime.preferences.get();
  UserFolderState& state = user_folder_state(runtime);
  std::string problem;
  // A filled problem doesn't mean that there is no folder: the one returned is used in either
  // case, and the log names it.
  state.folder =
      own_user_folder({options.user_folder, options.preferences_file, preferences.file}, preferences.values, problem);
  // A run that nobody watches gets the opener that only takes notes, so no file manager comes up.
  state.opener = unwatched_run(options) ? note_down(state) : system_folder_opener();
  if (!problem.empty()) {
    std::fprintf(stderr,
                 "zaqmire: no Documents folder (%s); saved games, screenshots, films, recordings and mods go in %s\n",
                 problem.c_str(), path_to_utf8(state.folder).c_str());
  }
  // A run with a folder or preferences of its own leaves the player's files alone.
  if (options.preferences_file || (options.user_folder && !options.user_folder->empty())) return;
  move_earlier_files(runtime);
}

// May be called again: a recorded move is skipped, and one that had found nothing looks anew.
void move_earlier_files(Runtime& runtime) {
  move_saves_once(runtime, user_folder(runtime));
  move_recordings_once(runtime, user_folder(runtime));
}

const fs::path& user_folder(const Runtime& runtime) { return runtime.user_folder.get()->folder; }

// Empty without a mod. The view points to the profile's own id, so it must not be kept beyond a
// change of the profile.
std::string_view files_mod_id(const Runtime& runtime) {
  const auto& profile = runtime.options.mod_profile;  // without the player's own changes
  return profile ? std::string_view{profile->id} : std::string_view{};
}

fs::path saves_folder(const Runtime& runtime) { return saves_folder(user_folder(runtime), files_mod_id(runtime)); }

SaveRoots save_roots(const Runtime& runtime) {
  const std::string_view mod = files_mod_id(runtime);
  SaveRoots roots{earlier_folder(runtime), saves_folder(runtime), {}};
  // For a mod with the id abc the base becomes mods/abc in the earlier folder. This has to happen
  // before SAVEGAME is looked up in it below.
  if (!mod.empty()) roots.base = roots.base / "mods" / path_from_utf8(mod);
  // Where they lay earlier, in the second those with rules that the player had changed.
  for (const fs::path& earlier :
       {user_folder(runtime) / "Saves", saves_folder(user_folder(runtime), data::mod_profile::base_game_id)}) {
    if (mod.empty() && holds_a_file(earlier)) roots.extra.push_back(earlier);
  }
  std::error_code error;
  // Saved games that could not be moved are still in this folder, so it stays among the places to
  // look.
  const auto earlier = entry_without_case(roots.base, "SAVEGAME");
  if (earlier && fs::is_directory(*earlier, error)) roots.extra.push_back(*earlier);
  return roots;
}

fs::path game_file_path(const Runtime& runtime, std::string_view name, SavePathUse use) {
  return place_capture_path(savegame_host_path(save_roots(runtime), name, use), user_folder(runtime),
                            files_mod_id(runtime));
}

// A failure can give two log lines, the technical detail and then the message. The result goes
// back to the caller, who can show that message.
FolderOpening open_player_folder(const UserFolderState& state, const fs::path& folder) {
  const FolderOpening opening = open_folder(state.opener, folder);
  if (!opening.detail.empty()) std::fprintf(stderr, "zaqmire: %s\n", opening.detail.c_str());
  if (!opening.opened) {
    std::fprintf(stderr, "zaqmire: cannot show %s: %s\n", path_to_utf8(folder).c_str(), opening.message.c_str());
  }
  return opening;
}

bool unwatched_run(const Options& options) {
  if (options.unattended) return true;
  // SDL names a current driver only once video has started; before that the hint tells which one
  // was asked for. If both are null, an empty text is passed on.
  const char* driver = SDL_GetCurrentVideoDriver();
  if (!driver) driver = SDL_GetHint(SDL_HINT_VIDEO_DRIVER);
  return unattended_environment(platform::environment_value("CI").value_or(""), driver ? driver : "");
}

}  // namespace zq::app
