// A saved match goes on as it would have gone on.
#include <gtest/gtest.h>

#include "base/game-loop.h"
#include "data/mission-types.h"
#include "data/persist/bank.h"
#include "data/persist/continuity.h"
#include "data/persist/saved-game.h"
#include "data/persist/saved-orders.h"
#include "formats/cob.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/trace.h"

namespace zq::data::persist {
namespace {

using sim::match_runtime::Match;

constexpr i32 whole = 65536;

test::MatchSetup ridge() {
  test::MatchSetup setup = test::ridge_setup();
  u32 identity = 0;  // files have one of their own
  for (auto& kind : setup.kinds) {
    if (kind.script) kind.script->identity = ++identity;
  }
  return setup;
}

// Two players build, move and fight over a ford.
void set_up(test::MatchFixture& match) {
  const u16 builder = match.add(0, test::type_builder, 200, 200);
  const u16 factory = match.add(1, test::type_factory, 800, 700);
  match->issue_mobile_build(builder, test::type_factory, {320 * whole, 20 * whole, 320 * whole}, false, 0);
  match->queue_factory_build(factory, test::type_tank, 3);
  for (i32 i = 0; i < 6; ++i) {
    const u16 tank = match.add(0, test::type_tank, 100 + 48 * i, 120);
    match->issue_patrol(tank, {880 * whole, 0, (600 + 40 * i) * whole}, false);
    match.add(1, i % 2 ? test::type_aircraft : test::type_tank, 700 + 40 * i, 600);
  }
}

void copy_players(const World& from, World& to) {
  for (u32 i = 0; i < player_count; ++i) to.players[i] = from.players[i];
}

u64 hash(const Match& match) { return sim::trace::match_state_hash(match, {}, 0, 0, nullptr); }

void expect_same_future(Match& first, Match& second, u32 ticks) {
  for (u32 tick = 1; tick <= ticks; ++tick) {
    ++first.world.game_tick, ++second.world.game_tick;
    first.tick(), second.tick();
    ASSERT_EQ(hash(first), hash(second)) << tick << " ticks later";
    ASSERT_EQ(first.random.word, second.random.word) << tick << " ticks later";
  }
}

}  // namespace

TEST(SavedMatch, GoesOnAsIfNothingHadHappened) {
  for (const u32 played : {1u, 200u, 700u, 1500u}) {
    SCOPED_TRACE(played);
    test::MatchFixture first{ridge()}, second{ridge()};
    set_up(first);
    first.tick(played);
    Bank bank;
    EXPECT_EQ(save_write_match(*first, bank), 0u);

    second->world.game_tick = first->world.game_tick;
    copy_players(first->world, second->world);
    const Continuity continuity = save_read_continuity(bank);
    EXPECT_EQ(save_read_match(*second, bank, continuity, nullptr), 0u);
    copy_players(first->world, second->world);
    apply_continuity(*second, continuity);
    EXPECT_EQ(hash(*second), hash(*first));
    // A search for a way that was under way begins anew, so that one day they part.
    expect_same_future(*first, *second, 150);
  }
}

TEST(SavedMatch, OrdersWithoutNamesAreNumberedAsInOlderGames) {
  using namespace mission_types;
  const std::pair<u8, u8> cases[] = {
      {patrol, patrol}, {self_repair, standby}, {wait_for_attack - 2, wait_for_attack}, {wait_for_attack - 1, none}};
  for (const auto& [number, kind] : cases) {
    SavedOrder order;
    order.unit = 7;
    order.kind = number;
    Bank bank;
    bank_open_account(bank, "Units");
    bank_put_blob(bank, "order", save_encode_order(order));
    const auto read = save_read_order(World{}, bank, "order", 7);
    EXPECT_EQ(read ? read->first.kind : u8{none}, kind) << +number;
  }
}

}  // namespace zq::data::persist
