// The panel of frame statistics: a table of times over a graph of the last two seconds, in a corner of the battlefield.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string_view>

#include "app/core/clocks/frame-stats.h"
#include "ui/display-layout/match-layout.h"

namespace zq::app {

class Runtime;

namespace frame_stats_panel {

using ui::display_layout::MatchLayout;
using ui::display_layout::Rect;
using TextWidth = std::function<i32(std::string_view text)>;  // pixels

constexpr std::size_t row_count = 10;

// In the panel's own pixels, from its upper left corner.
struct PanelLayout {
  i32 width = 0, height = 0;
  i32 line_height = 0;
  std::array<i32, row_count> row_y{};
  i32 rule_y = -1;  // below the header; -1 for none
  i32 text_x = 0;
  i32 content_width = 0;
  i32 least_right = 0, average_right = 0, most_right = 0;  // where the columns of values end
  std::array<i32, row_count> note_x{};
  Rect graph;
  bool operator==(const PanelLayout&) const = default;
};
PanelLayout lay_out_panel(const frame_pacing::FrameStatsTable& table, const TextWidth& width, i32 line_height);

// How much of a row that runs on finds room.
struct RowFit {
  std::size_t label_bytes = 0;
  i32 note_x = 0;
  std::size_t note_bytes = 0;
};
RowFit fit_run_on_row(const frame_pacing::FrameStatsRow& row, const TextWidth& width, const PanelLayout& panel);

// On the canvas.
struct PanelPlacement {
  Rect panel;
  i32 scale = 1;
  bool operator==(const PanelPlacement&) const = default;
};
Rect battlefield_quarter(const MatchLayout& layout);  // the lower right one
PanelPlacement place_panel(const PanelLayout& panel, const MatchLayout& layout, i32 requested_scale);

struct PlacedPanel {
  PanelLayout layout;
  PanelPlacement placement;
  bool operator==(const PlacedPanel&) const = default;
};

u8 severity_slot(frame_pacing::TimeSeverity severity, u8 otherwise);  // a colour of the interface
i32 bar_height(u64 ns);                                               // a pixel to the millisecond, 40 at most
i32 line_rise(u64 ns);                                                // of a line just above such a bar

}  // namespace frame_stats_panel

void show_frame_stats(Runtime&, bool shown);
std::optional<frame_stats_panel::PlacedPanel> place_frame_stats(Runtime&);  // none while it isn't shown
void draw_frame_stats(Runtime&);                                            // over the battlefield's picture

}  // namespace zq::app
