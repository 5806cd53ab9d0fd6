// Orders that players seldom give: those of missions, and those that units give themselves.
#include <algorithm>
#include <cmath>

#include "data/campaigns/mission-records.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/mission-units.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;

// Builds small matches and plays out orders that come from mission scripts, from queues or from
// the units themselves. Each trial sets up its own Ground, puts units at spots drawn from the
// Place, gives orders, and then plays ticks until a condition holds or a time limit runs out. The
// answer is a bool turned into 1 or 0, and a trial with several stages returns 0 as soon as one
// fails. Orders act only while the ground is played, so what is arranged between two calls of play
// happens at one moment. The table near the end couples the trials with their names.
void hurt(Ground& ground, u16 unit) { ground.unit(unit).health /= 2; }

// The false makes the order take effect now and not behind others in the queue. Kinds that need no
// target, such as guard_no_move, leave it at 0, which stands for no unit.
void order(Ground& ground, u16 unit, u8 kind, u16 target = 0) {
  issue_order(*ground, unit, kind, false, target, nullptr, 0, 0);
}

// --- Units of missions ---

// It begins half destroyed, walks, waits, and is the player's from then on.
f64 mission_unit_follows_its_script(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 250);
  data::campaign::MissionUnit unit;
  unit.unit_name = "ARMPW";
  // The record holds positions in fixed point with 16 bits of fraction: a spot at 300 becomes 300
  // * 65536 = 19660800.
  unit.x = from.x * 65536, unit.z = from.z * 65536;
  unit.health_percent = static_cast<i16>(place.between(20, 80));
  // The script takes whole map units, unlike the position above. With a goal at 400, 300 it reads
  // "M 400 300, W 2, S", three steps worked off from left to right.
  unit.initial_mission = "M " + std::to_string(to.x) + ' ' + std::to_string(to.z) + ", W 2, S";
  EXPECT_TRUE(sim::match_runtime::create_mission_units(*ground, std::array{unit}));
  // No index comes back from the creation, so the trial relies on the first unit of a new ground
  // having index 1.
  const u16 runner = 1;
  ground.play(second);
  // Two points either way still count: 50 percent asked for and 48 found would pass.
  const bool damaged = std::abs(ground.unit(runner).health_percent - unit.health_percent) <= 2;
  const bool withheld = !selectable(*ground, runner);
  // Both flags were taken after one second, because the unit becomes selectable later and the
  // second check would then fail. The distance is read last, when the walk and the wait are over.
  return damaged && withheld && ground.play_until([&] { return selectable(*ground, runner); }, 30 * second) &&
         ground.distance(runner, to) < 24;
}

f64 destroys_itself_in_its_turn(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 100, 150);
  const u16 tank = ground.add(0, "ARMFLASH", from);
  issue_ground_move(*ground, tank, Ground::fixed(to), false);
  // The true puts this behind the move in the queue. If it replaced the move, the tank would not
  // get to its goal, and the next check would return 0.
  issue_order(*ground, tank, kinds::self_destruct_fg, true, 0, nullptr, 0, 0);
  if (!ground.play_until([&] { return ground.distance(tank, to) < 24; }, 20 * second)) return 0;
  return ground.play_until([&] { return !ground.alive(tank); }, 15 * second);
}

// --- Guarding ---

// One enemy after the other, without a step.
f64 guards_its_place(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 runner = ground.add(0, "ARMPW", at);
  order(ground, runner, kinds::guard_no_move);
  for (i32 i = 0; i < 3; ++i) {
    // The next enemy is set down only after the former has died, so the runner has to find a new
    // target three times from the same place.
    const u16 enemy = ground.add(1, "CORCK", to_the_side(place, at, 60, 140));
    ground.calm(enemy);
    if (!ground.play_until([&] { return !ground.alive(enemy); }, 60 * second)) return 0;
  }
  return ground.distance(runner, at) < 8;
}

// It passes the bomber again and again, breaks off, and comes back.
f64 brings_down_a_bomber(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 swift = ground.add(0, "FXAFIGH", at), bomber = ground.add(1, "FXCBOMB", to_the_side(place, at, 200, 300));
  issue_patrol(*ground, bomber, Ground::fixed(to_the_side(place, at, 200, 300)), false);
  ground.play(second);  // on the ground it would be refused
  issue_attack_command(*ground, swift, bomber, false);
  return ground.play_until([&] { return !ground.alive(bomber); }, 120 * second);
}

