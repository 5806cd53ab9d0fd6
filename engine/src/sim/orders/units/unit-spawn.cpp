/*
 * Sets up the pool of unit slots and turns empty slots into living units. init_unit_pool cuts the
 * pool into one range of slots for each player, and create later takes a slot from the player's
 * range, fills its fields, gives it model, script and movement through the Host, and only then
 * counts it. A slot is empty while its type_index is 0, and the reuse table can keep it empty for
 * some ticks after a death. Host calls may change the unit or its type, so the definition is
 * looked up again after several of them. The commander of each player goes through the same
 * create.
 */
#include "sim/orders/units/unit-spawn.h"

#include <algorithm>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/players.h"
#include "sim/rules/economy/unit-limits.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::unit_spawn {

namespace state = zq::unit_state;

// --- The pool ---

const char* spawn_fault_text(SpawnFault fault) {
  switch (fault) {
    case SpawnFault::none:
      return "no fault";
    case SpawnFault::player_index:
      return "spawn player index";
    case SpawnFault::type_index:
      return "spawn type index";
    case SpawnFault::asset_table:
      return "spawn asset table does not match unit pool";
    case SpawnFault::slot_range:
      return "spawn player slot range";
    case SpawnFault::slot_owner:
      return "spawn slot has no preassigned owner";
    case SpawnFault::type_removed:
      return "spawn callback removed unit type";
    case SpawnFault::model:
      return "model allocation failed";
    case SpawnFault::script:
      return "script allocation failed";
    case SpawnFault::scripted_model:
      return "scripted model allocation failed";
  }
  // The switch has no default, so this line is reached only by a value outside the enum, such as
  // one cast from a raw byte.
  return "unknown spawn fault";
}

u32 unit_pool_size(u16 units_per_player) {
  // Ten ranges and slot 0 must be countable in 16 bits: 6553 per player gives 65531, while 6554
  // would give 65541 and no longer fit the u16 index of a unit.
  return units_per_player >= 1 && units_per_player <= 6553 ? 10u * units_per_player + 1 : 0;
}

// Needs unit_defs and a units array of exactly the right size in the world beforehand, as nothing
// is allocated here. All checks come before the first write, so a false answer leaves the world as
// it was.
bool init_unit_pool(zq::World& world, u16 n) {
  const u32 size = unit_pool_size(n);
  if (size == 0 || !world.unit_defs || world.unit_def_count == 0 || !world.units || world.unit_count != size) {
    return false;
  }
  world.view_mode &= ~observer_camera;
  world.units_per_player = n;
  world.unit_slot_total = static_cast<u16>(size);
  for (u32 i = 0; i < size; ++i) {
    world.units[i] = {};
    world.units[i].index = static_cast<u16>(i);
    // def_index is one more than the type, so 1 names type 0, the type of an empty slot.
    world.units[i].def_index = 1;
  }
  world.units[0].player_id = 255;
  for (u32 p = 0; p < player_count; ++p) {
    zq::Player& player = world.players[p];
    // With 500 units per player, player 0 holds slots 1 to 500 and player 1 holds 501 to 1000.
    // Both ends belong to the range.
    const u32 first = p * n + 1, last = (p + 1) * n;
    player.first_unit = static_cast<u16>(first);
    player.last_unit = static_cast<u16>(last);
    for (u32 i = first; i <= last; ++i) {
      // owner_ref counts from 1, so index a player with owner_ref - 1. The player_id is copied, so
      // the players need theirs before the pool is set up.
      world.units[i].owner_ref = p + 1;
      world.units[i].squad = -1;
      world.units[i].player_id = player.player_id;
    }
  }
  return true;
}

// Not called by the engine.
zq::Unit* world_player_units(zq::World& world, const zq::Player& player, u32& count) {
  const std::span<zq::Unit> units = player_units(world, player);
  count = static_cast<u32>(units.size());
  return units.data();
}

