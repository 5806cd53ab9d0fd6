// How ways end: over ground that nobody has seen, at places where nobody can stand, and against others who come.
#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "data/legacy-defs.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

// Sends units over hidden, blocked or crowded ground and judges how their ways end: where they
// halt, how far they went for it, and whether they go on once the way is free. drive follows a
// single unit step by step and fills this record, while the other trials play for fixed times or
// until a goal is reached. The maps come from Land, and some are changed by a setup function
// before the match begins. Trials of one unit answer 1 or 0; those of groups return the share that
// got through. In the latter the order of steps matters: units have to stand and wait before the
// pass is opened.
struct Drive {
  // The sum of the straight pieces between samples, so detours and turning back add to it.
  f64 length = 0;
  // Grows by 10 at a time and may pass the limit a little: a limit of 25 would give 30.
  u32 ticks = 0;
  // True if the unit came to rest before the limit ran out, wherever that was.
  bool ends = false;
};
// Gives the move, then alternates between playing ten ticks and measuring. The step in which the
// unit comes to rest is still counted, as the loop adds its ticks before it looks at ends.
Drive drive(Ground& ground, u16 unit, Spot to, u32 limit) {
  Drive driven;
  issue_ground_move(*ground, unit, Ground::fixed(to), false);
  for (; driven.ticks < limit && !driven.ends; driven.ticks += 10) {
    const Spot before = ground.spot(unit);
    ground.play(10);
    driven.length += ground.distance(unit, before);
    driven.ends = ground.at_rest(unit);
  }
  return driven;
}

// A map with a start on land and a goal out on the water.
struct Lake {
  const char* map;
  Spot from, middle;
};
// These serve as template arguments by reference, so they must be objects with static storage and
// can't be locals.
constexpr Lake fjord{"fjord", {330, 1040}, {1024, 900}}, inlet{"inlet v1.2", {1190, 130}, {1240, 1000}};

// The lake is a template argument, because a setup function takes nothing but the setup.
template <const Lake& lake>
void on_its_map(MatchSetup& setup) {
  // Loaded at the first call and kept, once for each lake. The assignment below copies it, so a
  // match can't alter the map of the next.
  static const formats::tnt::Map map = small_game().setup(lake.map).map;
  setup.map = map;
}

// It sees the water only when it comes there, and must not look for a way along the whole coast.
template <const Lake& lake>
f64 halts_at_the_shore(Place& place) {
  Ground ground(Land::flat, on_its_map<lake>);
  // Hidden before the order is given, so that the way is planned without knowledge of the water.
  ground.hide();
  const auto around = [&](Spot spot) { return Spot{spot.x + place.between(-40, 40), spot.z + place.between(-40, 40)}; };
  const Spot from = around(lake.from), to = around(lake.middle);
  const u16 tank = ground.add(0, place.between(0, 1) ? "ARMFLASH" : "ARMPW", from);
  const f64 straight = ground.distance(tank, to);
  const Drive driven = drive(ground, tank, to, 60 * second);
  // All three must hold. The fjord's two spots are about 708 apart: a tank going between them may
  // drive less than 920 and must halt less than 425 from the goal. One that stays where it is
  // fails by the last, one that follows the coast by the second.
  return driven.ends && driven.length < 1.3 * straight && ground.distance(tank, to) < 0.6 * straight;
}

f64 finds_its_way_in_the_dark(Place& place) {
  Ground ground(Land::gate);
  ground.hide();
  // Start and goal lie on either side of the gate, in rows drawn apart from each other, so the
  // straight line often misses the opening.
  const u16 tank = ground.add(0, "ARMFLASH", {place.between(100, 400), place.between(100, 900)});
  const Spot to{place.between(650, 900), place.between(100, 900)};
  return drive(ground, tank, to, 90 * second).ends && ground.distance(tank, to) < 24;
}

