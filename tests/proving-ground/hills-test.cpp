// Guns below a building on a steep hill, which they can't hit from everywhere.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <set>
#include <vector>

#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {
namespace {

// In the middle of the map, a little larger than the building on it.
void round_hill(MatchSetup& setup) {
  // Full height reaches 56 from the middle and is gone at 72, so a plot 64 away rises by 30. The
  // clamp keeps the top level and the surroundings at zero. The rise is added to the ground's 80
  // and makes 140.
  constexpr f64 top = 56, side = 16, rise = 60;  // world units
  const i32 columns = static_cast<i32>(std::sqrt(setup.map.attributes.size()));
  for (i32 i = 0; i < columns * columns; ++i) {
    const f64 away = std::hypot(i % columns * 16 - map_middle, i / columns * 16 - map_middle);
    setup.map.attributes[static_cast<std::size_t>(i)].height +=
        static_cast<u8>(rise * std::clamp(1 - (away - top) / side, 0.0, 1.0));
  }
}

// So high that a rocket from below hits only now and then.
void high_hill(MatchSetup& setup) {
  // The slope runs from 48 to 188, much longer than that of round_hill: 118 away, halfway down,
  // the rise is 58. The top comes to 80 + 117 = 197, which still fits the u8 of a height.
  constexpr f64 top = 48, side = 140, rise = 117;  // world units
  for (u32 i = 0; i < setup.map.attributes.size(); ++i) {
    // Multiplying by 16.0 makes the difference a floating-point one. Unsigned numbers would wrap
    // for plots west or north of the middle.
    const f64 away = std::hypot(i % setup.map.width * 16.0 - map_middle, i / setup.map.width * 16.0 - map_middle);
    setup.map.attributes[i].height += static_cast<u8>(rise * std::clamp(1 - (away - top) / side, 0.0, 1.0));
  }
}

// The unit must be whole at the call, or this answers true before a tick is played.
bool hurt(Ground& ground, u16 unit, u32 seconds) {
  return ground.play_until([&] { return !ground.whole(unit); }, seconds * second);
}

// The share of twelve who fire, though there is not room for all of them everywhere.
f64 all_of_a_crowd_fire(Place& place) {
  Ground ground(Land::flat, round_hill);
  constexpr Spot middle{map_middle, map_middle};
  const u16 collector = ground.add(1, "CORSOLAR", middle);
  const Spot from = to_the_side(place, middle, 230, 300);
  std::vector<u16> tanks;
  // Four columns and three rows, 40 apart and centred on from: the offsets run from -60 to 60 in x
  // and from -40 to 40 in z.
  for (i32 i = 0; i < 12; ++i)
    tanks.push_back(ground.add(0, "ARMFLASH", {from.x + i % 4 * 40 - 60, from.z + i / 4 * 40 - 40}));
  for (const u16 tank : tanks) issue_attack_command(*ground, tank, collector, false);
  std::set<u16> fired;
  const auto reloads = [&](u16 tank) { return ground.unit(tank).weapons[0].reload_left != 0; };
  ground.play_until(
      [&] {
        // Restored before each tick, so that the collector outlasts the early shots and late tanks
        // still have a target.
        ground.unit(collector).health = 1000;
        // A tank counts from the first time it is seen reloading. The set keeps it once, even if
        // its weapon is ready again when the others fire.
        std::ranges::copy_if(tanks, std::inserter(fired, fired.end()), reloads);
        return fired.size() == tanks.size();
      },
      60 * second);
  // The result of play_until isn't needed, as a crowd that runs out of time still earns its share:
  // eleven of twelve give 0.92.
  return static_cast<f64>(fired.size()) / static_cast<f64>(tanks.size());
}

Trial hits_on_a_hill(const char* gun) {
  return [=](Place& place) {
    Ground ground(Land::flat, round_hill);
    constexpr Spot middle{map_middle, map_middle};
    const u16 collector = ground.add(1, "CORSOLAR", middle);
    // The hill ends 72 from the middle, so the gun starts on level ground at least 20 beyond its
    // foot.
    const u16 shooter = ground.add(0, gun, to_the_side(place, middle, 92, 192));
    issue_attack_command(*ground, shooter, collector, false);
    return hurt(ground, collector, 30);
  };
}

// At the edge of a hill, with nobody but a store below it in reach, which the slope may hide.
f64 tower_fires_from_a_hill(Place& place) {
  Ground ground(Land::hill_in_the_east);
  // The hill begins at x = 512, so the tower stands 18 to 50 inside its edge.
  const Spot edge{map_middle + place.between(18, 50), map_middle + place.between(-100, 100)};
  const u16 tower = ground.add(0, "FXATOWR", edge);
  // These directions all lead west, down from the hill. Even from 50 inside, 90 units at 230
  // degrees go 69 west, which puts the store at x = 493. No order is given, so the tower has to
  // choose the target itself.
  ground.add(1, "CORMSTOR", Ground::away(edge, place.between(90, 230), place.between(230, 310)));
  return ground.fires_within(tower, 5 * second);
}

// The shooter stands at one side of a mesa, and the collector above its other side.
struct Mesa {
  Mesa(Place& place, const char* gun) {
    // side is -1 or 1 and mirrors the whole scene. With 1, the shooter stands at x = 327 to 347,
    // the mesa reaches from 384 to 640 and the collector is at 584. beyond lies farther out on the
    // shooter's side, with no mesa between them.
    const i32 side = place.between(0, 1) * 2 - 1, row = map_middle + place.between(-120, 120);
    const Spot foot{map_middle - side * place.between(165, 185), row + place.between(-20, 20)};
    collector = ground.add(1, "CORSOLAR", {map_middle - 8 + side * 80, row});
    shooter = ground.add(0, gun, foot);
    beyond = {foot.x - side * place.between(80, 140), foot.z + place.between(-60, 60)};
  }

