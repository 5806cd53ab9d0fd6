// A pass of the start: finds the game, opens the window, and plays until the player quits or changes the mod.
#pragma once

#include <vector>

#include "app/core/options/options.h"
#include "app/files/game-folder/failed-starts.h"

namespace zq::app {

struct Extension;
struct GameFilesStart;
struct HostDisplay;
class LookupLog;

inline constexpr int start_again = -1;

// What the check of mod changes has seen of the memory, a number for each pass.
struct ModSwitchMemory {
  std::vector<u64> heap_in_use;  // bytes
  bool heap_known = true;
};

// What a pass starts the game with.
struct StartAttempt {
  StartChoice choice;
  bool chosen_in_game = false;  // else the command line names it
  bool under_way = false;       // it is being loaded, up to the main menu
};

// What outlives a pass.
struct StartPassHost {
  const Extension& extension;
  HostDisplay& display;
  GameFilesStart& game_files;
  LookupLog* lookups;  // may be null
  ModSwitchMemory& mod_switches;
  StartAttempt& attempt;
};

// What the command line asks of a pass. What the player has seen or answered in the first one doesn't come again.
Options options_of_pass(Options options, u32 pass);

// The program's exit code, or `start_again`.
int run_once(Options options, const StartPassHost& host);

}  // namespace zq::app
