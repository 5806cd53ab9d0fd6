// Players: who they are, whose a unit is, and where its orders are carried out.
#pragma once

#include <span>

#include "sim/match-runtime/simulation-state.h"

namespace zq {

// Those who can play. The record behind them stands for nobody.
inline std::span<Player> all_players(World& world) { return std::span(world.players).first(player_count); }
inline std::span<const Player> all_players(const World& world) { return std::span(world.players).first(player_count); }

// None when it belongs to nobody.
template <class AnyWorld>
auto* owner_of(AnyWorld& world, const Unit& unit) {
  return unit.owner_ref - 1 < player_count ? &world.players[unit.owner_ref - 1] : nullptr;
}

namespace sim::simulation_state {

// Its units are moved and repaired on this machine.
inline bool simulated_here(const zq::Player& player) {
  return player.active != 0 && (player.controller == controller::human || player.controller == controller::computer);
}

}  // namespace sim::simulation_state

}  // namespace zq