// An order ends when nothing more will come of it, not a minute later.
Trial is_there_at_once(Land land, const char* obstacle) {
  return [=](Place& place) {
    Ground ground(land);
    // The same empty Spot is the centre of this ring, the place of the obstacle and the goal.
    const Spot from = Ground::away({}, place.between(300, 400), place.between(0, 359));
    if (obstacle) ground.put_feature(obstacle, {});
    const u16 unit = ground.add(0, place.between(0, 1) ? "ARMFLASH" : "ARMPW", from);
    issue_ground_move(*ground, unit, Ground::fixed({}), false);
    // A unit that has not set out yet stands still as well, so it gets a second before anybody
    // looks.
    ground.play(second);
    // Each look plays a further second and takes the unit to stand if it has moved less than 2
    // meanwhile.
    const auto stands = [&] {
      const Spot here = ground.spot(unit);
      ground.play(second);
      return ground.distance(unit, here) < 2;
    };
    if (!ground.play_until(stands, 40)) return false;
    ground.play(2 * second);
    // Standing is not enough: two seconds later its order must be over, too. Without an obstacle
    // 300 is allowed.
    return ground.at_rest(unit) && ground.distance(unit, {}) < (obstacle ? 60 : 300);
  };
}

// Those who rest around it step aside.
Trial leaves_its_crowd(const char* kind) {
  return [=](Place& place) {
    Ground ground;
    const Spot middle = Ground::somewhere(place), from = to_the_side(place, middle, 250, 300);
    std::vector<u16> crowd;
    // Four rows of five, 44 apart and centred on the start. Number 7 has column 2 and row 1, so it
    // stands at 0, -22 from the centre.
    for (i32 i = 0; i < 20; ++i)
      crowd.push_back(ground.add(0, kind, {from.x + i % 5 * 44 - 88, from.z + i / 5 * 44 - 66}));
    // All get the same goal, where only one can stand, so the others come to rest around it.
    for (const u16 unit : crowd) issue_ground_move(*ground, unit, Ground::fixed(middle), false);
    ground.play(40 * second);
    // Chosen by where they have come to rest, not by where they began: the one nearest to the goal
    // has the others around it.
    const u16 innermost = *std::ranges::min_element(crowd, {}, [&](u16 unit) { return ground.distance(unit, middle); });
    const Spot to = to_the_side(place, middle, 250, 300);
    issue_ground_move(*ground, innermost, Ground::fixed(to), false);
    return ground.play_until([&] { return ground.distance(innermost, to) < near; }, 60 * second);
  };
}

// Nobody in it has room to pass between the others. The place may be one on which nobody can stand.
Trial leaves_a_loose_crowd(const char* obstacle) {
  return [=](Place& place) {
    Ground ground;
    const Spot middle = Ground::somewhere(place);
    // To the east or west: nobody gets to the last steps in the north and south of a map.
    const Spot to = Ground::away(middle, place.between(300, 350), place.between(50, 130) + 180 * place.between(0, 1));
    const u16 skimmer = ground.add(0, "FXAHOVR", middle);
    for (i32 i = 0; i < 49; ++i) {
      // The 24th is the centre of the seven by seven, at 3, 3, where the skimmer already stands.
      // This leaves 48 tanks, 48 apart.
      if (i != 24) ground.add(0, "ARMFLASH", {middle.x + (i % 7 - 3) * 48, middle.z + (i / 7 - 3) * 48});
    }
    if (obstacle) ground.put_feature(obstacle, to);
    ground.play(2 * second);
    issue_ground_move(*ground, skimmer, Ground::fixed(to), false);
    // With an obstacle on the goal, coming within 60 is enough.
    return ground.play_until([&] { return ground.distance(skimmer, to) < (obstacle ? 60 : near); }, 60 * second);
  };
}

f64 tanks_in_a_gate_let_another_through(Place& place) {
  Ground ground(Land::gate);
  // Two columns of five, at 520 and 556, with rows 33 apart from 448 to 580.
  for (i32 i = 0; i < 10; ++i) ground.add(0, "ARMFLASH", {520 + i % 2 * 36, 448 + i / 2 * 33});
  const u16 tank = ground.add(0, "ARMFLASH", {place.between(200, 400), place.between(400, 620)});
  const Spot to{place.between(700, 900), place.between(400, 620)};
  ground.play(2 * second);
  issue_ground_move(*ground, tank, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(tank, to) < near; }, 60 * second);
}

