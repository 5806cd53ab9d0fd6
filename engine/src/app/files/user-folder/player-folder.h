// The player's folder of a run: saved games, pictures, films, recordings and mods.
#pragma once

#include <filesystem>
#include <string_view>
#include <vector>

#include "app/files/user-folder/folder-opening.h"
#include "ui/frontend/save-paths.h"

namespace zq::app {

class Runtime;
struct Options;

struct UserFolderState {
  std::filesystem::path folder;                       // chosen once, at the start
  FolderOpener opener;                                // in runs that nobody watches it only notes down
  std::vector<std::filesystem::path> opened_folders;  // by such a run
};

// Settles where it is, and moves there what an earlier release kept elsewhere.
void start_user_folder(Runtime&);
void move_earlier_files(Runtime&);  // only the first time

const std::filesystem::path& user_folder(const Runtime&);
std::string_view files_mod_id(const Runtime&);  // each mod has files of its own; empty for the game itself
std::filesystem::path saves_folder(const Runtime&);
ui::frontend::SaveRoots save_roots(const Runtime&);

// The place of a file that the game names in its own terms. Empty for a name that would leave its folder.
std::filesystem::path game_file_path(const Runtime&, std::string_view name, ui::frontend::SavePathUse use);

// In the file manager. What goes wrong is on the error stream; the message is for the player.
FolderOpening open_player_folder(const UserFolderState&, const std::filesystem::path& folder);

bool unwatched_run(const Options& options);  // no player is at the screen

}  // namespace zq::app
