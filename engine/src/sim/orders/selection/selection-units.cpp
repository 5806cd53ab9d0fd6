/*
 * Finds the local player's units and decides whether a carried unit can still take orders.
 */
#include "sim/orders/selection/selection-units.h"

#include "base/look-up.h"
#include "sim/match-runtime/players.h"

namespace zq::sim::selection {

// Without a local player the span is empty, so loops such as that in selection_centre do nothing.
std::span<Unit> local_units(const World& world) {
  const Player* const player = base::find_at(all_players(world), world.local_player);
  return player ? player_units(world, *player) : std::span<Unit>();
}

bool free_of_carrier(const World& world, const Unit& unit) {
  if (unit.carried_by == no_unit) return true;
  // A carrier that can't be found counts as holding the unit.
  const Unit* const carrier = unit_of(world, unit.carried_by);
  return carrier && (carrier->state_flags & unit_state::air_base);
}

}  // namespace zq::sim::selection
