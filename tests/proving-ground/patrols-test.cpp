// Patrols and posts: whoever comes upon somebody goes back to what he was told.
#include "proving-ground/ground.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {
namespace {

bool walks_between(Ground& ground, u16 unit, Spot one, Spot other) {
  const auto gets_to = [&](Spot end) {
    return ground.play_until([&] { return ground.distance(unit, end) < 60; }, 60 * second);
  };
  return gets_to(one) && gets_to(other) && gets_to(one);
}

// An enemy ship comes near a shore, and sails away out of everybody's reach.
void ship_passes(Ground& ground, u16 ship) {
  const i16 whole = ground.unit(ship).health;
  ground.play_until([&] { return ground.unit(ship).health < whole; }, 30 * second);
  ground.unit(ship).health = whole;
  issue_ground_move(*ground, ship, Ground::fixed({980, map_middle}), false);
  ground.play(30 * second);
}

f64 patrols_on_when_a_ship_is_gone(Place& place) {
  Ground ground(Land::island);
  const Spot from{600, place.between(370, 420)}, to{600, place.between(600, 650)};
  const u16 runner = ground.add(0, "ARMPW", from), ship = ground.add(1, "ARMTSHIP", {730, 500});
  issue_patrol(*ground, runner, Ground::fixed(to), false);
  ship_passes(ground, ship);
  return walks_between(ground, runner, to, from);
}

f64 goes_back_to_its_post(Place& place) {
  Ground ground(Land::island);
  const Spot post{560, place.between(440, 560)};
  const u16 runner = ground.add(0, "ARMPW", post), ship = ground.add(1, "ARMTSHIP", {730, 500});
  ship_passes(ground, ship);
  return ground.play_until([&] { return ground.at_rest(runner) && ground.distance(runner, post) < near; }, 60 * second);
}

const Row rows[] = {
    {"A patrol goes on when a ship that it shot at is gone", 0.95, patrols_on_when_a_ship_is_gone},
    {"A Runner that shot at a ship goes back to its post", 0.95, goes_back_to_its_post},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Patrols, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
