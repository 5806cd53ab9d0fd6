/*
 * Collects how long frames and their parts took. Each duration is judged against the window's
 * allowance and added to the running sums, and whole frames also enter a ring of columns for the
 * graph. `roll_frame_stats` hands the sums over as `last` once at least a second has passed; the
 * ring and the allowance carry on across that.
 */
#include "app/core/clocks/frame-stats.h"

#include <algorithm>

#include "base/measures.h"

namespace zq::app::frame_pacing {
namespace {

u64 rounded_column(u64 total_ns) {
  constexpr u64 per_second = FrameHistory::columns_a_second;
  // Whole seconds are split off to keep the products small. If a second had 60 columns, 25 ms
  // would be 1.5 of them and round to 2, while `column_below` gives 1.
  return total_ns / ns_in_second * per_second +
         (total_ns % ns_in_second * 2 * per_second + ns_in_second) / (2 * ns_in_second);
}

u64 column_below(u64 total_ns) {
  constexpr u64 per_second = FrameHistory::columns_a_second;
  return total_ns / ns_in_second * per_second + total_ns % ns_in_second * per_second / ns_in_second;
}

}  // namespace

TimeSeverity time_severity(u64 ns, u64 allowance_ns) {
  // The allowance comes first: a time within it is on time even if it is longer than a tick.
  if (ns <= allowance_ns) return TimeSeverity::on_time;
  return ns > ns_in_tick ? TimeSeverity::over_tick : TimeSeverity::late;
}

void note_frame_history(FrameHistory& history, u64 ns, TimeSeverity severity) {
  u64 first = rounded_column(history.total_ns);
  history.total_ns += ns;
  u64 end = rounded_column(history.total_ns);
  if (first == end) {  // every frame owns at least one column
    first = column_below(history.total_ns);
    end = first + 1;
  }
  const u64 newest = end - 1;
  // A short frame may end in a column that was already reached; then nothing is cleared and the
  // newest column stays.
  if (newest > history.newest_column) {
    // Columns just reached still hold values from one round earlier. A jump longer than the ring
    // clears each slot once.
    const u64 cleared = std::min(newest - history.newest_column, FrameHistory::columns);
    for (u64 back = 0; back < cleared; ++back) {
      history.longest_ns[(newest - back) % FrameHistory::columns] = 0;
      history.severity[(newest - back) % FrameHistory::columns] = TimeSeverity::none;
    }
    history.newest_column = newest;
  }
  if (history.newest_column >= FrameHistory::columns)
    first = std::max(first, history.newest_column - FrameHistory::columns + 1);
  for (u64 column = first; column < end; ++column) {
    const u64 slot = column % FrameHistory::columns;
    // When frames share a column, the longest stays, so a quick frame can't hide a slow one.
    if (history.severity[slot] != TimeSeverity::none && history.longest_ns[slot] >= ns) continue;
    history.longest_ns[slot] = ns;
    history.severity[slot] = severity;
  }
}

std::pair<u64, TimeSeverity> frame_history_column(const FrameHistory& history, u64 age) {
  if (age >= FrameHistory::columns || age > history.newest_column) return {0, TimeSeverity::none};
  const u64 slot = (history.newest_column - age) % FrameHistory::columns;
  return {history.longest_ns[slot], history.severity[slot]};
}

void note_frame_measure(FrameStatsWindow& window, FrameMeasure measure, u64 ns) {
  const TimeSeverity severity = time_severity(ns, window.allowance_ns);
  MeasureStats& stats = window.current[static_cast<std::size_t>(measure)];
  // The first sample sets both least and most, which is why the count rises only after both tests.
  if (!stats.count || ns < stats.least_ns) {
    stats.least_ns = ns;
    stats.least_severity = severity;
  }
  if (!stats.count || ns > stats.most_ns) {
    stats.most_ns = ns;
    stats.most_severity = severity;
  }
  stats.total_ns += ns;
  stats.allowance_total_ns += window.allowance_ns;
  ++stats.count;
  if (measure == FrameMeasure::frame) note_frame_history(window.history, ns, severity);
}

bool roll_frame_stats(FrameStatsWindow& window, u64 now_ns) {
  // The first call only starts the window. Later, a call at 1.2 seconds closes a window of 1.2,
  // and that real length is what rates must be divided by.
  const bool complete = window.started && now_ns >= window.start_ns + ns_in_second;
  if (window.started && !complete) return false;
  if (complete) {
    window.last = window.current;
    window.last_elapsed_ns = now_ns - window.start_ns;
  }
  window.started = true;
  window.start_ns = now_ns;
  window.current = {};
  return complete;
}

}  // namespace zq::app::frame_pacing
