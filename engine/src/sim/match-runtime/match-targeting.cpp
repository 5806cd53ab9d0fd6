// Targeting in a match: whom units shoot at by themselves, and how attacks are ordered.
#include <algorithm>

#include "data/unit-definitions.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/target-host.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/ground-runtime.h"
#include "sim/rules/ballistics.h"
#include "sim/rules/combat-commands.h"
#include "sim/rules/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using combat_state::TargetUnit;
using combat_state::weapon_slot_count;
using combat_state::WeaponDefinition;
using combat_state::WeaponSlot;
using unit_activation::paralysed;

constexpr u32 fire_at_will = 2;
constexpr u16 shoot_all = 0x400;  // game option
constexpr u32 sweep_period = 30;  // ticks in which every unit of a player has its turn

// The shift is done before the mask, so the result is the two-bit order, 0 to 3.
u32 fire_order(const zq::Unit& unit) { return unit.state_flags >> unit_state::fire_order_shift & 3; }

// Turns a view back into its index by its address, so it must be the element of unit_views itself
// and not a copy. A view from elsewhere gives 0, which callers take as no unit.
u16 place_of(const Match& match, const simulation_state::Unit& view) {
  const auto* first = match.unit_views.data();
  const bool inside = &view >= first && &view < first + match.unit_views.size();
  return inside ? static_cast<u16>(&view - first) : u16{0};
}

// Slot 0, and a fault, for what is no unit.
u16 pool_place(Match& match, u32 unit) {
  if (unit != 0 && unit < match.slots.size()) return static_cast<u16>(unit);
  match.fault.raise("target identity outside pool");
  return 0;
}

// Positions stay in 16.16 fixed point, but the height is cut to whole world units: 0x00280000
// becomes 40.
ballistics::ReachUnitGeometry geometry_of(Match& match, const zq::Unit& unit) {
  const UnitDef& def = match_unit_def(match, unit);
  return {{unit.x, unit.y, unit.z}, static_cast<i16>(def.model_height >> 16), unit.state_flags, def.unit_flags};
}

// The anchor is the whole-unit position at the moment the order is made: an x of 0x01900000 gives
// 400. It is taken anew with each call.
combat_state::AttackSource attack_source(Match& match, u16 unit) {
  const zq::Unit& record = match.state.units[unit];
  return {.unit = unit,
          .state_flags = record.state_flags,
          .position = {record.x, record.y, record.z},
          .leash = match_unit_def(match, record).maneuver_leash_length,
          .anchor_x = static_cast<i16>(record.x >> 16),
          .anchor_z = static_cast<i16>(record.z >> 16)};
}

// --- Who is near ---

// Searches ask for the same thousands of enemies hundreds of times in a tick. Where all units stood when the first
// search of the tick began is enough to leave most of them out; who may have come near since then is looked at.
constexpr i32 longest_step = 64;  // world units in one tick

void note_places(Match& match) {
  Match::Vicinity& vicinity = match.vicinity;
  // Places are taken once a tick. The test for an empty list makes the very first search fill it
  // even if the stored tick already equals the game tick.
  if (vicinity.tick == match.world.game_tick && !vicinity.places.empty()) return;
  vicinity.tick = match.world.game_tick;
  vicinity.places.resize(match.state.units.size());
  std::transform(match.state.units.begin(), match.state.units.end(), vicinity.places.begin(), [](const zq::Unit& unit) {
    return Match::Vicinity::Place{static_cast<i16>(unit.x >> 16), static_cast<i16>(unit.z >> 16)};
  });
}

// Keeps the units inside a square around the centre, as a cheap first pass. It reads the noted
// places, so note_places must run before it. The span returned points into out and lasts until
// that buffer is used again.
std::span<const u16> near_ones(const Match::Vicinity& vicinity, std::span<const u16> units, const FixedVec3& centre,
                               u32 radius, std::vector<u16>& out) {
  const i32 x = centre.x >> 16, z = centre.z >> 16;
  // Places are 16-bit, so no two lie more than 65535 apart and the limit loses nobody. It also
  // keeps reach * 2 from overflowing. The added step covers what a unit may have moved since the
  // places were noted.
  const u32 reach = std::min(radius, 0xFFFFu) + longest_step;
  out.resize(units.size());
  std::size_t count = 0;
  for (const u16 unit : units) {
    const Match::Vicinity::Place place = vicinity.places[unit];
    // The unit is written first and kept only if count moves on, which spares a branch. out is as
    // long as the input, so the write stays in bounds even when all are kept.
    out[count] = unit;
    // Adding reach lets one unsigned comparison test both sides. With a radius of 300 reach is
    // 364: a unit 350 to the left gives 14 and stays, one 400 to the left gives -36, which wraps
    // far above 728 and drops out.
    const u32 dx = static_cast<u32>(place.x - x) + reach, dz = static_cast<u32>(place.z - z) + reach;
    count += dx <= reach * 2 && dz <= reach * 2;
  }
  return {out.data(), count};
}