// The share of five who closed the gate, and do so again a minute after another has passed.
f64 who_made_way_comes_back(Place& place) {
  Ground ground(Land::gate);
  std::vector<u16> line;
  for (i32 i = 0; i < 5; ++i) line.push_back(ground.add(0, "ARMFLASH", {528, 448 + i * 32}));
  const u16 tank = ground.add(0, "ARMFLASH", {place.between(200, 400), place.between(400, 620)});
  const Spot to{place.between(700, 900), place.between(400, 620)};
  ground.play(2 * second);
  // Noted after two seconds and not taken from the numbers above, as the tanks may have shifted
  // when they settled.
  std::vector<Spot> places;
  for (const u16 one : line) places.push_back(ground.spot(one));
  issue_ground_move(*ground, tank, Ground::fixed(to), false);
  if (!ground.play_until([&] { return ground.distance(tank, to) < near; }, 60 * second)) return 0;
  ground.play(60 * second);
  f64 back = 0;
  // The comparison adds 1 for a tank that is back and 0 for one that is not. Four of five make
  // 0.8.
  for (std::size_t i = 0; i < line.size(); ++i) back += ground.distance(line[i], places[i]) < near;
  return back / 5;
}

// Two buildings close the only pass. The share of six tanks who go on when they are gone.
f64 waits_until_a_pass_opens(Place& place) {
  Ground ground(Land::gate);
  for (const i32 row : {472, 552}) ground.add(1, "CORSOLAR", {552, row});
  std::vector<u16> tanks;
  for (i32 i = 0; i < 6; ++i)
    tanks.push_back(ground.add(0, i % 2 ? "ARMFLASH" : "ARMPW", {200 + i % 3 * 50, place.between(200, 800)}));
  for (const u16 tank : tanks) {
    // The buildings belong to the other player, so the tanks are calmed before they are sent
    // towards them.
    ground.calm(tank);
    issue_ground_move(*ground, tank, Ground::fixed({place.between(680, 900), 500}), false);
  }
  ground.play(90 * second);
  // Marked as dying in the same tick, so that both vanish without a fight and the pass opens at
  // once.
  for (const u16 building : ground.all_of(1, "CORSOLAR")) ground.unit(building).state_flags |= unit_state::dying;
  ground.play(60 * second);
  // The buildings stood at 552 and the tanks began at 300 or less, so whoever is beyond 620 has
  // come through.
  return static_cast<f64>(std::ranges::count_if(tanks, [&](u16 tank) { return ground.spot(tank).x > 620; })) / 6;
}

// A group's own places lie around where its player points. The share of twelve who go on, though some of these places
// are on the buildings that close the pass.
f64 waits_for_a_place_in_the_pass(Place& place) {
  Ground ground(Land::gate);
  for (const i32 row : {472, 552}) ground.add(0, "ARMSOLAR", {552, row});
  std::vector<u16> tanks;
  // With the goal at 610, 512 the first tank is sent to 544, 468, almost onto the building at 552,
  // 472.
  const Spot from{place.between(200, 300), place.between(420, 600)}, to{place.between(600, 662), 512};
  for (i32 i = 0; i < 12; ++i) {
    // The same offsets shape the group at its start and at its goal: three rows of four, 44 apart.
    const i32 x = i % 4 * 44 - 66, z = i / 4 * 44 - 44;
    tanks.push_back(ground.add(0, "ARMFLASH", {from.x + x, from.z + z}));
    issue_ground_move(*ground, tanks.back(), Ground::fixed({to.x + x, to.z + z}), false);
  }
  ground.play(30 * second);
  for (const u16 building : ground.all_of(0, "ARMSOLAR")) ground.unit(building).state_flags |= unit_state::dying;
  ground.play(60 * second);
  // Only 512 is asked for here, because the westernmost places may lie at 600 - 66 = 534, short of
  // the buildings' middle.
  return static_cast<f64>(std::ranges::count_if(tanks, [&](u16 tank) { return ground.spot(tank).x > 512; })) / 12;
}