// The players' slots follow each other in the pool, behind the one that stands for "none".
static std::size_t place_in_reuse(const zq::Unit& slot) { return slot.index - std::size_t{1}; }

void record_slot_death(zq::World& world, Tables& tables, const zq::Unit& unit) {
  const std::span<i32> reuse = tables.rules.reuse_ticks;
  if (reuse.empty()) return;
  // At tick 0 the table is emptied first, so that higher ticks left in it can't keep slots closed
  // long into the match.
  if (world.game_tick == 0) std::fill(reuse.begin(), reuse.end(), 0);
  // For slot 0 the subtraction wraps to the largest size_t, which lies outside any table, so
  // nothing is recorded for it.
  i32* const rests_until = base::find_at(reuse, place_in_reuse(unit));
  // A death at tick 1000 with a delay of 300 stores 1300: the slot is passed over up to tick 1299
  // and can be taken from 1300 on.
  if (rests_until) *rests_until = tables.rules.reuse_delay + world.game_tick;
}

// --- One spawn ---

namespace {

// Where the footprint begins when its middle stands at `position`.
i16 footprint_origin(i32 position, i16 plots) { return static_cast<i16>(first_plot(position, plots)); }

// Slots rest for a while after a death, so that late news of the old unit can't reach the new one.
bool rests(const zq::World& world, const SpawnRules& rules, const zq::Unit& slot) {
  // A slot that the table doesn't cover reads as 0 and so doesn't rest, which also holds for all
  // slots when the table is empty.
  return world.game_tick < base::at_or(rules.reuse_ticks, place_in_reuse(slot), 0);
}

// Finds an empty slot in two ways: the one asked for by number, or else the lowest one that is
// empty and no longer rests. Null means that there is none to give, which create doesn't treat as
// a fault.
zq::Unit* choose_slot(const zq::World& world, const Tables& tables, const Request& request, std::span<zq::Unit> slots) {
  if (request.slot != 0) {
    const auto first = static_cast<std::size_t>(slots.data() - world.units);
    // request.slot counts from the start of the pool, and the span from the player's first slot.
    // For a range from 501, slot 510 becomes place 9, while 400 wraps to a huge number and finds
    // nothing, so a player can't take another's slot. Rest isn't tested on this path.
    zq::Unit* const asked = base::find_at(slots, request.slot - first);
    return asked && asked->type_index == 0 ? asked : nullptr;
  }
  const auto free = std::ranges::find_if(
      slots, [&](const zq::Unit& slot) { return slot.type_index == 0 && !rests(world, tables.rules, slot); });
  return free != slots.end() ? &*free : nullptr;
}

}  // namespace

