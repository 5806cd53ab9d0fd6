/*
 * Checks the way from a finished match to the bars of the score screen. A world filled by hand is
 * summed up into rows of values and the largest value of each column; the rows then become a
 * layout whose bars are switched on column by column and advanced tick by tick until they settle.
 */
#include "ui/campaign/score-screen.h"

#include <gtest/gtest.h>

#include <cstring>
#include <memory>

#include "sim/match-runtime/legacy-records.h"

using namespace zq;
using namespace zq::ui::campaign;

namespace {

// The copy leaves the last byte of the field alone, so a long name cannot take the place of its
// terminator. setup_index counts from 1 while `setups` is indexed from 0: the player in slot 3 has
// index 4 and is described by setups[3].
Player& add_player(World& world, std::size_t slot, const char* name) {
  Player& player = world.players[slot];
  std::strncpy(player.name, name, sizeof player.name - 1);
  player.active = 1;
  player.controller = 1;
  player.player_id = static_cast<u8>(slot);
  player.setup_index = static_cast<u32>(slot + 1);
  return player;
}

}  // namespace

TEST(ScoreScreen, CountsWhoPlayed) {
  const auto world = std::make_unique<World>();
  Player& first = add_player(*world, 0, "Ann");
  first.kills = 30;
  first.energy_produced_total = 1234.9;
  world->setups[0].colour = 4;
  add_player(*world, 1, "Watcher");
  // Watching with no win_lose_tick means this player took no part, so two rows remain of three
  // players. Ben watches as well, but the tick of his defeat shows that he played.
  world->setups[1].options = setup_option::watching;
  Player& beaten = add_player(*world, 3, "Ben");
  beaten.losses = 3;
  beaten.energy_wasted_total = 3e9;
  beaten.win_lose_tick = 5000;  // and has watched since
  world->setups[3].options = setup_option::watching;
  world->game_tick = 6000;

  // Thirty kills at 10 give 300, and the negative weight for time brings that down to 250. Ben has
  // no kills, so his total would be negative and is held at 0. Fractions are cut off, 1234.9 to
  // 1234, and 3e9 is held at INT32_MAX.
  const ScoreSummary summary = build_score_summary(*world, {.kills = 10, .time = -0.5f});
  ASSERT_EQ(summary.players.size(), 2u);
  EXPECT_EQ(summary.players[0].logo, 4);
  EXPECT_EQ(summary.players[0].values, (ScoreValues{30, 0, 1234, 0, 0, 0, 250}));
  EXPECT_EQ(summary.players[1].values, (ScoreValues{0, 3, 0, 0, INT32_MAX, 0, 0})) << "no score below 0";
  // Columns with small values have a least maximum: 3 losses are measured against 10, and a column
  // of zeros against 100.
  EXPECT_EQ(summary.column_max, (ScoreValues{30, 10, 1234, 100, INT32_MAX, 100, 250}));
}

TEST(ScoreScreen, BarsCountUpToTheirValues) {
  ScoreSummary summary;
  summary.players = {{"Ann", 0, {1000, 7, INT32_MAX, 0, 0, 0, 0}}};
  ScoreLayout layout = layout_score_entries(summary);
  for (std::size_t column = 0; column < score_columns; ++column) {
    EXPECT_FALSE(score_bars_settled(layout));
    activate_score_column(layout, column);
  }
  // The second call has the same tick and must change nothing. The loop further down stops at tick
  // 100, so a bar that does not settle fails the test instead of hanging it.
  u32 now = 1;
  advance_score_bars(layout, now);
  advance_score_bars(layout, now);
  EXPECT_EQ(layout[0].bars[0].shown, 66) << "once in a tick";
  while (!score_bars_settled(layout) && now < 100) advance_score_bars(layout, ++now);
  EXPECT_EQ(layout[0].bars[0].shown, 1000);
  EXPECT_EQ(layout[0].bars[1].shown, 7);
  EXPECT_EQ(layout[0].bars[2].shown, INT32_MAX);
  EXPECT_NEAR(now, 31, 2) << "a second";
}
