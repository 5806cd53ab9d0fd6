// Who arrives: units that are told to go somewhere, alone and among others.
#include <algorithm>
#include <memory>

#include "data/legacy-defs.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {
namespace {

// The whole group belongs to one player and has to fit under this limit: a side of 15 makes 225
// units, while 16 would make 256.
void room_for_many(MatchSetup& setup) { setup.units_per_player = 250; }

f64 group_passes(Place& place, i32 side, u32 ticks) {
  Ground ground(Land::gate, room_for_many);
  std::vector<u16> tanks;
  for (i32 i = 0; i < side * side; ++i) {
    // The grid is the same at every place but for a shift of at most one unit, which is enough to
    // make the runs differ. With a side of 6 it spans z = 416 to 576, roughly level with the gate
    // at 432 to 592.
    const Spot at{60 + i % side * 30, map_middle - side * 16 + i / side * 32 + place.between(-1, 1)};
    tanks.push_back(ground.add(0, "ARMFLASH", at));
  }
  for (const u16 tank : tanks) issue_ground_move(*ground, tank, Ground::fixed({1600, 1000}), false);
  ground.play(ticks);
  // The ridge covers x = 512 to 544, so only tanks at least a plot beyond it count. They are
  // counted once, after all ticks, and one that has turned back is not through.
  const auto through = std::ranges::count_if(tanks, [&](u16 tank) { return ground.spot(tank).x > map_middle + 48; });
  return static_cast<f64>(through) / static_cast<f64>(tanks.size());
}

f64 pair_passes(Place& place) {
  Ground ground;
  const i32 row = map_middle + place.between(-100, 100), gap = place.between(100, 300);
  const char* const kinds[] = {"ARMFLASH", "ARMPW", "ARMFAV", "ARMSAM"};
  const char* const kind = kinds[place.between(0, 3)];
  const u16 west = ground.add(0, kind, {map_middle - gap, row}), east = ground.add(0, kind, {map_middle + gap, row});
  // Each is sent to where the other now stands, in the same row, so their straight ways collide.
  const Spot to_east = ground.spot(east), to_west = ground.spot(west);
  issue_ground_move(*ground, west, Ground::fixed(to_east), false);
  issue_ground_move(*ground, east, Ground::fixed(to_west), false);
  // Both must be there at the same moment: the first to arrive may not have wandered off when the
  // second comes.
  return ground.play_until([&] { return ground.distance(west, to_east) < 24 && ground.distance(east, to_west) < 24; },
                           40 * second);
}

// The share of a group whose move ends, though only one of them can stand on the very place.
f64 group_comes_to_rest(Place& place) {
  Ground ground;
  const Spot to = Ground::somewhere(place), from = to_the_side(place, to, 250, 350);
  std::vector<u16> group;
  for (i32 i = 0; i < 12; ++i)
    group.push_back(ground.add(0, "ARMPW", {from.x + i % 4 * 40 - 60, from.z + i / 4 * 40 - 40}));
  for (const u16 unit : group) issue_ground_move(*ground, unit, Ground::fixed(to), false);
  ground.play(30 * second);
  const auto resting =
      std::ranges::count_if(group, [&](u16 unit) { return ground.at_rest(unit) && ground.distance(unit, to) < 160; });
  return static_cast<f64>(resting) / static_cast<f64>(group.size());
}

// Over ground that nobody has seen yet.
f64 gives_up_what_it_cannot_reach(Place& place) {
  Ground ground(Land::ridge);
  const u16 tank = ground.add(0, "ARMFLASH", {place.between(100, 400), place.between(150, 850)});
  // The goal lies east of a ridge that crosses the map from edge to edge, so there is no way
  // round.
  issue_ground_move(*ground, tank, Ground::fixed({place.between(650, 900), place.between(150, 850)}), false);
  ground.play(60 * second);
  // After a minute the tank should have settled. Comparing two moments five seconds apart tells
  // standing still from searching on, wherever it stopped.
  const Spot here = ground.spot(tank);
  ground.play(5 * second);
  return ground.distance(tank, here) < 16;
}

f64 gives_up_a_mesa(Place& place) {
  Ground ground(Land::mesa);
  const char* const kind = place.between(0, 1) ? "ARMFLASH" : "ARMPW";
  // An empty Spot is the middle of the map, here and in the last line.
  const u16 tank = ground.add(0, kind, Ground::away({}, place.between(300, 420), place.between(0, 359)));
  issue_ground_move(*ground, tank, Ground::fixed({map_middle + place.between(-60, 60), map_middle}), false);
  ground.play(60 * second);
  const Spot here = ground.spot(tank);
  ground.play(10 * second);
  // Standing still isn't enough. The start is at least 300 from the middle, so the unit must also
  // have come closer before it stopped.
  return ground.distance(tank, here) < 16 && ground.distance(tank, {}) < 300;
}

f64 runner_catches(Place& place) {
  Ground ground;
  const i32 row = place.between(150, 850);
  const u16 hunter = ground.add(0, "ARMPW", {100, row}),
            prey = ground.add(1, "CORCK", {100 + place.between(100, 180), row});
  // Keeps the prey from fighting back or leaving its way; the move order that follows still makes
  // it run.
  ground.calm(prey);
  issue_ground_move(*ground, prey, Ground::fixed({960, row}), false);
  // The prey starts 100 to 180 ahead in the same row, so the hunter has to close in from behind
  // and also destroy it before time runs out.
  issue_attack_command(*ground, hunter, prey, false);
  return ground.play_until([&] { return !ground.alive(prey); }, 25 * second);
}

// Each way is found long after the car has set out.
void slow_search(MatchSetup& setup) { setup.limits.path_search_nodes = 10; }

f64 goes_round_a_mesa(Place& place) {
  Ground ground(Land::mesa, slow_search);
  // Both rows lie within the mesa's 320 to 704, so the straight way between x = 300 and 720 is
  // blocked for each car.
  const i32 row = place.between(420, 600), other_row = place.between(420, 600);
  const Spot east{720, row}, west{300, other_row};
  const u16 car = ground.add(0, "ARMFAV", {west.x, row + 20}),
            other = ground.add(1, "ARMFAV", {east.x, other_row + 20});
  // The cars belong to different players, and without this they might stop to fight.
  for (const u16 unit : {car, other}) ground.calm(unit);
  issue_ground_move(*ground, car, Ground::fixed(east), false);
  issue_ground_move(*ground, other, Ground::fixed(west), false);
  return ground.play_until([&] { return ground.distance(car, east) < near && ground.distance(other, west) < near; },
                           60 * second);
}

// The lambda sets the size and time of the group, since a trial takes only a place. Group rows
// average shares: at 0.95, 36 of the 720 tanks in twenty places may be left behind.
const Row rows[] = {
    {"Thirty-six Embers pass a gate", 0.95, [](Place& p) { return group_passes(p, 6, 40 * second); }},
    {"Two that meet head-on pass each other", 1, pair_passes},
    {"A group that is sent to one place comes to rest", 0.95, group_comes_to_rest},
    {"An Ember gives up a place that nobody reaches", 0.95, gives_up_what_it_cannot_reach},
    {"Units wait below a mesa that nobody climbs", 0.95, gives_up_a_mesa},
    {"A Runner catches a Mason that flees", 0.8, runner_catches},
    {"A Dasher goes round a mesa, however slowly its way is found", 1, goes_round_a_mesa},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Moving, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
