// A saved match goes on as it would have gone on.
#include <gtest/gtest.h>

#include <algorithm>
#include <span>

#include "base/game-loop.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "data/persist/bank.h"
#include "saves/continuity.h"
#include "saves/continuity/blocks.h"
#include "saves/saved-game.h"
#include "saves/saved-map.h"
#include "saves/saved-orders.h"
#include "saves/saved-state-hash.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/trace.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/saved-scene.h"

namespace zq::data::persist {
namespace {

using sim::match_runtime::Match;

// Both matches are hashed with the same fixed extra arguments, so a difference can only come from
// the matches themselves.
u64 hash(const Match& match) { return sim::trace::match_state_hash(match, {}, 0, 0, nullptr); }

// Answers how many things were lost on the way.
u32 save_and_load(const Match& first, Match& second) {
  // The bank lives only for this call, so the second match has to stand on its own afterwards.
  // Losses in writing and in loading are added up, and 0 means that everything came through.
  Bank bank;
  const u32 unsaved = save_write_match(first, bank);
  return unsaved + test::load_into(second, bank, first.world);
}

// Raises both clocks by hand before each tick, then compares. The random word is checked beside
// the hash, because a single draw too many on one side would lead the matches apart later. A
// failed ASSERT leaves only this helper, and the calling test goes on.
void expect_same_future(Match& first, Match& second, u32 ticks) {
  for (u32 tick = 1; tick <= ticks; ++tick) {
    ++first.world.game_tick, ++second.world.game_tick;
    first.tick(), second.tick();
    ASSERT_EQ(hash(first), hash(second)) << tick << " ticks later";
    ASSERT_EQ(first.random.word, second.random.word) << tick << " ticks later";
  }
}

}  // namespace

TEST(SavedMatch, ShotsKeepAllOfTheirNumbers) {
  ProjectileImage image;
  const std::span bytes(reinterpret_cast<u8*>(&image), sizeof image);
  // Neighbouring bytes get different values, so that a field which is dropped, shortened or
  // swapped shows up in the comparison. The spare bytes are cleared afterwards, because the
  // encoder is expected to write them as zero.
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<u8>(i + 1);
  std::ranges::fill(image.spare, u8{0});
  image.target_unit = 0x1234, image.source_unit = 0xFFFF;  // no match has more units
  const ProjectileImage again = encode_projectile(decode_projectile(image));
  EXPECT_TRUE(std::ranges::equal(bytes, std::span(reinterpret_cast<const u8*>(&again), sizeof again)));
}

TEST(SavedMatch, GoesOnAsIfNothingHadHappened) {
  // Saves are taken right after the start and at three later stages, each in a fresh pair of
  // matches. The hash is compared once before any further tick, which tells a fault in loading
  // from one that only shows while playing on.
  for (const u32 played : {1u, 200u, 700u, 1500u}) {
    SCOPED_TRACE(played);
    test::MatchFixture first{test::ford_setup()}, second{test::ford_setup()};
    test::fight_over_the_ford(first);
    first.tick(played);
    EXPECT_EQ(save_and_load(*first, *second), 0u);
    EXPECT_EQ(hash(*second), hash(*first));
    expect_same_future(*first, *second, 400);
  }
}

// Older saved games lack those that have changed since, which have other names now.
TEST(SavedMatch, GoesOnWithoutAnyOneOfTheAdditions) {
  test::MatchFixture first{test::ford_setup()};
  test::fight_over_the_ford(first);
  // Saving in the middle of a search gives the continuity data something to hold about it.
  test::wait_for_a_search(first);
  for (const continuity::Block* missing : continuity::additions) {
    SCOPED_TRACE(missing->name);
    Bank bank;
    EXPECT_EQ(save_write_match(*first, bank), 0u);
    // The loop below works on the selected account, so the selection has to succeed first.
    ASSERT_TRUE(bank_select_account(bank, "RuntimeContinuity"));
    for (BankBlob& blob : bank.account()->blobs)
      if (blob.name == missing->name) blob.bytes.clear();  // an empty one counts as missing
    test::MatchFixture second{test::ford_setup()};
    // A missing addition does not count as a loss. The match only has to run on for 400 ticks; its
    // hash is not compared, since without the addition it may take another course.
    EXPECT_EQ(test::load_into(*second, bank, first->world), 0u);
    second.tick(400);
  }
}

TEST(SavedMatch, WhatRulesRememberComesBackWholeOrNotAtAll) {
  test::MatchSetup setup = test::flat_setup();
  // Each of the six rules switched on here keeps a state of its own, which is why six tables are
  // expected below. Both matches are built from the same setup, so entry i is the same rule in
  // both.
  setup.rules.repair_rate = {.on = true, .mode = 2};
  setup.rules.economy_deterministic_wind = {.on = true, .rng = 1};
  setup.rules.intel_allied_los_sharing.on = true;
  setup.rules.orders_build_site_kickout = {.on = true, .kickout = true};
  setup.rules.units_id_reuse_delay = {.on = true, .ticks = 900};
  setup.rules.sharing_structure_gift_rate_limit.on = true;
  test::MatchFixture first{setup}, second{setup};
  const u16 lost = first.add(0, test::type_tank, 100, 100);
  first.add(1, test::type_tank, 900, 900);
  first.tick(40);
  kill_unit(*first, lost, sim::match_runtime::DeathKind::left_wreck);
  first.tick(40);
  const auto& from = first->rule_memory->rule_state;
  const auto& to = second->rule_memory->rule_state;
  ASSERT_EQ(from.count, 6);
  for (u8 i = 0; i < from.count; ++i) {
    const auto& table = to.entries[i];
    const std::span<const u8> state = from.entries[i].bytes(from.entries[i].user);
    // A copy, because the span looks into the first match and the bytes are lengthened further
    // down.
    std::vector<u8> bytes(state.begin(), state.end());
    const auto holds_all = [&] { return std::ranges::equal(table.bytes(table.user), state); };
    EXPECT_TRUE(table.restore(table.user, bytes) && holds_all()) << table.name;
    // One byte too few and one too many are both refused. The last check shows that a refused
    // restore leaves the state from the good one as it was, instead of overwriting half of it.
    EXPECT_FALSE(table.restore(table.user, std::span(bytes).first(bytes.size() - 1))) << table.name;
    bytes.push_back(0);
    EXPECT_FALSE(table.restore(table.user, bytes)) << table.name;
    EXPECT_TRUE(holds_all()) << table.name;
  }
}

TEST(SavedMatch, ASearchForAWayGoesOnWhereItStood) {
  test::MatchFixture first{test::ford_setup()}, second{test::ford_setup()};
  test::fight_over_the_ford(first);
  test::wait_for_a_search(first);
  EXPECT_EQ(save_and_load(*first, *second), 0u);
  // Without this the test could pass with a search that was dropped and started anew; a unit in
  // the controller shows that it is still under way.
  ASSERT_TRUE(second->routes->search_jobs.controller.unit);
  expect_same_future(*first, *second, 400);
}

TEST(SavedMatch, AUnitStillFollowsTheGoalOfAnOrderThatWaits) {
  test::MatchFixture first{test::ford_setup()}, second{test::ford_setup()};
  const u16 tank = first.add(0, test::type_tank, 100, 100);
  issue_patrol(*first, tank, {400 << 16, 0, 800 << 16}, false);
  first.tick(20);
  // The wait goes in front of the patrol, so the patrol becomes the second order while the unit's
  // goal still belongs to it.
  insert_ground_order(*first, tank, mission_types::wait, nullptr, 100, 0);
  EXPECT_EQ(save_and_load(*first, *second), 0u);
  const auto* goal = second->movement->ground_runtimes[tank]->navigation.goal;
  ASSERT_TRUE(goal);
  // The goal refers to its order by address, so loading has to tie it to the order in the second
  // match's own queue, here the one behind the wait.
  EXPECT_EQ(goal->order, second->unit_views[tank].queue.primary->next);
  expect_same_future(*first, *second, 400);
}

TEST(SavedMatch, WhatIsFinishedLaterIsStillTold) {
  test::MatchFixture first{test::ford_setup()}, second{test::ford_setup()};
  const u16 builder = first.add(0, test::type_builder, 100, 100);
  // Added unfinished, so that its completion falls after the loading.
  const u16 frame = first.add(0, test::type_factory, 300, 300, false);
  EXPECT_EQ(save_and_load(*first, *second), 0u);
  u16 told = 0;
  // The hook is set on the second match after loading. It is a plain function pointer that can
  // capture nothing, so the result travels through the user pointer.
  second->listeners->event_hooks.user = &told;
  second->listeners->event_hooks.unit_finished = [](void* user, World&, u16 unit, u16) {
    *static_cast<u16*>(user) = unit;
  };
  finish_unit(*second, frame, builder);
  EXPECT_EQ(told, frame);
}

// Its doors were opening, and the unit's script has changed since.
TEST(SavedMatch, AWorksWithANewerScriptStillBuilds) {
  test::MatchSetup setup = test::ford_setup();
  // A reference into the setup, so the assignment further down changes the very program that the
  // first match is built from.
  auto& script = *setup.kinds[test::type_factory].script;
  test::ScriptAssembler opens;
  opens.program = script;
  // Added under another name at first, because the erasing below goes by name and would take the
  // new function away with the old one. As the last in the list it is then renamed.
  opens.function("Opens").push(1000).word(0x10013000).set_value(18, 1).set_value(5, 1).answer(0);
  std::erase_if(opens.program.scripts, [](const auto& function) { return function.name == "Activate"; });
  opens.program.scripts.back().name = "Activate";
  script = opens.program;
  test::MatchFixture first{setup};
  const u16 works = first.add(0, test::type_factory, 300, 300);
  queue_factory_build(*first, works, test::type_tank, 1);
  first.tick(15);

  // The second setup gets a copy of its own, so that the new identity does not reach the program
  // that the first match was built from.
  setup.kinds[test::type_factory].script = std::make_shared<formats::cob::CobProgram>(script);
  setup.kinds[test::type_factory].script->identity += 100;
  test::MatchFixture second{setup};
  // Something must be reported as lost, since the script state was saved under another identity.
  // The works still has to finish its tank, which makes two units with the works itself.
  EXPECT_GT(save_and_load(*first, *second), 0u);
  EXPECT_TRUE(second.run_until([&] { return second->world.players[0].units_owned == 2; }, 600));
}

TEST(SavedMatch, OneThatNobodyCanWinGoesOnWithoutAnEnd) {
  for (const bool ends : {true, false}) {
    test::MatchFixture first{test::ford_setup()}, second{test::ford_setup()};
    if (!ends) disable_scenario(*first);
    EXPECT_EQ(save_and_load(*first, *second), 0u);
    // The second match is never disabled by the test, so a false here can only have come out of
    // the bank.
    EXPECT_EQ(second->contest->scenario.enabled, ends);
  }
}

TEST(SavedMatch, AGiftOfTheLastMomentStillArrives) {
  test::MatchFixture first{test::ford_setup()}, second{test::ford_setup()};
  first.add(0, test::type_tank, 100, 100);
  first.add(1, test::type_tank, 900, 900);  // once a match is decided, nobody earns anything
  first.tick(40);
  Player& player = first->world.players[0];
  player.metal = 20;
  // Staging blocks are numbered from 1, hence the subtraction. The 40 are produced but not yet
  // paid out when the match is saved, so the player must end with 20 + 40 = 60; had they been
  // lost, it would stay at 20.
  first->world.staging_blocks[player.staging_block - 1].metal.produced = 40;
  EXPECT_EQ(save_and_load(*first, *second), 0u);
  expect_same_future(*first, *second, 40);
  EXPECT_EQ(second->world.players[0].metal, 60);
}

TEST(SavedMatch, ALargeBattleGoesOnWithAllItsShots) {
  test::MatchSetup setup = test::ford_setup();
  setup.map = test::flat_setup(96).map;
  setup.units_per_player = 150;
  WeaponDef& gun = setup.weapons[0];
  // Long bursts of slow shots keep many in the air at once, so that the match can pass 500
  // projectiles before it is saved.
  gun.burst = 10;
  gun.burst_rate_ticks = 2;
  gun.velocity = 3 << 16;
  test::MatchFixture first{setup}, second{setup};
  for (i32 i = 0; i < 150; ++i) {
    // Each side stands in 30 files of 5 ranks, 32 apart. The front ranks are at x 400 and 480, and
    // the others reach back to 272 and 608.
    const i32 rank = i % 5 * 32, file = 200 + i / 5 * 32;
    ASSERT_TRUE(first.add(0, test::type_tank, 400 - rank, file) && first.add(1, test::type_tank, 480 + rank, file))
        << i;
  }
  ASSERT_TRUE(first.run_until([&] { return first->world.projectile_count > 500; }, 300));
  EXPECT_EQ(save_and_load(*first, *second), 0u);
  EXPECT_EQ(second->world.projectile_count, first->world.projectile_count);
  expect_same_future(*first, *second, 200);
}

TEST(SavedMatch, ACountThatIsTooHighEndsWithTheUnits) {
  test::MatchFixture first{test::ford_setup()}, second{test::ford_setup()};
  const u16 tank = first.add(0, test::type_tank, 100, 100);
  Bank bank;
  save_write_match(*first, bank);
  bank_select_account(bank, "Units");
  // The reader must stop where the records end instead of trusting the number. The surplus is not
  // counted as a loss, and the one real unit still arrives.
  bank_set_int(bank, "Number of Units", INT32_MAX);
  EXPECT_EQ(test::load_into(*second, bank, first->world), 0u);
  EXPECT_NE(second.unit(tank).type_index, 0u);
}

// The game itself writes these files too, so a mistake that writer and reader share would not cancel out.
TEST(SavedMatch, TheStateOfAUnitStandsWhereTheGameKeepsIt) {
  test::MatchFixture match;
  Unit& unit = match.unit(match.add(0, test::type_tank, 100, 100));
  // Each field gets a number of its own, so that two swapped places would be noticed.
  unit.death_cause = 1, unit.health_percent = 2, unit.health_percent_before = 3, unit.short_timer = 4;
  unit.activation = 0x15, unit.activation_extra = 6, unit.action_timer = 7;
  Bank bank;
  save_write_units(*match, bank);
  const std::span<const u8> record = *bank_find_blob(bank, 0);
  // Pairs of a byte's place in the raw record and the value expected there, read without the
  // loading code.
  const std::pair<std::size_t, int> bytes[] = {{143, 0}, {171, 1}, {172, 2}, {173, 3}, {177, 4}, {178, 0x15}};
  for (const auto& [place, value] : bytes) EXPECT_EQ(record[place], value) << place;
  // Only the low four bits hold this value, so the rest of the byte is masked off.
  EXPECT_EQ(record[180] & 0xF, 6);
}

TEST(SavedMatch, AModelWithoutARecordIsNoNormalFeature) {
  test::MatchFixture match{test::ford_setup()};
  match->world.plots[200].feature = 0;
  Bank bank;
  save_write_features(match->world, bank);
  // The default of -1 stands for a missing entry, so a 0 shows that the count was written and that
  // the plot was not counted.
  EXPECT_EQ(bank_get_int(bank, "Number of Normal Features", -1), 0);
}

TEST(SavedMatch, AnOutlineWithoutEndIsNotSound) {
  // The two outlines differ in one border only, so the refusal of the second must come from that
  // number.
  for (const i32 right : {40, INT32_MAX}) {
    SavedOrder order;
    order.unit = 7;
    order.kind = mission_types::patrol;
    SavedGoal goal;
    order.goal_kind = goal.kind = SavedGoalKind::outline;
    goal.outline = {30, right, 30, 40};
    Bank bank;
    bank_open_account(bank, "Units");
    save_write_order(World{}, bank, "order", order, goal);
    EXPECT_EQ(save_order_is_sound(bank, "order"), right == 40);
  }
}

TEST(SavedMatch, OrdersWithoutNamesAreNumberedAsInOlderGames) {
  using namespace mission_types;
  // The numbers are stored as they are and translated on reading: 29 becomes a patrol, 65 a wait
  // for attack. 66 lies just beyond the last known one.
  const std::pair<u8, u8> cases[] = {{29, patrol}, {40, standby}, {65, wait_for_attack}, {66, none}};
  for (const auto& [number, kind] : cases) {
    SavedOrder order;
    order.unit = 7;
    order.kind = number;
    Bank bank;
    bank_open_account(bank, "Units");
    bank_put_blob(bank, "order", save_encode_order(order));
    const auto read = save_read_order(World{}, bank, "order", 7);
    // An order that is refused altogether counts as none here. The plus prints the number as a
    // number, not as a character.
    EXPECT_EQ(read ? read->first.kind : u8{none}, kind) << +number;
  }
}

}  // namespace zq::data::persist
