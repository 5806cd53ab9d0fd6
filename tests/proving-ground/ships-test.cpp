// Where ships go: to sea, round an island and among reefs.
#include <algorithm>
#include <vector>

#include "proving-ground/trials.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

// The start lies west of the island and the goal east of it, beyond the shore lines at x 384 and
// 640 that other trials here reckon with. Whether the ship arrives in time turns into 1 or 0, so a
// trial succeeds wholly or not at all.
f64 goes_round_an_island(Place& place) {
  Ground ground(Land::island);
  const Spot from{place.between(100, 250), place.between(300, 700)},
      to{place.between(770, 920), place.between(300, 700)};
  const u16 ship = ground.add(0, place.between(0, 1) ? "ARMTSHIP" : "FXASUB", from);
  issue_ground_move(*ground, ship, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(ship, to) < 2 * near; }, 60 * second);
}

f64 leaves_the_shore(Place& place) {
  Ground ground(Land::island);
  const i32 row = place.between(400, 600);
  // With the western shore at x 384, the ship starts 32 to 72 units off it, at x 312 to 352.
  const u16 ship = ground.add(0, place.between(0, 1) ? "ARMTSHIP" : "FXASUB", {384 - 32 - place.between(0, 40), row});
  const Spot to{place.between(100, 200), place.between(300, 700)};
  issue_ground_move(*ground, ship, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(ship, to) < 2 * near; }, 40 * second);
}

// Where scripts take aboard and set down.
struct Harbour : Ground, private sim::unit_effects::Sink {
  // The base builds the match first, so there is one to bind to. `services.effects` keeps the
  // address of a member, so a Harbour has to stay where it was built.
  explicit Harbour(Land land = Land::island, void (*change)(MatchSetup&) = nullptr) : Ground(land, change) {
    effects.bind(*match);
    services.effects = &effects;
  }
  // This body runs before the members and the base are destroyed, so the effects let go of the
  // match while both still exist.
  ~Harbour() { effects.unbind(); }
  void effect(const sim::unit_effects::Event&) override {}
  // Takes the Harbour itself as its Sink, whose `effect` drops each event. It is ready before the
  // constructor's body binds it.
  sim::unit_effects::OfflineEffects effects{*this};
};

f64 carries_from_shore_to_shore(Place& place) {
  Harbour ground;
  // Both places are on the beach, 26 units inland: 410 is 384 + 26, and 614 is 640 - 26.
  const Spot from{410, place.between(360, 660)}, to{614, place.between(360, 660)};
  const u16 runner = ground.add(0, "ARMPW", from);
  const u16 barge = ground.add(0, "ARMTSHIP", {place.between(100, 300), place.between(300, 700)});
  issue_load(*ground, barge, runner, false);
  if (!ground.play_until([&] { return ground.unit(runner).carried_by != no_unit; }, 40 * second)) return 0;
  // Given only once the Runner is aboard. Then he has to be set down as well as be near the right
  // place, so letting him off on the shore he came from doesn't count.
  issue_unload(*ground, barge, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.unit(runner).carried_by == no_unit; }, 60 * second) &&
         ground.distance(runner, to) < 3 * near;
}

// Land in the west and in the east, and a wall of rock in the water between them.
void two_shores(MatchSetup& setup) {
  formats::tnt::Map& map = setup.map;
  // Land at 130 rises 10 above this level and the rock at 150 rises 30. Columns that aren't raised
  // below keep the height they had.
  map.sea_level = 120;
  for (u32 i = 0; i < map.attributes.size(); ++i) {
    // Attributes lie row after row, so the remainder is the column. On a map 64 wide, `side` is
    // 16: columns 0 to 15 and 48 to 63 become land, and 32 and 33 become rock from the north edge
    // to the south edge.
    const u32 column = i % map.width, side = map.width / 4;
    if (column < side || column >= map.width - side) map.attributes[i].height = 130;
    if (column == map.width / 2 || column == map.width / 2 + 1) map.attributes[i].height = 150;
  }
}

// It can't pass the rock, so whom it carries stays on board.
f64 keeps_to_the_shore_it_was_sent_to(Place& place) {
  Harbour ground(Land::flat, two_shores);
  const u16 runner = ground.add(0, "ARMPW", {100, place.between(300, 700)});
  const u16 barge = ground.add(0, "ARMTSHIP", {place.between(320, 440), place.between(300, 700)});
  // Puts the Runner aboard at once, without a load order, so that the trial is about setting down
  // alone.
  set_carry_link(*ground, runner, barge, -1, 0);
  issue_unload(*ground, barge, Ground::fixed({place.between(780, 850), place.between(300, 700)}), false);
  // Plays the whole time instead of waiting for something, since success here means that he is
  // never let off. Stopping early would show nothing.
  ground.play(60 * second);
  return ground.unit(runner).carried_by != no_unit;
}

