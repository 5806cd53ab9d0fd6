// What a mod lacks that a match would need, and how a start that fails is told.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "ui/frontend-state/main-menu.h"

namespace zq::app {

struct Options;
class Runtime;

struct SideCommander {
  std::string side, commander;  // the commander's unit; empty when the side names none
};
struct SideFileGap {
  std::string side, file;
};
struct ModStartGaps {
  bool no_units = false;
  std::vector<SideCommander> missing_commanders;
  std::vector<SideFileGap> missing_side_files;  // games go on without them

  bool games_refused() const { return no_units || !missing_commanders.empty(); }
  bool any() const { return games_refused() || !missing_side_files.empty(); }
};

ModStartGaps find_mod_start_gaps(const std::vector<std::string>& units, const std::vector<SideCommander>& commanders);

bool plays_mod(const Options&);
std::filesystem::path played_mod_folder(const Options&);
ModStartGaps mod_start_gaps(Runtime&);  // of the mod that is played; none without a mod

// True when the match must not start. The reason is told now, or on the main menu with `later`.
bool refuse_incomplete_mod_start(Runtime&, bool later);

// Hands a press to the skirmish screen. True when a match starts; a failure is told, and the screen comes back.
bool start_skirmish_from_setup(Runtime&, const ui::frontend_state::main_menu::Event& event);

}  // namespace zq::app
