/*
 * Plays a match from two builders to the defeat of one side, through the same command calls that
 * orders use. The stages depend on each other: finished factories take the tank orders, and eight
 * tanks must stand before the attack starts. Player 0 alone is sent to attack, in rounds of 30
 * ticks, until a side owns nothing.
 */
#include <gtest/gtest.h>

#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/paying-match.h"

namespace zq::test {
namespace {

// Counts units still being built too, unlike factory_of below.
i32 count(PayingMatch& match, u8 player, u16 type) {
  i32 found = 0;
  for (const zq::Unit& unit : match->state.units) found += unit.type_index == type && unit.player_id == player;
  return found;
}

// Both players begin with a builder. Each raises a factory, builds tanks and sends them to the enemy's camp; the
// first builds twice as many.
TEST(WholeMatch, IsBuiltFoughtAndLost) {
  PayingMatch match;
  const FixedVec3 camps[] = {at(200, 200), at(820, 820)};
  u16 factories[2] = {};
  for (u8 player = 0; player < 2; ++player) {
    const i32 x = camps[player].x >> 16, side = player ? -80 : 80;
    const u16 builder = match.add(player, type_builder, x, x);
    issue_mobile_build(*match, builder, type_factory, at(x + side, x + side), false, 0);
  }
  const auto factory_of = [&](u8 player) {
    for (const zq::Unit& unit : match->state.units) {
      // Slot 0 holds no unit, so 0 can mean that no factory is finished yet.
      if (unit.type_index == type_factory && unit.player_id == player && unit.build_remaining == 0) return unit.index;
    }
    return u16{0};
  };
  ASSERT_TRUE(match.run_until([&] { return factory_of(0) != 0 && factory_of(1) != 0; }, 3000));
  for (u8 player = 0; player < 2; ++player) {
    factories[player] = factory_of(player);
    queue_factory_build(*match, factories[player], type_tank, player == 0 ? 8 : 2);
  }
  ASSERT_TRUE(match.run_until([&] { return count(match, 0, type_tank) >= 8; }, 9000));

  // Tanks are sent again and again, as a player would.
  const auto send_all = [&](u8 player) {
    for (const zq::Unit& unit : match->state.units) {
      if (unit.type_index != type_tank || unit.player_id != player || match.order_of(unit.index) == 6) continue;
      for (const zq::Unit& enemy : match->state.units) {
        // The first enemy in slot order is taken, so tanks sent in the same round share a target.
        if (enemy.type_index == 0 || enemy.player_id == player) continue;
        issue_attack_command(*match, unit.index, enemy.index, false);
        break;
      }
    }
  };
  bool lost = false;
  for (i32 second = 0; second < 400 && !lost; ++second) {
    match.pay();
    send_all(0);
    match.tick(30);
    // Either side's end stops the loop, at the latest after 400 rounds or 12000 ticks; the checks
    // below tell who lost.
    lost = match->world.players[0].units_owned == 0 || match->world.players[1].units_owned == 0;
  }
  EXPECT_TRUE(lost);
  EXPECT_GT(match->world.players[0].kills, 0);
  EXPECT_EQ(match->world.players[1].units_owned, 0);
}

}  // namespace
}  // namespace zq::test