// Fills the plain fields of a slot from the unit's definition. The owner is checked first because
// owner_ref - 1 indexes the players further down. Fields that aren't written here keep what the
// slot held before, so a new field of a unit that must start clean needs its own line.
SpawnFault initialize_numeric(zq::World& world, zq::Unit& unit, const Request& request, Host& host,
                              const SpawnRules& rules) {
  if (!owner_of(world, unit)) return SpawnFault::slot_owner;
  if (request.type >= world.unit_def_count) return SpawnFault::type_index;
  unit.def_index = request.type + 1u;
  const zq::UnitDef* def = &world.unit_defs[request.type];

  // The flags are gathered in a local copy and stored once, before the first call to the host.
  u32 flags = unit.state_flags & ~(state::dying | state::in_play | state::structure | state::air_base | state::armed);
  if (def->bmcode == 0) flags |= state::structure;
  if (def->unit_flags & unit_flag_has_weapons) flags |= state::armed;
  if (def->unit_flags & unit_flag_air_base) flags |= state::air_base;
  flags |= state::in_play;

  // An odd number of quarter turns swaps the sides: a footprint of 2 by 3 becomes 3 by 2 after one
  // or three turns and stays 2 by 3 after two.
  const bool turned = request.quarter_turns & 1;
  unit.footprint_width = turned ? def->footprint_z : def->footprint_x;
  unit.footprint_depth = turned ? def->footprint_x : def->footprint_z;
  unit.state_flags2 = static_cast<u8>((unit.state_flags2 & ~keeps_depth_plane) |
                                      (def->unit_flags & unit_flag_zbuffer ? keeps_depth_plane : 0));
  if (request.finished) {
    unit.health = static_cast<i16>(def->max_damage);
    unit.build_remaining = 0;
  } else {
    unit.build_progress = 0;
    unit.build_remaining = 1;
    unit.health = 0;
  }
  unit.health_percent = unit.health_percent_before = 0;
  unit.set_place(request.place);
  // Clearing has to come before setting, as selectable and moved stand in both lists.
  flags &= ~(state::layer_mask | state::move_rate_mask | state::selected | state::selectable | state::jammed |
             state::cloak_wanted | state::dying | state::moved | state::carried_inside | state::withheld |
             state::cycle_marks);
  flags |= state::on_ground | state::selectable | state::moved;
  unit.state_flags = flags;
  unit.activation = 0;
  unit.activation_extra &= 0xF0;
  unit.exposed_until = 0;
  unit.pitch = 0;
  // Depends on the place and on the turned sizes, so both must be set by now.
  unit.footprint_x = footprint_origin(unit.x, unit.footprint_width);
  unit.footprint_z = footprint_origin(unit.z, unit.footprint_depth);

  const u32 spread = host.random_bounded(def->build_angle);
  unit.short_timer = 0;
  unit.roll = 0;
  unit.mark_x = 0;
  if (!(def = definition_of(world, unit))) return SpawnFault::type_removed;
  // A full turn is 65536, so the heading is spread around a half turn. With a build_angle of 8192,
  // a spread of 0 gives 28672 and one of 8191 gives 36863, with 32768 in the middle. For units
  // with bmcode 1, create later replaces this heading.
  unit.heading = static_cast<u16>(spread - def->build_angle / 2 - 32768);
  unit.mark_z = 0;
  unit.action_timer = 0;
  unit.state_flags &= ~(state::on_radar | state::on_sonar);
  if (world.players[unit.owner_ref - 1].player_id == world.viewing_player) unit.state_flags |= state::on_sonar;
  for (u32 weapon = 0; weapon < 3; ++weapon) {
    host.init_weapon_target(unit, weapon);
    host.reset_weapon_targets(unit, weapon);
  }
  if (!(def = definition_of(world, unit))) return SpawnFault::type_removed;
  // Heights carry 16 fraction bits, which the shifts drop. The top of the model must lie below the
  // sea: a unit at 40 with a height of 20 is under a sea level of 75, while one at 55 reaches 75
  // and isn't.
  const bool submerged = (unit.y >> 16) + (def->model_height >> 16) < static_cast<u8>(world.sea_level);
  unit.sea_occupy = rules.sea_rule == 1 && submerged ? 3 : 0;
  unit.metal_extraction = 0;
  unit.kill_count = 0;
  unit.work_flags = 0;
  unit.last_attacker = no_unit;
  unit.last_attacker_player = no_player;
  // Read again from the unit, since the sonar flag and the weapon calls may have changed it after
  // the local copy was stored.
  flags = unit.state_flags & ~(state::standing_orders | state::cloak_wanted | state::build_page_shown |
                               7u << state::build_page_shift | state::overlapped | state::wants_plots);
  // The two order flags of the definition keep their layout, so one shift puts both into the
  // unit's standing orders, which were cleared just above.
  flags |= (def->unit_flags & (unit_flag_move_order | unit_flag_fire_order)) << state::move_order_shift;
  if (def->unit_flags & unit_flag_init_cloaked) flags |= state::cloak_wanted;
  if (def->gui_page_count >= 2) flags |= state::build_page_shown | 1u << state::build_page_shift;
  unit.state_flags = flags;
  unit.event_byte = 0;
  host.init_unit_economy(unit, unit.player_id);
  unit.carried_piece = -1;
  unit.bob_phase = static_cast<u16>(host.random_bounded(65536));
  host.assign_squad(unit, 0);
  return SpawnFault::none;
}

