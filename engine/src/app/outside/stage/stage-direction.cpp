/*
 * Carries out stage lines on the running match: they place units, gather them in named groups and
 * give the groups orders. An action is looked up in a table by run_stage_direction; a line for a
 * later tick is kept by take_stage_tick and run by run_due_stage_lines when the clock has come
 * that far. All of this shares the StageState, with its current group, members and timed lines. A
 * match needs begin_stage_state first, which drops the state of the one before.
 */
#include "app/outside/stage/stage-direction.h"

#include <algorithm>
#include <cstdio>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/placing/build-facing.h"
#include "app/match/setup/match-content.h"
#include "base/enum-rows.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;

// Rounds down, also below zero: 98304, which is 1.5, gives 1, and -98304 gives -2.
constexpr i32 whole(i32 fixed) { return fixed >> 16; }
// Fits for values from -32768 to 32767; beyond that the product overflows.
constexpr i32 fixed(i32 value) { return value * 65536; }

// Its members that are still who they were.
std::vector<u16> units_of(const StageCall& call, const std::string& group) {
  const StageState& stage = stage_state(call.runtime);
  const auto found = stage.groups.find(group);
  // The code after each call.fail counts on its not returning; here found would be the end. A
  // group that is known but has lost all its members is no failure and gives an empty list.
  if (found == stage.groups.end()) call.fail(": no unit joined the group " + group);
  std::vector<u16> units;
  const World& world = call.runtime.match->world;
  for (const StageState::Member& member : found->second) {
    const Unit& unit = world.units[member.unit];
    // The index alone is not enough, as another unit may have taken the slot since. Type and
    // player must also match what was noted on joining.
    if (unit.type_index == member.type && unit.player_id == member.player && lives(unit)) units.push_back(member.unit);
  }
  return units;
}

void join_stage_group(Runtime& runtime, u16 unit) {
  StageState& stage = stage_state(runtime);
  // A new unit can have the slot of a dead one. The old entry is removed from every group, or the
  // newcomer could pass for the dead member.
  for (auto& [name, members] : stage.groups)
    std::erase_if(members, [unit](const StageState::Member& member) { return member.unit == unit; });
  if (stage.current_group.empty()) return;
  const Unit& record = runtime.match->world.units[unit];
  stage.groups[stage.current_group].push_back({unit, record.type_index, record.player_id});
}

void choose_group(const StageCall& call, const std::string&) {
  std::string& group = stage_state(call.runtime).current_group;
  // Without a word the read fails and leaves the old name, hence the clearing. Units placed from
  // then on join no group.
  if (!(call.arguments >> group)) group.clear();
  std::printf("stage: group %s\n", group.empty() ? "(none)" : group.c_str());
}

void place(const StageCall& call, const std::string&) {
  constexpr base::EnumRow<BuildFacing, std::string_view> facings[] = {{BuildFacing::south, "south"},
                                                                      {BuildFacing::east, "east"},
                                                                      {BuildFacing::north, "north"},
                                                                      {BuildFacing::west, "west"}};
  static_assert(base::rows_in_order(facings));
  i32 player = 0, x = 0, z = 0;
  std::string type, facing{facings[0].said};
  call.read(": place takes PLAYER TYPE X Z [FACING]", player, type, x, z);
  if (std::string word; call.arguments >> word) facing = word;
  const auto turned = base::value_of(facings, facing);
  if (!turned) call.fail(": a place line faces south, east, north or west, not " + facing);
  const u16 kind = stage_type(call, type);
  // Comes before the player is narrowed to u8 below, so that a number such as 256 fails here and
  // does not turn into 0.
  check_stage_player(call, player);
  const World& world = call.runtime.match->world;
  if (x < 0 || z < 0 || x >= world.map_width || z >= world.map_height)
    call.fail(": " + std::to_string(x) + "," + std::to_string(z) + " is off the map");
  spawn_stage_unit(call, {static_cast<u8>(player), kind, {x, z}, static_cast<u8>(*turned)}, type);
}

