// What saving and loading keep: the meteors of the match, what went wrong the last time, and the games on the screen.
#pragma once

#include <future>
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

  std::future<std::string> writing;  // a saved game, while its match goes on; answers why it failed
  std::optional<i32> saved_at;       // the tick of the running match's last saved game
  std::string saved_message;         // once it is written, where the player was told that it begins
  bool writes_victory = false;       // of the mission before, which no other file has

  std::optional<AdoptedUnitLimit> unit_limit;  // while a loaded match runs

  // Of the dialog and the screen that offer them.
  std::vector<ui::frontend::SavedGame> games;  // while saving, the first is the new one, which has no file
  std::vector<std::string> titles;
  std::size_t chosen = 0;
  bool listed = false;  // they could be read, and the panel has a place for them
  bool saving = false;
  bool writes_name = false;     // the system is asked for letters
  bool from_end_panel = false;  // to which the screen leads back
  std::string game_names;       // a line for each
  Sprite radar;                 // of the chosen one
};

}  // namespace zq::app