// Gives the slot its model and, where the type has one, its script. create must have set
// type_index and def_index before. Each handle is stored as soon as it is made, so that after a
// fault the teardown can find what already exists.
SpawnFault attach_model_script(zq::World&, Tables& tables, zq::Unit& unit, Host& host) {
  if (unit.type_index >= tables.types.size() || unit.index >= tables.slot_assets.size()) return SpawnFault::type_index;
  const Type& type = tables.types[unit.type_index];
  SlotAssets& assets = tables.slot_assets[unit.index];
  if (!type.script) {
    assets.script = 0;
    unit.has_script = 0;
    assets.model = host.create_model_instance(type.model, unit);
    if (assets.model == 0) return SpawnFault::model;
    host.model_owner(unit);
    host.model_reset(unit);
    return SpawnFault::none;
  }
  assets.script = host.allocate_script();
  if (assets.script == 0) return SpawnFault::script;
  unit.has_script = 1;
  // A def_index of 0 wraps to a huge number here and is refused too.
  if (unit.def_index - 1 >= tables.types.size()) return SpawnFault::type_removed;
  const formats::cob::CobProgram* program = tables.types[unit.def_index - 1].script;
  host.load_script_state(assets.script, program);
  assets.model = host.create_scripted_model(type.model, program, unit);
  if (assets.model == 0) return SpawnFault::scripted_model;
  // The script is bound to its model before its create function runs, so that function can already
  // work on the model's pieces.
  host.bind_script_model(assets.script, assets.model);
  host.call_script_create(assets.script);
  host.model_reset(unit);
  return SpawnFault::none;
}

// The type must be inside unit_defs, which create checks before it asks. Every slot of the player
// that holds this type counts against the limit, whether the unit is finished or not.
bool allows_another(const zq::World& world, const zq::Player& player, u16 type) {
  const zq::UnitDef& def = world.unit_defs[type];
  if (!(def.unit_flags & unit_flag_available)) return false;
  if (def.unit_limit == unit_health::no_unit_limit) return true;
  const auto owned = std::ranges::count(player_units(world, player), type, &zq::Unit::type_index);
  return unit_health::within_unit_limit(type, world.unit_def_count, def.unit_limit, static_cast<i32>(owned));
}

