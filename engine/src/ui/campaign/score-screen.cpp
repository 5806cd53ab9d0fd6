/*
 * Collects what each player did into a summary, then turns it into rows of bars that grow as ticks
 * pass. The summary must be finished before the layout is made, because a bar's maximum is taken
 * from all the listed players. After that the caller starts columns with activate_score_column,
 * calls advance_score_bars with the running tick, and asks score_bars_settled whether any bar
 * still has to move.
 */
#include "ui/campaign/score-screen.h"

#include <algorithm>
#include <limits>
#include <string_view>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::campaign {
namespace {

constexpr u8 nobody = 10;
constexpr f32 part_of_a_step = 0.06666667f;  // a bar fills within a second
constexpr i32 ticks_of_a_point = 60;

const PlayerSetupInfo* setup_of(const World& world, const Player& player) {
  // The index counts from 1, so 0 means that the player has no setup.
  return player.setup_index >= 1 && player.setup_index <= std::size(world.setups)
             ? &world.setups[player.setup_index - 1]
             : nullptr;
}

// Whoever plays or has played, but not who only watches.
bool listed(const Player& player, const PlayerSetupInfo* setup) {
  // A player with an outcome stays listed even when no longer active.
  if (player.win_lose_tick != 0) return true;
  const bool watches = setup && (setup->options & setup_option::watching) != 0;
  return player.active && player.controller >= 1 && player.controller <= 3 && player.player_id != nobody && !watches;
}

// Each part is cut to a whole number before the sum, so 3 kills at a factor of 0.5 give 1 point.
i32 points(i32 count, f32 factor) { return trunc_i32(f64{static_cast<f64>(count)} * f64{factor}); }

i32 whole_amount(f64 amount) { return trunc_i32(amount, std::numeric_limits<i32>::max()); }

ScoreValues values_of(const World& world, const Player& player, const ScoreFactors& factors) {
  const i32 kills = static_cast<i16>(player.kills), losses = static_cast<i16>(player.losses);
  const i32 score = points(kills, factors.kills) + points(world.game_tick / ticks_of_a_point, factors.time);
  return {kills,
          losses,
          whole_amount(player.energy_produced_total),
          whole_amount(player.metal_produced_total),
          whole_amount(player.energy_wasted_total),
          whole_amount(player.metal_wasted_total),
          std::max(score, 0)};
}

}  // namespace

ScoreSummary build_score_summary(const World& world, const ScoreFactors& factors) {
  ScoreSummary summary;
  for (std::size_t i = 0; i < nobody; ++i) {
    const Player& player = world.players[i];
    const PlayerSetupInfo* setup = setup_of(world, player);
    if (!listed(player, setup)) continue;
    // The view covers the whole field, so a name that fills it without a closing zero is still
    // read within bounds.
    const std::string_view name{player.name, sizeof player.name};
    PlayerScore score{std::string{name.substr(0, name.find('\0'))}, setup ? setup->colour : u8{0},
                      values_of(world, player, factors)};
    // Nameless players are left out before they can raise a column's maximum.
    if (score.name.empty()) continue;
    for (std::size_t column = 0; column < score_columns; ++column) {
      summary.column_max[column] = std::max(summary.column_max[column], score.values[column]);
    }
    summary.players.push_back(std::move(score));
  }
  return summary;
}

ScoreLayout layout_score_entries(const ScoreSummary& summary) {
  ScoreLayout layout;
  for (const PlayerScore& player : summary.players) {
    ScoreRow& row = layout.emplace_back();
    row.name = player.name;
    row.logo = player.logo;
    for (std::size_t column = 0; column < score_columns; ++column) {
      ScoreBar& bar = row.bars[column];
      bar.value = player.values[column];
      bar.max = summary.column_max[column];
      // At least 1, since a value of 6 would give a step of 0.4, which is cut to 0 and would never
      // move.
      bar.step = std::max(static_cast<f32>(bar.value) * part_of_a_step, 1.0f);
    }
  }
  return layout;
}

void activate_score_column(ScoreLayout& layout, std::size_t column) {
  if (column >= score_columns) return;
  for (ScoreRow& row : layout) row.bars[column].active = true;
}

void advance_score_bars(ScoreLayout& layout, u32 now) {
  for (ScoreRow& row : layout) {
    for (ScoreBar& bar : row.bars) {
      // The signed difference keeps working when the tick counter wraps. A bar that moved at tick
      // 100 gets 101 and is due again at 102, so a value of 300 fills in 15 steps of 20, two ticks
      // apart.
      const bool due = static_cast<i32>(bar.next_tick - now) < 0;
      if (!bar.active || !bar.running || bar.shown >= bar.value || !due) continue;
      // Added in 64 bits, as the sum may pass the i32 range before it is held to the value.
      bar.shown = static_cast<i32>(std::min<i64>(i64{bar.shown} + trunc_i32(bar.step), bar.value));
      bar.running = bar.shown < bar.value;
      bar.next_tick = now + 1;
    }
  }
}

bool score_bars_settled(const ScoreLayout& layout) {
  return std::ranges::all_of(layout, [](const ScoreRow& row) {
    // A bar of value 0 settles once its column is active, and a layout without rows is settled at
    // once.
    return std::ranges::all_of(row.bars, [](const ScoreBar& bar) { return bar.active && bar.shown >= bar.value; });
  });
}

}  // namespace zq::ui::campaign