// --- What the choice of an order kind must know ---

CommandSource command_source(Match& match, const zq::Unit& unit) {
  const UnitDef& def = match_unit_def(match, unit);
  // A slot with no bound definition reports weapon flags of 0.
  const auto& bound = match.unit_weapons[unit.index].bound;
  return {.can_move = (def.ability_flags & unit_ability_move) != 0,
          .can_attack = (def.ability_flags & unit_ability_attack) != 0,
          .has_movement = match.ground_runtimes[unit.index] != nullptr,
          .state_flags = unit.state_flags,
          .unit_flags = match.inputs.types[unit.type_index].unit_flags,
          .weapon0_flags = bound[0] ? bound[0]->flags : 0,
          .weapon1_flags = bound[1] ? bound[1]->flags : 0,
          .weapon1_slot_flags = unit.weapons[1].weapon_flags,
          .abilities = def.ability_flags,
          .waterline = def.waterline,
          .transport_capacity = def.transport_capacity,
          .transport_size = def.transport_size,
          .loaded = static_cast<i32>(match.loaded_child_count(unit))};
}

bool counts_as_ally(Match& match, const zq::Unit& unit, const zq::Unit& other) {
  // The player ids are tested first because they index the alliance table. An id out of range or
  // an unresolved row raises a fault, and the other unit then counts as no ally.
  if (unit.player_id < player_count && other.player_id < player_count && match.alliances[unit.player_id].resolved) {
    return match.allied(unit.player_id, other.player_id);
  }
  match.fault.raise("target search requires resolved player alliances");
  return false;
}

// Describes a target as the commander sees it: the alliance is looked up from the commander's
// side, the rest comes from the target's own record and definition.
CommandTarget command_target(Match& match, const zq::Unit& commander, const zq::Unit& unit) {
  const UnitDef& def = match_unit_def(match, unit);
  // A target without metadata gets a lift size and lift class of 0.
  const auto* where = match.fields(match.slots[unit.index]).metadata;
  return {.allied = counts_as_ally(match, commander, unit),
          .state_flags = unit.state_flags,
          .unit_flags = match.inputs.types[unit.type_index].unit_flags,
          .abilities = def.ability_flags,
          .height = static_cast<i16>(unit.y >> 16),
          .model_height = static_cast<i16>(def.model_height >> 16),
          .has_movement = match.ground_runtimes[unit.index] != nullptr,
          .health = unit.health,
          .full_health = static_cast<i32>(def.max_damage),
          .lift_size = where ? where->footprint_x : i16{0},
          .lift_class = where ? where->min_water_depth : i16{0},
          .y = unit.y,
          .model_height_fixed = def.model_height,
          .build_remaining = unit.build_remaining};
}

// --- The sweep over a player's weapons ---

const WeaponDef* slot_weapon(const Match& match, const zq::Unit& unit, u32 weapon) {
  // weapon_type counts from one: 1 is the first definition, and 0 wraps to a huge number, which
  // the test below turns into null.
  const u32 type = unit.weapons[weapon].weapon_type - 1;
  return type < 256 ? &match.world.weapon_defs[type] : nullptr;
}

bool wants_target(const Match& match, const zq::Unit& unit, u32 weapon, bool admit_all) {
  constexpr u8 free_weapon = WeaponSlot::has_weapon | WeaponSlot::picks_targets;
  // Both bits must be set, so the comparison is with the whole mask and not with zero.
  if ((unit.weapons[weapon].weapon_flags & free_weapon) != free_weapon) return false;
  const WeaponDef* type = slot_weapon(match, unit, weapon);
  // Dropped weapons are left out even with admit_all; that switch only lets in weapons that fire
  // on command.
  return type && !(type->flags & weapon_flag_dropped) && (admit_all || !(type->flags & weapon_flag_command_fire));
}

