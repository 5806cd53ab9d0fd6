// Detection: marks, sightings and ranges.
#include "sim/rules/sight/detection.h"

#include "base/game-math.h"
#include "data/legacy-defs.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::sim::detection {

namespace {

using activation_bit::active;

bool friendly(const Player& player, const Unit& unit) {
  // A player's own units are recognised by id, so the answer does not rest on the player's entry
  // for itself in `allies`.
  return unit.player_id == player.player_id || player.allies[unit.player_id] != 0;
}

}  // namespace

i32 squared_distance_high(const FixedVec3& a, const FixedVec3& b) {
  return base::game_math::squared_magnitude_high(a.x - b.x, 0, a.z - b.z);
}

bool shares_radar(const World& world, const Player& viewer, const Player& other) {
  const PlayerSetupInfo* const setup = scenario::setup_of(world, other);
  // The alliance is read from the side of the one who shares; whether the viewer allies in return
  // does not matter here.
  return other.allies[viewer.player_id] && setup && (setup->flags & setup_flag::shares_radar);
}

void stamp_contact(const ScanRecord& source, Unit& unit, const World& world) {
  const UnitDef* def = definition_of(world, unit);
  if (!def || unit.type_index == 0 || unit.player_id == world.viewing_player || (def->unit_flags & unit_flag_stealth)) {
    return;
  }
  const i32 distance = squared_distance_high(source.position, unit.place());
  // Sea level is in whole units and heights are 16.16, so 75 becomes 4915200.
  const i32 sea_level = static_cast<u8>(world.sea_level) * 65536;
  if (sea_level >= unit.y && distance < source.sonar) unit.state_flags |= unit_state::on_sonar;
  // Radar needs the top of the unit at or above the water, sonar its base at or below, so a ship
  // afloat can get both marks. A range of 0 finds nothing, even at distance 0.
  if (unit.y + def->model_height >= sea_level && distance < source.radar) unit.state_flags |= unit_state::on_radar;
}

// Must come after stamp_contact, which does not look at `jammed` and would set the mark again.
void jam_radar(Unit& unit) { unit.state_flags = (unit.state_flags & ~unit_state::on_radar) | unit_state::jammed; }
void jam_sonar(Unit& unit) { unit.state_flags = (unit.state_flags & ~unit_state::on_sonar) | unit_state::jammed; }

// --- What a player knows of its enemies ---

bool sightings_due(const Sightings& sightings, u32 tick) { return tick >= sightings.refresh_tick + refresh_ticks; }

void clear_sightings(Sightings& sightings) {
  // The entries stay in memory; the counts alone say what is valid. refresh_tick is left to the
  // caller.
  sightings.sighted_count = sightings.contact_count = 0;
  sightings.targeting_facility = false;
}

bool finished_unit(const Unit& unit) { return lives(unit) && unit.build_remaining == 0; }

bool sighting_candidate(const World&, const Player& player, const Unit& unit) {
  return lives(unit) && !friendly(player, unit);
}

bool file_sighting(Sightings& sightings, const World& world, const Player& player, const Unit& unit, bool visible) {
  if (!lives(unit)) return false;
  if (!friendly(player, unit)) {
    const bool shown = visible && !(unit.state_flags & unit_state::withheld);
    if (shown) sightings.sighted[sightings.sighted_count++] = unit.index;
    // Does not depend on `visible`, so one unit can stand in both lists.
    if (unit.state_flags & unit_state::on_radar) sightings.contacts[sightings.contact_count++] = unit.index;
    return false;
  }
  if (unit.player_id != player.player_id || !finished_unit(unit)) return false;
  const UnitDef* def = definition_of(world, unit);
  if (def && (def->unit_flags & unit_flag_targeting_upgrade) && (unit.activation & active)) {
    sightings.targeting_facility = true;
  }
  return true;
}

bool sighted_within(const Sightings& sightings, const World& world, const FixedVec3& position, i16 range) {
  for (const u16 index : sightings.sighted_units()) {
    const Unit& unit = world.units[index];
    // The list is renewed at intervals, so a unit in it may have died since. Range 50 reaches
    // squared distances up to and including 2500.
    if (lives(unit) && range * range >= squared_distance_high(position, unit.place())) return true;
  }
  return false;
}

void expose_cloaker(Unit& unit, u32 tick) {
  // Counts from the latest exposure: at tick 1000 it is set to 1090, whatever it was before.
  unit.exposed_until = tick + exposed_ticks;
  unit.state_flags |= unit_state::exposed;
}

}  // namespace zq::sim::detection