// Null has two meanings, told apart by the fault. Type 0, a reached limit, an unavailable type or
// no empty slot give null with SpawnFault::none; broken input or a failed step gives null with a
// fault.
zq::Unit* create(zq::World& world, Tables& tables, const Request& request, Host& host, SpawnFault* fault) {
  SpawnFault ignored;
  SpawnFault& result = fault ? *fault : ignored;
  result = SpawnFault::none;
  const auto fail = [&](SpawnFault what) {
    result = what;
    return nullptr;
  };

  if (request.player >= player_count) return fail(SpawnFault::player_index);
  if (request.type == 0) return nullptr;
  if (request.type >= world.unit_def_count || request.type >= tables.types.size()) return fail(SpawnFault::type_index);
  // A slot's assets sit at the same place as its unit, so both tables must have the same length.
  if (world.unit_count != tables.slot_assets.size()) return fail(SpawnFault::asset_table);
  const zq::UnitDef* def = &world.unit_defs[request.type];
  zq::Player& player = world.players[request.player];
  if (!allows_another(world, player, request.type)) return nullptr;
  const std::span<zq::Unit> slots = player_units(world, player);
  // A player whose first and last slot are both 0 has no units at all, which is no fault. Any
  // other range that comes out empty doesn't fit the pool.
  if (slots.empty()) return player.first_unit || player.last_unit ? fail(SpawnFault::slot_range) : nullptr;
  if (world.game_tick == 0) std::fill(tables.rules.reuse_ticks.begin(), tables.rules.reuse_ticks.end(), 0);
  zq::Unit* const slot = choose_slot(world, tables, request, slots);
  if (!slot) return nullptr;
  zq::Unit& unit = *slot;
  const auto place = static_cast<std::size_t>(slot - world.units);
  SlotAssets& assets = tables.slot_assets[place];

  // From here on the slot is taken: after a fault the caller tears the unit down.
  weapon_execution::forget_target(world, {unit.index});
  assets.spawn_marks.fill(1);
  // This marks the slot as taken, and attach_model_script finds the type through it.
  unit.type_index = request.type;
  if (const auto f = initialize_numeric(world, unit, request, host, tables.rules); f != SpawnFault::none) {
    return fail(f);
  }
  if (const auto f = attach_model_script(world, tables, unit, host); f != SpawnFault::none) return fail(f);
  host.initialize_weapons(unit);
  host.initialize_extraction_rate(unit);
  if (def->bmcode == 1) {
    assets.movement = host.create_movement(unit);
    unit.has_movement = assets.movement != 0;
    if (!(def = definition_of(world, unit))) return fail(SpawnFault::type_removed);
    // Replaces the random heading from initialize_numeric with the plain build_angle.
    unit.heading = def->build_angle;
  }
  unit.state_flags = (unit.state_flags & ~state::layer_mask) | (request.life_stage & state::layer_mask);
  host.fit_spawn_height(unit);
  // Wraps at a full turn: 49152 with two quarter turns gives 81920, stored as 16384.
  unit.heading = static_cast<u16>(unit.heading + request.quarter_turns * 16384);
  host.register_occupancy(unit);
  host.notify_created(unit);
  if (request.finished) {
    if (def->bmcode == 0) host.notify_finished(unit);
    if (!(def = definition_of(world, unit))) return fail(SpawnFault::type_removed);
    if (def->unit_flags & unit_flag_activate_when_built) host.set_activation(unit, true, true);
    // Such a unit is marked as dying within its own spawn, yet it is still counted and announced
    // below.
    if (def->unit_flags & unit_flag_is_feature) {
      unit.state_flags |= state::dying;
      unit.death_cause = static_cast<u8>(match_runtime::DeathKind::left_wreck);
    }
  }
  host.update_sight(unit);
  // Reached only when every step went well, so a unit that is torn down after a fault was never
  // counted here.
  ++player.units_owned;
  ++player.units_created;
  host.notify_scenario_created(unit);
  return slot;
}

// --- First units ---

u32 count_start_positions(std::span<const StartMarker> markers) {
  return static_cast<u32>(
      std::count_if(markers.begin(), markers.end(), [](auto& m) { return m.kind == StartMarker::start_position; }));
}

// The first marker that fits wins, and position stays untouched when none does.
bool start_position(std::span<const StartMarker> markers, i32 number, FixedVec3& position) {
  for (const StartMarker& marker : markers) {
    if (marker.kind != 1 || marker.number != number) continue;
    // Whole units become fixed point with 16 fraction bits: 100 becomes 6553600. Every i16 fits in
    // 32 bits this way.
    position = {marker.x * 65536, 0, marker.z * 65536};
    return true;
  }
  return false;
}

// Sets the storage instead of adding to it, with a floor of 200: 0 becomes 200 and 1000 stays
// 1000.
void grant_start_storage(zq::Player& player, i32 metal, i32 energy) {
  player.start_storage_granted = 1;
  player.start_energy_storage = static_cast<f32>(std::max(energy, 200));
  player.start_metal_storage = static_cast<f32>(std::max(metal, 200));
}