// --- Repairs ---

f64 swallow_repairs_on_patrol(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 tank = ground.add(0, "ARMFLASH", at), swallow = ground.add(0, "FXACONA", to_the_side(place, at, 120, 150));
  hurt(ground, tank);
  // The swallow gets no order to repair. The patrol leads to the tank's spot, and the mending has
  // to come from what it notices on its way.
  issue_patrol(*ground, swallow, Ground::fixed(at), false);
  return ground.play_until([&] { return ground.whole(tank); }, 120 * second);
}

// Nobody tells it to; it finds the pad by itself.
Trial goes_to_a_pad(const char* aircraft) {
  // The lambda copies only the pointer. That is enough here, as the table passes string literals,
  // which live as long as the program.
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    ground.add(0, "FXAPAD", at);
    const u16 unit = ground.add(0, aircraft, to_the_side(place, at, 200, 350));
    // Whole numbers are divided, so 250 would become 62.
    ground.unit(unit).health /= 4;
    // The patrol's end is 200 to 350 away from the pad, so the order itself does not lead there.
    issue_patrol(*ground, unit, Ground::fixed(to_the_side(place, at, 200, 350)), false);
    return ground.play_until([&] { return ground.whole(unit); }, 120 * second);
  };
}

// More than have room on it.
f64 bombers_share_a_pad(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 pad = ground.add(0, "FXAPAD", at);
  std::vector<u16> bombers;
  for (i32 i = 0; i < 5; ++i) {
    // Steps of 72 degrees spread the five evenly around the pad, at 0, 72, 144, 216 and 288, each
    // at a distance of its own.
    bombers.push_back(ground.add(0, "FXABOMB", Ground::away(at, place.between(150, 350), i * 72)));
    hurt(ground, bombers.back());
  }
  for (const u16 bomber : bombers) order(ground, bomber, kinds::vtol_landing, pad);
  const auto all_whole = [&] { return std::ranges::all_of(bombers, [&](u16 unit) { return ground.whole(unit); }); };
  ground.play(second);
  return ground.play_until(all_whole, 150 * second);
}

f64 waits_for_its_repair(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), to = to_the_side(place, at, 200, 300);
  const u16 swift = ground.add(0, "FXAFIGH", at), wright = ground.add(0, "FXAWRIT", to_the_side(place, at, 60, 100));
  hurt(ground, swift);
  // This must come first, since it replaces what the swift is doing, while the move below is
  // queued and begins only when the wait for repair has ended.
  order(ground, swift, kinds::vtol_get_repaired, wright);
  issue_ground_move(*ground, swift, Ground::fixed(to), true);
  issue_repair(*ground, wright, swift, false);
  // Leaving its place is the sign that the wait is over. The health is read right at that moment,
  // so a swift that goes off half repaired fails.
  if (!ground.play_until([&] { return ground.distance(swift, at) > near; }, 120 * second)) return 0;
  return ground.whole(swift) && ground.play_until([&] { return ground.distance(swift, to) < near; }, 30 * second);
}

f64 pad_repairs_a_neighbour(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 pad = ground.add(0, "FXAPAD", at), tank = ground.add(0, "ARMFLASH", to_the_side(place, at, 60, 80));
  hurt(ground, tank);
  ground.play(second);
  order(ground, pad, kinds::repair_unit_no_move, tank);
  return ground.play_until([&] { return ground.whole(tank); }, 90 * second);
}

// --- Buildings ---

void with_mines(MatchSetup& setup) {
  const u16 mine = type("ARMMSTOR"), keg = type("FXABLOW");
  // The flag and the default mission stand twice in the setup, in the records and in the kinds,
  // and both are changed so that they agree.
  UnitDef& record = setup.records[mine];
  record.unit_flags |= unit_flag_kamikaze;
  record.kamikaze_distance = 70;
  // Both ways to end get the blast with which the keg destroys itself.
  record.explode_as = record.self_destruct_as = setup.records[keg].self_destruct_as;
  record.default_mission = setup.kinds[mine].definition.default_mission = kinds::standby_mine;
  setup.kinds[mine].definition.unit_flags |= unit_flag_kamikaze;
}