// The weapon's definition is read without a null test, so the slot must have one. The sweep sees
// to that by calling wants_target first.
bool suits_weapon(Match& match, u8 player, unit_spawn::Slot& slot, u32 weapon, const zq::Unit& target) {
  const auto* masks = match.fields(slot).target_masks;
  if (masks && masks->bad_targets[weapon].contains(target.type_index)) return false;
  const WeaponDef* type = slot_weapon(match, slot.legacy, weapon);
  if ((type->flags & weapon_flag_paralyzer) && (target.activation & paralysed)) return false;
  // A target whose owner is outside the player range passes. The range test also keeps such an id
  // away from the alliance lookup.
  return target.player_id >= player_count || !match.allied(player, target.player_id);
}

// Decides whether a weapon keeps its target. Slots that hold no usable unit go straight to a new
// search; the others are tested for range, if the rule is on, and then for fitness.
void check_target(Match& match, u8 player, unit_spawn::Slot& slot, u32 weapon) {
  UnitWeapon& record = slot.legacy.weapons[weapon];
  const u16 index = static_cast<u16>(record.target_unit);
  if (record.target_z != no_weapon_target || index == 0 || index >= match.slots.size()) {
    return match.retarget_weapon_slot(slot, weapon);
  }
  if (match.inputs.rules.weapons_retarget_out_of_range.on && match.unit_weapons[slot.index].bound[weapon] &&
      !match.weapon_can_reach(slot.index, index, weapon)) {
    // index still holds the old target, so the fitness test below runs on it. If it passes, the
    // slot stays empty until the unit's next turn, when the 0 leads to a new search.
    record.target_unit = 0;
  }
  if (!suits_weapon(match, player, slot, weapon, match.state.units[index])) match.retarget_weapon_slot(slot, weapon);
}

bool sweeps(const Match& match, const zq::Unit& unit) {
  if (unit.type_index == 0 || unit.build_remaining != 0 || !(unit.state_flags & unit_state::armed)) return false;
  // With the rule on, order 3 is swept as well as 2. Such a unit can lose a target that is out of
  // range, but retarget_weapon_slot looks for a new unit only at order 2.
  return match.inputs.rules.weapons_retarget_out_of_range.on ? fire_order(unit) >= fire_at_will
                                                             : fire_order(unit) == fire_at_will;
}

}  // namespace

// --- What the rules ask of the match ---

bool TargetHost::unit_active(u32 unit) {
  // Comparing both bits at once demands that the unit is in play and not dying. resolve below is
  // looser and still accepts a dying unit.
  constexpr u32 alive = unit_state::in_play | unit_state::dying;
  return unit < match.slots.size() && (match.state.units[unit].state_flags & alive) == unit_state::in_play;
}

// Refreshes the unit's entry in target_units and returns a pointer to it, so a later resolve of
// the same unit writes over what the caller holds. Null means out of play, without a type or
// without an owner.
const TargetUnit* TargetHost::resolve(u32 unit) {
  const u16 place = pool_place(match, unit);
  const zq::Unit& record = match.state.units[place];
  if (!(record.state_flags & unit_state::in_play) || record.type_index == 0 || record.owner_ref == 0) return nullptr;
  TargetUnit& target = match.target_units[place];
  target.index = place;
  target.owner = match.unit_views[place].owner;
  target.x = record.x;
  target.y = record.y;
  target.z = record.z;
  target.state_flags = record.state_flags;
  target.activation = record.activation;
  target.type_index = record.type_index;
  // Takes bits 8 to 15 of the flags: 0x1234 gives 0x12.
  target.type_flags_high = static_cast<u8>(match.inputs.types[record.type_index].unit_flags >> 8);
  return &target;
}

// Draws from the match's own generator, so the number and order of these calls affect what later
// users get.
u32 TargetHost::random_bounded(u32 bound) { return match.random.bounded(bound); }

u32 TargetHost::search_radius(const combat_state::TargetSource& source,
                              const combat_state::TargetSearchRequest& request) {
  // A normal search goes as far as the unit sees. One that ignores the no-chase rule, as
  // retarget_weapon_slot asks for, goes as far as the weapon in the slot can fire.
  if (!request.ignore_no_chase) {
    return static_cast<u16>(match_unit_def(match, match.state.units[source.index]).sight_distance);
  }
  const WeaponDefinition* weapon = match.unit_weapons[source.index].bound[request.slot];
  if (weapon) return static_cast<u32>(weapon->range);
  match.fault.raise("explicit target range requires initialized weapon definition");
  return 0;
}

