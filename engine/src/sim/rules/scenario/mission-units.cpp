// Mission units: placing them, and which of them a player gets.
#include "sim/rules/scenario/mission-units.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <new>
#include <utility>
#include <vector>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/campaigns/mission-records.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/rules/features/feature-plots.h"

namespace zq::sim::mission_units {

namespace {

// Places the units a map lists and lets scripts start or end them. In a campaign
// `create_mission_units` makes the whole list first and then runs the scripts, which may refer to
// any unit made. For a skirmish the functions only choose: they fill tables of indices for units
// present at the start and for timed ones, and `create_map_unit` makes a single unit. The world is
// changed mainly through `Hooks`. Players are numbered from 1 in the map's records and from 0
// elsewhere.
constexpr u8 immunity = 0x80;  // of a mission unit's `unit_flags`
constexpr auto killed_by_script = static_cast<u8>(match_runtime::DeathKind::killed_by_script);

void report_player(const Hooks& hooks, const MissionUnit& unit) {
  char text[192];
  std::snprintf(text, sizeof text, "Player number %d invalid for unit %s", unit.player, unit.unit_name.c_str());
  hooks.report(hooks.user, text);
}

i16 health_of(const MissionUnit& unit, const UnitDef& type) {
  // Multiplies before dividing, or any share below 100 percent would become 0: 50 percent of 300
  // is 15000 / 100 = 150.
  return static_cast<i16>(unit.health_percent * static_cast<i32>(type.max_damage) / 100);
}

Unit* create(World& world, const MissionUnit& from, const Hooks& hooks) {
  const UnitDef* const def = hooks.find_definition(hooks.user, from.unit_name.c_str());
  if (!def) return nullptr;
  const u8 player = static_cast<u8>(from.player - 1);
  if (!hooks.player_record(hooks.user, player)) {
    report_player(hooks, from);
    return nullptr;
  }
  FixedVec3 position{from.x, from.y, from.z};
  // Takes the position by reference and may change it, so it has to come before the unit is made.
  hooks.fit_position(hooks.user, *def, position);
  Unit* const unit = hooks.create_unit(hooks.user, player, def->type_id, position, true, 1, 0);
  if (!unit) return nullptr;
  // The bit is cleared and then set from the record, so whatever `create_unit` left there does not
  // count.
  unit->state_flags =
      (unit->state_flags & ~unit_state::withheld) | (from.unit_flags & immunity ? unit_state::withheld : 0);
  // Health follows the definition the finished unit has in the world; the one found by name serves
  // only if there is none.
  const UnitDef* const own = definition_of(world, *unit);
  unit->health = health_of(from, own ? *own : *def);
  unit->heading = static_cast<u16>(from.angle);
  return unit;
}

// The place of the greatest start position among the players of one kind, or none.
i32 last_start(std::span<const i32, player_count> positions, std::span<const u8, player_count> controllers, u8 kind) {
  i32 found = -1;
  for (i32 p = 0; p < static_cast<i32>(player_count); ++p) {
    const auto at = static_cast<std::size_t>(p);
    // A negative position means the player has no start and is passed over.
    if (controllers[at] != kind || positions[at] < 0) continue;
    // Strictly greater, so of two equal positions the earlier player is kept.
    if (found < 0 || positions[at] > positions[static_cast<std::size_t>(found)]) found = p;
  }
  return found;
}

}  // namespace

// --- Campaigns ---

bool create_mission_units(World& world, std::span<const MissionUnit> units, const Hooks& hooks) {
  if (units.empty()) {
    // A map without mission units is no failure: the scenario is switched off and the answer is
    // true.
    hooks.disable_scenario(hooks.user);
    return true;
  }
  // The trailing parentheses start every entry at null, and `nothrow` turns a lack of memory into
  // the false answer below.
  const std::unique_ptr<Unit*[]> created(new (std::nothrow) Unit*[units.size()]());
  if (!created) return false;
  // Units that could not be made stay in the table as null, so its index always matches that of
  // `units`. Scripts wait until it is full, because one may name a unit further down the list.
  for (std::size_t i = 0; i < units.size(); ++i) created[i] = create(world, units[i], hooks);
  // One point for the whole list; a unit whose script gives no coordinates continues from the
  // previous script's.
  ScriptPoint point;
  run_map_unit_scripts(units, {units.data(), created.get(), static_cast<u32>(units.size())}, point, hooks);
  return true;
}

void run_map_unit_scripts(std::span<const MissionUnit> units, const CreatedUnits& created, ScriptPoint& point,
                          const Hooks& hooks) {
  for (std::size_t i = 0; i < std::min<std::size_t>(units.size(), created.count); ++i) {
    if (!created.created[i] || units[i].initial_mission.empty()) continue;
    run_unit_script(*created.created[i], units[i].initial_mission.c_str(), created, point, hooks);
  }
}

// --- Skirmishes ---

Unit* create_map_unit(World& world, const MissionUnit& unit, u8 player, u16 slot, const Hooks& hooks) {
  if (unit.unit_name.empty()) return nullptr;
  const std::span defs(world.unit_defs, world.unit_def_count);
  const auto def =
      std::find_if(defs.begin(), defs.end(), [&](const UnitDef& d) { return unit.unit_name == d.unit_name; });
  if (def == defs.end()) return nullptr;
  FixedVec3 position{unit.x, unit.y, unit.z};
  const i32 column = plot_of(unit.x), row = plot_of(unit.z);
  if (feature_runtime::in_map(world, column, row)) {
    // Stands the unit on its plot, with the height in 16.16 fixed point: 5 becomes 327680. Off the
    // map it keeps the record's own y.
    position.y = world.plots[row * world.width_cells + column].height * 65536;
  }
  // The place in the table serves as the type id, so it relies on definitions being stored in id
  // order.
  return hooks.create_unit(hooks.user, player, static_cast<u16>(def - defs.begin()), position, true, 1, slot);
}

u32 pick_start_map_units(std::span<const MissionUnit> units, u8 player, bool neutral, std::span<const SideDef> sides,
                         std::span<MapUnitPick> picks) {
  constexpr i32 first_commander_slot = 90;
  // Player 0 owns the units marked 1.
  const u8 owner = neutral ? neutral_owner : static_cast<u8>(player + 1);
  u32 count = 0;
  for (const MissionUnit& unit : units) {
    // Units with a countdown are left to `order_timed_map_units`, so none is picked by both.
    if (unit.creation_countdown > 0 || unit.player != owner) continue;
    const bool commander =
        std::any_of(sides.begin(), sides.end(), [&](const SideDef& side) { return unit.unit_name == side.commander; });
    // Found from the address, which works only while `unit` is a reference into the span and not a
    // copy.
    const auto index = static_cast<i32>(&unit - units.data());
    // A commander gets a fixed slot from its index, so index 3 gives 93. Others get 0.
    picks[count++] = {index, static_cast<u16>(commander ? first_commander_slot + index : 0)};
  }
  return count;
}

u32 order_timed_map_units(std::span<const MissionUnit> units, std::span<i32> indices) {
  u32 count = 0;
  for (const MissionUnit& unit : units) {
    const bool timed = !unit.unit_name.empty() && unit.creation_countdown > 0;
    if (timed) indices[count++] = static_cast<i32>(&unit - units.data());
  }
  // Sorts only the filled part. Units with equal countdowns keep the order of the map.
  std::stable_sort(indices.begin(), indices.begin() + count, [&](i32 a, i32 b) {
    return units[static_cast<std::size_t>(a)].creation_countdown <
           units[static_cast<std::size_t>(b)].creation_countdown;
  });
  return count;
}

bool timed_map_unit_due(const MissionUnit& unit, u32 tick) {
  // The countdown is in seconds and the ticks are rounded down, so a countdown of 5 is due from
  // tick 5 * `ticks_a_second` on.
  return unit.creation_countdown <= static_cast<i32>(tick / ticks_a_second);
}

i32 timed_map_unit_player(const MissionUnit& unit, std::span<const i32, player_count> player_map, i32 player) {
  if (unit.player == neutral_owner) return player;
  // A record's player of 0 wraps to a huge index here, lies outside the map and yields the
  // fallback.
  const i32 mapped = base::at_or(player_map, unit.player - 1u, -1);
  // A unit mapped to `player` itself also gives -1; only neutral units are given to that player.
  return mapped >= static_cast<i32>(player_count) || mapped == player ? -1 : mapped;
}

// Not called by the engine.
u8 map_unit_owner(const MissionUnit& unit) { return unit.player; }

bool has_neutral_map_units(std::span<const MissionUnit> units) {
  return std::any_of(units.begin(), units.end(), [](const MissionUnit& unit) { return unit.player == neutral_owner; });
}

i32 move_computer_last(std::span<i32, player_count> start_positions, std::span<const u8, player_count> controllers,
                       i32& current) {
  const i32 human = last_start(start_positions, controllers, controller::human);
  const i32 computer = last_start(start_positions, controllers, controller::computer);
  if (computer < 0) return -1;
  i32& low = start_positions[static_cast<std::size_t>(computer)];
  // Nothing is moved without a human, or when the computer already stands last.
  if (human < 0 || low >= start_positions[static_cast<std::size_t>(human)]) return low;
  i32& high = start_positions[static_cast<std::size_t>(human)];
  // Has to come before the swap, since `low` and `high` refer into the array. With the human at 3,
  // the computer at 1 and `current` 3, `current` becomes 1 and the two positions trade places.
  current = current == high ? low : high;
  std::swap(low, high);
  return human;
}

// --- Scripted ends ---

void kill_units_of_type(World& world, u16 type, const Hooks& hooks) {
  // Type 0 marks an entry without a unit, as in `kill_all_units`, so it must not match.
  if (type == 0) return;
  for (Unit& unit : std::span(world.units, world.unit_count)) {
    if (unit.type_index == type) hooks.kill(hooks.user, unit, killed_by_script);
  }
}

void kill_all_units(World& world, const Hooks& hooks) {
  for (Unit& unit : std::span(world.units, world.unit_count)) {
    if (unit.type_index != 0) hooks.kill(hooks.user, unit, killed_by_script);
  }
}

}  // namespace zq::sim::mission_units
