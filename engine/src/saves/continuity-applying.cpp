// Continuity, as it comes back to a match that has its world again.
#include <algorithm>

#include "saves/continuity/blocks.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::data::persist {
namespace {

using continuity::need;
using sim::match_runtime::Match;

// Puts a checked Continuity into a match, one helper for each kind of data. The helpers compare
// the saved sizes and numbers with those of the match before their first write, because the match
// may have been set up differently from the one that was saved. apply_continuity fixes the order:
// the typed parts first, then the staged blocks, and the random streams at the very end.
void apply_unit_totals(World& world, const PlayerUnitTotals& totals) {
  Player& player = world.players[totals.player];
  if (player.controller == controller::none) return;  // an empty row, of which the skirmish screen had more or fewer
  need(player.active != 0, "the saved player unit totals do not match this match");
  // With 10 saved and 7 in the world the count stays 7; with 7 saved and 10 in the world it
  // becomes 7.
  player.units_owned = std::min(player.units_owned, totals.units);  // not all of them may have come back
  player.units_created = totals.created;
  player.metal_storage = totals.metal_storage;
  player.energy_storage = totals.energy_storage;
  player.metal_produced = totals.metal_rates[0], player.metal_requested = totals.metal_rates[1];
  player.energy_produced = totals.energy_rates[0], player.energy_requested = totals.energy_rates[1];
}

void apply_sightings(Match& match, const SavedSightings& saved) {
  auto& seen = match.knowledge->sightings[saved.player];
  // Number 0 stands for no unit, and unit_count is itself one past the last valid number.
  const auto unit_exists = [&](u16 unit) { return unit && unit < match.world.unit_count; };
  // Both lists go into storage of fixed capacity, and the copies below have no bound of their own.
  need(saved.sighted.size() <= seen.capacity && saved.contacts.size() <= seen.capacity &&
           std::ranges::all_of(saved.sighted, unit_exists) && std::ranges::all_of(saved.contacts, unit_exists),
       "the saved player sightings do not fit this match");
  std::ranges::copy(saved.sighted, seen.sighted);
  std::ranges::copy(saved.contacts, seen.contacts);
  seen.sighted_count = static_cast<u32>(saved.sighted.size());
  seen.contact_count = static_cast<u32>(saved.contacts.size());
  seen.refresh_tick = saved.refresh_tick;
  seen.targeting_facility = saved.targeting_facility;
}

// The wind is kept in the match's weather and in the world, and both must be given the same state.
void apply_wind(Match& match, const sim::world_environment::WindState& wind) {
  match.weather->wind = wind;
  sim::world_environment::store_wind_state(match.world, wind);
}

// A mod may have put a class before others since. Then the maps of the new match will do.
bool same_movement_classes(const Match& match, const std::vector<u32>& saved) {
  // The lists must agree in length as well as in order, so even one type added at the end makes
  // them differ. An empty list passes, as nothing is known against it.
  return saved.empty() || std::ranges::equal(match.inputs.type_fields, saved, {},
                                             &sim::match_runtime::RuntimeTypeFields::movement_class);
}

void apply_movement_map(Match& match, const SavedMovementMap& saved) {
  auto* kept = movement_class_map(match, saved.key);
  // Only the cells and the threshold are replaced; width and height stay those of the match, so
  // the new cells must fit them exactly.
  const bool fits = kept && kept->map && kept->map->width == saved.width && kept->map->height == saved.height &&
                    kept->map->cells.size() == saved.cells.size();
  need(fits, "the saved movement-map projection does not fit this match");
  kept->map->cells = saved.cells;
  kept->map->threshold = saved.threshold;
}

}  // namespace

void restore_projectiles(Match& match, const Continuity& continuity) {
  // A missing pool leaves the match's shots as they are, while a pool of zero shots sets the count
  // to 0.
  if (!continuity.projectiles) return;
  need(continuity.projectiles->size() <= match.state.projectile_records.capacity(),
       "the saved projectile pool does not fit this match");
  std::ranges::copy(*continuity.projectiles, match.world.projectiles);
  match.world.projectile_count = static_cast<i32>(continuity.projectiles->size());
}

void apply_continuity(Match& match, const Continuity& continuity) {
  for (const PlayerUnitTotals& totals : continuity.unit_totals) apply_unit_totals(match.world, totals);
  for (const SavedSightings& seen : continuity.sightings) apply_sightings(match, seen);
  if (continuity.wind) apply_wind(match, *continuity.wind);
  // One difference drops all the saved maps, since their keys can no longer be trusted to mean the
  // same classes.
  if (same_movement_classes(match, continuity.movement_classes)) {
    for (const SavedMovementMap& map : continuity.movement_maps) apply_movement_map(match, map);
  }
  for (const Restoration& restore : continuity.blocks) restore(match);
  // Steps that must also run without saved streams belong above this return.
  if (!continuity.random) return;
  match.random.word = continuity.random->shared;  // last: all of the above may draw from it
  match.random_lcg = continuity.random->cosmetic;
}

}  // namespace zq::data::persist
