// Starts: who begins where, what a map brings along, and how players of several machines win, lose and watch.
#include <array>

#include "data/campaigns/mission-records.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/units/mission-units.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::test {
namespace {

namespace mission_units = sim::mission_units;
using data::campaign::MissionUnit;

// Answers what start_player asks of its host and notes what it is told. The first number of a note
// tells the calls apart: 1 for a missing start position, 2 for the camera. It keeps a reference,
// so the field must outlive it.
struct Starts final : sim::unit_spawn::StartHost {
  explicit Starts(Field& battle) : field(battle) {}
  u16 commander_type_for_side(u8 side) override { return field.type(side == 0 ? "ARMCOM" : "CORCOM"); }
  void report_missing_start_position(i32 number) override { field.note({1, number}); }
  void set_camera_position(i32 x, i32 z, u32 flags) override { field.note({2, x, z, flags}); }
  Field& field;
};

void place_players(Field& f) {
  Starts host(f);
  const sim::unit_spawn::StartMarker markers[] = {{1, 1, 700, 800}, {0, 2, 0, 0}, {1, 2, 1300, 1200}};
  f.match.start_player(0, {0, 1, 3000, 100}, markers, 1, 640, 480, host);
  f.match.start_player(1, {1, 0, 0, 2500}, markers, 2, 640, 480, host);
  f.match.start_player(1, {1, 0, 0, 0}, markers, 7, 640, 480, host);
  begin_commander_placement(f.match);
  // Values in braces are worked out from left to right, so the place with the negative x is tried
  // before the second one, and the results are noted in that order.
  f.note({place_commander(f.match, -5, 700), place_commander(f.match, 760, 840)});
  finish_commander_placement(f.match);
}

std::vector<MissionUnit> map_units() {
  const struct {
    const char* type;
    i32 x, z;
    u8 player;
    i32 countdown;
  } rows[] = {{"ARMSOLAR", 600, 600, 1, 0},  {"CORAK", 1200, 900, 2, 0}, {"ARMCOM", 640, 700, 1, 0},
              {"FXCTANK", 900, 1000, 11, 0}, {"ARMPW", 800, 640, 1, 3},  {"CORFAV", 1240, 640, 2, 2}};
  std::vector<MissionUnit> units;
  for (const auto& row : rows) {
    MissionUnit& unit = units.emplace_back();
    unit.unit_name = row.type;
    // Positions are in 16.16 fixed point: 600 becomes 39321600.
    unit.x = row.x * 65536, unit.z = row.z * 65536;
    unit.player = row.player;
    unit.creation_countdown = row.countdown;
    // The new unit is already counted in size, so the first gets 40 + 10 = 50 percent and the
    // sixth 100.
    unit.health_percent = static_cast<i16>(40 + 10 * units.size());
  }
  return units;
}

// Runs at each tick: units of the start are made at tick 0, timed ones when they fall due, and the
// order of seats is tried out every time.
void bring_map_units(Field& f, u32 tick) {
  // Built once and kept, since the indices in the picks and notes refer to this list.
  static const std::vector<MissionUnit> units = map_units();
  sim::match_runtime::MissionUnitBinding binding{f.match, {}};
  const mission_units::Hooks hooks = mission_unit_hooks(binding);
  World& world = f.match.world;
  if (tick == 0) {
    // Room for each row of map_units; another row there needs another place here and in timed
    // below.
    std::array<mission_units::MapUnitPick, 6> picks;
    for (const u8 player : {0, 1}) {
      const u32 count =
          mission_units::pick_start_map_units(units, player, player == 1, std::span(world.sides, 2), picks);
      for (const auto& pick : std::span(picks).first(count)) {
        f.note({pick.index, pick.slot});
        const MissionUnit& unit = units[static_cast<std::size_t>(pick.index)];
        const zq::Unit* const made = mission_units::create_map_unit(world, unit, player, pick.slot % 50, hooks);
        // A unit that could not be made is noted as 0.
        f.note({made ? made->index : 0, mission_units::map_unit_owner(unit)});
      }
    }
    f.note({mission_units::has_neutral_map_units(units)});
  }
  std::array<i32, 6> timed{};
  const u32 count = mission_units::order_timed_map_units(units, timed);
  std::array<i32, player_count> seats{0, 1, -1, -1, -1, -1, -1, -1, -1, -1};
  for (const i32 index : std::span(timed).first(count)) {
    const MissionUnit& unit = units[static_cast<std::size_t>(index)];
    // Due now but not yet at the tick before: this picks the one tick at which the unit is made,
    // so that it is not made again later.
    if (!mission_units::timed_map_unit_due(unit, tick) || mission_units::timed_map_unit_due(unit, tick - 1)) continue;
    const i32 player = mission_units::timed_map_unit_player(unit, seats, 0);
    f.note({index, player});
    // A negative player means nobody takes the unit; it is noted but not made.
    if (player >= 0) mission_units::create_map_unit(world, unit, static_cast<u8>(player), 0, hooks);
  }
  if (tick == 200) mission_units::kill_units_of_type(world, f.type("ARMSOLAR"), hooks);
  i32 current = 0;
  std::array<u8, player_count> controllers{controller::human, controller::human, controller::human};
  // The computer moves to the next seat every three ticks while the first entry of seats changes
  // at each tick, so nine ticks go through all nine pairings. At tick 4 both are 1.
  controllers[tick / 3 % 3] = controller::computer;
  seats = {static_cast<i32>(tick % 3), 1, 2, -1, -1, -1, -1, -1, -1, -1};
  // The call stands first in the braces and so runs before current and the seats are read; the
  // note shows them as the call leaves them.
  f.note({mission_units::move_computer_last(seats, controllers, current), current, seats[0], seats[1], seats[2]});
}

void begin(Field& f) {
  auto& match = f.match;
  name_commanders(match);
  match.contest->outcome_settings.multiplayer = true;
  // The lambda captures nothing and gets the field through the user pointer, so the field must
  // live as long as notices can come.
  match.listeners->watcher_hook = {&f, [](void* user, sim::match_runtime::WatchNotice notice) {
                                     static_cast<Field*>(user)->note({static_cast<i64>(notice)});
                                   }};
  match.world.setups[0].flags = setup_flag::host;
  for (PlayerSetupInfo& setup : std::span(match.world.setups).first(2)) {
    setup.options = setup_option::watchers_allowed | setup_option::cheats;
    setup.flags2 = setup_flag2::allied_victory;
  }
  match.land->lava_world = 1;  // nobody may land in it
  // Comes last, so that the players are placed with the settings above in force.
  place_players(f);
}

void note_outcome(Field& f) {
  const auto& match = f.match;
  f.note({match.contest->outcome, match.contest->outcome_state.countdown, match.contest->outcome_state.flags,
          match.world.setups[0].options, match.world.sight_rules, match.world.players[0].win_lose_tick});
}

void lose_all(Field& f, u8 player) {
  for (const zq::Unit& unit : f.match.state.units) {
    // Slots with type 0 hold no unit and may still carry an old player number.
    if (unit.type_index != 0 && unit.player_id == player) {
      kill_unit(f.match, unit.index, sim::match_runtime::DeathKind::left_wreck);
    }
  }
}

}  // namespace

void lose_and_watch(Field& f, u32 tick) {
  if (tick == 0) begin(f);
  bring_map_units(f, tick);
  // Noted before the events below, so what is done at tick 120 shows from the note of tick 121 on.
  note_outcome(f);
  if (tick == 120) lose_all(f, 0);
  if (tick == 360) choose_continue_watching(f.match, true);
  // Takes back the choice made at tick 360.
  if (tick == 400) choose_continue_watching(f.match, false);
}

void win_together(Field& f, u32 tick) {
  if (tick == 0) {
    begin(f);
    f.add(1, "CORAK", 1000, 1000);
  }
  note_outcome(f);
  // Allies share a victory only while each of them wants it.
  if (tick == 60 || tick == 90) f.match.world.players[0].allies[1] = f.match.world.players[1].allies[0] = tick == 60;
  // Both directions of the alliance are set before either player is followed up; in between, it
  // would be one-sided. The two are allied from tick 60 until tick 90.
  if (tick == 60 || tick == 90) follow_player_alliances(f.match, 0), follow_player_alliances(f.match, 1);
  // By now the alliance has been over for 60 ticks, so player 1 loses as an opponent.
  if (tick == 150) lose_all(f, 1);
}

}  // namespace zq::test
