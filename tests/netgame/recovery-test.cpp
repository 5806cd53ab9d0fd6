// What machines prove to each other after a lost link.
#include "netgame/match/recovery.h"

#include <gtest/gtest.h>

#include <cstring>

#include "linked-matches.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/orders/commands.h"

namespace zq::test {
namespace {

TEST(Recovery, DigestsAgreeOnWhatWasToldToAllAndOnNothingElse) {
  MatchSetup setup = flat_setup();
  FeatureDef& rock = setup.features.emplace_back();
  std::strcpy(rock.name, "rock");
  rock.footprint_x = rock.footprint_z = 1;
  LinkedMatches all{3, setup};
  all.delay_ms = 100;
  all.loss_percent = 30;
  std::array<net::Recovery, 3> recoveries;
  const auto digest = [&](u8 machine) { return recovery_digest(recoveries[machine], all[machine].net, 400); };
  // Hands a record straight to one machine's recovery, past the wire, so the others do not hear
  // it.
  const auto hear = [&](u8 machine, u8 sender, const std::vector<u8>& record) {
    recovery_observe(recoveries[machine], {sender, true, true}, record);
  };
  hear(0, 2, net::encode(net::Team{}));  // the last word of the battle room, which the others heard there
  hear(0, 2, net::encode(net::Loading{}));
  for (u8 machine = 0; machine < 3; ++machine) {
    for (u8 sender = 0; sender < 3; ++sender) hear(machine, sender, net::encode(net::Loading{}));
    // std::ref matters: without it the hook would fill a copy, and the digests would miss the
    // match.
    all[machine].net.host.observe = std::bind_front(net::recovery_observe, std::ref(recoveries[machine]));
    for (i32 i = 0; i < 5; ++i)
      issue_patrol(*all[machine].game, all.add(machine, type_tank, 100 + 400 * machine, 100 + 60 * i),
                   point_at(500, 300), false);
  }
  // Not said to everyone, so it may not count in a digest that all must share.
  net_match_say(all[0].net, "to allies", 1);
  place_saved_feature(*all[2].game, 3000, 0, nullptr, nullptr);  // of which it asks the judge alone
  while (all[0].game->world.players[0].units_owned < 50) all.add(0, type_builder, 900, 900);
  transfer_unit(*all[1].game, all.add(1, type_builder, 800, 900), 0, nullptr);  // for which there is no room
  all.tick(400);
  // Records may still be on their way after the last tick. The clock moves on by the delay and the
  // wire is emptied, so that the machines are compared after hearing the same.
  all.now_ms += all.delay_ms;
  for (all.delay_ms = 0; !all.wire.empty();) all.deliver();
  // Makes sure that there was real fighting for the digests to agree on.
  EXPECT_GT(all[0].game->world.players[0].losses + all[0].game->world.players[1].losses, 0);
  EXPECT_EQ(digest(0), digest(1));
  EXPECT_EQ(digest(0), digest(2));
  // The same record left no trace when machine 0 heard it before the Loading records. Heard after
  // them by one machine alone, it must set the digests apart.
  hear(0, 2, net::encode(net::Team{}));
  EXPECT_NE(digest(0), digest(1));
}

TEST(Recovery, NoMachineRunsFurtherAheadThanCanBeCaughtUp) {
  LinkedMatches all{2};
  all.tick(100);
  all[1].stopped = true;
  ASSERT_TRUE(all.run_until([&] { return too_far_ahead_to_recover(all[0].net); }, 90));
  // Machine 1 stopped at tick 100, so machine 0 must be free to run more than 70 ticks on alone.
  EXPECT_GT(all[0].game->world.game_tick, 170);
  // Once the silent player has left there is nobody to wait for, and the limit no longer holds.
  net_match_player_left(all[0].net, LinkedMatches::first_id + 1);
  EXPECT_FALSE(too_far_ahead_to_recover(all[0].net));
}

}  // namespace
}  // namespace zq::test
