// Mod switch: the program's next run plays another mod.
#pragma once

#include "app/files/game-folder/mods/mod-choice.h"
#include "app/files/mod-packages/folder-moves.h"

namespace zq::app {

class Runtime;

PickedFolderCheck check_mod_folder(Runtime&, const std::filesystem::path& folder);  // whether it can be played
PickedFolderCheck check_chosen_mod(Runtime&, const std::filesystem::path& folder);  // also tells the log why not

// The run ends when the folder can be played; else answers why not, for the player.
std::string switch_to_mod(Runtime&, const std::filesystem::path& folder);

mod_install::MoveOptions waiting_moves();  // the window goes on answering while they wait

}  // namespace zq::app