// A Wright opens the pass to a fjord's shore, where twelve tanks have stood together for a long time.
f64 goes_on_after_a_long_wait(Place& place) {
  Ground ground(Land::flat, on_its_map<fjord>);
  ground.hide();
  const u16 building = ground.add(0, "ARMSOLAR", {968, 392});
  const u16 wright = ground.add(0, "FXAWRIT", {1152, 304});
  std::vector<u16> tanks;
  // At 1400 or more it is at least 490 from the nearest starting place, so nobody is within the
  // 300 asked for below without having moved on.
  const Spot to{1430 + place.between(-30, 30), 170};
  for (i32 i = 0; i < 12; ++i) {
    tanks.push_back(ground.add(0, "ARMFLASH", {760 + i % 4 * 50, 150 + i / 4 * 50}));
    issue_ground_move(*ground, tanks.back(), Ground::fixed(to), false);
  }
  // The wait must come before the reclaiming: it is to be seen whether tanks that have stood for
  // so long still go on.
  ground.play(90 * second);
  issue_reclaim(*ground, wright, building, true);
  ground.play(90 * second);
  // Twelve can't stand on one spot, so anywhere within 300 of it counts.
  return static_cast<f64>(std::ranges::count_if(tanks, [&](u16 tank) { return ground.distance(tank, to) < 300; })) / 12;
}

// The share of 24 who go on when a Wright from behind them has taken away what closes the pass. They are sent just
// behind it, so most of them can't come near.
f64 let_a_wright_open_the_pass(Place& place) {
  Ground ground(Land::gate);
  std::vector<u16> tanks;
  for (i32 i = 0; i < 24; ++i) tanks.push_back(ground.add(0, "ARMFLASH", {200 + i % 6 * 40, 420 + i / 6 * 50}));
  const u16 wright = ground.add(0, "FXAWRIT", {place.between(60, 150), place.between(300, 700)});
  // They belong to the same player as the tanks and the wright, which is to reclaim them, not
  // fight them.
  const u16 works[] = {ground.add(0, "CORSOLAR", {552, 472}), ground.add(0, "CORSOLAR", {552, 552})};
  const Spot to{place.between(680, 760), place.between(450, 550)};
  for (const u16 tank : tanks) issue_ground_move(*ground, tank, Ground::fixed(to), false);
  ground.play(40 * second);
  // Queued, so the second building follows the first. Without the true the second order would
  // replace the first, and half of the pass would stay closed.
  for (const u16 one : works) issue_reclaim(*ground, wright, one, true);
  ground.play(180 * second);
  // Judged by the line on which the buildings stood and not by the goal, which has no room for 24.
  return static_cast<f64>(std::ranges::count_if(tanks, [&](u16 tank) { return ground.spot(tank).x > 550; })) / 24;
}

// Cuts a pass through the ridge by copying the first eight plots of six rows over those from
// column 32 on. In row 60 the plots 7680 to 7687 go to 7712 to 7719. The two ranges don't overlap,
// as copy_n requires here.
void with_a_narrow_pass(MatchSetup& setup) {
  constexpr u32 side = 128, first = 60, width = 6;  // plots
  // A reference, so the setup's own map is changed.
  auto& plots = setup.map.attributes;
  for (u32 row = first; row < first + width; ++row)
    std::copy_n(plots.begin() + row * side, 8, plots.begin() + row * side + side / 4);
}

