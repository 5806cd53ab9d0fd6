// Matches between machines: each simulates its own units, and all come to the same census.
#include <gmock/gmock.h>

#include <cmath>
#include <cstring>

#include "base/game-loop.h"
#include "data/mission-types.h"
#include "linked-matches.h"
#include "netgame/match/inboxes.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/rules/effects/particles.h"

namespace zq::test {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Plays matches between two to four linked machines, each of which runs its own units and mirrors
// those of the others. A test gives orders on the machine that owns a unit, lets ticks or time go
// by while records cross a wire whose delay, loss and jitter it chooses, and then asks whether the
// worlds agree. Other tests stop a machine, replace the hooks of its network side, or hand it a
// record as though a certain player had sent it; the ids are 100 plus the seat. The last ones send
// false, excessive and damaged records, which may neither change what isn't the sender's nor
// disturb the match.
TEST(SharedMatch, ABattleEndsAlikeEverywhereWhateverTheWire) {
  const struct { u32 delay_ms, loss_percent; } wires[] = {{0, 0}, {150, 0}, {150, 30}};
  for (const auto& wire : wires) {
    SCOPED_TRACE(testing::Message() << wire.delay_ms << " ms, " << wire.loss_percent << " percent");
    LinkedMatches all{3};
    all.delay_ms = wire.delay_ms;
    all.loss_percent = wire.loss_percent;
    for (u8 machine = 0; machine < 3; ++machine) {
      for (i32 i = 0; i < 8; ++i) {
        const u16 unit = all.add(machine, i < 6 ? type_tank : type_aircraft, 100 + 400 * machine, 100 + 60 * i);
        // All patrol to the middle of the map, so the three sides are sure to meet and fight.
        issue_patrol(*all[machine].game, unit, point_at(500, 500), false);
      }
      const u16 factory = all.add(machine, type_factory, 150 + 350 * machine, 720);
      issue_building_build(*all[machine].game, factory, type_tank, 5, false);
    }
    for (int round = 0; round < 5; ++round) {
      // Compared after every 200 ticks rather than once at the end, so a failure tells roughly
      // when the worlds parted.
      all.tick(200);
      ASSERT_EQ(all.disagreement(), "") << "round " << round;
    }
    const World& world = all[0].game->world;
    // Without these two checks a match in which nothing happens would pass as well.
    EXPECT_GE(world.players[0].kills + world.players[1].kills + world.players[2].kills, 8);
    // Each side was given eight units and a factory, nine in all, so a higher count means that the
    // factory has built something.
    EXPECT_GT(world.players[1].units_created, 9u);
  }
}

TEST(SharedMatch, AMirrorKeepsUpBetweenItsStates) {
  LinkedMatches all{2, ridge_setup()};
  const u16 tank = all.add(0, type_tank, 100, 100);
  // Only the owner's machine gets the order; the other one has to follow from the states it is
  // sent.
  issue_ground_move(*all[0].game, tank, point_at(900, 100), false);
  i32 farthest = 0;
  for (int tick = 0; tick < 600; ++tick) {
    all.tick();
    const Unit &real = all[0].game.unit(tank), &mirror = all[1].game.unit(tank);
    // Positions are fixed point with 16 bits of fraction, so the shift gives whole map units. The
    // worst tick counts, not the last one.
    farthest = std::max({farthest, std::abs(real.x - mirror.x) >> 16, std::abs(real.z - mirror.z) >> 16});
  }
  // It started at 100, so the mirror has really driven and the small distance is not that of two
  // tanks standing still.
  EXPECT_GT(all[1].game.unit(tank).x >> 16, 600);
  EXPECT_LE(farthest, 24) << "twelve ticks of its way";
}

// Past its target it is on its way to a place three times as far as it shoots.
TEST(SharedMatch, AMirrorFollowsAnAircraftThatGoesFarBeyondTheBorder) {
  MatchSetup setup = ridge_setup();
  setup.weapons[0].range = 1500;
  LinkedMatches all{2, setup};
  const u16 plane = all.add(0, type_aircraft, 100, 500), prey = all.add(1, type_tank, 800, 500);
  for (int tick = 0; tick < 10; ++tick) all.tick();
  ASSERT_TRUE(issue_attack_command(*all[0].game, plane, prey, false));
  i32 farthest = 0;
  for (int tick = 0; tick < 600; ++tick) {
    // Mended on both machines in each tick, so the prey never dies and the plane goes on making
    // its passes.
    for (const std::size_t machine : {0, 1}) all[machine].game.unit(prey).health = 300;
    all.tick();
    const Unit &real = all[0].game.unit(plane), &mirror = all[1].game.unit(plane);
    farthest = std::max({farthest, std::abs(real.x - mirror.x) >> 16, std::abs(real.z - mirror.z) >> 16});
  }
  // Wider than the limit for a tank, as an aircraft covers more ground between two states.
  EXPECT_LE(farthest, 100);
}

TEST(SharedMatch, HelpWithAnAllysFrameCountsAndIsPaidByTheHelper) {
  LinkedMatches all{2};
  all.delay_ms = 100;
  ally(all, 0, 1);
  // The last argument leaves the frame unfinished. It belongs to player 0, while the builder is
  // player 1's, so work and result lie on different machines.
  const u16 frame = all.add(0, type_factory, 500, 500, false), helper = all.add(1, type_builder, 400, 500);
  all.add(1, type_factory, 200, 200);
  all.tick(10);
  // Only the helper gets the means for it.
  all[1].game->world.players[1].metal = all[1].game->world.players[1].energy = 1000;
  issue_help_build(*all[1].game, helper, frame, false);
  // Asks the owner's machine, for there the help from the other one has to add up.
  ASSERT_TRUE(all.run_until([&] { return all[0].game.unit(frame).build_remaining == 0; }, 3000));
  EXPECT_TRUE(lives(all[0].game.unit(frame)));
  // Gives the last records time to cross before the accounts are compared.
  all.tick(60);
  // The owner of the frame has asked for no metal at all; the cost appears in the helper's books
  // on the helper's machine.
  EXPECT_EQ(all[0].game->world.players[0].metal_requested_total, 0);
  EXPECT_GT(all[1].game->world.players[1].metal_requested_total, 45);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, ABuildersSprayIsSeenEverywhereAndEndsWithItsWork) {
  LinkedMatches all{3};
  all.delay_ms = 100;
  const u16 frame = all.add(0, type_factory, 500, 500, false), builder = all.add(0, type_builder, 400, 500);
  all.add(0, type_factory, 200, 200);
  all.tick(10);
  all[0].game->world.players[0].metal = all[0].game->world.players[0].energy = 1000;
  // Counts the drops that are alive on one machine. They are no part of the census, so
  // disagreement() alone would not notice a missing spray.
  const auto drops = [&](u32 machine) { return all[machine].game->scenery->effects->nanos.live; };
  issue_help_build(*all[0].game, builder, frame, false);
  ASSERT_TRUE(all.run_until([&] { return drops(0) > 0; }, 1000));
  // Fifteen ticks after the builder's own machine at the latest, with a delay of 100 ms in
  // between.
  EXPECT_TRUE(all.run_until([&] { return drops(1) > 0 && drops(2) > 0; }, 15));
  const auto& drop = all[1].game->scenery->effects->nanos.items[0];
  // The drops must fly to the frame and not just anywhere; 24 map units allow for where on it they
  // land.
  EXPECT_NEAR(drop.destination.x >> 16, all[0].game.unit(frame).x >> 16, 24);
  EXPECT_NEAR(drop.destination.z >> 16, all[0].game.unit(frame).z >> 16, 24);
  issue_stop(*all[0].game, builder);
  // Long enough for the drops in the air to vanish. If a machine passed on a spray it had only
  // been told of, there would always be new ones.
  all.tick(90);
  EXPECT_EQ(drops(0) + drops(1) + drops(2), 0u) << "machines repeat each other";
  EXPECT_EQ(all.disagreement(), "");
}

MatchSetup with_thieves() {
  MatchSetup setup = flat_setup();
  // Makes the type of builder these tests use able to capture. The setup goes to all machines, so
  // they agree on who can.
  setup.kinds[type_builder].definition.ability_flags |= unit_ability_capture;
  return setup;
}

TEST(SharedMatch, UnitsChangeHandsOnce) {
  LinkedMatches all{3, with_thieves()};
  all.delay_ms = 300;
  const u16 gift = all.add(0, type_builder, 100, 100), prey = all.add(0, type_factory, 600, 600);
  const u16 thief = all.add(2, type_builder, 700, 700);
  // An odd number, by which the unit is recognised after it has changed hands.
  all[0].game.unit(gift).health = 123;
  all.tick(10);
  transfer_unit(*all[0].game, gift, 1, nullptr);
  all[0].game.unit(prey).health = 1999;  // news for the others, while several builders complete their work
  // Twenty attempts in as many ticks, most of them before the owner's machine can have answered
  // over a wire of 300 ms. They have to count as one capture.
  for (int again = 0; again < 20; ++again) {
    // The capture runs on the thief's machine and works on its mirror of the prey; the owner's
    // machine still has to agree.
    capture_unit(*all[2].game, all[2].game->slots[prey], all[2].game->slots[thief]);
    all.tick();
  }
  all.tick(30);
  EXPECT_EQ(all.disagreement(), "");
  const World& world = all[0].game->world;
  EXPECT_EQ(world.players[0].units_owned, 0);
  EXPECT_EQ(world.players[1].units_owned, 1);
  EXPECT_EQ(world.units[world.players[1].first_unit].health, 123);
  // The thief and the prey. A capture that counted twice would show up here or as a disagreement.
  EXPECT_EQ(world.players[2].units_owned, 2);
}

TEST(SharedMatch, AUnitThatTwoAreToGetAtOnceGoesToOneOfThem) {
  // With 1, for example, player 1 captures the unit on his own machine and player 2 is given it by
  // its owner; with 0 the owner gives it to both, with 3 both capture it.
  for (const u32 captures : {0, 1, 2, 3}) {  // a bit for each of the two; the others are given it
    LinkedMatches all{3, with_thieves()};
    const u16 prey = all.add(0, type_factory, 600, 600);
    // The first entry only fills the place of player 0, so that the taker's number serves as the
    // index.
    const u16 thieves[] = {0, all.add(1, type_builder, 500, 500), all.add(2, type_builder, 700, 700)};
    all.tick(10);
    all.delay_ms = 150;
    for (const u8 taker : {1, 2}) {
      // A capture starts on the taker's machine, a gift on the owner's.
      auto& match = *all[captures & taker ? taker : 0].game;
      if (captures & taker) {
        capture_unit(match, match.slots[prey], match.slots[thieves[taker]]);
      } else {
        transfer_unit(match, prey, taker, nullptr);
      }
      // Two ticks are less than the 150 ms of the wire, so the second attempt begins before the
      // first is known everywhere.
      all.tick(2);
    }
    all.tick(30);
    EXPECT_EQ(all.disagreement(), "");
    const World& world = all[0].game->world;
    EXPECT_EQ(world.players[0].units_owned, 0) << captures;
    // The two builders and the one unit they wanted. Which of the two got it is left open; a copy
    // would make it 4, a loss 2.
    EXPECT_EQ(world.players[1].units_owned + world.players[2].units_owned, 3) << captures;
  }
}

TEST(SharedMatch, WhoHasDrivenOffBeforeHisCaptureIsHeardOfIsCapturedAllTheSame) {
  MatchSetup setup = with_thieves();
  // Three times as fast, so that the prey is well out of reach by the time the news of its capture
  // arrives.
  setup.kinds[type_tank].definition.max_velocity *= 3;
  LinkedMatches all{2, setup};
  const u16 prey = all.add(0, type_tank, 500, 500), thief = all.add(1, type_builder, 600, 500);
  all.tick(30);
  // Set only after both machines know the units. From here on the thief's machine sees the prey
  // where it was a second ago.
  all.delay_ms = 1000;
  issue_ground_move(*all[0].game, prey, point_at(100, 500), false);
  all.tick(30);
  // By the mirror's place the thief is near enough. The owner's machine must accept that and not
  // measure from where the tank is by now.
  capture_unit(*all[1].game, all[1].game->slots[prey], all[1].game->slots[thief]);
  all.tick(90);
  EXPECT_EQ(all[1].game->world.players[1].units_owned, 2);
}

TEST(SharedMatch, AUnitGivenToAMachineThatStandsStillIsNotGivenToAnotherToo) {
  LinkedMatches all{3};
  const u16 gift = all.add(0, type_tank, 600, 600);
  all.tick(10);
  // Longer than the 160 ticks below, so the receiver can neither have taken the unit nor sent it
  // back.
  all.delay_ms = 8000;
  transfer_unit(*all[0].game, gift, 1, nullptr);
  all.tick(160);
  // While the first gift is unanswered, the unit is promised. Giving it to somebody else could
  // make two units of it.
  EXPECT_FALSE(transfer_unit(*all[0].game, gift, 2, nullptr));
  u8& controller = all[0].game->world.players[2].controller;
  // A player on the same machine would get the unit without any record crossing, so the refusal
  // must not hang on the wire alone.
  controller = controller::computer;  // one that plays on the giver's own machine
  EXPECT_FALSE(transfer_unit(*all[0].game, gift, 2, nullptr));
  // Put back before time goes on, since the machines have to agree on their players at the end.
  controller = controller::remote;
  all.delay_ms = 0;
  // The delayed gift comes through now and must still end with the one it was first given to.
  all.tick(400);
  EXPECT_EQ(all.disagreement(), "");
  const World& world = all[0].game->world;
  EXPECT_EQ(world.players[0].units_owned, 0);
  EXPECT_EQ(world.players[1].units_owned, 1);
  EXPECT_EQ(world.players[2].units_owned, 0);
}

TEST(SharedMatch, AUnitThatWasGivenTwiceIsFreeOnceItHasComeBackTwice) {
  LinkedMatches all{3};
  const u16 gift = all.add(0, type_tank, 600, 600);
  all.tick(10);
  constexpr auto transfer = static_cast<u8>(net::Kind::transfer);
  // The receiver lets gifts pass unheard, so the test alone decides when one is sent back.
  all[1].deaf_to = transfer;
  transfer_unit(*all[0].game, gift, 1, nullptr);
  // Copies the gift off the wire before a tick delivers it; the same bytes serve below as the
  // receiver's refusal.
  const auto record =
      std::ranges::find(all.wire, transfer, [](const auto& letter) { return letter.record[0]; })->record;
  all.tick(160);
  // After 160 ticks without an answer the giver has the unit back and may give it again. Now two
  // gifts are open at once.
  transfer_unit(*all[0].game, gift, 1, nullptr);
  net_match_receive(all[0].net, 101, record);  // there was no room for the first, but there may be for the second
  // One has come back and one is still out, so the unit stays bound.
  EXPECT_FALSE(transfer_unit(*all[0].game, gift, 2, nullptr));
  // With the second return nothing is under way any more, and the next line may give it to
  // another.
  net_match_receive(all[0].net, 101, record);
  EXPECT_TRUE(transfer_unit(*all[0].game, gift, 2, nullptr));
}

TEST(SharedMatch, AGiftThatIsGivenAgainBeforeItIsHeardOfComesOnce) {
  LinkedMatches all{2};
  const u16 gift = all.add(0, type_tank, 600, 600);
  all.tick(10);
  // Longer than the giver waits: the unit is back in his hands while the first gift is still on
  // the wire.
  all.delay_ms = 6000;
  transfer_unit(*all[0].game, gift, 1, nullptr);
  ASSERT_TRUE(all.run_until([&] { return all[0].game.unit(gift).action_timer == 0; }, 160)) << "its giver has it back";
  transfer_unit(*all[0].game, gift, 1, nullptr);
  // Both gifts arrive now, and the receiver has to see that they are one and the same unit.
  all.delay_ms = 0;
  all.tick(300);
  EXPECT_EQ(all[0].game->world.players[0].units_owned, 0);
  EXPECT_EQ(all[0].game->world.players[1].units_owned, 1);
  // Nor may the repeated gift show up as a message to the player.
  EXPECT_THAT(all[1].lines, IsEmpty());
}

TEST(SharedMatch, ChatGoesOnlyToThoseWhoMayHearIt) {
  LinkedMatches all{3};
  ally(all, 0, 1);
  // Each row is a mode with who may hear it: seat 1 is the ally, seat 2 the enemy.
  const struct {
    u8 mode;
    bool ally, enemy;
  } cases[] = {{0, true, true}, {1, true, false}, {2, false, true}, {3, false, true}, {4, false, false}};
  for (const auto& c : cases) {
    all.wire.clear();
    // The mask names seat 2 alone. Mode 4 reaches nobody in spite of it, and mode 1 goes to the
    // ally only.
    net_match_say(all[0].net, "<A> now", c.mode, 1 << 2);
    // Counts letters on the wire, not lines shown, so a line that is sent to the wrong machine and
    // hidden there fails too. The comparison also rules out sending it twice.
    const auto sent_to = [&](u32 seat) {
      return std::ranges::count(all.wire, all.first_id + seat, &LinkedMatches::Letter::to);
    };
    EXPECT_EQ(sent_to(1), c.ally) << +c.mode;
    EXPECT_EQ(sent_to(2), c.enemy) << +c.mode;
    all.deliver();
  }
  // Of the five modes only 0 and 1 reach the ally, hence two lines.
  EXPECT_EQ(all[1].lines, std::vector<std::string>(2, "<A> now"));
}

TEST(SharedMatch, NobodyMarksTheMapOfAnEnemy) {
  LinkedMatches all{3};
  ally(all, 0, 1);
  net_match_send_alliance(all[2].net, 2, 0, 1);  // to which the other has not agreed
  all.tick(2);
  u32 marks = 0;
  all[0].net.host.whiteboard = [&](net::Bytes) { ++marks; };
  // The expected number is the sum so far: the mark of seat 2 adds nothing, that of the ally makes
  // it 1.
  for (const auto& [from, heard] : {std::pair{2u, 0u}, {1u, 1u}}) {
    net_match_send_whiteboard(all[from].net, std::vector<u8>{1, 2, 3});
    all.tick(2);
    EXPECT_EQ(marks, heard);
  }
}

TEST(SharedMatch, NobodySpeaksInAnothersName) {
  // What A says, and what B reads. A line keeps its form only if it starts with the speaker's own
  // name in brackets, alone or followed by an arrow and whom it is for. Anything else gets the
  // true name put in front, so "<B> hello" becomes "<A> <B> hello".
  const struct {
    const char *said, *heard;
  } lines[] = {{"<A> hello", "<A> hello"},
               {"<A->Allies> hello", "<A->Allies> hello"},
               {"<B> hello", "<A> <B> hello"},
               {"<AB> hello", "<A> <AB> hello"},
               {"<A>Allies> hello", "<A> <A>Allies> hello"},
               {"B has left the game", "<A> B has left the game"}};
  for (const auto& line : lines) {
    LinkedMatches all{2};
    net_match_say(all[0].net, line.said);
    all.tick();
    EXPECT_THAT(all[1].lines, ElementsAre(line.heard));
  }
}

TEST(SharedMatch, WhatLiesAboveTheThresholdGoesToAlliesWithRoom) {
  LinkedMatches all{3};
  ally(all, 0, 1);
  for (u8 i = 0; i < 3; ++i) all.add(i, type_builder, 100 + 400 * i, 100);
  // Both others have room, so only the alliance decides who gets something.
  all[1].game->world.players[1].metal = all[2].game->world.players[2].metal = 0;
  // Lets the machines hear of each other's stores first, for a giver goes by what he was told.
  all.tick(57);
  std::vector<std::pair<u8, f32>> gifts;
  // Only notes the gift and takes nothing from the store, so a second round of sharing within the
  // time would show up as a second entry.
  all[0].net.host.give = [&](u8, u8 to, bool, f32 amount, bool) { gifts.emplace_back(to, amount); };
  World& world = all[0].game->world;
  world.setups[0].flags |= setup_flag::shares_metal;
  // 90 in store with a threshold of 60 leaves 30 to give, all of it for the ally and none for the
  // enemy.
  world.players[0].metal = 90;
  world.players[0].metal_share_threshold = 60;
  all.tick(30);
  EXPECT_EQ(gifts, (decltype(gifts){{1, 30.f}}));
}

TEST(SharedMatch, WhatAnAllyHasNoRoomForComesBackToThoseWhoGaveIt) {
  LinkedMatches all{3};
  all.delay_ms = 300;
  for (u8 i = 0; i < 3; ++i) {
    all.add(i, type_builder, 100 + 400 * i, 100);
    // Both givers are allied with player 2 but not with each other, so neither can take what the
    // other has too much of.
    if (i != 2) ally(all, i, 2);
    // One hook for both directions. With `paid` set the metal has arrived and is credited to the
    // receiver; otherwise it is taken from the giver's store and sent on its way.
    all[i].net.host.give = [&machine = all[i]](u8 from, u8 to, bool metal, f32 amount, bool paid) {
      World& world = machine.game->world;
      if (paid) {
        // The block's number counts from 1, hence the subtraction.
        world.staging_blocks[world.players[to].staging_block - 1].metal.produced += amount;
      } else {
        world.players[from].metal -= amount;
        net_match_send_give(machine.net, from, to, metal, amount);
      }
    };
  }
  // The store of a player as his own machine keeps it; the copies elsewhere may be behind.
  const auto store = [&](u8 player) -> Player& { return all[player].game->world.players[player]; };
  all.tick(60);
  const f32 room = store(2).metal_storage;
  const f64 wasted = store(2).metal_wasted_total;
  for (u8 i = 0; i < 2; ++i) {
    all[i].game->world.setups[i].flags |= setup_flag::shares_metal;
    // Tells the others of the changed flag now instead of with the next regular status.
    net_match_send_player_status(all[i].net);
  }
  // Machine 0 gains five ticks on the others in each round, so the rounds start 0, 5, 10, 15, 20
  // and 25 ticks apart, which covers a second of 30 ticks.
  for (int lead = 0; lead < 6; ++lead) {  // the seconds of two machines hardly ever begin together
    // Two full givers and an empty ally: together they offer up to twice what fits in, each
    // without knowing of the other.
    for (u8 i = 0; i < 3; ++i) store(i).metal = i == 2 ? 0 : room;
    all.tick(150);
    EXPECT_NEAR(store(2).metal, room, 1) << lead;
    // One store's worth went over and one is left with the givers. Less would mean that returned
    // metal was lost, more that it was credited twice.
    EXPECT_NEAR(store(0).metal + store(1).metal, room, 1) << lead;
    // Nothing ran over at the ally; what did not fit was sent back instead of wasted.
    EXPECT_NEAR(store(2).metal_wasted_total, wasted, 1) << lead;
    for (int tick = 0; tick < 5; ++tick) all[0].game.tick(), net_match_after_tick(all[0].net);
  }

  // Who gives by hand gives all of it.
  for (u8 i = 0; i < 2; ++i) all[i].game->world.setups[i].flags &= static_cast<u8>(~setup_flag::shares_metal);
  for (u8 i = 0; i < 3; ++i) store(i).metal = room;
  // The ally is full, but a gift by hand does not come back: the giver is left with half, and the
  // same half appears as waste at the receiver.
  all[0].net.host.give(0, 2, true, room / 2, false);
  all.tick(150);
  EXPECT_NEAR(store(0).metal, room / 2, 1);
  EXPECT_NEAR(store(2).metal_wasted_total, wasted + room / 2, 2);
}

// Before a machine has loaded, it still speaks from the battle room.
TEST(SharedMatch, WhoTurnsToWatchTooLateIsInTheMatch) {
  LinkedMatches all{2};
  net::NetMatch& host = all[0].net;
  PlayerSetupInfo setup = all[1].game->world.setups[1];
  setup.player_id = LinkedMatches::first_id + 1;
  setup.options |= setup_option::watching;
  // The host is still loading, the time in which setups from the room can yet arrive.
  host.phase = net::NetMatch::Phase::loading;
  // The same record twice: before the guest has loaded the wish to watch is passed over, and
  // afterwards it is taken.
  for (const u8 loaded : {0, 1}) {
    host.seats[1].loading.ready = loaded;
    net_match_receive(host, LinkedMatches::first_id + 1,
                      encode(net::Setup{std::bit_cast<decltype(net::Setup::bytes)>(setup)}));
    EXPECT_EQ((all[0].game->world.setups[1].options & setup_option::watching) != 0, loaded);
  }
}

TEST(SharedMatch, ASilentMachineIsNamedAndGivenUpOnlyMuchLater) {
  LinkedMatches all{3};
  all.add(2, type_tank, 100, 100);
  all.tick(10);
  all[2].stopped = true;
  // One second short of the moment at which a silent machine is named, so nothing may be shown
  // yet.
  all.wait(29'000);
  EXPECT_THAT(all[1].lines, IsEmpty());
  all.wait(2'000);
  // The id of seat 2, not its number; -1 stands for nobody.
  EXPECT_EQ(all[1].net.silent_peer, 102);
  EXPECT_THAT(all[1].lines, Contains("C is not responding"));
  all[2].stopped = false;
  all.wait(1'000);
  EXPECT_EQ(all[1].net.silent_peer, -1);
  EXPECT_THAT(all[2].lines, IsEmpty()) << "who was away blames nobody";

  const auto given_up = encode(net::Removal{2, net::leave_reason::lost_connection});
  // Machine 2 hears the others all this time, so the claim below finds no silence of its own to
  // bear it out.
  all.wait(31'000);
  net_match_apply(all[2].net, 1, given_up);
  EXPECT_EQ(all[2].net.phase, net::NetMatch::Phase::running) << "anybody could send him away";
  all[2].stopped = true;
  // Now the others have given it up, while it has heard nobody either.
  all.wait(152'000);
  // The same record as before. This time the machine was away long enough to believe it, and ends
  // its match.
  net_match_apply(all[2].net, 1, given_up);  // as soon as he is back
  EXPECT_EQ(all[2].net.phase, net::NetMatch::Phase::ended) << "he would play on alone";
  // With its player given up, the tank is gone from the others' worlds as well.
  EXPECT_EQ(all[1].game->world.players[2].units_owned, 0);
  EXPECT_EQ(all[1].game->world.players[2].leave_reason, net::leave_reason::lost_connection);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, GuestsWhoDoNotHearEachOtherStayAsLongAsTheHostHearsThem) {
  LinkedMatches all{3};
  all.tick(10);
  // Goes on by single ticks, since the wire has to be cleared before the next step delivers what
  // lies on it.
  for (u32 frame = 0; frame < 152'000 / all.tick_ms; ++frame) {
    all.wait(all.tick_ms);
    // Keeps only what the host sends or receives, so the two guests never hear each other
    // directly.
    std::erase_if(all.wire,
                  [&](const auto& letter) { return letter.from != all.first_id && letter.to != all.first_id; });
  }
  for (const u32 guest : {1, 2}) {
    EXPECT_EQ(all[0].game->world.players[guest].leave_reason, 0);
    // 3 minus the guest is the other one: 2 for 1, and 1 for 2.
    EXPECT_EQ(all[3 - guest].game->world.players[guest].leave_reason, 0);
    // A guest whom only the host hears must not count as silent here, or the game would stop to
    // wait for him.
    EXPECT_LT(net_match_longest_silence(all[guest].net), 1000u) << "nobody waits for ever";
  }
}

TEST(SharedMatch, WhoHearsNobodyAnyMoreHasNotWonUnlessTheOthersOnlyWatch) {
  for (const bool watch : {false, true}) {
    LinkedMatches all{3};
    for (const u32 other : {1, 2}) {
      // Set on machine 0 only, for its judgement is what the test asks about.
      if (watch) all[0].game->world.setups[other].options |= setup_option::watching;
    }
    all.tick(10);
    all[1].stopped = all[2].stopped = true;
    all.wait(152'000);
    const World& world = all[0].game->world;
    // If both others play and fall silent at once, the fault is taken to be one's own: this match
    // ends as a lost connection and the others are not blamed. Watchers may vanish without ending
    // it.
    EXPECT_EQ(all[0].net.phase == net::NetMatch::Phase::ended, !watch);
    EXPECT_EQ(world.players[0].leave_reason, watch ? 0 : net::leave_reason::lost_connection);
    EXPECT_EQ(world.players[1].leave_reason, watch ? net::leave_reason::lost_connection : 0);
  }
}

TEST(SharedMatch, WhoseSilenceNobodyMindsYetIsNotMissed) {
  LinkedMatches all{3};
  // In seconds, and only on machine 0; the times below are laid around these 300.
  all[0].net.link.player_timeout = 300;
  all.tick(10);
  all[1].stopped = true;
  all.wait(298'000);
  all[2].stopped = true;
  // Machine 1 has its 300 seconds full two seconds into this wait. Machine 2 has been silent for
  // just those two, so it still counts as heard, and machine 0 must not conclude that it is itself
  // cut off.
  all.wait(124'000);
  EXPECT_EQ(all[0].game->world.players[1].leave_reason, net::leave_reason::lost_connection);
  EXPECT_EQ(all[0].net.phase, net::NetMatch::Phase::running);
}

TEST(SharedMatch, GoesOnWithoutItsHost) {
  LinkedMatches all{3};
  ally(all, 0, 1);
  for (u8 i = 0; i < 3; ++i) all.add(i, type_builder, 100 + 400 * i, 100);
  const u16 given_up = all.add(0, type_tank, 100, 300);
  all.tick(20);
  // The tank blows itself up on its own machine; the mirrors have to die too, within the nine
  // ticks allowed below.
  issue_order(*all[0].game, given_up, data::mission_types::self_destruct, false, 0, nullptr, 1, 0);
  ASSERT_TRUE(
      all.run_until([&] { return !lives(all[1].game.unit(given_up)) && !lives(all[2].game.unit(given_up)); }, 9));
  all[0].stopped = true;
  // Nobody runs the host any more, so its departure is reported to each of the others by hand.
  for (const u8 i : {1, 2}) net_match_player_left(all[i].net, all.first_id);
  all.tick(20);
  EXPECT_EQ(all[2].game->world.players[0].units_owned, 0);
  // Judging passes to the next seat: machine 1 now does it itself, and machine 2 relies on it.
  EXPECT_FALSE(all[1].game->world.judged_elsewhere);
  EXPECT_TRUE(all[2].game->world.judged_elsewhere);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, WhoIsBeatenAndWatchesOnIsKnownToHavePlayed) {
  LinkedMatches all{2};
  all.tick(30);
  // Changes only the player's own machine. The other has to learn of it from the records.
  become_watcher(*all[0].game, all[0].game->world.setups[0]);
  all.tick(5);
  for (const u32 machine : {0, 1}) {
    const World& world = all[machine].game->world;
    EXPECT_TRUE(world.setups[0].options & setup_option::watching) << machine;
    // The tick of the defeat is what tells him from one who has only watched from the start.
    EXPECT_NE(world.players[0].win_lose_tick, 0) << machine;
    EXPECT_EQ(world.players[1].win_lose_tick, 0) << machine;
  }
}

TEST(SharedMatch, AVoteNeedsMostOfTheOthers) {
  for (const bool agreed : {false, true}) {
    LinkedMatches all{3, flat_setup(), {.votes = true}};
    // With votes on, this opens a vote instead of removing the player at once.
    net_match_remove_player(all[0].net, 2, net::leave_reason::removed);
    all.tick(5);
    EXPECT_THAT(all[1].lines, Contains(HasSubstr("Reject C?")));
    EXPECT_FALSE(all[1].net.seats[2].gone);
    // The proposer is for it already, so among the two who may vote the word of player 1 decides.
    EXPECT_TRUE(net_match_cast_vote(all[1].net, all[1].net.vote.id, agreed));
    all.tick(5);
    EXPECT_EQ(all[1].net.seats[2].gone, agreed);
    // The machine that was voted out ends its match with outcome 2; one that may stay keeps 0.
    EXPECT_EQ(all[2].game->contest->outcome, agreed ? 2 : 0);
    // The vote is settled either way, and a late voice finds none to count for.
    EXPECT_FALSE(net_match_cast_vote(all[1].net, all[1].net.vote.id, true));
  }
}

TEST(SharedMatch, OnlyTheJudgeOpensAVote) {
  LinkedMatches all{2, flat_setup(), {.votes = true}};
  net_match_remove_player(all[1].net, 0, net::leave_reason::removed);
  // Past the check on the sender's own side as well: even the finished record from player 1 must
  // be turned down by the judge.
  EXPECT_FALSE(net_match_receive(all[0].net, 101, encode(net::Vote{1, 0, net::Vote::proposal})));
  all.tick(5);
  EXPECT_FALSE(all[1].net.seats[0].gone);
  EXPECT_EQ(all[0].net.phase, net::NetMatch::Phase::running);
}

TEST(SharedMatch, TwoWhoWantAnotherSpeedAtOnceGetTheSame) {
  LinkedMatches all{3};
  all.delay_ms = 200;
  std::array<u16, 3> speeds{10, 10, 10};
  for (u32 i = 0; i < 3; ++i) all[i].net.host.speed_changed = [&speeds, i](u16 speed) { speeds[i] = speed; };
  // The hook is there for changes made by others, so each one writes his own choice into the list
  // himself.
  net_match_set_speed(all[0].net, speeds[0] = 11);
  // Sent while the first wish is still on the wire, so each machine hears of the other's only
  // after it has chosen.
  net_match_set_speed(all[1].net, speeds[1] = 9);
  all.tick(60);
  EXPECT_EQ(speeds, (std::array<u16, 3>{9, 9, 9})) << "the slower one holds";
}

TEST(SharedMatch, HoweverPausesCrossAllStandOrAllPlay) {
  // A fixed seed, so a failing round comes up again in the next run.
  std::minstd_rand random{5};
  for (const u8 players : {2, 3}) {
    LinkedMatches all{players};
    std::vector<char> paused(players);
    for (u32 i = 0; i < players; ++i) all[i].net.host.pause_changed = [&, i](u8, bool to) { paused[i] = to; };
    // Records may take up to 300 ms more or less and overtake each other, which is what could
    // leave the machines divided.
    all.jitter_ms = 300;
    for (int round = 0; round < 100; ++round) {
      for (int press = 0; press < 4; ++press) {
        const u32 by = random() % players;
        // Turns round what this machine shows at the moment, as a player at the key would, though
        // news of another press may be under way.
        paused[by] = !paused[by];
        EXPECT_TRUE(net_match_set_pause(all[by].net, paused[by]));
        all.wait(random() % 300);
      }
      // More than the jitter, so every press has arrived everywhere.
      all.wait(400);
      // Which state has won does not matter; all have to be in the same one.
      EXPECT_EQ(std::ranges::count(paused, paused[0]), players) << "round " << round;
    }
  }
}

TEST(SharedMatch, OnlyTheHostEndsThePauseAtTheStart) {
  LinkedMatches all{3, flat_setup(), {.autopause = true}};
  // Starts as true because the rule has the match begin in a pause; the hook reports only changes.
  bool paused = true;
  all[2].net.host.pause_changed = [&](u8, bool to) { paused = to; };
  EXPECT_FALSE(net_match_set_pause(all[1].net, false));
  // An end and a new pause, both from player 1, who is not the host. They arrive before the host's
  // own word, and neither may set the match going.
  for (const net::Pause overtaking : {net::Pause{0, 2}, net::Pause{1, 3}}) {
    net_match_receive(all[2].net, all.first_id + 1, encode(overtaking));
    EXPECT_TRUE(paused);
  }
  // Ends the pause of the start only; the one that player 1 has asked for in the meantime goes on.
  EXPECT_TRUE(net_match_set_pause(all[0].net, false));
  all.tick();
  EXPECT_TRUE(paused) << "another has paused it since, and stands";
  EXPECT_TRUE(net_match_set_pause(all[1].net, true));
}

TEST(SharedMatch, TheHostMayEndThePauseBeforeItBegins) {
  LinkedMatches all{2, flat_setup(), {.autopause = true, .commander_warp = true}};
  // Takes the machines back to the time when commanders are placed, with the pause at the start
  // ordered but not yet begun.
  for (auto& machine : all.machines) {
    machine->net.phase = net::NetMatch::Phase::placing;
    machine->net.seats[0].commander_placed = machine->net.seats[1].commander_placed = false;
    machine->net.rules.autopause = true;
    machine->net.held_by_autopause = false;
  }
  // The host's word comes too early for a pause that holds nobody yet. It has to be remembered
  // until the match runs.
  EXPECT_TRUE(net_match_set_pause(all[0].net, false));
  all.wait(100);
  for (auto& machine : all.machines) {
    for (const u32 seat : {0, 1}) machine->net.seats[seat].commander_placed = true;
  }
  all.wait(100);
  for (auto& machine : all.machines) {
    // Both must have gone on to play, and neither may have fallen into the pause that was called
    // off.
    EXPECT_EQ(machine->net.phase, net::NetMatch::Phase::running);
    EXPECT_FALSE(machine->net.held_by_autopause) << "one would stand and the other play";
  }
}

TEST(SharedMatch, ThePauseAtTheStartHoldsThoseWhoseModHasNoRecorder) {
  LinkedMatches all{2};
  for (auto& machine : all.machines) machine->net.phase = net::NetMatch::Phase::placing;
  // Only the host knows the rule. The other machine must be held by the host's word alone.
  all[0].net.rules.autopause = true;
  bool paused = false;
  all[1].net.host.pause_changed = [&](u8, bool to) { paused = to; };
  all.wait(100);
  EXPECT_TRUE(paused);
  // One who doesn't know the rule is bound by it all the same and can't end the pause himself.
  EXPECT_FALSE(net_match_set_pause(all[1].net, false));
  EXPECT_TRUE(net_match_set_pause(all[0].net, false));
  all.wait(100);
  EXPECT_FALSE(paused);
}

// One who plays by another mod's rules has no commander to place, and never says that he has.
TEST(SharedMatch, NobodyWaitsForACommanderWhoseMatchRunsAlready) {
  LinkedMatches all{2};
  all[0].net.phase = net::NetMatch::Phase::placing;
  all[0].net.rules.commander_warp = true;
  // The host's own commander stands. Only seat 1 is missing, and it will never report.
  all[0].net.seats[0].commander_placed = true;
  all.wait(100);
  EXPECT_EQ(all[0].net.phase, net::NetMatch::Phase::placing);
  // Once ticks of the other match come in, the host can tell that there is nobody to wait for.
  all.tick(30);
  EXPECT_EQ(all[0].net.phase, net::NetMatch::Phase::running);
}

TEST(SharedMatch, OnlyThoseWhoPlayPauseIt) {
  LinkedMatches all{3};
  for (auto& machine : all.machines) machine->game->world.setups[2].options |= setup_option::watching;
  EXPECT_TRUE(net_match_set_pause(all[1].net, true));
  // The watcher may not end it, although he is in the session like everybody else.
  EXPECT_FALSE(net_match_set_pause(all[2].net, false));
  // Starts as true, so that only a call of the hook could change it.
  bool paused = true;
  all[0].net.host.pause_changed = [&](u8, bool to) { paused = to; };
  const auto record = encode(net::Pause{0});
  // Goes round the watcher's own machine, which would not have sent this, so the receiving side is
  // tested by itself.
  net_match_apply(all[0].net, 2, record);
  EXPECT_TRUE(paused) << "a watcher's word counts";
  for (const u32 player : {0, 1}) net_match_player_left(all[2].net, all.first_id + player);
  // With both players gone a pause would last for ever, so now the watcher may end it.
  EXPECT_TRUE(net_match_set_pause(all[2].net, false)) << "nobody else can";
}

TEST(SharedMatch, APauseEndsWithTheLastWhoAskedForIt) {
  LinkedMatches all{4};
  std::array<bool, 4> paused{};
  for (u32 i = 0; i < 4; ++i) all[i].net.host.pause_changed = [&, i](u8, bool to) { paused[i] = to; };
  const auto leave = [&](u32 player) {
    // Stopped first, so the one who leaves is not told of his own departure and hears nothing
    // more.
    all[player].stopped = true;
    for (u32 i = 0; i < 4; ++i) {
      if (!all[i].stopped) net_match_player_left(all[i].net, all.first_id + player);
    }
  };
  for (const u8 player : {2, 3}) EXPECT_TRUE(net_match_set_pause(all[player].net, true));  // both at once
  all.wait(100);
  leave(3);
  // Player 3 has gone, but player 2 asked at the same time, and his wish still holds the match.
  EXPECT_TRUE(paused[0] && paused[1]) << "another has asked for it, too";
  leave(2);
  EXPECT_FALSE(paused[0] || paused[1]);
}

TEST(SharedMatch, PlayersWaitForNoWatcherAndHeFollowsThem) {
  LinkedMatches all{3};
  // Whether one machine's clock has to wait for another, read from what the game loop is given.
  const auto awaited = [&](u32 by, u32 whom) {
    base::game_loop::Timing timing;
    net_match_fill_peer_clocks(all[by].net, timing);
    return timing.peers[whom].live != 0;
  };
  all.tick(10);
  EXPECT_TRUE(awaited(0, 2));
  for (auto& machine : all.machines) machine->game->world.setups[2].options |= setup_option::watching;
  // The same seat that was awaited a moment ago no longer is, since now it only watches.
  EXPECT_FALSE(awaited(0, 2));
  // The watcher himself still waits for the players, or he would run ahead of the match he
  // follows.
  EXPECT_TRUE(awaited(0, 1) && awaited(2, 1));
  all[2].stopped = true;
  // The players go on for 300 ticks without him.
  all.tick(300);
  // Lag is reckoned only for one who watches; a player has none.
  EXPECT_EQ(net_match_watcher_lag(all[1].net), 0);
  EXPECT_LT(net_match_longest_silence(all[0].net), 1000u);
  all[2].stopped = false;
  all.tick(10);
  // He missed those 300 ticks, and so far he has caught up at most a few.
  EXPECT_NEAR(net_match_watcher_lag(all[2].net), 300, 10);
}

// --- A hostile peer ---

struct Forgery {
  const char* what;
  std::vector<u8> record;
};

TEST(SharedMatch, ForgedRecordsChangeNothing) {
  using namespace net;
  LinkedMatches all{3, with_wrecks_and_meteors()};
  // Player 2 will be the sender of all that follows. `victim` and `third` belong to the others,
  // `own` is his.
  const u16 victim = all.add(0, type_builder, 100, 100), third = all.add(1, type_builder, 500, 100);
  const u16 own = all.add(2, type_builder, 900, 900);
  all.tick(10);
  // Slot and life make up a unit's name. `free` is the slot behind his own unit, so records about
  // it are false only in what they claim.
  const UnitLife its{victim, 1}, thirds{third, 1}, forgers{own, 1}, free{static_cast<u16>(own + 1), 1};
  // `lost` lies at both ends of the number range, where careless arithmetic on a place would
  // overflow.
  const Pose pose{point_at(300, 300)}, lost{{INT32_MAX, 0, INT32_MIN}};
  const u32 tank = name_id("TANK");
  const f32 nan = std::nanf("");
  const auto setup_of = [](u32 id, u8 flags) {
    return encode(net::Setup{std::bit_cast<decltype(net::Setup::bytes)>(
        PlayerSetupInfo{.player_id = id, .flags = flags, .options = setup_option::watching})});
  };
  // Written field by field, so that the player and the slot can contradict each other. The types
  // in the tuple matter, as each value is written in the width of its type. An x of 5 << 20 is 80
  // map units.
  const auto states_of = [](u8 player, u16 slot, i32 x) {
    RecordWriter out;
    std::tuple fields{Kind::unit_states, player, 100, slot, u8{1}, u8{1}, x, 0, 0, u16{0}, i16{1}};
    std::apply(out, fields);
    return out.bytes;
  };
  const Forgery forgeries[] = {
      {"a unit in another's slot", encode(UnitCreated{{static_cast<u16>(victim + 1), 1}, tank, pose, 1, 0, 1})},
      {"a unit in a taken slot", encode(UnitCreated{forgers, tank, pose, 1, 0, 1})},
      {"a unit beyond the pool", encode(UnitCreated{{60000, 1}, tank, pose, 1, 0, 1})},
      {"an unknown kind of unit", encode(UnitCreated{free, 7, pose, 1, 0, 1})},
      {"a unit far off the map", encode(UnitCreated{free, tank, lost, 1, 0, 1})},
      {"another's death", encode(UnitKilled{its, 1, 50, 1, 0, 2, pose, 0})},
      {"a death with no number", encode(UnitKilled{forgers, 1, 50, 1, 0, 2, pose, nan})},
      {"another's switch", encode(UnitFlags{its, 4})},
      {"another's completion", encode(UnitFinished{thirds, own})},
      {"another's gift", encode(Transfer{its, 2, pose, 1, 0})},
      {"another's script", encode(Script{its, 0, 0})},
      {"another's shot", encode(Shot{thirds, pose.place, pose.place})},
      {"a meteor", encode(Shot{{}, pose.place, {}, name_id("STONE")})},
      {"a hit in another's name", encode(Health{its, third, 100, 0, 1})},
      {"a hit on a mirror", encode(Health{thirds, own, 100, 0, 1})},
      {"help without end", encode(BuildHelp{its, own, 1e9f})},
      {"a ride between others", encode(CarryLink{its, thirds, 0, 0})},
      {"a ride on who carries nobody", encode(CarryLink{its, forgers, 0, 0})},
      {"another's states", states_of(0, victim, 5 << 20)},
      {"another's unit among its states", states_of(2, third, 5 << 20)},
      {"a state far off the map", states_of(2, own, INT32_MAX)},
      {"another's numbers", encode(PlayerState{.player = 1, .losses = 9})},
      {"a seat that is none", encode(PlayerState{.player = 200})},
      {"another's setup", setup_of(101, 0)},
      {"the host's bit", setup_of(102, setup_flag::host)},
      {"the host's settings", encode(Settings{0xFFFF})},
      {"another's alliance", encode(Alliance{100, 102, 1, 0})},
      {"a dealt alliance", encode(Alliance{100, 102, 1, 1})},
      {"another's team", encode(Team{101, 1 | Team::dealt})},
      {"another's metal", encode(Gift{0, 2, 1, 100})},
      {"theft", encode(Gift{2, 0, 1, -100})},
      {"another's map", encode(Sight{0, 2})},
      {"a removal", encode(Removal{1, 1})},
      {"a departure", encode(Departure{1, 2})},
      {"a vote where none is held", encode(Vote{1, 1, Vote::proposal})},
      {"a base", encode(BaseBuilding{1, name_id("FACTORY"), 200, 200})},
      {"a verdict on a plot", encode(Feature{Feature::settled, 5, 5, name_id("wreck")})},
      {"a plot off the map", encode(Feature{Feature::reclaimed, 64, 5, 0})},
      {"a spray far off the map", encode(Sprays{{Spray{.corner = {30000, 0, 0}}}})},
      {"a lock on the speed", {251, 6, netgame::recorder_kind::host_options, 0, 0, 0, 1, 2, 2}},
      {"a standstill", encode(Speed{0})},
      {"an unknown kind", {200}},
      {"half a record", {static_cast<u8>(Kind::unit_killed), 1}},
  };
  // Taken once, before the first record, so a small change can't hide by becoming the new measure.
  const std::string before = census(all[0].game->world);
  // A name with an escape sequence, as it would reach the log through the text of a refusal. The
  // check below wants a question mark in its place.
  std::strcpy(all[0].net.seats[2].player.name, "\x1B[2JC");
  for (const Forgery& forgery : forgeries) {
    EXPECT_FALSE(net_match_receive(all[0].net, 102, forgery.record)) << forgery.what;
    EXPECT_THAT(all[0].net.last_refusal, HasSubstr(" of ?[2JC was")) << "it goes to a terminal";
    // Compared after each record, so the message names the one that got through.
    EXPECT_EQ(census_difference(before, census(all[0].game->world)), "") << forgery.what;
  }
  // The room's own words, and giving up on one who is not silent, are passed over.
  for (const auto& record :
       {encode(Launch{}), {27, 101, 0, 0, 0, 1}, encode(Removal{1, leave_reason::lost_connection})}) {
    // The result is not asked for: these may be accepted and ignored. Only the world must stay as
    // it was.
    net_match_receive(all[0].net, 102, record);
  }
  EXPECT_EQ(census(all[0].game->world), before);
  EXPECT_EQ(all[0].game->world.setups[2].flags, 0);
}

// Of what he is told, the machine of a unit believes only whom it has given it to, and who can have captured it.
TEST(SharedMatch, NobodyGetsAUnitByALie) {
  LinkedMatches all{3, with_thieves()};
  // Prey and frame stand close together, so the liar's builder is near enough to both and distance
  // doesn't decide those cases.
  const u16 prey = all.add(0, type_factory, 500, 500), frame = all.add(0, type_factory, 500, 660, false);
  const u16 commander = all.add(0, type_builder, 400, 580), gift = all.add(0, type_tank, 100, 100);
  const u16 thirds = all.add(1, type_builder, 600, 500);
  // `thief` is the one who could really do it, 100 map units from the prey; `far` has the ability
  // but is on the other side of the map.
  const u16 thief = all.add(2, type_builder, 400, 500), far = all.add(2, type_builder, 900, 100);
  // The tank is near but can't capture, and `young` could, but is not finished.
  const u16 tank = all.add(2, type_tank, 400, 460), young = all.add(2, type_builder, 400, 540, false);
  all.tick(10);
  // A capture travels as a hit with no damage, whose kind of death is capture.
  const auto captures = [](net::UnitLife unit, u16 capturer) {
    return encode(net::Health{unit, capturer, 0, 0, static_cast<u8>(sim::match_runtime::DeathKind::capture)});
  };
  const auto given = [](u16 unit, u8 player) { return encode(net::Transfer{{unit, 1}, player, {}, 100, 0}); };
  const Forgery lies[] = {
      {"captured from afar", captures({prey, 1}, far)},
      {"captured by who can't", captures({prey, 1}, tank)},
      {"captured by a frame", captures({prey, 1}, young)},
      {"captured by nobody", captures({prey, 1}, static_cast<u16>(young + 1))},
      {"captured by another's", captures({prey, 1}, thirds)},
      {"captured, the last in its slot", captures({prey, 0}, thief)},
      {"captured, a frame", captures({frame, 1}, thief)},
      {"captured, who captures himself", captures({commander, 1}, thief)},
      {"given to him", given(prey, 2)},
      {"given to another", given(prey, 1)},
      {"another's, given", given(thirds, 0)},
      {"sent back by who was not given it", given(gift, 2)},
  };
  all.delay_ms = 100;
  // A true gift under way to player 1, which the last of the lies tries to send back in player 2's
  // name.
  transfer_unit(*all[0].game, gift, 1, nullptr);
  // A unit that has been given away and not yet confirmed has its timer running, so the count goes
  // up as soon as a lie is believed.
  const auto given_away = [&] {
    return std::ranges::count_if(all[0].game->state.units, [](const Unit& unit) { return unit.action_timer != 0; });
  };
  for (const Forgery& lie : lies) {
    const auto before = given_away();
    net_match_receive(all[0].net, 102, lie.record);
    EXPECT_EQ(given_away(), before) << lie.what;
  }
  // The gift to player 1 and the captured prey make 2. Hearing the same capture again must not add
  // to that.
  for (const u32 times : {1, 2}) {
    net_match_receive(all[0].net, 102, captures({prey, 1}, thief));
    EXPECT_EQ(given_away(), 2) << "this is true, " << times;
  }
  all.tick(30);
  net_match_receive(all[1].net, 100, given(gift, 1));  // which he has already
  const World& world = all[1].game->world;
  // Player 0 had four and lost prey and gift; player 1 has his builder and the gift; player 2 has
  // his four and the prey.
  EXPECT_EQ(world.players[0].units_owned, 2);
  EXPECT_EQ(world.players[1].units_owned, 2);
  EXPECT_EQ(world.players[2].units_owned, 5);
}

TEST(SharedMatch, AnOpponentsGiftsLeaveRoomForOnesOwnUnits) {
  LinkedMatches all{2, with_thieves()};
  const auto units_after_gifts = [&] {
    // Forty gifts, which lie in rows of ten, each followed by a few ticks to arrive.
    for (i32 i = 0; i < 40; ++i) {
      transfer_unit(*all[1].game, all.add(1, type_tank, 100 + 80 * (i % 10), 100 + 80 * (i / 10)), 0, nullptr);
      all.tick(3);
    }
    return all[0].game->world.players[0].units_owned;
  };
  // An opponent can fill only half of the fifty places; the rest of his gifts stay with him.
  EXPECT_EQ(units_after_gifts(), 25) << "of fifty";
  auto& match = *all[0].game;
  const World& world = match.world;
  const Unit& prey = world.units[world.players[1].first_unit];
  // Set down 40 map units beside the prey, so it is near enough to capture it.
  const u16 thief = all.add(0, type_builder, (prey.x >> 16) + 40, prey.z >> 16);
  capture_unit(match, match.slots[prey.index], match.slots[thief]);
  all.tick(5);
  // The 25 gifts, the new builder and the prey.
  EXPECT_EQ(world.players[0].units_owned, 27) << "what he captures is no gift";
  ally(all, 0, 1);
  // Allied now, the same gifts may take the remaining 23 places too.
  EXPECT_EQ(units_after_gifts(), 50);
}

TEST(SharedMatch, UnitsForWhichThereIsNoRoomStayWithTheirGivers) {
  LinkedMatches all{3};
  all.delay_ms = 100;
  ally(all, 0, 1);
  ally(all, 0, 2);
  // 41 of 50 places are taken, which leaves room for nine.
  for (i32 i = 0; i < 41; ++i) all.add(0, type_tank, 100 + 80 * (i % 10), 100 + 80 * (i / 10));
  std::vector<u16> gifts[3];
  for (i32 i = 0; i < 7; ++i) {
    for (const u8 giver : {1, 2}) gifts[giver].push_back(all.add(giver, type_tank, 100 + 80 * i, 500 + 80 * giver));
  }
  all.tick(10);
  // All 14 are given before any giver can hear how many were taken, so both count on places that
  // the other fills.
  for (const u8 giver : {1, 2}) {
    for (const u16 unit : gifts[giver]) transfer_unit(*all[giver].game, unit, 0, nullptr);
  }
  all.tick(40);
  EXPECT_EQ(all.disagreement(), "");
  const World& world = all[0].game->world;
  EXPECT_EQ(world.players[0].units_owned, 50);
  // Nine of the 14 fit in, so five stay with the givers.
  EXPECT_EQ(world.players[1].units_owned + world.players[2].units_owned, 5);
  // This one was given last, and it has been refused. The cleared timer shows that its giver need
  // not wait for the gift to lapse.
  EXPECT_EQ(all[2].game.unit(gifts[2].back()).action_timer, 0u) << "it takes orders again at once";
}

TEST(SharedMatch, NobodysWordMovesHisUnitsFasterThanTimeGoesBy) {
  LinkedMatches all{2, ridge_setup()};
  const u16 tank = all.add(0, type_tank, 100, 100);
  issue_ground_move(*all[0].game, tank, point_at(900, 100), false);
  all.tick(90);
  const i32 before = all[1].game.unit(tank).x;
  // 164 records, each claiming that another 30 ticks have gone by, while on the listener's side no
  // time passes at all.
  for (i32 tick = 100; tick < 5000; tick += 30) {
    net::RecordWriter forged;
    // A head without units: nothing in it is false but the tick.
    std::tuple fields{net::Kind::unit_states, u8{0}, tick};
    std::apply(forged, fields);
    // The record is taken as valid. The bound has to come from how far the mirror is allowed to
    // move on.
    EXPECT_TRUE(net_match_receive(all[1].net, 100, forged.bytes));
  }
  EXPECT_LE((all[1].game.unit(tank).x - before) >> 16, 64) << "a second of its way";
}

// Each look at the clock takes a millisecond here, so a frame has time for a few records.
TEST(SharedMatch, AFrameHearsEveryMachineAndNobodyEndlessly) {
  LinkedMatches all{3};
  all.tick(10);
  net::NetMatch& listener = all[2].net;
  // Time moves only when it is looked at, which makes the work of a frame countable.
  listener.host.now_ms = [&] { return all.now_ms++; };
  std::map<u8, int> heard;
  listener.host.chat = [&](u8 player, const std::string&) { ++heard[player]; };
  net::Inboxes inboxes;
  const auto say = [&](u32 player, int times) {
    while (times--) inboxes_put(inboxes, listener, {.player = player, .record = encode(net::Chat{{'a'}})});
  };
  // A flood from one player and three words from another, put in after it.
  say(100, 1000);
  say(101, 3);
  inboxes_hear(inboxes, listener);
  // The quiet one is heard in full in the first frame, although the flood came before him.
  EXPECT_EQ(heard[1], 3);
  // The loud one gets only what the frame has time for.
  EXPECT_LE(heard[0], 50);
  // Ends when all is heard; the limit keeps a fault from running for ever.
  for (int frame = 0; frame < 1000 && !inboxes.machines.empty(); ++frame) inboxes_hear(inboxes, listener);
  EXPECT_EQ(heard[0], 1000) << "the rest has only waited";

  // More than is kept for anybody. The sender is put out of the match and his records are dropped,
  // while the other player stays.
  say(100, 600'000);
  EXPECT_TRUE(listener.seats[0].gone);
  EXPECT_FALSE(listener.seats[1].gone);
  EXPECT_TRUE(inboxes.machines.empty());
}

// Whatever gets through may be nonsense about the sender's own units; the match must bear it without a fault.
TEST(SharedMatch, BearsDamagedRecords) {
  LinkedMatches all{2, with_wrecks_and_meteors()};
  std::vector<std::vector<u8>> samples;
  // Gathers real records of player 0 as they pass, so the damaged ones start from something that
  // nearly holds.
  all[0].net.host.observe = [&](const net::Passage& passage, net::Bytes record) {
    if (passage.sender == 0) samples.emplace_back(record.begin(), record.end());
  };
  for (i32 i = 0; i < 6; ++i) {
    for (const u8 machine : {0, 1}) {
      const u16 unit = all.add(machine, i < 4 ? type_tank : type_aircraft, 300 + 300 * machine, 300 + 50 * i);
      issue_patrol(*all[machine].game, unit, point_at(450, 450), false);
    }
  }
  issue_building_build(*all[0].game, all.add(0, type_factory, 150, 720), type_tank, 5, false);
  // Adds a feature to the land, so that there is more in the world for the records to touch.
  place_saved_feature(*all[0].game, 700, 0, nullptr, nullptr);
  all.tick(300);
  // From here on machine 1 hears only the damaged records.
  all[0].stopped = true;

  std::minstd_rand random{5};
  for (int trial = 0; trial < 40'000; ++trial) {
    std::vector<u8> record = samples[random() % samples.size()];
    for (u32 changes = 1 + random() % 3; changes > 0; --changes) {
      // One value in four is 0, 1 or 2, which hits kinds, flags and counts more often than a byte
      // at random would.
      record[random() % record.size()] = static_cast<u8>(random() % 4 ? random() : random() % 3);
    }
    // One record in sixteen gets another length, from a single byte to eight more than it had;
    // what is added is zeros.
    if (random() % 16 == 0) record.resize(1 + random() % (record.size() + 8));
    net_match_receive(all[1].net, 100, record);
    // Undoes what a record may have brought about, such as a late tick, a departure or the end of
    // the match. Otherwise all later ones would be turned away at the door and test nothing.
    all[1].net.seats[0].units_tick = 0;
    all[1].net.seats[0].gone = false;
    all[1].net.phase = net::NetMatch::Phase::running;
    // What was let in has to survive the simulation too, not only the reading.
    if (trial % 50 == 0) all.tick();
    ASSERT_FALSE(all[1].game->fault.set) << all[1].game->fault.text << " after kind " << +record[0];
  }
}

}  // namespace
}  // namespace zq::test
