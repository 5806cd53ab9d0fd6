// Ways out of a crowded base: units that rest at a rally point among buildings, and one of them that has to leave.
#include <algorithm>
#include <vector>

#include "data/legacy-defs.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

bool room_for(Ground& ground, const char* kind, i32 plots, Spot at) {
  return site_clear_for(*ground, type(kind), (at.x - plots * 8 + 8) / 16, (at.z - plots * 8 + 8) / 16, 0, 1, 0);
}

void build_around(Ground& ground, Place& place, Spot middle, i32 buildings) {
  const struct {
    const char* kind;
    i32 plots;
  } kinds[] = {{"ARMSOLAR", 5}, {"ARMMEX", 3}, {"FXATOWR", 2}, {"ARMLAB", 6}, {"ARMMSTOR", 3}};
  while (buildings > 0) {
    const auto& [kind, plots] = kinds[place.between(0, 4)];
    const Spot at = to_the_side(place, middle, 50, 220);
    if (at.x < 260 || !room_for(ground, kind, plots, at)) continue;  // the army comes from the west
    ground.add(0, kind, at);
    --buildings;
  }
}

// Twenty are sent to one place, one after the other, and then one of them goes elsewhere. Places that it doesn't reach
// when the others are gone don't count.
bool gets_out(Place place, const char* kind, Distance distance, bool alone) {
  constexpr i32 army = 20;
  Ground ground;
  const Spot rally = Ground::somewhere(place);
  build_around(ground, place, rally, 10);
  const i32 chosen = place.between(0, army - 1);
  std::vector<u16> units;
  for (i32 i = 0; i < army; ++i) {
    const char* const others[] = {"ARMFLASH", "ARMSAM", "ARMPW"};
    units.push_back(
        ground.add(0, i == chosen ? kind : others[place.between(0, 2)], {50 + i % 4 * 50, 100 + i / 4 * 60}));
  }
  for (const u16 unit : units) {
    issue_ground_move(*ground, unit, Ground::fixed(rally), false);
    ground.play(second);
  }
  ground.play(40 * second);
  const u16 unit = units[static_cast<std::size_t>(chosen)];
  Spot to;
  do to = to_the_side(place, ground.spot(unit), distance.least, distance.most);
  while (!room_for(ground, kind, ground.unit(unit).footprint_width, to));
  for (const u16 other : units) {
    if (alone && other != unit) ground.unit(other).state_flags |= unit_state::dying;
  }
  issue_ground_move(*ground, unit, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(unit, to) < near; }, 90 * second);
}

Trial leaves_the_base(const char* kind, Distance distance) {
  return [=](Place& place) {
    return gets_out(place, kind, distance, false) || !gets_out(place, kind, distance, true) ? 1 : 0;
  };
}

// A base grows around it wherever buildings are allowed, and it still lets out all that it builds.
f64 works_stays_open(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 works = ground.add(0, "FXAVEHW", at);
  for (i32 tried = 0; tried < 60; ++tried) {
    const char* const kinds[] = {"ARMSOLAR", "ARMLAB", "ARMMSTOR", "FXAVEHW"};
    const i32 sides[] = {5, 6, 3, 6}, kind = place.between(0, 3);
    const Spot site = to_the_side(place, at, 70, 170);
    const i32 column = site.x / 16 - sides[kind] / 2, row = site.z / 16 - sides[kind] / 2;
    if (building_site(*ground, type(kinds[kind]), column, row, 0, 0, {}) == 0) continue;
    ground.add(0, kinds[kind], {column * 16 + sides[kind] * 8, row * 16 + sides[kind] * 8});
  }
  for (const char* const kind : {"ARMFLASH", "FXAHOVR"}) queue_factory_build(*ground, works, type(kind), 1);
  const auto is_out = [&](const char* kind) {
    const u16 unit = ground.first_of(0, kind);
    return unit != 0 && ground.distance(unit, at) > 70;
  };
  return ground.play_until([&] { return is_out("ARMFLASH") && is_out("FXAHOVR"); }, 120 * second);
}

constexpr Distance few_steps{130, 230}, outside{230, 330};

const Row rows[] = {
    {"A works stays open, whatever is built around it", 0.95, works_stays_open},
    {"A Furnace leaves the rally point for a place beside it", 0.95, leaves_the_base("FXCHOVR", few_steps)},
    {"A Furnace leaves the rally point", 0.95, leaves_the_base("FXCHOVR", outside)},
    {"A Powder Keg leaves the rally point for a place beside it", 0.95, leaves_the_base("FXABLOW", few_steps)},
    {"A Powder Keg leaves the rally point", 0.95, leaves_the_base("FXABLOW", outside)},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Bases, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