// Below a cliff, just wide enough for a Runner.
void narrow_beach(MatchSetup& setup) {
  formats::tnt::Map& map = setup.map;
  map.sea_level = 120;
  for (u32 i = 0; i < map.attributes.size(); ++i) {
    const u32 column = i % map.width, shore = map.width / 2;
    // Three columns of beach, 10 above the sea, then the cliff. On a map 64 wide these are columns
    // 32 to 34, x 512 to 560, and the places drawn below, x 520 to 535, lie within them.
    if (column >= shore) map.attributes[i].height = column < shore + 3 ? 130 : 250;
  }
}

f64 sets_down_on_a_narrow_beach(Place& place) {
  Harbour ground(Land::flat, narrow_beach);
  const u16 runner = ground.add(0, "ARMPW", {700, 500});
  const u16 barge = ground.add(0, "ARMTSHIP", {place.between(300, 440), place.between(300, 700)});
  const Spot to{place.between(520, 535), place.between(300, 700)};
  set_carry_link(*ground, runner, barge, -1, 0);
  issue_unload(*ground, barge, Ground::fixed(to), false);
  // The wait ends as soon as he is let off, so the distance is measured where he was set down,
  // before he can walk on.
  return ground.play_until([&] { return ground.unit(runner).carried_by == no_unit; }, 40 * second) &&
         ground.distance(runner, to) < 4;
}

void among_reefs(MatchSetup& setup) {
  // Loaded on the first call and kept. Each match gets its own copy, so what it does to its map
  // doesn't reach the next trial.
  static const formats::tnt::Map map = small_game().setup("hundred reefs").map;
  setup.map = map;
}

// From and to wherever a ship has room.
f64 sails_among_reefs(Place& place) {
  Ground ground(Land::sea, among_reefs);
  const char* const kind = place.between(0, 1) ? "ARMTSHIP" : "FXASUB";
  // Draws until a place fits, so there has to be room somewhere within `away` of `around`, or it
  // never returns.
  const auto somewhere = [&](Spot around, i32 away) {
    for (;;) {
      const Spot at{around.x + place.between(-away, away), around.z + place.between(-away, away)};
      const bool inside = at.x > 200 && at.z > 200 && at.x < 3900 && at.z < 3900;
      // The site is named by its corner cell, two cells before the one that holds `at`: x 1000 is
      // in cell 62, so the site begins at cell 60. `inside` is asked first, so no cell beyond
      // those bounds is looked up.
      if (inside && site_clear_for(*ground, type(kind), at.x / 16 - 2, at.z / 16 - 2, 0, 1, 0)) return at;
    }
  };
  // The goal is drawn around the start, at most 500 away along each axis, which keeps the journey
  // short enough for the time allowed.
  const Spot from = somewhere({2000, 2000}, 1800), to = somewhere(from, 500);
  const u16 ship = ground.add(0, kind, from);
  issue_ground_move(*ground, ship, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(ship, to) < 3 * near; }, 90 * second);
}

void in_the_fjord(MatchSetup& setup) {
  static const formats::tnt::Map map = small_game().setup("fjord").map;
  setup.map = map;
}

// Somewhere on land, with a berth beside it. The Barge comes from anywhere around.
f64 fetches_from_any_shore(Place& place) {
  Harbour ground(Land::sea, among_reefs);
  // The greatest coordinate allowed, 200 units from the far edge. A map 256 cells wide gives 4096
  // - 200 = 3896.
  const i32 side = static_cast<i32>(ground->land->spatial_world.width) * 16 - 200;
  const auto room = [&](const char* kind, Spot at, bool dry) {
    const FixedVec3 point = Ground::fixed(at);
    const bool inside = at.x > 200 && at.z > 200 && at.x < side && at.z < side;
    return inside && dry == (ground->sample_terrain_height(point.x, point.z) > ground->land->spatial_world.sea_level) &&
           site_clear_for(*ground, type(kind), at.x / 16 - 2, at.z / 16 - 2, 0, 1, 0);
  };
  Spot at, berth, from;
  // Land and berth are drawn anew together until both fit, since a dry place may have no water 60
  // to 110 units away. After that `at` stays, and only `from` is drawn again.
  do {
    at = {place.between(200, side), place.between(200, side)};
    berth = to_the_side(place, at, 60, 110);
  } while (!room("ARMPW", at, true) || !room("ARMTSHIP", berth, false));
  do from = to_the_side(place, at, 300, 600);
  while (!room("ARMTSHIP", from, false));
  const u16 runner = ground.add(0, "ARMPW", at), barge = ground.add(0, "ARMTSHIP", berth);
  issue_ground_move(*ground, barge, Ground::fixed(from), false);
  // The result is left aside: a Barge that hasn't come to `from` after 40 seconds is sent to load
  // from wherever it is by then.
  ground.play_until([&] { return ground.distance(barge, from) < near; }, 40 * second);
  issue_load(*ground, barge, runner, false);
  return ground.play_until([&] { return ground.unit(runner).carried_by != no_unit; }, 90 * second);
}

