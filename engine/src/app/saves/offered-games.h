// The saved games that a player may choose from, and what is told of each.
#pragma once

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

void load_offered_game(Runtime&, const ui::frontend::SavedGame* game);  // a message says why it can't

}  // namespace zq::app
