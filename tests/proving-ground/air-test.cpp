// What aircraft do: whether they fly their runs, and come home afterwards.
#include <algorithm>
#include <cmath>

#include "data/legacy-defs.h"
#include "proving-ground/ground.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

constexpr u32 second = 30;  // ticks

// How much of its time above the target it flies at more than half of its speed.
f64 bomber_flies_across(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 works = ground.add(1, "FXCLAB", at),
            bomber = ground.add(0, "FXABOMB", Ground::away(at, place.between(300, 400), place.between(0, 359)));
  const i16 whole = ground.unit(works).health;
  ground->issue_attack_command(bomber, works, false);
  i32 fast = 0, all = 0;
  for (u32 i = 0; i < 40 * second / 10; ++i) {
    const Spot before = ground.spot(bomber);
    ground.play(10);
    ground.unit(works).health = whole;
    if (ground.distance(bomber, at) > 150) continue;
    ++all;
    fast += ground.distance(bomber, before) > 40;
  }
  return all == 0 ? 0 : static_cast<f64>(fast) / all;
}

f64 bombers_come_home(Place& place) {
  Ground ground;
  const Spot home{200, 200}, at{place.between(700, 850), place.between(700, 850)};
  ground.add(0, "ARMMSTOR", home);
  const u16 store = ground.add(1, "FXARADR", at), bomber = ground.add(0, "FXABOMB", {place.between(250, 300), 250});
  ground->issue_attack_command(bomber, store, false);
  if (!ground.play_until([&] { return !ground.alive(store); }, 90 * second)) return 0;
  ground.play(60 * second);
  const bool landed = (ground.unit(bomber).state_flags & unit_state::layer_mask) == unit_state::on_ground;
  return landed && ground.distance(bomber, home) < 250;
}

// A Swift with a Runner's gun.
void with_gunships(MatchSetup& setup) {
  const u16 swift = small_game().type("FXAFIGH"), runner = small_game().type("ARMPW");
  setup.kinds[swift].definition.weapons[0] = setup.kinds[runner].definition.weapons[0];
  setup.kinds[swift].definition.weapon[0] = setup.kinds[runner].definition.weapon[0];
  setup.records[swift].weapon[0] = setup.records[runner].weapon[0];
}
void with_hovering_gunships(MatchSetup& setup) {
  with_gunships(setup);
  const u16 swift = small_game().type("FXAFIGH");
  setup.kinds[swift].definition.unit_flags |= unit_flag_hover_attack;
  setup.records[swift].unit_flags |= unit_flag_hover_attack;
}

Trial gunship_strafes_a_store(void (*change)(MatchSetup&)) {
  return [=](Place& place) {
    Ground ground(Land::flat, change);
    const Spot at = Ground::somewhere(place);
    const u16 store = ground.add(1, "CORMSTOR", at);
    const u16 gunship = ground.add(0, "FXAFIGH", Ground::away(at, 300, place.between(0, 359)));
    ground->issue_attack_command(gunship, store, false);
    return ground.play_until([&] { return ground.unit(store).health_percent < 90; }, 60 * second);
  };
}

// The share of time in which each of four that were sent together has room for itself.
f64 bombers_keep_apart(Place& place) {
  constexpr f64 room = 32;
  Ground ground;
  const Spot at = Ground::somewhere(place), from = Ground::away(at, 400, place.between(0, 359));
  const u16 works = ground.add(1, "FXCLAB", at);
  const i16 whole = ground.unit(works).health;
  std::vector<u16> bombers;
  for (i32 i = 0; i < 4; ++i) bombers.push_back(ground.add(0, "FXABOMB", {from.x + i % 2 * 60, from.z + i / 2 * 60}));
  for (const u16 bomber : bombers) ground->issue_attack_command(bomber, works, false);
  i32 apart = 0, all = 0;
  for (u32 i = 0; i < 60 * second; i += 5) {
    ground.play(5);
    ground.unit(works).health = whole;
    for (std::size_t a = 0; a < bombers.size(); ++a) {
      for (std::size_t b = 0; b < a; ++b) {
        ++all;
        apart += ground.distance(bombers[a], ground.spot(bombers[b])) >= room;
      }
    }
  }
  return static_cast<f64>(apart) / all;
}

const Row rows[] = {
    {"A Thunderhead flies across its target", 0.95, bomber_flies_across},
    {"A gunship strafes a store", 1, gunship_strafes_a_store(with_gunships)},
    {"A gunship that hovers strafes a store", 1, gunship_strafes_a_store(with_hovering_gunships)},
    {"Thunderheads keep apart", 0.9, bombers_keep_apart},
    {"A Thunderhead comes home after its work", 0.95, bombers_come_home},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Air, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
