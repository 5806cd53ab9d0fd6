// Player setups: what the machines agreed on before the match.
#pragma once

#include <algorithm>
#include <iterator>
#include <string_view>

#include "base/ascii.h"
#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::scenario {

// None for a player without one.
inline const PlayerSetupInfo* setup_of(const World& world, const Player& player) {
  return base::find_at(world.setups, player.setup_index - 1);
}

// The name of the unit with which the player's side begins; empty without a side.
inline std::string_view commander_of(const World& world, u32 player) {
  const PlayerSetupInfo* const setup = player < player_count ? setup_of(world, world.players[player]) : nullptr;
  return setup && setup->side < std::size(world.sides) ? world.sides[setup->side].commander : std::string_view{};
}

inline bool is_side_commander(const World& world, const Unit& unit) {
  const UnitDef* const def = definition_of(world, unit);
  const std::string_view commander = commander_of(world, unit.owner_ref - 1);
  return def && !commander.empty() && base::same_letters(def->unit_name, commander);
}

inline bool watches(const World& world, const Player& player) {
  const PlayerSetupInfo* const setup = setup_of(world, player);
  return setup && (setup->options & setup_option::watching);
}

// Unlike one who has lost and looks on.
inline bool came_to_watch(const World& world, const Player& player) {
  return watches(world, player) && player.win_lose_tick == 0;
}

// A player who is out of a running match. Unlike those who came to watch, it is still listed when the match is over.
inline void begin_to_watch(const World& world, Player& player, PlayerSetupInfo& setup) {
  if (setup.options & setup_option::watching) return;
  setup.options |= setup_option::watching;
  player.win_lose_tick = std::max(world.game_tick, 1);
}

}  // namespace zq::sim::scenario
