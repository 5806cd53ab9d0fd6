// The statistics as the player reads them.
#include <algorithm>
#include <cstdio>
#include <string>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/clocks/frame-stats.h"
#include "base/measures.h"

namespace zq::app::frame_pacing {
namespace {

using Number = unsigned long long;

template <class... Values>
void print(FrameStatsText& cell, const char* format, Values... values) {
  // Text that is too long is cut at the cell's size and still ends in a zero. Unlike `put`, this
  // does not look for character borders, which is enough for numbers and plain letters.
  std::snprintf(cell.text.data(), cell.text.size(), format, values...);
}

void put(FrameStatsText& cell, std::string_view text) {
  // One byte stays free for the ending zero, which the copy itself does not write. Use this on
  // empty cells only: a short text over a longer one would leave the old tail standing.
  if (text.size() >= cell.text.size()) text = whole_characters(text, cell.text.size() - 1);
  std::copy(text.begin(), text.end(), cell.text.begin());
}

// Adding half the divisor rounds to the nearest: 121 in two seconds are 60.5, shown as 61. The
// elapsed time must not be 0, which the callers check first.
u64 a_second(u64 count, u64 elapsed_ns) { return (count * ns_in_second + elapsed_ns / 2) / elapsed_ns; }

// What does not change from one second to the next.
FrameStatsTable labelled_table() {
  using enum FrameStatsKind;
  // Row numbers are fixed here and used again by both table builders. Rows 3 to 7 have room for
  // five measures; with a sixth, the units and the renderer would have to move down in all three
  // places.
  FrameStatsTable table;
  table.rows[0].kind = title;
  put(table.rows[0].label, "Frame stats (ms)");
  table.rows[1].kind = header;
  put(table.rows[1].least, "min");
  put(table.rows[1].average, "avg");
  put(table.rows[1].most, "max");
  table.rows[2].kind = rate;
  put(table.rows[2].label, "FPS");
  for (std::size_t i = 0; i < frame_measures; ++i) {
    table.rows[3 + i].kind = measure;
    put(table.rows[3 + i].label, measure_names[i].said);
  }
  table.rows[8].kind = units;
  put(table.rows[8].label, "units");
  table.rows[9].kind = run_on;
  return table;
}

void fill_rate(FrameStatsRow& row, const FrameStatsWindow& window, const FrameStatsNotes& notes) {
  const MeasureStats& frames = window.last[static_cast<std::size_t>(FrameMeasure::frame)];
  if (!window.last_elapsed_ns) {
    put(row.average, "--");
  } else {
    print(row.average, "%llu", static_cast<Number>(a_second(frames.count, window.last_elapsed_ns)));
    if (frames.count) {
      // Judges the mean distance between frames, elapsed time over count, and not the time
      // measured within them. 50 frames in one second are judged as 20 ms each.
      row.average.severity =
          time_severity(window.last_elapsed_ns / frames.count, frames.allowance_total_ns / frames.count);
    }
  }
  if (!notes.rate) {
    put(row.note, "no limit");
  } else {
    // The rate is called a limit only when it reaches the one that is set: limit 60 with rate 60
    // reads "limit 60", but with rate 30 it reads "idle 30".
    print(row.note, notes.limit && notes.limit <= notes.rate ? "limit %u" : "idle %u", notes.rate);
  }
}

void fill_time(FrameStatsText& cell, u64 ns, TimeSeverity severity) {
  print(cell, "%.2f", static_cast<f64>(ns) / 1e6);
  cell.severity = severity;
}

void fill_measure(FrameStatsRow& row, const MeasureStats& stats, u64 elapsed_ns) {
  // With nothing measured, only the middle column gets dashes, and the divisions below are never
  // reached with a count of 0.
  if (!elapsed_ns || !stats.count) {
    put(row.average, "--");
    return;
  }
  const u64 average = stats.total_ns / stats.count;
  fill_time(row.least, stats.least_ns, stats.least_severity);
  // The allowance can differ from one sample to the next, so the average is held against the
  // average allowance. The least and the most keep the severity they got when they were noted.
  fill_time(row.average, average, time_severity(average, stats.allowance_total_ns / stats.count));
  fill_time(row.most, stats.most_ns, stats.most_severity);
}

std::string renderer_text(const FrameStatsRenderer& renderer) {
  std::string text{renderer.tier};
  if (!renderer.supersample.empty()) text.append(" ").append(renderer.supersample);
  if (!renderer.driver.empty()) text.append(": ").append(renderer.driver);
  return text;
}

}  // namespace

std::string_view FrameStatsText::view() const {
  return {text.data(), static_cast<std::size_t>(std::find(text.begin(), text.end(), '\0') - text.begin())};
}

std::string_view whole_characters(std::string_view text, u64 bytes) {
  // `text[bytes]` is the first byte to be cut off. While it continues a UTF-8 character, the cut
  // moves back to that character's start: "aé" cut to 2 bytes becomes "a".
  if (bytes >= text.size()) return text;
  while (bytes && (static_cast<u8>(text[bytes]) & 0xC0) == 0x80) --bytes;
  return text.substr(0, bytes);
}

FrameStatsTable frame_stats_table(const FrameStatsWindow& window, const FrameStatsNotes& notes,
                                  const FrameStatsRenderer& renderer) {
  FrameStatsTable table = labelled_table();
  const u64 elapsed = window.last_elapsed_ns;
  fill_rate(table.rows[2], window, notes);
  for (std::size_t i = 0; i < frame_measures; ++i) fill_measure(table.rows[3 + i], window.last[i], elapsed);
  constexpr auto tick = static_cast<std::size_t>(FrameMeasure::tick);
  // Before the first full second there is no elapsed time to divide by, and the note stays blank.
  if (elapsed)
    print(table.rows[3 + tick].note, "%llu/s", static_cast<Number>(a_second(window.last[tick].count, elapsed)));
  print(table.rows[8].average, "%llu", static_cast<Number>(notes.units_drawn));
  print(table.rows[8].note, "%u between ticks", notes.units_between_ticks);
  put(table.rows[9].label, renderer_text(renderer));
  put(table.rows[9].note, renderer.adapter);
  return table;
}

FrameStatsTable frame_stats_widest_table() {
  // Fills the cells with sample texts in the formats of `frame_stats_table`, so a changed format
  // there needs the same change here. The last row stays without text.
  FrameStatsTable table = labelled_table();
  put(table.rows[2].average, "0000");
  put(table.rows[2].note, "limit 0000");
  for (std::size_t i = 0; i < frame_measures; ++i) {
    FrameStatsRow& row = table.rows[3 + i];
    for (FrameStatsText* cell : {&row.least, &row.average, &row.most}) put(*cell, "000.00");
  }
  put(table.rows[3 + static_cast<std::size_t>(FrameMeasure::tick)].note, "000/s");
  put(table.rows[8].average, "0000");
  put(table.rows[8].note, "0000 between ticks");
  return table;
}

}  // namespace zq::app::frame_pacing
