// The saved games that a player may choose from, and what is told of each.
#pragma once

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "ui/frontend/saved-games.h"

namespace zq::app {

class Runtime;

const std::vector<ui::frontend::SavedGame>& find_saved_games(Runtime&);  // anew
const ui::frontend::SavedGame* offered_game(Runtime&, i64 row);          // null for none
// For the labels of the game's panel, by their names. Null for no game: they are empty.
std::vector<std::pair<const char*, std::string>> saved_game_texts(Runtime&, const ui::frontend::SavedGame* game);

// Those of its gadgets that only some games have something for, and whether this one has.
std::vector<std::pair<const char*, bool>> saved_game_gadgets(const ui::frontend::SavedGame* game);

void load_game_or_tell(Runtime&, const std::filesystem::path& file);  // a message says why it can't be loaded

inline constexpr const char* hidden_while_loading[] = {"DELETE", "GAMENAME", "SaveGame"};
// Says that there is nothing to load or to delete when the games could not be listed. Else false.
bool tell_nothing_listed(Runtime&, const std::string& gadget);
// Loads the game of the row, or a message says why it can't. True when the player wants to leave the panel instead.
bool savegame_on_load_click(Runtime&, const std::string& gadget, i64 row);

}  // namespace zq::app
