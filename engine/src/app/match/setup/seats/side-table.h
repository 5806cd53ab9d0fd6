// The sides that can be played, and the files each must have.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "data/definitions/sides.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;
struct FrontendSession;

struct SideTable {
  data::defs::SideTable table;
  std::string language_word;  // folders named with it are looked into first
};

const data::defs::SideTable& side_table(Runtime&);
std::vector<std::string> saved_game_side_names(Runtime&);  // as a player reads them

void load_side_table(FrontendSession&, SideTable&, AssetStore&);  // throws when the game has no sides
void require_side_files(Runtime&);                                // throws when a side lacks its art or font; mods may

// What speaks against the sides of a game that isn't played now, with its mod; empty when nothing does.
std::string side_data_problem(const std::vector<std::filesystem::path>& folders, const std::string& language_word);

}  // namespace zq::app
