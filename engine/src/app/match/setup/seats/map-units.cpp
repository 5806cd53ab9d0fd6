/*
 * Gives the players of a match the units that its map lists, some at the start and some at a later
 * tick. begin_map_units decides whether the match has them at all and sorts the timed ones.
 * Placing a seat then records whose each start position is, and the timed steps look that up to
 * find an owner. All of them share one state in the runtime, and where it is inactive the seats
 * get ordinary commanders instead.
 */
#include "app/match/setup/seats/map-units.h"

#include <algorithm>
#include <cstdio>
#include <span>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/mission-units.h"

namespace zq::app {

namespace mission_units = sim::mission_units;
using data::campaign::MissionUnit;
using mission_units::MapUnitPick;
using sim::match_runtime::MissionUnitBinding;

// Rebuilt for each match. Only next_timed moves during play; it never goes back, so a timed unit
// is handled once.
struct MapUnits {
  bool active = false;
  StartPositions start_owners{};  // by start position: whose it is, -1 nobody's
  i32 neutral_host = -1;          // leads what belongs to nobody
  mission_units::ScriptPoint script_point;
  std::vector<i32> timed;  // places in the map's list, the next to come first
  std::size_t next_timed = 0;
};

namespace {

std::span<const MissionUnit> units_of_map(Runtime& runtime) {
  const auto* map = match_map_context(runtime);
  return map ? std::span{map->units} : std::span<const MissionUnit>{};
}

bool plays(const World& world, u32 seat) {
  const Player& player = world.players[seat];
  // Setup indices count from 1. An index of 0 wraps to a huge number, fails the range check and so
  // counts as not watching.
  const u32 setup = player.setup_index - 1;
  const bool watches = setup < std::size(world.setups) && (world.setups[setup].options & setup_option::watching);
  return player.active != 0 && player.controller != zq::controller::none && !watches;
}

// A remote player's units come from its own machine.
bool takes_units(const World& world, u32 seat) {
  return plays(world, seat) && world.players[seat].controller != zq::controller::remote;
}

// The start position becomes the seat's. Answers what the map places there.
std::vector<MapUnitPick> take_start(Runtime& runtime, u8 seat, const StartPositions& starts) {
  MapUnits& state = runtime.map_units.make();
  const World& world = runtime.match->world;
  const auto units = units_of_map(runtime);
  const i32 start = starts[seat];
  // What belongs to nobody goes to the seat with the highest start position, if a computer plays
  // there. With starts 0, 2 and 1 that is the second seat, which is why let_a_computer_start_last
  // has to come before this.
  const bool neutral = mission_units::has_neutral_map_units(units) && start == std::ranges::max(starts) &&
                       plays(world, seat) && world.players[seat].controller == controller::computer;
  if (neutral) state.neutral_host = seat;
  if (start >= 0 && start < static_cast<i32>(player_count)) state.start_owners[static_cast<u32>(start)] = seat;
  // The owner and the neutral host are noted before this return, so that timed units of a remote
  // seat are known to be its own and are not made here.
  if (!takes_units(world, seat)) return {};
  std::vector<MapUnitPick> picks(units.size());
  // The list has room for every unit of the map and is then cut to the number picked.
  picks.resize(pick_start_map_units(units, static_cast<u8>(start), neutral, world.sides, picks));
  return picks;
}

}  // namespace

void begin_map_units(Runtime& runtime) {
  // The last match's state goes first, so that each early return below leaves none behind.
  runtime.map_units.reset();
  const auto* profile = mod_profile(runtime);
  if (!profile || !profile->match_rules.setup_map_scripted_units.on || campaign_state(runtime).session_active) return;
  const auto units = units_of_map(runtime);
  if (!runtime.match || units.empty()) return;
  MapUnits& state = runtime.map_units.make();
  state.active = true;
  state.start_owners.fill(-1);
  if (!profile->match_rules.setup_map_scripted_units.timed_spawns) return;
  state.timed.resize(units.size());
  // Sized for all units, then cut to those that are timed.
  state.timed.resize(mission_units::order_timed_map_units(units, state.timed));
}

void let_a_computer_start_last(Runtime& runtime, StartPositions& starts) {
  const MapUnits* const state = runtime.map_units.get();
  if (!state || !state->active || !mission_units::has_neutral_map_units(units_of_map(runtime))) return;
  std::array<u8, player_count> controllers;
  for (u32 i = 0; i < player_count; ++i) controllers[i] = runtime.match->world.players[i].controller;
  i32 of_nobody = -1;
  // The call also reports who leads nobody's units, but that is dropped: take_start works it out
  // again from the final positions.
  mission_units::move_computer_last(starts, controllers, of_nobody);
}

void resume_map_units(Runtime& runtime, const StartPositions& starts) {
  begin_map_units(runtime);
  MapUnits& state = runtime.map_units.make();
  if (!state.active) return;
  for (u8 seat = 0; seat < player_count; ++seat) {
    // Called only for what it notes about owners and the neutral host. The picks are ignored,
    // since the saved game already holds those units.
    if (starts[seat] >= 0) take_start(runtime, seat, starts);
  }
  const auto units = units_of_map(runtime);
  const auto tick = static_cast<u32>(runtime.match->world.game_tick);
  // The list is in order of coming, so the first unit not yet due is where play goes on. If all
  // are due this is the end of the list, and nothing more comes.
  const auto coming = std::ranges::find_if_not(
      state.timed, [&](i32 unit) { return mission_units::timed_map_unit_due(units[static_cast<u32>(unit)], tick); });
  state.next_timed = static_cast<std::size_t>(coming - state.timed.begin());
}

bool place_map_units(Runtime& runtime, u8 seat, const StartPositions& starts) {
  MapUnits& state = runtime.map_units.make();
  if (!state.active) return false;
  const std::vector<MapUnitPick> picks = take_start(runtime, seat, starts);
  if (picks.empty()) return false;
  const auto units = units_of_map(runtime);
  World& world = runtime.match->world;
  MissionUnitBinding binding{*runtime.match, {}};
  const mission_units::Hooks hooks = mission_unit_hooks(binding);
  // Indexed like the map's own list, not like the picks, so that scripts can match a unit to its
  // entry. Entries not picked or not created stay null.
  std::vector<Unit*> created(units.size());
  const Unit* leader = nullptr;  // a commander, if there is one
  for (const MapUnitPick& pick : picks) {
    const bool has_slot = pick.slot != 0 && pick.slot < world.units_per_player;
    // With a first unit of 501, a pick for slot 3 goes to 504. A pick without a slot, or with one
    // past the player's share, passes 0.
    const auto slot = static_cast<u16>(has_slot ? world.players[seat].first_unit + pick.slot : 0);
    const auto place = static_cast<std::size_t>(pick.index);
    created[place] = create_map_unit(world, units[place], seat, slot, hooks);
    // The first unit created leads until one with a slot replaces it; among several with slots the
    // last wins.
    if (created[place] && (!leader || pick.slot != 0)) leader = created[place];
  }
  // Scripts wait until all picks have been tried, since they are handed the whole table of created
  // units.
  run_map_unit_scripts(units, {units.data(), created.data(), static_cast<u32>(created.size())}, state.script_point,
                       hooks);
  if (!binding.report.empty()) std::fprintf(stderr, "map units: %s\n", binding.report.c_str());
  if (leader && seat == world.local_player) center_camera_on_unit(runtime, leader->index);
  // False also when nothing could be created, so the caller still starts a commander.
  return leader != nullptr;
}

void step_timed_map_units(Runtime& runtime) {
  MapUnits* const state = runtime.map_units.get();
  if (!state || state->next_timed >= state->timed.size()) return;
  const auto units = units_of_map(runtime);
  World& world = runtime.match->world;
  MissionUnitBinding binding{*runtime.match, {}};
  for (; state->next_timed < state->timed.size(); ++state->next_timed) {
    const MissionUnit& unit = units[static_cast<u32>(state->timed[state->next_timed])];
    // The place is kept, so this unit is tried again at the next call. Those behind it come no
    // earlier and need no look.
    if (!mission_units::timed_map_unit_due(unit, static_cast<u32>(world.game_tick))) return;
    const i32 seat = mission_units::timed_map_unit_player(unit, state->start_owners, state->neutral_host);
    // Passed over for good: the loop moves on, and the unit won't come later even if the seat
    // changes.
    if (seat < 0 || !takes_units(world, static_cast<u32>(seat))) continue;
    create_map_unit(world, unit, static_cast<u8>(seat), 0, mission_unit_hooks(binding));
  }
}

}  // namespace zq::app