// The group keeps its shape: its middle goes to the point.
void travel(const StageCall& call, const std::string& action) {
  std::string group;
  i32 x = 0, z = 0;
  call.read((": " + action + " takes GROUP X Z").c_str(), group, x, z);
  std::vector<u16> units = units_of(call, group);
  Match& match = *call.runtime.match;
  // Units that cannot move are taken out first, or they would pull the middle towards themselves.
  std::erase_if(units, [&match](u16 unit) { return !takes_move_order(match, unit); });
  i64 middle_x = 0, middle_z = 0;
  for (const u16 unit : units) {
    middle_x += whole(match.world.units[unit].x);
    middle_z += whole(match.world.units[unit].z);
  }
  const i64 count = std::max<i64>(static_cast<i64>(units.size()), 1);
  for (const u16 unit : units) {
    const Unit& record = match.world.units[unit];
    // Each unit keeps its distance from the middle: units at 100 and 140 sent to 500 go to 480 and
    // 520. Sent to 10 they would go to -10 and 30, and the clamp makes the first 0, so the shape
    // gives way at the edge of the map.
    const auto beside = [count](i32 target, i32 own, i64 sum, i32 length) {
      return static_cast<i32>(std::clamp<i64>(target + whole(own) - sum / count, 0, length - 1));
    };
    const MapPoint at{beside(x, record.x, middle_x, match.world.map_width),
                      beside(z, record.z, middle_z, match.world.map_height)};
    const FixedVec3 point = stage_ground_point(call.runtime, at);
    action == "patrol" ? issue_patrol(match, unit, point, false) : issue_ground_move(match, unit, point, false);
  }
  std::printf("stage: %s %s: %zu units to %d,%d\n", action.c_str(), group.c_str(), units.size(), x, z);
}

void attack(const StageCall& call, const std::string&) {
  std::string group, targets;
  call.read(": attack takes GROUP TARGETS", group, targets);
  const std::vector<u16> units = units_of(call, group), aims = units_of(call, targets);
  Match& match = *call.runtime.match;
  std::size_t accepted = 0;
  for (const u16 unit : units) {
    const auto distance = [&](u16 other) {
      const Unit &from = match.world.units[unit], &to = match.world.units[other];
      const i64 dx = whole(from.x) - whole(to.x), dz = whole(from.z) - whole(to.z);
      // The square is enough for a comparison and needs no root. It is computed in 64 bits, where
      // the square of a long distance has room.
      return dx * dx + dz * dz;
    };
    const auto nearest = std::ranges::min_element(aims, {}, distance);
    // With no living target the iterator is the end, and the first test keeps it from being read.
    // Only orders that were accepted are counted.
    accepted += nearest != aims.end() && issue_attack_command(match, unit, *nearest, false);
  }
  std::printf("stage: attack %s: %zu units on %s\n", group.c_str(), accepted, targets.c_str());
}

void attack_ground(const StageCall& call, const std::string&) {
  std::string group;
  i32 x = 0, z = 0;
  call.read(": attack-ground takes GROUP X Z", group, x, z);
  std::size_t accepted = 0;
  for (const u16 unit : units_of(call, group))
    accepted +=
        issue_attack_ground(*call.runtime.match, unit, stage_ground_point(call.runtime, {x, z}), false) != nullptr;
  std::printf("stage: attack-ground %s: %zu units at %d,%d\n", group.c_str(), accepted, x, z);
}

void change_state(const StageCall& call, const std::string& action) {
  std::string group;
  call.read((": " + action + " takes GROUP").c_str(), group);
  // The table sends just two actions here, so whatever is not "activate" means "deactivate".
  const char* order = action == "activate" ? "ACTIVATE" : "DEACTIVATE";
  std::size_t taken = 0;
  for (const u16 unit : units_of(call, group)) taken += give_state_order(call.runtime, unit, order, 0);
  std::printf("stage: %s %s: %zu units\n", action.c_str(), group.c_str(), taken);
}

void guard(const StageCall& call, const std::string&) {
  std::string group, guarded;
  call.read(": guard takes GROUP GUARDED", group, guarded);
  const std::vector<u16> units = units_of(call, group), aims = units_of(call, guarded);
  std::size_t count = 0;
  for (const u16 unit : units) {
    // All guard the first living member of the other group. That member is passed over, so a group
    // told to guard itself gathers around its first unit.
    if (aims.empty() || unit == aims.front()) continue;
    issue_guard(*call.runtime.match, unit, aims.front(), false);
    ++count;
  }
  std::printf("stage: guard %s: %zu units on %s\n", group.c_str(), count, guarded.c_str());
}

// A function that serves two names tells them apart by the action that it is given.
constexpr struct {
  std::string_view name;
  void (*run)(const StageCall& call, const std::string& action);
} directions[] = {
    {"group", choose_group},    {"place", place},
    {"move", travel},           {"patrol", travel},
    {"attack", attack},         {"attack-ground", attack_ground},
    {"activate", change_state}, {"deactivate", change_state},
    {"guard", guard},
};

}  // namespace

StageState& stage_state(Runtime& runtime) { return runtime.stage.make(); }