// Narrows the player's known units to those near the position and lets gather_sightings make the
// final list. The result lies in nearby_scratch, which the next search clears, so it must be used
// before then.
std::span<const TargetUnit> TargetHost::gather_nearby(u8 player, const FixedVec3& position, u32 radius) {
  if (player >= player_count) {
    match.fault.raise("target partition outside player sightings");
    return {};
  }
  const detection::Sightings& known = match.sightings[player];
  note_places(match);
  Match::Vicinity& vicinity = match.vicinity;
  match.nearby_scratch.clear();
  const auto sighted = near_ones(vicinity, known.sighted_units(), position, radius, vicinity.sighted);
  // Contacts take part only with a targeting facility. They get a buffer of their own because the
  // sighted span is still in use.
  const auto contacts = near_ones(vicinity, known.targeting_facility ? known.contact_units() : std::span<const u16>(),
                                  position, radius, vicinity.contacts);
  combat_state::gather_sightings(sighted, contacts, known.targeting_facility, position, radius, *this,
                                 match.nearby_scratch);
  return match.nearby_scratch;
}

bool TargetHost::global_target_override() { return match.world.game_options & shoot_all; }

bool TargetHost::weapon_can_reach(const TargetUnit& source, const TargetUnit& target, u32 slot) {
  const u16 shooter = pool_place(match, source.index), aim = pool_place(match, target.index);
  const WeaponDefinition* weapon = match.unit_weapons[shooter].bound[slot];
  if (!weapon) {
    match.fault.raise("target range requires initialized weapon definition");
    return false;
  }
  const auto rules = match.rules_view();
  // Per-weapon rules are found by the weapon's id and supply the limits on air, surface and
  // underwater targets that the definition's flags are passed along with.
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

// Turns a command into an order kind in two steps, first a name and then its number. A null target
// means an attack on the ground, judged by the unit's abilities alone. The point has no part in
// the choice, so callers may pass null.
u8 TargetHost::resolve_order(u8 command, const combat_state::AttackSource& source, const TargetUnit* target,
                             const FixedVec3*) {
  const zq::Unit& unit = match.state.units[pool_place(match, source.unit)];
  std::optional<CommandTarget> aim;
  if (target) aim = command_target(match, unit, match.state.units[pool_place(match, target->index)]);
  const auto name = resolve_combat_command(command, command_source(match, unit), aim ? &*aim : nullptr,
                                           static_cast<u8>(match.world.sea_level));
  // No name means that the unit cannot do this, which is an ordinary answer of 0. A name without a
  // kind also gives 0, but raises a fault.
  if (!name || name->empty()) return 0;
  const u8 kind = combat_order_kind(*name);
  if (kind == 0) match.fault.raise("resolved mission handler not integrated", name->substr(0, 150));
  return kind;
}

bool TargetHost::commit_orders(const combat_state::AttackSource& source,
                               std::span<const combat_state::AttackOrderRequest> orders) {
  return match.commit_attack_orders(source, orders);
}

// --- Targets that units find by themselves ---

simulation_state::Unit* Match::find_automatic_target(UnitView& unit) {
  // Any other fire order returns null without a search.
  return fire_order(unit.legacy) == fire_at_will ? search_automatic_target(unit, {}) : nullptr;
}

// Gathers what the selection must know about the searching unit, then lets select_automatic_target
// choose, with the host answering its questions. Missing masks, type, owner or weapons raise a
// fault and give null, while an ordinary search without a result gives null silently.
simulation_state::Unit* Match::search_automatic_target(UnitView& unit,
                                                       const combat_state::TargetSearchRequest& request) {
  const auto refuse = [this](const char* text) {
    fault.raise(text);
    return nullptr;
  };
  const u16 place = place_of(*this, unit);
  if (place == 0) return refuse("target source outside pool");
  const auto* masks = fields(slots[place]).target_masks;
  if (!masks) return refuse("automatic targeting requires resolved category masks");
  TargetHost host(*this);
  const TargetUnit* resolved = host.resolve(place);
  if (!resolved) return refuse("target source has no type or owner");

  combat_state::TargetSource source;
  // Copies the shared entry into the base part of source, so that later resolves during the search
  // cannot change it. The fields that only a source has are filled in below.
  static_cast<TargetUnit&>(source) = *resolved;
  source.owner_id = unit.legacy.player_id;
  // The owner pointer may be null; then the owner counts as absent with a controller of 0.
  source.owner_present = source.owner && source.owner->active != 0;
  source.owner_controller = source.owner ? source.owner->controller : u8{0};
  source.unit_flags = inputs.types[unit.type_index].unit_flags;
  source.categories = masks;
  for (u32 i = 0; i < weapon_slot_count; ++i) {
    const WeaponDefinition* weapon = unit_weapons[place].bound[i];
    // One slot without a definition refuses the whole search, even if the request is about another
    // slot.
    if (!weapon) return refuse("target source weapon not initialized");
    source.slot_flags[i] = static_cast<u8>(weapon->flags);
  }
  const u32 target = combat_state::select_automatic_target(source, request, host);
  // 0 means nothing was found. The range test guards the index before it becomes a pointer.
  return target != 0 && target < unit_views.size() ? &unit_views[target] : nullptr;
}

bool Match::weapon_can_reach(u16 source, u16 target, u32 weapon) {
  TargetHost host(*this);
  // Both are resolved first, so a unit that is out of play on either side gives false without a
  // range test.
  const TargetUnit *shooter = host.resolve(source), *aim = host.resolve(target);
  return shooter && aim && host.weapon_can_reach(*shooter, *aim, weapon);
}

// --- Attack orders ---

bool Match::issue_automatic_attack(UnitView& unit, UnitView& target) {
  const u16 source = place_of(*this, unit), aim = place_of(*this, target);
  if (source != 0 && aim != 0) return issue_attack(source, aim, false);
  fault.raise("attack identities outside match pool");
  return false;
}

bool Match::issue_attack(u16 unit, u16 target, bool forced) {
  TargetHost host(*this);
  const TargetUnit* aim = host.resolve(target);
  // The target is tested first, so without one the attacker is not looked up at all.
  return aim && combat_state::issue_attack_order(attack_source(*this, pool_place(*this, unit)), *aim, forced, host);
}

bool Match::issue_attack_command(u16 unit, u16 target, bool queued, const FixedVec3* point) {
  // A unit cannot be ordered to attack itself.
  if (unit == target) return false;
  TargetHost host(*this);
  const TargetUnit* aim = host.resolve(target);
  if (!aim) return false;
  // Unlike issue_attack, this picks the kind itself and issues the order directly, which lets it
  // pass on the queued flag and the point.
  const u8 kind =
      host.resolve_order(combat_state::command_attack, attack_source(*this, pool_place(*this, unit)), aim, nullptr);
  // issue_order reports failure by returning the refused order, so it is the address that is
  // compared.
  return kind != 0 && &issue_order(unit, kind, queued, target, point, 0, 0) != refused.get();
}

RuntimeOrder* Match::issue_attack_ground(u16 unit, const FixedVec3& point, bool queued) {
  TargetHost host(*this);
  const u8 kind =
      host.resolve_order(combat_state::command_attack, attack_source(*this, pool_place(*this, unit)), nullptr, nullptr);
  if (kind == 0) return nullptr;
  // The target is 0 because the order aims at the point alone.
  RuntimeOrder& order = issue_order(unit, kind, queued, 0, &point, 0, 0);
  return &order != refused.get() ? &order : nullptr;
}

// --- Weapons that look for new targets ---

void Match::retarget_weapon_slot(Slot& slot, u32 weapon) {
  // Interceptors look for a projectile and skip the fire order test; other weapons look for a unit
  // and need fire at will. If either search finds nothing, the weapon is stopped at the end.
  const WeaponDef* type = slot_weapon(*this, slot.legacy, weapon);
  if (type && (type->flags & weapon_flag_interceptor)) {
    const i32 quarry = weapon_execution::find_interceptor_target(world, slot.legacy, weapon);
    // Projectiles are numbered from one, so quarry 1 is projectiles[0] and 0 means none. The slot
    // is aimed at the place where the projectile is now.
    if (quarry > 0 && quarry <= weapon_execution::projectile_capacity) {
      return weapon_execution::aim_slot_at_point(slot.legacy, world.projectiles[quarry - 1].position, weapon);
    }
  } else {
    // Returns without stopping the weapon, so a target it already has is left alone.
    if (fire_order(slot.legacy) != fire_at_will) return;
    const UnitView* target =
        search_automatic_target(slot.unit, {.slot = static_cast<u8>(weapon), .ignore_no_chase = true});
    if (target) return weapon_execution::aim_slot_at_unit(slot.legacy, target->legacy, weapon);
  }
  stop_weapon(slot, weapon);
}

// Visits a slice of the player's units on each call and remembers where it stopped, which spreads
// the costly searches over many ticks.
void Match::sweep_weapon_targets(u8 player, bool admit_all) {
  if (player >= player_count) return;
  const std::span<zq::Unit> units = player_units(world, world.players[player]);
  if (units.empty()) return;
  const u16 first = units.front().index, last = units.back().index;
  u16& cursor = sweep_cursors[player];
  // With 500 units per player this makes 500 / 30 + 1 = 17 visits. Thirty calls then cover 510
  // places, enough for all of them.
  for (u32 visits = world.units_per_player / sweep_period + 1; visits > 0; --visits) {
    // A cursor of 0 has not started yet. For places 501 to 1000, both 0 and 1000 lead to 501.
    cursor = cursor == 0 || cursor == last ? first : static_cast<u16>(cursor + 1);
    Slot& slot = slots[cursor];
    // A skipped unit still uses up a visit, so the work per call stays bounded.
    if (!sweeps(*this, slot.legacy)) continue;
    for (u32 weapon = 0; weapon < weapon_slot_count; ++weapon) {
      if (wants_target(*this, slot.legacy, weapon, admit_all)) check_target(*this, player, slot, weapon);
    }
  }
}

// --- What computer players think ---

void Match::refresh_strategic_state(u8 player) { TargetHost(*this).strategic_refresh(player); }

// Builds a table of what each unit type offers, counts the player's finished units by type and
// hands both over with the map's wind and tide. A fault ends it before the final step.
void TargetHost::strategic_refresh(u8 player) {
  if (!match.environment) {
    return match.fault.raise("strategic refresh requires resolved map and current wind environment");
  }
  const std::size_t type_count = match.inputs.types.size();
  std::vector<combat_state::StrategicType> types(type_count);
  // Type 0 means no type, so its entry keeps the default values and needs no definition.
  for (std::size_t i = 1; i < type_count; ++i) {
    const auto& fields = match.inputs.type_fields[i];
    if (!fields.definition || !fields.metadata) {
      return match.fault.raise("strategic type requires resolved definition metadata");
    }
    const auto& definition = *fields.definition;
    combat_state::StrategicType& type = types[i];
    // Build costs pass through an integer and lose their fraction: 150.75 becomes 150.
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
    // Binds the type's three weapons by the same slots as a unit has, so that the loop can read
    // id, damage and range from the bound definitions.
    const auto bound = combat_state::bind_unit_weapons(
        *match.inputs.weapons, {definition.weapons[0], definition.weapons[1], definition.weapons[2]});
    for (u32 w = 0; w < weapon_slot_count; ++w) {
      const WeaponDefinition& weapon = *bound.weapons.bound[w];
      type.weapons[w] = {weapon.id, static_cast<i16>(weapon.default_damage), weapon.range};
    }
  }

  combat_state::StrategicRefreshState& strategy = match.strategic_refresh[player];
  // Clears the last refresh's counts and makes room for each type index. This comes before the
  // alliance test, so a fault there leaves the counts at zero.
  strategy.counts.assign(type_count, 0);
  if (!match.alliances[player].resolved) {
    return match.fault.raise("target search requires resolved player alliances");
  }
  for (const zq::Unit& unit : player_units(match.world, match.world.players[player])) {
    // Units still being built, dying or out of play are not counted.
    if (match.allied(player, player) && unit_active(unit.index) && unit.build_remaining == 0) {
      ++strategy.counts[unit.type_index];
    }
  }
  // Here player_count is the number of units the player owns, not the number of players;
  // reference_count is the limit of units per player.
  combat_state::strategic_refresh(strategy, types,
                                  {.reference_count = match.world.units_per_player,
                                   .player_count = match.world.players[player].units_owned,
                                   .wind_limit = match.environment->max_wind_speed,
                                   .wind_strength = match.environment->wind_ratio,
                                   .tidal_strength = match.environment->tidal_strength});
}

}  // namespace zq::sim::match_runtime