// The 24 who wait there press against what closes it, and those in front have no room to step aside.
f64 a_wright_gets_past_those_who_wait(Place& place) {
  Ground ground(Land::ridge, with_a_narrow_pass);
  const u16 works = ground.add(0, "ARMSOLAR", {528, 1008});
  const Spot from{place.between(220, 280), 1008 + place.between(-150, 150)};
  for (i32 i = 0; i < 24; ++i) {
    const u16 tank = ground.add(0, "ARMFLASH", {from.x + i % 6 * 40 - 100, from.z + i / 6 * 44 - 66});
    issue_ground_move(*ground, tank, Ground::fixed({760, 1050}), false);
  }
  // It starts at 60, west of the whole group, whose rear is at 220 - 100 = 120 or more. The way to
  // the building leads through or around them.
  const u16 wright = ground.add(0, "FXAWRIT", {60, from.z});
  // Gives the tanks time to press up against the building before the wright sets out.
  ground.play(30 * second);
  issue_reclaim(*ground, wright, works, true);
  // The 45 seconds cover both the way past the tanks and the reclaiming.
  return ground.play_until([&] { return !ground.alive(works); }, 45 * second);
}

// They meet in the gate again and again, and turn only where they were told to. The share of turns at those places.
f64 patrols_the_whole_way(Place& place) {
  Ground ground(Land::gate);
  std::vector<u16> tanks;
  std::vector<FixedVec3> ends;
  for (i32 i = 0; i < 16; ++i) {
    // Each east is its west mirrored at the map's middle, give or take 20. The first eight start
    // in the west in two rows, the others in the east in the next two.
    const Spot west{240 + i % 4 * 40, 450 + i / 4 * 40}, east{map_middle * 2 - west.x + place.between(-20, 20), west.z};
    tanks.push_back(ground.add(0, i % 2 ? "ARMFLASH" : "ARMPW", i < 8 ? west : east));
    // Holds for each tank the end that it is heading for now, and is brought up to date in the
    // loop below.
    ends.push_back(Ground::fixed(i < 8 ? east : west));
    issue_patrol(*ground, tanks.back(), ends.back(), false);
  }
  i32 turns = 0, early = 0;
  for (u32 tick = 0; tick < 90 * second; tick += 5) {
    ground.play(5);
    for (std::size_t i = 0; i < tanks.size(); ++i) {
      // The patrol's order carries the end that the tank is making for, so a changed position
      // means that it has turned.
      const auto* const now = runtime_order(*ground, ground->unit_views[tanks[i]].queue.primary);
      // Stores the new end and hands back the old one in a single step.
      const FixedVec3 before = std::exchange(ends[i], now->position);
      if (before == now->position) continue;
      ++turns;
      // Measured against the end just given up: a tank that turns farther than four times near
      // from it has not gone the whole way. The shift brings fixed point back to whole units.
      early += ground.distance(tanks[i], {before.x >> 16, before.z >> 16}) > 4 * near;
    }
  }
  // Two early turns of 40 give 0.95. If nobody has turned at all the answer is 0, which also
  // avoids dividing by zero.
  return turns == 0 ? 0 : 1 - static_cast<f64>(early) / turns;
}

f64 leaves_a_crowd_to_build(Place& place) {
  Ground ground;
  const Spot middle = Ground::somewhere(place);
  const u16 wright = ground.add(0, "FXAWRIT", middle);
  for (i32 i = 0; i < 25; ++i) {
    // The 12th is the centre of the five by five, where the wright stands. The rows are 33 apart,
    // so they enclose it closely up to 66 on each side.
    if (i != 12) ground.add(0, "ARMFLASH", {middle.x + i % 5 * 33 - 66, middle.z + i / 5 * 33 - 66});
  }
  // The site lies at 220 to 280, well outside the crowd, so nothing can be built before the wright
  // has found a way out.
  issue_mobile_build(*ground, wright, type("ARMMEX"), Ground::fixed(to_the_side(place, middle, 220, 280)), false, 0);
  return ground.play_until([&] { return ground.first_of(0, "ARMMEX") != 0; }, 120 * second);
}

