/*
 * Stands in for a player by sending units to attack. Each call walks the units of the local
 * player, finds the closest enemy for each and issues an attack order, so repeated calls turn
 * units to new targets as old ones die.
 */
#include "checks/campaign/mission-orders.h"

#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;

// Positions carry 16 fraction bits, which are shifted away first. Offsets of 3 and 4 give 25; the
// square is enough for comparing, so no root is taken.
i64 squared_distance(const Unit& a, const Unit& b) {
  const i64 across = (a.x >> 16) - (b.x >> 16), down = (a.z >> 16) - (b.z >> 16);
  return across * across + down * down;
}

// Null when no enemy lives. At equal distance the earlier unit stays.
const Unit* nearest_enemy(const Match& match, const Unit& own) {
  const Unit* nearest = nullptr;
  for (const Unit& unit : match.state.units) {
    if (!lives(unit) || unit.player_id == own.player_id || allied(match, own.player_id, unit.player_id)) continue;
    if (!nearest || squared_distance(own, unit) < squared_distance(own, *nearest)) nearest = &unit;
  }
  return nearest;
}

}  // namespace

void give_mission_orders(Runtime& runtime) {
  Match& match = *runtime.match;
  std::size_t sent = 0;
  for (const Unit& unit : match.state.units) {
    if (!lives(unit) || unit.player_id != match.world.local_player) continue;
    // Units still under construction are passed over as well.
    if (!unit.has_movement || unit.build_remaining > 0) continue;
    const Unit* enemy = nearest_enemy(match, unit);
    if (enemy && issue_attack_command(match, unit.index, enemy->index, false)) ++sent;
  }
  std::printf("mission orders: %zu units attack\n", sent);
}

}  // namespace zq::app