// In a block on the beach. One order after the other.
f64 loads_a_squad(Place& place) {
  Harbour ground;
  const i32 row = place.between(420, 600), step = place.between(24, 36), inland = place.between(16, 40);
  const bool east = place.between(0, 1);
  const u16 barge = ground.add(0, "ARMTSHIP", {east ? place.between(750, 850) : place.between(170, 270), row});
  std::vector<u16> squad;
  for (i32 i = 0; i < 4; ++i) {
    // Two ranks of two: `i / 2` picks the rank and `i % 2` the file. On the east shore with
    // `inland` 20 and `step` 30, x is 620, 620, 590, 590, and the second of each rank stands 30
    // further along.
    const i32 from_the_shore = inland + i / 2 * step;
    squad.push_back(ground.add(0, "ARMPW", {east ? 640 - from_the_shore : 384 + from_the_shore, row + i % 2 * step}));
    // The first order replaces what the Barge was doing, and the others queue behind it. Without
    // the queue each would push out the one before.
    issue_load(*ground, barge, squad.back(), i > 0);
  }
  const auto aboard = [&](u16 unit) { return ground.unit(unit).carried_by != no_unit; };
  ground.play_until([&] { return std::ranges::all_of(squad, aboard); }, 180 * second);
  // Counts whoever is aboard, even when time ran out: three of four give 0.75.
  return static_cast<f64>(std::ranges::count_if(squad, aboard)) / 4;
}

// Out of the way of the next one, but no journey.
f64 rests_beside_its_yard(Place& place) {
  Ground ground(Land::sea);
  const Spot at = Ground::somewhere(place);
  const char* const kind = place.between(0, 1) ? "ARMTSHIP" : "FXASUB";
  queue_factory_build(*ground, ground.add(0, "FXAYARD", at), type(kind), 3);
  if (!ground.play_until([&] { return ground.all_of(0, kind).size() == 3; }, 120 * second)) return 0;
  // Time for the last ship to clear the yard, and for one that is on a long journey to give itself
  // away by its distance.
  ground.play(15 * second);
  const std::vector<u16> ships = ground.all_of(0, kind);
  return std::ranges::all_of(ships, [&](u16 ship) { return ground.distance(ship, at) < 300; });
}

// Five in one fjord, and each builds three ships of either kind. The share that is built.
f64 neighbouring_yards_build(Place& place) {
  Ground ground(Land::sea, in_the_fjord);
  std::vector<u16> yards;
  while (yards.size() < 5) {
    const i32 column = place.between(640, 1250) / 16, row = place.between(900, 1640) / 16;
    // Asked of the ground as it is now, with the yards already put there, so a later one can't
    // take the site of an earlier one. A refused place is drawn again.
    if (building_site(*ground, type("FXAYARD"), column, row, 0, 0, {}) == 0) continue;
    // From the corner cell to the middle of a yard six cells wide, 48 units on: column 50 covers x
    // 800 to 896, with its middle at 848.
    yards.push_back(ground.add(0, "FXAYARD", {column * 16 + 48, row * 16 + 48}));
    for (const char* kind : {"ARMTSHIP", "FXASUB"}) queue_factory_build(*ground, yards.back(), type(kind), 3);
  }
  const auto built = [&] { return ground.all_of(0, "ARMTSHIP").size() + ground.all_of(0, "FXASUB").size(); };
  ground.play_until([&] { return built() == 30; }, 240 * second);
  // Five yards with six ships each make 30. If time runs out at 27, the trial gives 0.9.
  return static_cast<f64>(built()) / 30;
}

