// Target host: what the rules for picking targets ask of a match.
#include "sim/match-runtime/combat/target-host.h"

#include <algorithm>

#include "base/look-up.h"
#include "data/definitions/unit-definitions.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/selection/command-summary.h"
#include "sim/rules/combat/combat-commands.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/ballistics.h"

namespace zq::sim::match_runtime {

namespace {

using combat_state::TargetUnit;
using combat_state::WeaponDefinition;

// Answers what the targeting rules ask: who is near, what a unit can hit, which order fits, and
// what a computer player owns. Unit numbers pass through `place` or a lookup before they index the
// match, and `resolve` copies a record into a `TargetUnit` kept in `match.arms`. A nearby search
// first refreshes the list of places, thins the player's sightings with it, then leaves the exact
// choice to `gather_sightings`. Its results live in shared scratch storage, so they last only
// until the next search.
ballistics::ReachUnitGeometry geometry_of(Match& match, const zq::Unit& unit) {
  const UnitDef& def = match_unit_def(match, unit);
  return {unit.place(), static_cast<i16>(def.model_height >> 16), unit.state_flags, def.unit_flags};
}

// --- Who is near ---

// Searches ask for the same thousands of enemies hundreds of times in a tick. A list of where all units stand is
// enough to leave most of them out. It is made at the tick's first search, and `project_spatial` corrects it whenever
// a unit takes other plots, so no unit is further from its entry than a plot is wide.
constexpr i32 longest_step = 64;  // world units

void note_places(Match& match) {
  Arms::Vicinity& vicinity = match.arms->vicinity;
  // Later searches in the same tick reuse the list. The test for emptiness matters for the first
  // one, whose tick may equal the number that `vicinity` started with.
  if (vicinity.tick == match.world.game_tick && !vicinity.places.empty()) return;
  vicinity.tick = match.world.game_tick;
  vicinity.places.resize(match.state.units.size());
  std::transform(match.state.units.begin(), match.state.units.end(), vicinity.places.begin(), [](const zq::Unit& unit) {
    // Positions are fixed point with 16 bits of fraction; the shift keeps whole world units.
    return Arms::Vicinity::Place{static_cast<i16>(unit.x >> 16), static_cast<i16>(unit.z >> 16)};
  });
}

std::span<const u16> near_ones(const Arms::Vicinity& vicinity, std::span<const u16> units, const FixedVec3& centre,
                               u32 radius, std::vector<u16>& out) {
  const i32 x = centre.x >> 16, z = centre.z >> 16;
  // The cap keeps the sum and its double within 32 bits. The added step makes up for entries that
  // lag behind their units, so nobody within `radius` is missed.
  const u32 reach = std::min(radius, 0xFFFFu) + longest_step;
  // Room for every unit, because the loop writes each one at `count` before it knows whether it
  // stays.
  out.resize(units.size());
  std::size_t count = 0;
  for (const u16 unit : units) {
    const Arms::Vicinity::Place place = vicinity.places[unit];
    out[count] = unit;
    // One unsigned comparison tests both sides. With radius 100, `reach` is 164: an offset of -164
    // gives 0 and +164 gives 328, both kept; -165 wraps to a huge number and +165 gives 329, both
    // dropped. This is a square, so its corners hold units beyond the radius.
    const u32 dx = static_cast<u32>(place.x - x) + reach, dz = static_cast<u32>(place.z - z) + reach;
    count += dx <= reach * 2 && dz <= reach * 2;
  }
  // The span looks into `out` and holds until that vector is used again.
  return {out.data(), count};
}

}  // namespace

u16 TargetHost::place(u32 unit) {
  // Number 0 is no unit. After the fault the caller goes on with entry 0, so this does not stop it
  // by itself.
  if (unit != 0 && unit < match.slots.size()) return static_cast<u16>(unit);
  match.fault.raise("target identity outside pool");
  return 0;
}

bool TargetHost::unit_active(u32 unit) { return lives(base::at_or_first(match.state.units, unit)); }

const TargetUnit* TargetHost::resolve(u32 unit) {
  const u16 index = place(unit);
  const zq::Unit& record = match.state.units[index];
  // Null means there is nothing to aim at: the record is out of play, or has no type or owner.
  if (!(record.state_flags & unit_state::in_play) || record.type_index == 0 || record.owner_ref == 0) return nullptr;
  // Each unit has its own entry, so targets of different units can be held together. Resolving the
  // same unit again overwrites the values behind an earlier pointer.
  TargetUnit& target = match.arms->target_units[index];
  target.index = index;
  target.owner = match.unit_views[index].owner;
  target.x = record.x;
  target.y = record.y;
  target.z = record.z;
  target.state_flags = record.state_flags;
  target.activation = record.activation;
  target.type_index = record.type_index;
  target.type_flags_high = static_cast<u8>(match.inputs.types[record.type_index].unit_flags >> 8);
  return &target;
}

u32 TargetHost::random_bounded(u32 bound) { return match.random.bounded(bound); }

u32 TargetHost::search_radius(const combat_state::TargetSource& source,
                              const combat_state::TargetSearchRequest& request) {
  // An ordinary search looks as far as the unit's type can see. One that ignores the no-chase rule
  // looks as far as the weapon in the requested slot can shoot; with no weapon bound there, a
  // fault is raised and the radius is 0.
  if (!request.ignore_no_chase) {
    return static_cast<u16>(match_unit_def(match, match.state.units[source.index]).sight_distance);
  }
  const WeaponDefinition* weapon = match.arms->unit_weapons[source.index].bound[request.slot];
  if (weapon) return static_cast<u32>(weapon->range);
  match.fault.raise("explicit target range requires initialized weapon definition");
  return 0;
}

std::span<const TargetUnit> TargetHost::gather_nearby(u8 player, const FixedVec3& position, u32 radius) {
  const detection::Sightings& known = match.knowledge->sightings[player];
  // Must come before `near_ones`, which looks up each unit in `places`.
  note_places(match);
  Arms::Vicinity& vicinity = match.arms->vicinity;
  match.arms->nearby_scratch.clear();
  const auto sighted = near_ones(vicinity, known.sighted_units(), position, radius, vicinity.sighted);
  // Contacts count only for a player with a targeting facility. They need a buffer of their own,
  // since `gather_sightings` reads both spans at once.
  const auto contacts = near_ones(vicinity, known.targeting_facility ? known.contact_units() : std::span<const u16>(),
                                  position, radius, vicinity.contacts);
  combat_state::gather_sightings(sighted, contacts, known.targeting_facility, position, radius, *this,
                                 match.arms->nearby_scratch);
  return match.arms->nearby_scratch;
}

bool TargetHost::global_target_override() { return match.world.game_options & game_option::shoot_all; }

bool TargetHost::shielded(const TargetUnit& source, const TargetUnit& target, u32 slot) {
  // The order turns round here: `ground_shields` takes the target first and the shooter second.
  return ground_shields(match, place(target.index), place(source.index), slot);
}

bool TargetHost::weapon_can_reach(const TargetUnit& source, const TargetUnit& target, u32 slot) {
  const u16 shooter = place(source.index), aim = place(target.index);
  const WeaponDefinition* weapon = match.arms->unit_weapons[shooter].bound[slot];
  if (!weapon) {
    match.fault.raise("target range requires initialized weapon definition");
    return false;
  }
  const auto rules = match.rules_view();
  // Flags, range and speed come from the weapon's definition, but what it may not be fired at
  // comes from the match rules, looked up by weapon id.
  const auto& own = rules.weapon(weapon->id);
  return ballistics::weapon_can_reach({.flags = weapon->flags,
                                       .range = weapon->range,
                                       .ballistics = {weapon->velocity, weapon->min_barrel_angle, match.world.gravity,
                                                      rules->weapons_high_arc_ballistic.on},
                                       .not_to_air = own.not_to_air,
                                       .surface_fire = own.surface_fire,
                                       .not_to_underwater = own.not_to_underwater},
                                      geometry_of(match, match.state.units[shooter]),
                                      geometry_of(match, match.state.units[aim]),
                                      static_cast<u8>(match.world.sea_level));
}

u8 TargetHost::resolve_order(OrderCommand command, const combat_state::AttackSource& source, const TargetUnit* target,
                             const FixedVec3*) {
  const unit_spawn::Slot& unit = match.slots[place(source.unit.index)];
  // Stays empty for an order without a target unit, and the resolver then gets null. The position
  // passed in is not used.
  std::optional<CommandTarget> aim;
  if (target) aim = command_target(match, unit, match.state.units[place(target->index)]);
  const auto name = resolve_combat_command(command, command_source(match, unit), aim ? &*aim : nullptr,
                                           static_cast<u8>(match.world.sea_level));
  // No name means that the command does not apply, which is no fault. A name without a known order
  // kind is one. Both give 0, so callers must read 0 as no order.
  if (!name || name->empty()) return 0;
  const u8 kind = combat_order_kind(*name);
  if (kind == 0) match.fault.raise("resolved mission handler not integrated", name->substr(0, 150));
  return kind;
}

bool TargetHost::commit_orders(const combat_state::AttackSource& source,
                               std::span<const combat_state::AttackOrderRequest> orders) {
  // Rolling charges wait for their player's word, and buildings have no way back to where they stand. Sound data comes
  // here, so the refusal is no fault. Peers and recordings rely on that.
  if (!std::ranges::all_of(orders, may_request_attack, &combat_state::AttackOrderRequest::kind)) return false;
  return commit_attack_orders(match, source, orders);
}

// --- What computer players think of each type ---

void TargetHost::strategic_refresh(u8 player) {
  const std::size_t type_count = match.inputs.types.size();
  std::vector<combat_state::StrategicType> types(type_count);
  // Type 0 stands for no type, as in `resolve`; its entry keeps the defaults so that indices still
  // match.
  for (std::size_t i = 1; i < type_count; ++i) {
    const auto& fields = match.inputs.type_fields[i];
    const auto& definition = *fields.definition;
    combat_state::StrategicType& type = types[i];
    type = {.unit_flags = match.inputs.types[i].unit_flags,
            .abilities = definition.ability_flags,
            .makes_metal = definition.makes_metal,
            .special = fields.metadata->min_water_depth,
            .radar_distance = definition.radar_distance,
            .sonar_distance = definition.sonar_distance,
            .build_cost_energy = static_cast<f32>(trunc_i32(definition.build_cost_energy)),
            .build_cost_metal = static_cast<f32>(trunc_i32(definition.build_cost_metal)),
            .energy_make = definition.energy_make,
            .extracts_metal = definition.extracts_metal,
            .energy_use = definition.energy_use,
            .wind_generator = definition.wind_generator,
            .tidal_generator = definition.tidal_generator};
    const auto bound = combat_state::bind_unit_weapons(
        *match.inputs.weapons, {definition.weapons[0], definition.weapons[1], definition.weapons[2]});
    for (u32 w = 0; w < weapon_slot_count; ++w) {
      const WeaponDefinition& weapon = *bound.weapons.bound[w];
      // Capped before it is narrowed: damage of 40000 becomes 32767, where a plain cast would make
      // it -25536.
      type.weapons[w] = {weapon.id, static_cast<i16>(std::min<i32>(weapon.default_damage, INT16_MAX)), weapon.range};
    }
  }

  combat_state::StrategicRefreshState& strategy = match.arms->strategic_refresh[player];
  // Counted afresh on each call. If the alliances are not resolved, the counts stay at zero and
  // the refresh below does not run.
  strategy.counts.assign(type_count, 0);
  if (!match.contest->alliances[player].resolved) {
    return match.fault.raise("target search requires resolved player alliances");
  }
  for (const zq::Unit& unit : player_units(match.world, match.world.players[player])) {
    // Units still being built are left out, so the counts show what the player can already use.
    if (allied(match, player, player) && unit_active(unit.index) && unit.build_remaining == 0) {
      ++strategy.counts[unit.type_index];
    }
  }
  // `player_count` is the number of units this player owns, set against the limit for each player;
  // it does not count players.
  combat_state::strategic_refresh(strategy, types,
                                  {.reference_count = match.world.units_per_player,
                                   .player_count = match.world.players[player].units_owned,
                                   .wind_limit = match.weather->wind.max_speed,
                                   .wind_strength = match.weather->wind.strength,
                                   .tidal_strength = match.world.tidal_strength});
}

}  // namespace zq::sim::match_runtime
