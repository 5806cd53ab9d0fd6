// The score of a match: what every player did, as bars that fill one column after the other.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq {
struct World;
}

namespace zq::ui::campaign {

// Kills, losses, energy and metal produced, energy and metal wasted, score.
inline constexpr std::size_t score_columns = 7, last_score_column = score_columns - 1;
using ScoreValues = std::array<i32, score_columns>;

struct ScoreFactors {
  f32 kills = 0, time = 0;  // as the mission or the map weighs them
};

struct PlayerScore {
  std::string name;
  u8 logo = 0;  // the player's colour
  ScoreValues values{};
};

struct ScoreSummary {
  std::vector<PlayerScore> players;
  ScoreValues column_max{10, 10, 100, 100, 100, 100, 100};
};

ScoreSummary build_score_summary(const World& world, const ScoreFactors& factors);

struct ScoreBar {
  i32 value = 0, max = 0, shown = 0;
  f32 step = 1;
  bool active = false, running = true;
  u32 next_tick = 0;
};

struct ScoreRow {
  std::string name;
  u8 logo = 0;
  std::array<ScoreBar, score_columns> bars;
};

using ScoreLayout = std::vector<ScoreRow>;

ScoreLayout layout_score_entries(const ScoreSummary& summary);
void activate_score_column(ScoreLayout& layout, std::size_t column);
void advance_score_bars(ScoreLayout& layout, u32 now);  // in thirtieths of a second
bool score_bars_settled(const ScoreLayout& layout);

}  // namespace zq::ui::campaign