// Wherever at a shore a yard may be built.
f64 leaves_its_yard(Place& place) {
  Ground ground(Land::sea, among_reefs);
  const auto shore_near = [&](i32 x, i32 z) {
    const i32 sea = ground->land->spatial_world.sea_level;
    // Feels for land at twelve points on a circle of 110 units, one every 30 degrees. One point
    // above the sea is enough.
    for (i32 way = 0; way < 360; way += 30) {
      const FixedVec3 at = Ground::fixed(Ground::away({x, z}, 110, way));
      if (ground->sample_terrain_height(at.x, at.z) > sea) return true;
    }
    return false;
  };
  Spot at;
  do {
    at = {place.between(10, 245) * 16, place.between(10, 245) * 16};
  } while (!shore_near(at.x, at.z) || !site_clear_for(*ground, type("FXAYARD"), at.x / 16 - 3, at.z / 16 - 3, 0, 1, 0));
  const u16 yard = ground.add(0, "FXAYARD", at);
  queue_factory_build(*ground, yard, type("ARMTSHIP"), 1);
  return ground.play_until(
      [&] {
        const u16 ship = ground.first_of(0, "ARMTSHIP");
        // `first_of` gives 0 as long as there is no ship, so that is ruled out before the distance
        // is asked. 80 units from the middle is well outside the yard, which reaches 48 to each
        // side.
        return ship != 0 && ground.distance(ship, at) > 80;
      },
      90 * second);
}

void around_mission_islands(MatchSetup& setup) {
  static const formats::tnt::Map map = small_game().setup("ac07").map;
  setup.map = map;
}

// From a yard in the waters of that mission's first camp to those of the other, in the same of the two seas.
f64 sails_from_camp_to_camp(Place& place) {
  constexpr Spot camp{1640, 1560}, other_camp{420, 460};
  Ground ground(Land::sea, around_mission_islands);
  // A diagonal through the first camp parts the two seas. {2000, 1500} gives 360 > -60 and is
  // north of it; {1500, 1600} gives -140 > 40 and isn't.
  const auto north = [&](Spot at) { return at.x - camp.x > at.z - camp.z; };
  // Cuts off the corner of the map beyond the other camp, where x and z together are less than
  // 880.
  const auto behind = [&](Spot at) { return at.x + at.z < other_camp.x + other_camp.z; };
  const auto room_off = [&](Spot shore, const char* kind, i32 size) {
    for (;;) {
      const Spot at = to_the_side(place, shore, 350, 600);
      if (site_clear_for(*ground, type(kind), at.x / 16 - size / 2, at.z / 16 - size / 2, 0, 1, 0)) return at;
    }
  };
  const char* const kind = place.between(0, 1) ? "ARMTSHIP" : "FXASUB";
  const Spot from = room_off(camp, "FXAYARD", 6);
  Spot to;
  // Only the goal is drawn again; the yard's place is settled and decides which sea counts.
  do to = room_off(other_camp, kind, 4);
  while (north(to) != north(from) || behind(to));
  queue_factory_build(*ground, ground.add(0, "FXAYARD", from), type(kind), 1);
  if (!ground.play_until([&] { return !ground.all_of(0, kind).empty(); }, 90 * second)) return 0;
  const u16 ship = ground.first_of(0, kind);
  issue_ground_move(*ground, ship, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(ship, to) < 3 * near; }, 120 * second);
}

// `arrives` is called here and gives back a trial, while the others are trials themselves and are
// named without a call.
const Row rows[] = {
    {"A Skimmer arrives at sea", 1, arrives("FXAHOVR", Land::sea)},
    {"A Barge arrives", 1, arrives("ARMTSHIP", Land::sea)},
    {"A Pike arrives", 1, arrives("FXASUB", Land::sea)},
    {"Ships go round an island", 1, goes_round_an_island},
    {"Ships leave the shore", 1, leaves_the_shore},
    {"A Barge carries a Runner from shore to shore", 1, carries_from_shore_to_shore},
    {"A Barge sets nobody down on the wrong shore", 1, keeps_to_the_shore_it_was_sent_to},
    {"A Barge sets a Runner down where it is told on a narrow beach", 1, sets_down_on_a_narrow_beach},
    {"A Barge fetches a Runner from any shore", 1, fetches_from_any_shore},
    {"A Barge loads a whole squad", 1, loads_a_squad},
    {"New ships rest beside their yard", 1, rests_beside_its_yard},
    {"A Barge leaves its yard at any shore", 1, leaves_its_yard},
    {"Neighbouring shipyards don't jam each other", 0.95, neighbouring_yards_build},
    {"Ships sail among a hundred reefs", 0.95, sails_among_reefs},
    {"Ships sail from an island mission's camp to the other", 0.95, sails_from_camp_to_camp},
};

}  // namespace

// Makes one set of tests for each row, named by `row_name`. The prefix keeps them apart from those
// that other files add to the same suite.
INSTANTIATE_TEST_SUITE_P(Ships, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