f64 mine_goes_on_waiting(Place& place) {
  Ground ground(Land::flat, with_mines);
  const Spot at = Ground::somewhere(place);
  const u16 mine = ground.add(0, "ARMMSTOR", at);
  // 145 is more than twice the kamikaze distance of 70 that with_mines sets, so the goal stays out
  // of reach.
  const FixedVec3 far = Ground::fixed(Ground::away(at, 145, place.between(0, 359)));
  issue_order(*ground, mine, kinds::attack_kamikaze, false, 0, &far, 0, 0);
  ground.play(5 * second);
  if (!ground.alive(mine)) return 0;
  const i32 way = place.between(0, 359);
  const u16 walker = ground.add(1, "CORAK", Ground::away(at, 300, way));
  // It starts on one side of the mine and is sent to the opposite one, so the straight line leads
  // right over it.
  issue_ground_move(*ground, walker, Ground::fixed(Ground::away(at, 300, way + 180)), false);
  return ground.play_until([&] { return !ground.alive(mine); }, 20 * second);
}

f64 builds_on_a_wreck(Place& place) {
  Ground ground;
  const Spot site = Ground::somewhere(place);
  ground.put_feature("FXCTANK_Wreck", site);
  const u16 marshal = ground.add(0, "ARMCOM", to_the_side(place, site, 100, 200));
  issue_mobile_build(*ground, marshal, type("ARMMEX"), Ground::fixed(site), false, 0);
  // A building that has been begun does not count; nothing may remain to be built.
  const auto stands = [&] {
    return std::ranges::any_of(ground->state.units, [](const zq::Unit& unit) {
      return unit.type_index == type("ARMMEX") && unit.build_remaining == 0;
    });
  };
  return ground.play_until(stands, 90 * second);
}

// One enemy stands in the open, others behind a ridge, where no shot would reach them.
f64 tower_fires_at_the_one_in_the_open(Place& place) {
  Ground ground(Land::gate);
  const i32 row = place.between(100, 300);
  ground.add(0, "FXATOWR", {map_middle - 40, row});
  // They stand 120 or 150 to the east of the tower, at 60 and 20 to either side of its row. The
  // nearest is about 122 away, while the one in the open may be 200 away, so choosing by distance
  // alone can fail.
  for (i32 i = 0; i < 4; ++i) ground.calm(ground.add(1, "CORCK", {map_middle + 80 + 30 * (i % 2), row + 40 * i - 60}));
  const u16 open = ground.add(1, "CORCK", {map_middle - 40 - place.between(80, 200), row + place.between(-60, 60)});
  ground.calm(open);
  const i16 health = ground.unit(open).health;
  return ground.play_until([&] { return ground.unit(open).health < health; }, 10 * second);
}

// goes_to_a_pad is called here and yields a trial, so one body serves two aircraft. The others are
// passed as they are.
const Row rows[] = {
    {"A unit of a mission follows its script", 1, mission_unit_follows_its_script},
    {"An Ember destroys itself when its turn comes", 1, destroys_itself_in_its_turn},
    {"A Runner guards its place", 1, guards_its_place},
    {"A Swift brings down a bomber on patrol", 1, brings_down_a_bomber},
    {"A Swallow repairs whom it finds on patrol", 1, swallow_repairs_on_patrol},
    {"A damaged Swift goes to a pad", 1, goes_to_a_pad("FXAFIGH")},
    {"A damaged Thunderhead goes to a pad", 1, goes_to_a_pad("FXABOMB")},
    {"Five Thunderheads share a pad", 1, bombers_share_a_pad},
    {"A Swift waits for its repair and goes on", 1, waits_for_its_repair},
    {"A pad repairs its neighbour", 1, pad_repairs_a_neighbour},
    {"A mine forgets to attack what it can't reach", 1, mine_goes_on_waiting},
    {"A Marshal builds on a wreck", 1, builds_on_a_wreck},
    {"A tower fires at the one in the open", 1, tower_fires_at_the_one_in_the_open},
};

}  // namespace

// Makes one test of each row, named by row_name. The prefix keeps them apart from other tables
// that use the same fixture.
INSTANTIATE_TEST_SUITE_P(OrdersSeldom, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
