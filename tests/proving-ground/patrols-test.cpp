// Patrols and posts: whoever comes upon somebody goes back to what he was told.
#include <algorithm>
#include <vector>

#include "data/mission-types.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/targeting.h"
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

f64 does_what_is_queued(Place& place) {
  Ground ground(Land::island);
  const Spot home{450, place.between(440, 560)};
  const u16 runner = ground.add(0, "ARMPW", {600, home.z}), ship = ground.add(1, "ARMTSHIP", {730, 500});
  issue_attack_command(*ground, runner, ship, false);
  issue_ground_move(*ground, runner, Ground::fixed(home), true);
  ship_passes(ground, ship);
  return ground.play_until([&] { return ground.distance(runner, home) < near; }, 60 * second);
}

// A ship lies a little further out than it can shoot from the shore.
f64 leaves_a_ship_near_reach(Place& place) {
  Ground ground(Land::island);
  const Spot home{450, place.between(440, 560)};
  const u16 runner = ground.add(0, "ARMPW", {600, home.z});
  const u16 ship = ground.add(1, "ARMTSHIP", {place.between(842, 866), home.z});
  ground.calm(ship);
  issue_attack_command(*ground, runner, ship, false);
  issue_ground_move(*ground, runner, Ground::fixed(home), true);
  return ground.play_until([&] { return ground.distance(runner, home) < near; }, 60 * second);
}

// The enemy, whom no shot kills, is calm, and a way home is queued.
bool keeps_attacking(Ground& ground, u16 runner, u16 enemy, u32 seconds) {
  const auto* const attack = ground->unit_views[runner].queue.primary;
  const auto attacks = [&] { return ground->unit_views[runner].queue.primary == attack; };
  ground.play_until(
      [&] {
        ground.unit(enemy).health = 70;
        return !attacks();
      },
      seconds * second);
  return attacks();
}

// An enemy drives round the island, faster than who is told to attack him before something else.
f64 keeps_after_him(Place& place) {
  Ground ground(Land::island);
  const u16 runner = ground.add(0, "ARMPW", {450, place.between(400, 600)});
  const u16 enemy = ground.add(1, "CORFAV", {place.between(540, 600), 600});
  ground.calm(enemy);
  issue_attack_command(*ground, runner, enemy, false);
  issue_ground_move(*ground, runner, Ground::fixed({450, 500}), true);
  issue_ground_move(*ground, enemy, Ground::fixed({620, 340}), false);
  for (const Spot corner : {Spot{400, 340}, Spot{400, 690}, Spot{620, 690}})
    issue_patrol(*ground, enemy, Ground::fixed(corner), true);
  return keeps_attacking(ground, runner, enemy, 120);
}

// The slope of the shore hides him from some places, and not from others.
f64 stays_with_him(Place& place) {
  Ground ground(Land::island);
  const u16 runner = ground.add(0, "ARMPW", {place.between(400, 560), place.between(560, 640)});
  const u16 enemy = ground.add(1, "CORFAV", {place.between(604, 620), place.between(660, 690)});
  ground.calm(enemy);
  issue_attack_command(*ground, runner, enemy, false);
  issue_ground_move(*ground, runner, Ground::fixed({450, 500}), true);
  return keeps_attacking(ground, runner, enemy, 30);
}

// Somebody is beside the way whom it sees and can't reach, or not go to, or not hit.
Trial patrols_past(const char* kind, u8 player, const char* other, Land land, i32 column) {
  return [=](Place& place) {
    Ground ground(land);
    const i32 x = place.between(310, 340);
    const Spot from{x, 300}, to{x, 700};
    const u16 unit = ground.add(0, kind, from);
    const u16 met = ground.add(player, other, {place.between(column, column + 30), place.between(460, 540)});
    ground.calm(met);
    ground.unit(met).health /= 2;
    issue_patrol(*ground, unit, Ground::fixed(to), false);
    return walks_between(ground, unit, to, from) ? 1 : 0;
  };
}

// Hurt ships lie in its sight, too far out to be repaired from the shore.
f64 works_beside_a_hurt_fleet(Place& place) {
  Ground ground(Land::island);
  ground->world.players[0].metal_storage = 100'000;  // so that it looks for metal
  const u16 wright = ground.add(0, "FXAWRIT", {600, place.between(370, 420)});
  std::vector<u16> tanks;
  std::vector<Spot> wrecks;
  for (const i32 row : {400, 500, 600}) {
    const u16 ship = ground.add(0, "ARMTSHIP", {800, row});
    ground.calm(ship);
    tanks.push_back(ground.add(0, "ARMFLASH", {place.between(500, 540), row + place.between(-20, 20)}));
    for (const u16 unit : {tanks.back(), ship}) ground.unit(unit).health /= 2;
    wrecks.push_back({place.between(430, 460), row});
    ground.put_feature("FXCTANK_Wreck", wrecks.back());
  }
  issue_patrol(*ground, wright, Ground::fixed({600, place.between(600, 650)}), false);
  const auto all_done = [&] {
    return std::ranges::all_of(tanks, [&](u16 tank) { return ground.whole(tank); }) &&
           std::ranges::none_of(wrecks, [&](Spot wreck) { return ground.feature_at(wreck); });
  };
  return ground.play_until(all_done, 180 * second);
}

// Who has just left an enemy on a mesa alone still turns to the next one, who stands in the open.
f64 attacks_the_next_one(Place& place) {
  Ground ground(Land::mesa);
  const u16 runner = ground.add(0, "ARMPW", {place.between(310, 340), 300});
  ground.calm(ground.add(1, "CORSOLAR", {place.between(470, 500), place.between(460, 540)}));
  issue_patrol(*ground, runner, Ground::fixed({320, 700}), false);
  const auto attacks = [&] {
    return ground->unit_views[runner].queue.primary->kind == data::mission_types::attack_chase;
  };
  if (!ground.play_until(attacks, 30 * second) || !ground.play_until([&] { return !attacks(); }, 120 * second))
    return 0;
  const Spot at = ground.spot(runner);
  ground.calm(ground.add(1, "CORSOLAR", {at.x - 80, at.z}));
  return ground.play_until(attacks, 5 * second);
}

const Row rows[] = {
    {"A patrol goes on when a ship that it shot at is gone", 0.95, patrols_on_when_a_ship_is_gone},
    {"A Runner that shot at a ship goes back to its post", 0.95, goes_back_to_its_post},
    {"Who is to attack a ship that is gone does what is queued", 0.95, does_what_is_queued},
    {"Who is to attack a ship just out of reach does what is queued", 0.95, leaves_a_ship_near_reach},
    {"Who is to attack an enemy on the shore keeps after him", 1, keeps_after_him},
    {"Who hits an enemy on a slope stays with him", 0.95, stays_with_him},
    {"A Wright patrols past a hurt Runner on a mesa", 0.95, patrols_past("FXAWRIT", 0, "ARMPW", Land::mesa, 470)},
    {"A Wright works on the land beside a hurt fleet", 0.95, works_beside_a_hurt_fleet},
    {"A Marshal patrols past who is hurt far away", 0.95, patrols_past("ARMCOM", 0, "ARMSOLAR", Land::flat, 570)},
    {"A Runner patrols past an enemy on a mesa", 0.95, patrols_past("ARMPW", 1, "CORSOLAR", Land::mesa, 470)},
    {"A patrol that left an enemy alone attacks the next one", 0.95, attacks_the_next_one},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Patrols, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
