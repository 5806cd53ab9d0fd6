// Files that the player opens with the running game, and folders that the game shows in the file manager.
#pragma once

#include "app/files/user-folder/folder-opening.h"

namespace zq::app {

// From now on mod packages dropped on the window wait for installation, and so do those that were dropped before. To
// be called whenever SDL's video has been started.
void watch_opened_files() noexcept;

FolderOpener system_folder_opener();

}  // namespace zq::app