// Their numbers differ by any amount, and they need not meet on one line.
Trial pass_each_other(const char* kind, Land land = Land::flat) {
  return [=](Place& place) {
    Ground ground(land);
    const i32 row = map_middle + place.between(-100, 100), gap = place.between(100, 300);
    const u16 west = ground.add(0, kind, {map_middle - gap, row});
    // Up to seven idle units, added between the two, shift the index of the second. They stand at
    // 280 to 760 in row 100, away from the meeting.
    for (i32 others = place.between(0, 7); others > 0; --others) ground.add(0, kind, {200 + others * 80, 100});
    const u16 east = ground.add(0, kind, {map_middle + gap, row + 4 * place.between(0, 3)});
    // Both spots are read before the first tick, as each unit is sent to where the other one
    // began.
    const Spot to_east = ground.spot(east), to_west = ground.spot(west);
    issue_ground_move(*ground, west, Ground::fixed(to_east), false);
    issue_ground_move(*ground, east, Ground::fixed(to_west), false);
    // Both must be there at the same moment, so one that gets past and leaves the other stuck does
    // not pass.
    return ground.play_until([&] { return ground.distance(west, to_east) < 24 && ground.distance(east, to_west) < 24; },
                             60 * second);
  };
}

// The halts_at_the_shore rows name their lake as a template argument, while the other variants
// come from functions that are called here and return a trial. Those functions keep their
// arguments by value, so the trials can run long after this table was built.
const Row rows[] = {
    {"Who is sent into an unknown fjord halts at the shore", 0.95, halts_at_the_shore<fjord>},
    {"Who is sent into an unknown inlet halts at the shore", 0.95, halts_at_the_shore<inlet>},
    {"An Ember finds a gate that it has never seen", 0.95, finds_its_way_in_the_dark},
    {"Who is sent onto a rock is there when it halts", 0.95, is_there_at_once(Land::flat, "FXRock")},
    {"Who is sent onto a mesa is there when it halts", 0.95, is_there_at_once(Land::mesa, nullptr)},

    {"An Ember leaves the crowd in which it rests", 0.95, leaves_its_crowd("ARMFLASH")},
    {"A Runner leaves the crowd in which it rests", 0.95, leaves_its_crowd("ARMPW")},
    {"A Skimmer leaves a loose crowd", 0.95, leaves_a_loose_crowd(nullptr)},
    {"A Skimmer leaves a loose crowd for a rock", 0.95, leaves_a_loose_crowd("FXRock")},
    {"Embers that rest in a gate let another through", 0.95, tanks_in_a_gate_let_another_through},
    {"Who lets another through a gate closes it again", 0.95, who_made_way_comes_back},
    {"Who waits before a closed pass goes on when it opens", 0.95, waits_until_a_pass_opens},
    {"Who is sent onto what closes a pass goes on, too", 0.95, waits_for_a_place_in_the_pass},
    {"Who has waited for long on a shore goes on", 0.95, goes_on_after_a_long_wait},
    {"Who waits before a closed pass lets a Wright open it", 0.95, let_a_wright_open_the_pass},
    {"A Wright gets past those who wait before a pass", 0.9, a_wright_gets_past_those_who_wait},
    {"Those who patrol through a gate turn at its ends", 0.95, patrols_the_whole_way},
    {"A Wright leaves a crowd to build", 0.95, leaves_a_crowd_to_build},

    {"Skimmers that meet head-on pass each other", 0.95, pass_each_other("FXAHOVR")},
    {"Skimmers that meet at sea pass each other", 0.95, pass_each_other("FXAHOVR", Land::sea)},
    {"Barges that meet head-on pass each other", 0.95, pass_each_other("ARMTSHIP", Land::sea)},
    {"Pikes that meet head-on pass each other", 0.95, pass_each_other("FXASUB", Land::sea)},
    {"Marshals that meet head-on pass each other", 0.95, pass_each_other("ARMCOM")},
    {"Anvils that meet head-on pass each other", 0.95, pass_each_other("ARMWAR")},
};

}  // namespace

// The prefix must differ from those of the other tables, since all of them use the fixture
// ProvingGround.
INSTANTIATE_TEST_SUITE_P(OrdersWays, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
