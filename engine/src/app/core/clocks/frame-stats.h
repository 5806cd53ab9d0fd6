// Frame statistics: what frames cost, second by second, and the longest of the last two seconds.
#pragma once

#include <array>
#include <string_view>
#include <utility>

#include "base/enum-rows.h"
#include "base/numbers.h"

namespace zq::app::frame_pacing {

enum class FrameMeasure : u8 { frame, work, tick, draw, present };
inline constexpr std::size_t frame_measures = 5;
inline constexpr base::EnumRow<FrameMeasure, std::string_view> measure_names[] = {{FrameMeasure::frame, "frame"},
                                                                                  {FrameMeasure::work, "work"},
                                                                                  {FrameMeasure::tick, "tick"},
                                                                                  {FrameMeasure::draw, "draw"},
                                                                                  {FrameMeasure::present, "present"}};
static_assert(std::size(measure_names) == frame_measures && base::rows_in_order(measure_names));

enum class TimeSeverity : u8 { none, on_time, late, over_tick };
TimeSeverity time_severity(u64 ns, u64 allowance_ns);

struct MeasureStats {
  u64 total_ns = 0, least_ns = 0, most_ns = 0;
  u64 allowance_total_ns = 0;  // the allowance at each sample, summed
  u32 count = 0;
  TimeSeverity least_severity = TimeSeverity::none, most_severity = TimeSeverity::none;
};

// Frames laid end to end on a line of columns, 120 to the second. Column c lies in slot c modulo their number.
struct FrameHistory {
  static constexpr u64 columns = 240, columns_a_second = 120;

  std::array<u64, columns> longest_ns{};
  std::array<TimeSeverity, columns> severity{};  // none: an empty column
  u64 total_ns = 0;
  u64 newest_column = 0;
};
void note_frame_history(FrameHistory& history, u64 ns, TimeSeverity severity);
// Age 0 is the newest.
std::pair<u64, TimeSeverity> frame_history_column(const FrameHistory& history, u64 age);

struct FrameStatsWindow {
  u64 start_ns = 0;
  bool started = false;
  std::array<MeasureStats, frame_measures> current{}, last{};  // `last` is the last complete second
  u64 last_elapsed_ns = 0;
  FrameHistory history;
  u64 allowance_ns = 8'833'333;  // grades new samples
};
void note_frame_measure(FrameStatsWindow& window, FrameMeasure measure, u64 ns);
bool roll_frame_stats(FrameStatsWindow& window, u64 now_ns);  // true when a second is complete

struct FrameStatsNotes {
  u32 limit = 0, rate = 0;  // frames a second
  u32 units_drawn = 0, units_between_ticks = 0;
};
struct FrameStatsRenderer {
  std::string_view tier, supersample, driver, adapter;
};

struct FrameStatsText {
  std::array<char, 24> text{};
  TimeSeverity severity = TimeSeverity::none;

  std::string_view view() const;
};
enum class FrameStatsKind : u8 { title, header, rate, measure, units, run_on };
struct FrameStatsRow {
  FrameStatsKind kind = FrameStatsKind::title;
  FrameStatsText label, least, average, most, note;
};
struct FrameStatsTable {
  std::array<FrameStatsRow, 10> rows{};
};
FrameStatsTable frame_stats_table(const FrameStatsWindow& window, const FrameStatsNotes& notes,
                                  const FrameStatsRenderer& renderer);
// Holds the widest of each value, so that columns don't move as numbers change.
FrameStatsTable frame_stats_widest_table();

// The longest start of `text` that doesn't cut a character of UTF-8.
std::string_view whole_characters(std::string_view text, u64 bytes);

}  // namespace zq::app::frame_pacing