  // Made before the body of the constructor runs, which adds units to it.
  Ground ground{Land::mesa};
  u16 collector, shooter;
  Spot beyond;
};

Trial goes_round_a_mesa(const char* gun) {
  return [=](Place& place) {
    Mesa mesa(place, gun);
    issue_attack_command(*mesa.ground, mesa.shooter, mesa.collector, false);
    return hurt(mesa.ground, mesa.collector, 30);
  };
}

Trial prefers_whom_it_can_hit(const char* gun) {
  return [=](Place& place) {
    Mesa mesa(place, gun);
    // Without an order the shooter picks its own target, and only damage to the store counts. Five
    // seconds leave little time for trying the collector first.
    return hurt(mesa.ground, mesa.ground.add(1, "CORMSTOR", mesa.beyond), 5);
  };
}

// In the middle of a mesa, where nobody can hit it from below.
Trial gives_up_a_mesa(const char* gun) {
  return [=](Place& place) {
    Ground ground(Land::mesa);
    const Spot home{100, place.between(300, 700)};
    const u16 collector = ground.add(1, "CORSOLAR", {map_middle, place.between(460, 540)});
    const u16 shooter = ground.add(0, gun, {place.between(280, 350), place.between(400, 600)});
    issue_attack_command(*ground, shooter, collector, false);
    // Queued behind the attack, so reaching home shows that the shooter ended the attack by
    // itself.
    issue_ground_move(*ground, shooter, Ground::fixed(home), true);
    return ground.play_until([&] { return ground.distance(shooter, home) < near; }, 90 * second);
  };
}

// What it hits below meanwhile doesn't keep it there.
f64 gives_up_a_mesa_beside_a_store(Place& place) {
  Ground ground(Land::mesa);
  const Spot home{100, place.between(300, 700)}, from{place.between(280, 350), place.between(400, 600)};
  const u16 collector = ground.add(1, "CORSOLAR", {map_middle, place.between(460, 540)});
  const u16 store = ground.add(1, "CORMSTOR", {from.x - place.between(60, 100), from.z + place.between(-80, 80)});
  const u16 shooter = ground.add(0, "ARMSAM", from);
  const i16 whole = ground.unit(store).health;
  issue_attack_command(*ground, shooter, collector, false);
  issue_ground_move(*ground, shooter, Ground::fixed(home), true);
  const auto is_home = [&] {
    // Runs before each tick, so the store can't be worn down over time and remains a distraction
    // for as long as the shooter stays.
    ground.unit(store).health = whole;
    return ground.distance(shooter, home) < near;
  };
  return ground.play_until(is_home, 90 * second);
}

f64 stays_while_it_hits(Place& place) {
  Ground ground(Land::flat, high_hill);
  constexpr Spot middle{map_middle, map_middle};
  const u16 store = ground.add(1, "CORMSTOR", middle);
  const Spot from = to_the_side(place, middle, 240, 400);
  const u16 quiver = ground.add(0, "ARMSAM", from);
  issue_attack_command(*ground, quiver, store, false);
  // The queued move gives the Quiver somewhere to go as soon as it drops the attack. The trial
  // asks for the store's destruction, not merely for a hit, so hits that are far apart must add
  // up.
  issue_ground_move(*ground, quiver, Ground::fixed(to_the_side(place, from, 30, 60)), true);
  return ground.play_until([&] { return !ground.alive(store); }, 240 * second);
}

// Most trials answer yes or no, so their mean is the share of places that succeed. The crowd
// answers in twelfths: over twenty places, two of 240 tanks may stay silent at a floor of 0.99,
// but not three.
const Row rows[] = {
    {"All of twelve Embers fire at a collector on a steep hill", 0.99, all_of_a_crowd_fire},
    {"An Ember hits a collector on a steep hill", 1, hits_on_a_hill("ARMFLASH")},
    {"A Runner hits a collector on a steep hill", 1, hits_on_a_hill("ARMPW")},
    {"A Light Tower on a hill fires at a store below it", 1, tower_fires_from_a_hill},
    {"An Ember goes round a mesa to hit a collector on it", 1, goes_round_a_mesa("ARMFLASH")},
    {"A Quiver goes round a mesa to hit a collector on it", 0.9, goes_round_a_mesa("ARMSAM")},
    {"An Ember that can't hit a collector on a mesa does what is queued", 0.95, gives_up_a_mesa("ARMFLASH")},
    {"A Quiver that can't hit a collector on a mesa does what is queued", 0.95, gives_up_a_mesa("ARMSAM")},
    {"A Quiver that can't hit a collector on a mesa does what is queued beside a store", 0.95,
     gives_up_a_mesa_beside_a_store},
    {"A Quiver that hits a store on a high hill now and then stays with it", 1, stays_while_it_hits},
    {"An Ember prefers whom it can hit to whom a mesa shields", 1, prefers_whom_it_can_hit("ARMFLASH")},
    {"A Light Tower prefers whom it can hit to whom a mesa shields", 1, prefers_whom_it_can_hit("FXATOWR")},
    {"A Quiver prefers whom it can hit to whom a mesa shields", 1, prefers_whom_it_can_hit("ARMSAM")},
};

}  // namespace

// Only the sentence makes the test's name, so two rows of this table must still differ once
// punctuation has become underscores.
INSTANTIATE_TEST_SUITE_P(Hills, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