void begin_stage_state(Runtime& runtime) {
  // Nothing of an earlier match may stay: its groups and timed lines name units and ticks of that
  // match.
  runtime.stage.reset();
  StageState& stage = stage_state(runtime);
  stage.destruction = begin_destruction_observation(runtime);
  const World& world = runtime.match->world;
  for (u32 i = 1; i < world.unit_count; ++i) {
    const Unit& unit = world.units[i];
    if (!unit.type_index || !lives(unit) || unit.player_id >= stage.starts.size()) continue;
    auto& start = stage.starts[unit.player_id];
    // The first living unit in the order of the indices sets its player's start; later ones do not
    // change it.
    if (!start) start = MapPoint{whole(unit.x), whole(unit.z)};
  }
}

bool take_stage_tick(const StageCall& call, const StageLine& line, std::string& action) {
  constexpr const char* usage = ": at takes TICK ACTION";
  i64 tick = 0;
  call.read(usage, tick);
  // Checked in 64 bits, before the casts to u32 below could wrap the number.
  if (tick < 0 || tick > UINT32_MAX) call.fail(usage);
  // False means that the line was put aside, and the action is then not read. A tick equal to the
  // clock's is already due.
  if (match_clock(call.runtime).timing.tick < tick) {
    auto& timed = stage_state(call.runtime).timed;
    // Goes behind lines of the same tick, so these run in the order in which they were given.
    const auto after = std::ranges::upper_bound(timed, static_cast<u32>(tick), {}, &StageState::TimedLine::tick);
    timed.insert(after, {static_cast<u32>(tick), line});
    return false;
  }
  call.read(usage, action);
  return true;
}

void run_due_stage_lines(Runtime& runtime) {
  // Asked first because stage_state would create a state where there is none.
  if (!runtime.stage) return;
  auto& timed = stage_state(runtime).timed;
  const u32 tick = match_clock(runtime).timing.tick;
  const auto later = std::ranges::upper_bound(timed, tick, {}, &StageState::TimedLine::tick);
  if (later == timed.begin()) return;
  // The due lines are moved out and erased before they run: a line that runs may put a new one
  // into timed, which would make the iterators invalid.
  std::vector<StageLine> due;
  for (auto line = timed.begin(); line != later; ++line) due.push_back(std::move(line->line));
  timed.erase(timed.begin(), later);
  std::printf("stage: tick %u\n", tick);
  run_stage_lines(runtime, due);
}

bool run_stage_direction(const StageCall& call, const std::string& action) {
  const auto* direction = std::ranges::find(directions, action, [](const auto& known) { return known.name; });
  if (direction == std::end(directions)) return false;
  direction->run(call, action);
  return true;
}

u16 stage_type(const StageCall& call, const std::string& name) {
  // Index 0 stands for a name that was not found.
  const u16 type = sim::unit_spawn::find_type_index(match_content(call.runtime).type_names, name);
  if (!type) call.fail(": the game has no type " + name);
  return type;
}

void check_stage_player(const StageCall& call, i32 player) {
  const World& world = call.runtime.match->world;
  // The range is tested before the player is used as an index.
  if (player < 0 || player >= static_cast<i32>(player_count) || !world.players[player].active)
    call.fail(": player " + std::to_string(player) + " is not playing");
}

FixedVec3 stage_ground_point(Runtime& runtime, MapPoint at) {
  // The y of a map point is the z of the world. The terrain height comes in whole units and is
  // made fixed like the rest.
  const i32 x = fixed(at.x), z = fixed(at.y);
  return {x, fixed(runtime.match->sample_terrain_height(x, z)), z};
}

void spawn_stage_unit(const StageCall& call, const StageUnit& unit, const std::string& type_name) {
  const FixedVec3 position = stage_ground_point(call.runtime, unit.at);
  const sim::unit_spawn::Request request{
      .player = unit.player, .type = unit.type, .place = position, .finished = 1, .quarter_turns = unit.quarter_turns};
  const auto* made = call.runtime.match->create(request);
  if (!made) call.fail(": " + type_name + " could not be placed");
  stage_state(call.runtime).current_unit = made->index;
  join_stage_group(call.runtime, made->index);
  // Each unit placed in this group becomes the one whose end is awaited, in place of the one
  // before.
  if (stage_state(call.runtime).current_group == "VICTIM") observe_victim(call.runtime, made->index);
  std::printf("stage: unit %u %s of player %d at %d,%d\n", made->index, type_name.c_str(), unit.player, unit.at.x,
              unit.at.y);
}

}  // namespace zq::app
