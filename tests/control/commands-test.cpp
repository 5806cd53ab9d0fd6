// Gameplay commands: each does in the match what it says, and each can be refused.
#include <gtest/gtest.h>

#include <cmath>

#include "sim/match-runtime/match-teardown.h"
#include "steered-program.h"

namespace zq::test {
namespace {

// Yields a bare JSON member without braces, in world units, so callers can join it to other
// members with commas.
std::string point(double x, double z) { return filled(R"("point":{"x":%,"z":%})", x, z); }

// The constructor starts a match, so every test begins with a running one and a commander. A test
// that needs a fresh match part way through calls start() again.
struct ControlCommands : testing::Test, SteeredProgram {
  ControlCommands() { start(); }

  std::string target(u16 slot) { return R"("target":)" + handle(slot); }
  // Ends in a comma, unlike the other helpers, so another member must follow it or the JSON is
  // broken.
  std::string kind(std::string_view key) { return filled(R"("type_id":%,)", type(key)); }
  // Positions are 16.16 fixed point, so the shift drops the fraction before comparing. The
  // distance is taken on the ground plane and height is ignored: a unit at 1130, 1420 is about 36
  // from 1100, 1400 and counts as near.
  bool near(u16 slot, i32 x, i32 z) { return std::hypot((unit(slot).x >> 16) - x, (unit(slot).z >> 16) - z) < 40; }
  // Counts finished units only. A frame still under construction has build_remaining above zero
  // and is left out, so waiting on this count means waiting for completion.
  i64 count(u8 player, std::string_view key) {
    return std::ranges::count_if(match().state.units, [&](const Unit& one) {
      return one.type_index == type(key) && one.player_id == player && lives(one) && one.build_remaining == 0;
    });
  }
  u16 enemy_in_sight() { return add(1, "CORSOLAR", 1224, 1024); }
};

// Evaluates the call once and keeps its result, so an order with side effects is not sent twice.
// Despite the EXPECT name, a refusal ends the test: FAIL returns from the enclosing function,
// which must therefore return void. Inside a loop it skips the remaining cases too.
#define EXPECT_TAKEN(call)                             \
  if (const Result result = (call); result.failed()) { \
    FAIL() << result.code << ": " << result.message;   \
  }

// The pair stands at x 1100 and 1160, so its middle is 1130 and each unit keeps an offset of 30. A
// move to 1130 must send them to 1100 and 1160, not both to one spot.
TEST_F(ControlCommands, MoveKeepsTheShapeOfAGroup) {
  const u16 left = add(0, "ARMPW", 1100, 1100), right = add(0, "ARMPW", 1160, 1100);
  const auto move = [&](const std::string& to) {
    return submit(filled(R"({"command":"move","actors":[%,%],%})", handle(left), handle(right), to));
  };
  // Around x 5 the left unit would go to -25, off the map, while the right one would fit at 35.
  // One bad destination refuses the order for both.
  EXPECT_EQ(move(point(5, 1100)).message, "A normal formation destination lies outside battlefield bounds.");
  EXPECT_EQ(json_at(about("units.orders", right), "orders").find("Move"), std::string::npos) << "all or none";
  const Result moved = move(point(1130, 1400.5));
  // The answer lists the actors in the order in which they were sent.
  EXPECT_EQ(json_at(moved.value), filled(R"({"applied_actors":[%,%],"command":"move"})", handle(left), handle(right)));
  EXPECT_EQ(number_at(about("units.orders", right), "orders.0.point.x"), 1160);
  EXPECT_TRUE(comes_true([&] { return near(left, 1100, 1400) && near(right, 1160, 1400); }));
}

TEST_F(ControlCommands, PatrolGoesThereAndBackUntilStopped) {
  const u16 runner = add(0, "ARMPW", 1100, 1100), solar = add(0, "ARMSOLAR", 900, 900);
  // A unit that cannot patrol is refused, and the same unit lacks the stop capability further
  // down.
  EXPECT_EQ(order("patrol", solar, point(1300, 1100)).code, "order_refused");
  EXPECT_TAKEN(order("patrol", runner, point(1300, 1100)));
  EXPECT_TRUE(comes_true([&] { return near(runner, 1300, 1100); }));
  // The runner has already been seen near 1300, so this can only be the way back. Being near 1200
  // but not near 1240 puts it at about 1200 or less: at 1190 it is 10 from the one and 50 from the
  // other.
  EXPECT_TRUE(comes_true([&] { return near(runner, 1200, 1100) && !near(runner, 1240, 1100); }));
  EXPECT_EQ(order("stop", solar).message, "The actor lacks the stop capability.");
  EXPECT_TAKEN(order("stop", runner));
  // Gives the runner time to come to a halt, since the check that follows tolerates no movement at
  // all.
  tick(30);
  // Kept in full fixed point, so that even a fraction of a world unit of drift would show.
  const i32 stopped_at = unit(runner).x;
  // The wait is expected to run out: the position must not change within the limit of 200.
  EXPECT_FALSE(comes_true([&] { return unit(runner).x != stopped_at; }, 200));
}

TEST_F(ControlCommands, AttacksHurt) {
  // Each row names a command, a type that must be refused it, and whether the aim is the enemy's
  // handle or the ground beneath it.
  const struct {
    const char *command, *unable;
    bool at_unit;
  } cases[] = {{"attack", "CORCK", true}, {"attack_ground", "CORCK", false}, {"attack_special", "ARMPW", false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.command);
    // A new match for each row, so that damage from the previous attack cannot pass for this
    // one's.
    start();
    // Stops the commander from firing of its own accord. Otherwise the enemy in sight could be
    // hurt before the order is given and the test would prove nothing.
    EXPECT_TAKEN(order("state", commander, R"("state":"fire","value":0)"));
    const u16 enemy = enemy_in_sight();
    const i16 whole = unit(enemy).health;
    const std::string aim = c.at_unit ? target(enemy) : point(unit(enemy).x >> 16, unit(enemy).z >> 16);
    EXPECT_EQ(order(c.command, add(0, c.unable, 700, 700), aim).code, "order_refused");
    // A hundred quiet ticks show that neither the standing orders nor the refused attack did any
    // harm, so a later loss of health is due to the accepted order.
    tick(100);
    ASSERT_EQ(unit(enemy).health, whole);
    EXPECT_TAKEN(order(c.command, commander, aim));
    // A kill counts as harm as well, whatever health the slot then holds.
    EXPECT_TRUE(comes_true([&] { return !lives(unit(enemy)) || unit(enemy).health < whole; }));
  }
}

TEST_F(ControlCommands, GuardFollows) {
  const u16 runner = add(0, "ARMPW", 1500, 1400);
  EXPECT_EQ(order("guard", runner, target(enemy_in_sight())).message, "This order requires an owned or allied target.");
  EXPECT_TAKEN(order("guard", runner, target(commander)));
  // The runner starts at 1500, 1400, so to pass this it must cover more than 300 along x and 200
  // along z towards the commander.
  EXPECT_TRUE(comes_true([&] { return unit(runner).x >> 16 < 1200 && unit(runner).z >> 16 < 1200; }));
}

TEST_F(ControlCommands, RepairMendsAndFinishes) {
  // The last argument leaves the extractor as an unfinished frame, with build_remaining above
  // zero.
  const u16 hurt = add(0, "ARMSOLAR", 1120, 1024), frame = add(0, "ARMMEX", 1024, 1120, false);
  EXPECT_EQ(order("repair", commander, target(commander)).message, "An actor cannot target itself.");
  // A frame belongs to the player but takes no orders until it is finished.
  EXPECT_EQ(order("stop", frame).message, "An actor cannot currently accept ordinary orders.");
  // Health is written straight into the unit, which gives the repair a known start: reaching more
  // than 300 takes over 200 points of mending.
  unit(hurt).health = 100;
  EXPECT_TAKEN(order("repair", commander, target(frame)));
  // Appended behind the first repair, so one pair of orders covers both finishing a frame and
  // mending a damaged unit.
  EXPECT_TAKEN(order("repair", commander, target(hurt) + R"(,"append":true)"));
  EXPECT_TRUE(comes_true([&] { return unit(frame).build_remaining == 0 && unit(hurt).health > 300; }));
}

TEST_F(ControlCommands, LoadAndUnloadCarry) {
  const u16 porter = add(0, "ARMATLAS", 1100, 1200), runner = add(0, "ARMPW", 1200, 1200);
  EXPECT_EQ(order("load", runner, target(porter)).code, "order_refused");
  EXPECT_TAKEN(order("load", porter, target(runner)));
  // Fatal on failure, because the cargo count and the unloading mean nothing unless the runner is
  // aboard.
  ASSERT_TRUE(comes_true([&] { return unit(runner).carried_by != no_unit; }));
  EXPECT_EQ(integer_at(about("units.get", porter), "state.cargo_count"), 1);
  // A drop point the player cannot see is refused, and the cargo stays aboard for the next order.
  EXPECT_EQ(order("unload", porter, point(3000, 1000)).code, "fog");
  EXPECT_TAKEN(order("unload", porter, point(900, 1200)));
  // Both parts matter: the runner must be free of its carrier and also stand where it was to be
  // set down.
  EXPECT_TRUE(comes_true([&] { return unit(runner).carried_by == no_unit && near(runner, 900, 1200); }));
}

TEST_F(ControlCommands, CaptureChangesTheOwnerAndEndsTheHandle) {
  // Kept as text from before the capture, because the last check needs the handle of the enemy's
  // unit and not that of whatever stands there afterwards.
  const std::string enemy = handle(enemy_in_sight());
  EXPECT_EQ(order("capture", commander, target(add(0, "ARMPW", 700, 700))).message,
            "This order requires an enemy target.");
  EXPECT_TAKEN(order("capture", commander, R"("target":)" + enemy));
  // Capture shows as a finished unit of the same type counted for player 0. It may take long,
  // hence the wider limit.
  EXPECT_TRUE(comes_true([&] { return count(0, "CORSOLAR") == 1; }, 3000));
  EXPECT_TRUE(client->call("units.get", filled(R"({"handle":%})", enemy)).failed());
}

TEST_F(ControlCommands, ReclaimTakesUnitsAndFeaturesOrRaisesThem) {
  const u16 solar = add(0, "ARMSOLAR", 1120, 1024), mender = add(0, "FXAREVV", 900, 1150);
  EXPECT_EQ(order("reclaim", mender, target(commander)).code, "invalid_target");
  EXPECT_EQ(order("reclaim", commander, point(1000, 1100)).message, "The visible point has no reclaimable feature.");
  EXPECT_EQ(order("reclaim", commander, point(3000, 1000)).code, "fog");
  EXPECT_TAKEN(order("reclaim", commander, target(solar)));
  EXPECT_TRUE(comes_true([&] { return !lives(unit(solar)); }));

  // Asks anew at each call, so it can be polled. Cells are 16 world units wide, so the window
  // spans x 896 to 1152 and z 1056 to 1184 and holds the wreck made at 1000, 1104.
  const auto features = [&] {
    return at(client->ask("world.features", R"({"x":56,"z":66,"width":16,"height":8})"), "features");
  };
  // The same order has two outcomes: the commander consumes the wreck, while the mender turns it
  // back into the unit it was.
  for (const u16 worker : {commander, mender}) {
    const u16 runner = add(0, "ARMPW", 1000, 1104);
    // The corpse is made from the unit in its slot, so this comes before the teardown that removes
    // the unit.
    spawn_corpse(match(), match().slots[runner], 1, false);
    teardown_dead_unit(match(), match().slots[runner]);
    const Node wrecks = features();
    ASSERT_EQ(wrecks.items.size(), 1u) << "once, whatever its size";
    std::strcpy(match().state.feature_defs[integer_at(wrecks, "0.type_id")].name, "ARMPW_dead");  // tells what it was
    EXPECT_TAKEN(order("reclaim", worker, point(number_at(wrecks, "0.position.x"), number_at(wrecks, "0.position.z"))));
    EXPECT_TRUE(comes_true([&] { return features().items.empty(); }));
    // The comparison serves as the expected count, 0 for the commander and 1 for the mender. The
    // commander must go first, or the raised unit would still be counted in its round.
    EXPECT_EQ(count(0, "ARMPW"), worker == mender);
  }
}

TEST_F(ControlCommands, BuildRaisesWhatTheSiteQueryPromised) {
  // Type and point without braces: the order takes it as it is, and the queries wrap it in braces.
  // Both therefore ask about exactly the same site.
  const std::string site = kind("ARMMEX") + point(1130, 1030);
  EXPECT_EQ(order("build", commander, kind("CORMEX") + point(1130, 1030)).code, "not_buildable");
  EXPECT_EQ(order("build", commander, kind("ARMMEX") + point(3000, 1000)).code, "fog");
  // Asked before building, so that the finished extractor can be held against the forecast.
  const Node promised = client->ask("world.extractor_yield", '{' + site + '}');
  EXPECT_EQ(json_at(promised, "legal"), "true");
  EXPECT_TAKEN(order("build", commander, site));
  EXPECT_EQ(json_at(about("units.orders", commander), "orders.0.type_id"), std::to_string(type("ARMMEX")));
  ASSERT_TRUE(comes_true([&] { return count(0, "ARMMEX") == 1; }));

  // No other unit is added in this test, so the extractor is expected in the slot right after the
  // commander's.
  const Node built = about("units.get", commander + 1);
  // Compared with the point the query returned, not the one that was sent, so that any adjustment
  // of the site has to be the same in both.
  EXPECT_EQ(json_at(built, "position"), json_at(promised, "point"));
  EXPECT_EQ(json_at(built, "state.extracted_metal"), json_at(promised, "yield"));
  EXPECT_EQ(order("build", commander, site).code, "illegal_build_site");
  EXPECT_EQ(text_at(client->ask("world.build_site", '{' + site + '}'), "reason"), "shared_placement_refused");
  // One extractor already stands, so a limit of one is used up and even a different site is
  // refused.
  match().world.unit_defs[type("ARMMEX")].unit_limit = 1;
  EXPECT_EQ(order("build", commander, kind("ARMMEX") + point(900, 900)).code, "type_disallowed");
}

TEST_F(ControlCommands, FactoriesBuildWhatIsQueuedAndNotCancelled) {
  const u16 lab = add(0, "ARMLAB", 1200, 900);
  // Ends at the colon so that each order can supply its own number, and further members after it.
  const std::string runners = kind("ARMPW") + R"("count":)";
  EXPECT_EQ(order("factory_build", commander, kind("ARMMEX") + R"("count":1)").message,
            "Factory commands require a stationary builder.");
  EXPECT_EQ(order("factory_build", lab, runners + "257").code, "invalid_params");
  EXPECT_TAKEN(order("factory_build", lab, runners + "2"));
  // Appending adds to the waiting batch: 2 and 3 are reported as a single entry of 5.
  EXPECT_TAKEN(order("factory_build", lab, runners + R"(3,"append":true)"));
  EXPECT_EQ(json_at(about("units.orders", lab), "queued_builds"),
            filled(R"([{"type_id":%,"count":5}])", type("ARMPW")));
  // Cancelling 6 of 5 is refused as a whole and takes nothing off the queue. Cancelling 3 then
  // leaves 2.
  EXPECT_EQ(order("factory_cancel", lab, runners + "6").code, "invalid_count");
  EXPECT_TAKEN(order("factory_cancel", lab, runners + "3"));
  // Watches the whole span for a third runner. This alone would also pass if none were built, so
  // the exact count is checked afterwards.
  EXPECT_FALSE(comes_true([&] { return count(0, "ARMPW") > 2; }, 1500));
  EXPECT_EQ(count(0, "ARMPW"), 2);
}

TEST_F(ControlCommands, SilosStockWhatIsQueuedAndNotCancelled) {
  const u16 silo = add(0, "FXASILO", 1200, 900);
  const std::string rounds = R"("weapon_slot":0,"count":)";
  EXPECT_EQ(order("stockpile", commander, rounds + "1").code, "order_refused");
  EXPECT_TAKEN(order("stockpile", silo, rounds + "3"));
  // Four is more than the three queued, so nothing is cancelled. Taking away two then leaves one.
  EXPECT_EQ(order("stockpile_cancel", silo, rounds + "4").code, "invalid_count");
  EXPECT_TAKEN(order("stockpile_cancel", silo, rounds + "2"));
  EXPECT_EQ(json_at(about("units.orders", silo), "stockpiles"), R"([{"weapon_slot":0,"queued":1,"held":0}])");
  EXPECT_TRUE(comes_true([&] { return unit(silo).weapons[0].stockpile == 1; }, 12000));
  tick(5);
  // The finished round has moved from queued to held, and the total is still one.
  EXPECT_EQ(json_at(about("units.orders", silo), "stockpiles"), R"([{"weapon_slot":0,"queued":0,"held":1}])");
}

TEST_F(ControlCommands, StatesAreSet) {
  const u16 solar = add(0, "ARMSOLAR", 900, 900), runner = add(0, "ARMPW", 1300, 1300);
  // The value is JSON text, used both in the order and for comparison with the answer. The name
  // shown can differ from the name sent: cloak is reported as cloak_requested. All rows share one
  // match, so their order counts: active goes to false before it can be set to true.
  const struct {
    const char *state, *value, *shown_as;
    u16 able, unable;
  } cases[] = {{"fire", "0", "fire", commander, solar},
               {"move", "2", "move", commander, solar},
               {"active", "false", "active", solar, runner},
               {"active", "true", "active", solar, runner},
               {"cloak", "true", "cloak_requested", commander, runner}};
  tick(5);
  for (const auto& c : cases) {
    const std::string params = filled(R"("state":"%","value":%)", c.state, c.value);
    const auto shown = [&] { return json_at(at(about("units.get", c.able), "state"), c.shown_as); };
    EXPECT_EQ(order("state", c.unable, params).code, "order_refused") << params;
    // The state must differ beforehand, or an order that did nothing would pass.
    EXPECT_NE(shown(), c.value) << params;
    EXPECT_TAKEN(order("state", c.able, params));
    EXPECT_TRUE(comes_true([&] { return shown() == c.value; }, 10)) << params;
  }
  // Self-destruction is sent without a value, unlike the states in the table.
  EXPECT_TAKEN(order("state", runner, R"("state":"self_destruct")"));
  EXPECT_TRUE(comes_true([&] { return !lives(unit(runner)); }));
}

TEST_F(ControlCommands, AreRefusedWhenTheyAreMalformed) {
  const std::string own = handle(commander), enemy = handle(enemy_in_sight());
  std::string too_many = own;
  // Adds 64 handles to the first, which makes 65, one above the limit. They are also duplicates,
  // so this shows that the number of actors is checked before repetition.
  for (int i = 0; i < 64; ++i) too_many += ',' + own;
  // The extra members start with a comma because they follow the actors array. Slot 65536 does not
  // fit 16 bits, while 65535 fits but names nothing the player may know of. The map ends before
  // 4096; 4095.999999 is below that, but times 65536 it is about 268435455.93, which rounds up to
  // 4096 exactly.
  const struct {
    std::string command, actors, more;
    const char* message_start;
  } cases[] = {
      {"stop", "", "", "A command and 1..64"},
      {"stop", too_many, "", "A command and 1..64"},
      {"stop", own + ',' + own, "", "An actor may occur only once"},
      {"stop", own, R"(,"append":1)", "append must be"},
      {"stop", "7", "", "A unit handle must contain"},
      {"stop", R"({"slot":65536,"generation":1})", "", "Unit handle integers"},
      {"stop", R"({"slot":65535,"generation":1})", "", "The handle is not currently disclosed"},
      {"stop", enemy, "", "Only units owned"},
      {"dance", own, "", "The command is not a supported"},
      {"move", own, "", "A point requires"},
      {"move", own, R"(,"point":{"x":5})", "The point is outside"},
      {"move", own, R"(,"point":{"x":4096,"z":5})", "The point is outside"},
      {"move", own, R"(,"point":{"x":4095.999999,"z":5})", "The rounded fixed point"},
      {"build", own, R"(,"type_id":1,"facing":4)", "A loaded type_id and facing"},
      {"stockpile", own, R"(,"weapon_slot":3,"count":1)", "Stockpile orders require"},
      {"state", own, R"(,"state":"asleep")", "The named state is not"},
      {"state", own, R"(,"state":"fire","value":3)", "Standing orders require"},
      {"state", own, R"(,"state":"cloak","value":1)", "This state requires"},
  };
  for (const auto& c : cases) {
    const std::string message = submit(filled(R"({"command":"%","actors":[%]%})", c.command, c.actors, c.more)).message;
    EXPECT_TRUE(message.starts_with(c.message_start)) << c.message_start << " / " << message;
  }
  // From here the order itself is well formed and the state of the match refuses it.
  match().fault.raise("something broke");
  EXPECT_EQ(order("stop", commander).code, "match_fault");
  // The fault is still raised, so getting this code shows that watching is checked before the
  // fault.
  match_content(*runtime).local_watches = true;
  EXPECT_EQ(order("stop", commander).code, "spectator");
}

}  // namespace
}  // namespace zq::test