// The bool says that the player was valid and the start position was found, not that a unit
// exists: with true the unit can still be null, and the fault tells whether that was an error.
std::pair<bool, zq::Unit*> spawn_player_commander(zq::World& world, Tables& tables, u32 player,
                                                  const PlayerSetup& setup, std::span<const StartMarker> markers,
                                                  i32 start_number, u32 local_player, i32 view_width, i32 view_height,
                                                  Host& host, StartHost& start_host, SpawnFault* fault) {
  if (fault) *fault = SpawnFault::none;
  if (player >= player_count || player >= tables.player_count) {
    if (fault) *fault = SpawnFault::player_index;
    return {false, nullptr};
  }
  // The setup and the storage are written before the marker is looked up, so they stay even if the
  // start position is missing.
  if (player < tables.player_setups.size()) tables.player_setups[player] = {setup.side, setup.second};
  grant_start_storage(world.players[player], setup.metal_storage, setup.energy_storage);
  Request request;
  FixedVec3 position;
  if (!start_position(markers, start_number, position)) {
    start_host.report_missing_start_position(start_number);
    return {false, nullptr};
  }
  request.player = static_cast<u8>(player);
  request.type = start_host.commander_type_for_side(setup.side);
  request.place = {position.x, 0, position.z};
  request.finished = 1;
  zq::Unit* const unit = create(world, tables, request, host, fault);
  if (player == local_player) {
    // Puts the start position in the middle of the view: at x 1000 with a width of 640 the left
    // edge goes to 680. This happens even when no unit came out of create.
    start_host.set_camera_position((position.x >> 16) - view_width / 2, (position.z >> 16) - view_height / 2, 0);
  }
  return {true, unit};
}

// --- Small questions ---

u32 attached_child_count(const zq::World& world, const zq::Unit& unit) {
  u32 count = 0;
  const zq::Unit* child = unit_of(world, unit.first_carried);
  // Walks the chain of carried units and counts those that name this unit as their carrier.
  // Indices have 16 bits, so a longer walk could only be going round in a circle, and the limit
  // ends it.
  for (u32 steps = 0; child && steps < 65536; ++steps) {
    count += child->carried_by.index == unit.index;
    child = unit_of(world, child->next_carried);
  }
  return count;
}

i32 average_plot_height(const std::array<u32, 3>& position, std::span<const zq::MapPlot> plots, i32 width, i32 height) {
  const i32 x = static_cast<i32>(position[0]) >> 16, z = static_cast<i32>(position[2]) >> 16;
  // Places slightly below 0 pass, because the division cuts toward zero and so puts those less
  // than a plot away into column or row 0.
  if (x < -15 || z < -15) return -1;
  const i32 column = x / plot_size, row = z / plot_size;
  // The column needs its own check: with a width of 64, column 64 of row 2 would give place 128 +
  // 64 = 192, which is the start of row 3.
  if (column >= width || row >= height) return -1;
  const zq::MapPlot* const plot = base::find_at(plots, static_cast<std::size_t>(row * width + column));
  return plot ? (plot->max_height + plot->min_height) / 2 : -1;
}

namespace {
bool pay(f32& store, f32& paid, f32 amount) {
  // Written as a negated comparison so that a NaN amount is refused as well. An amount equal to
  // the store is allowed and empties it.
  if (!(amount <= store)) return false;
  store -= amount;
  paid += amount;
  return true;
}
}  // namespace

bool player_pay_energy(zq::Player& player, f32& paid, f32 amount) { return pay(player.energy, paid, amount); }
// Not called by the engine.
bool player_pay_metal(zq::Player& player, f32& paid, f32 amount) { return pay(player.metal, paid, amount); }

bool player_pay_resources(zq::Player& player, f32& paid_energy, f32& paid_metal, f32 energy, f32 metal) {
  // Both stores are checked before either is touched, so a player short of metal doesn't lose the
  // energy.
  if (!(energy <= player.energy) || !(metal <= player.metal)) return false;
  pay(player.energy, paid_energy, energy);
  pay(player.metal, paid_metal, metal);
  return true;
}

}  // namespace zq::sim::unit_spawn
