// What saving and loading keep: the meteors of the match, what went wrong the last time, and the games on the screen.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "present/surface.h"
#include "sim/rules/environment/world-environment.h"
#include "ui/frontend/saved-games.h"

namespace zq::app {

struct AdoptedUnitLimit {
  u16 own = 0, adopted = 0;
};

struct SaveLoadState {
  sim::world_environment::MeteorState meteors;
  u32 save_failures = 0;     // scripts of units that were not saved
  u32 restore_failures = 0;  // things that were not restored

  std::optional<AdoptedUnitLimit> unit_limit;  // while a loaded match runs

  // Of the dialog and the screen that offer them.
  std::vector<ui::frontend::SavedGame> games;  // the first may be a new one, which has no file
  std::vector<std::string> titles;
  std::size_t chosen = 0;
  bool listed = false;  // they could be read, and the panel has a place for them
  bool saving = false;
  bool from_end_panel = false;  // to which the screen leads back
  std::string game_names;       // a line for each
  Sprite radar;                 // of the chosen one
};

}  // namespace zq::app
