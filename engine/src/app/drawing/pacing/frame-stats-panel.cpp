/*
 * Lays out, places and paints the panel of frame statistics. place_frame_stats measures the widest
 * table there can be, so the panel keeps its size and place while the numbers change;
 * draw_frame_stats then paints the current table into that layout. Layout is done in the panel's
 * own pixels, place_panel picks a whole scale and a spot on the canvas, and PanelPainter turns
 * both into pixels of the battlefield's picture. Rows that run on are the exception: they are cut
 * to the finished width when they are drawn.
 */
#include "app/drawing/pacing/frame-stats-panel.h"

#include <algorithm>
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/drawing/full-tier/world-quads.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/view/match-pictures.h"
#include "base/measures.h"
#include "formats/fnt.h"
#include "ui/frontend-renderer/colours/blended-rectangles.h"
#include "ui/frontend-renderer/text/scaled-text.h"

namespace zq::app {
namespace frame_stats_panel {
namespace {

using frame_pacing::FrameStatsKind;
using frame_pacing::FrameStatsRow;
using frame_pacing::FrameStatsText;

constexpr i32 margin = 5, gap = 8, rule_height = 3;
constexpr i32 graph_width = 240, graph_height = 40, least_content = 242;

// The part of a text that is not wider than `room`.
std::size_t fitting(std::string_view text, const TextWidth& width, i32 room) {
  // Tries each length in turn and stops at the first that is too wide. Zero means that not even
  // the first character fits, which is also the answer for negative room.
  std::size_t fits = 0;
  for (std::size_t bytes = 1; bytes <= text.size(); ++bytes) {
    // Lengths that would cut a character in two are passed over.
    if (frame_pacing::whole_characters(text, bytes).size() != bytes) continue;
    if (width(text.substr(0, bytes)) > room) break;
    fits = bytes;
  }
  return fits;
}

// To the nearest millisecond, after the cap: 16.6 ms gives 17, and 70 ms gives 40. Capping first
// also keeps the sum and the cast in range.
i32 rounded_ms(u64 ns) { return static_cast<i32>((std::min(ns, 40 * ns_in_ms) + ns_in_ms / 2) / ns_in_ms); }

}  // namespace

// Works in two passes. The first finds the widest text of each column, the second finds where each
// row ends once its note is added; only then is the surplus known by which the values move right.
PanelLayout lay_out_panel(const frame_pacing::FrameStatsTable& table, const TextWidth& width, i32 line_height) {
  PanelLayout panel;
  i32 title = 0, labels = 0, least = 0, average = 0, most = 0;
  for (const FrameStatsRow& row : table.rows) {
    if (row.kind == FrameStatsKind::title) title = std::max(title, width(row.label.view()));
    // Titles take part through their own width alone. Rows that run on take no part, or one long
    // text would widen the whole panel.
    if (row.kind == FrameStatsKind::title || row.kind == FrameStatsKind::run_on) continue;
    labels = std::max(labels, width(row.label.view()));
    least = std::max(least, width(row.least.view()));
    average = std::max(average, width(row.average.view()));
    most = std::max(most, width(row.most.view()));
  }
  // Right edges as if the labels began at zero. Labels of 40 and values of 20 in each column give
  // 68, 96 and 124.
  panel.least_right = labels + gap + least;
  panel.average_right = panel.least_right + gap + average;
  panel.most_right = panel.average_right + gap + most;

  i32 widest = title;
  for (std::size_t i = 0; i < row_count; ++i) {
    const FrameStatsRow& row = table.rows[i];
    if (row.kind == FrameStatsKind::title || row.kind == FrameStatsKind::run_on) continue;
    // The row ends at its last filled column, so a note moves left into columns that its row
    // leaves empty.
    const i32 values_end = !row.most.view().empty()      ? panel.most_right
                           : !row.average.view().empty() ? panel.average_right
                           : !row.least.view().empty()   ? panel.least_right
                                                         : labels;
    panel.note_x[i] = values_end + gap;
    const i32 note = width(row.note.view());
    widest = std::max(widest, note ? panel.note_x[i] + note : values_end);
  }
  // least_content is the graph's 240 pixels and one of frame on either side.
  panel.content_width = std::max(widest, least_content);
  // Labels stay at the left while values and notes take up the slack. With a widest row of 200 the
  // content is 242 and the shift 47, which moves a column's end from 124 to 171.
  const i32 shift = panel.content_width - widest + margin;
  for (i32* right : {&panel.least_right, &panel.average_right, &panel.most_right}) *right += shift;

  panel.line_height = line_height;
  panel.text_x = margin;
  i32 y = margin;
  for (std::size_t i = 0; i < row_count; ++i) {
    // For a row that runs on this is a mere filler; fit_run_on_row finds the note's place when the
    // row is drawn.
    panel.note_x[i] = table.rows[i].kind == FrameStatsKind::run_on ? margin : panel.note_x[i] + shift;
    panel.row_y[i] = y;
    y += line_height;
    // The first header alone gets a rule, and every row after it sits lower by the rule's height.
    if (table.rows[i].kind != FrameStatsKind::header || panel.rule_y >= 0) continue;
    panel.rule_y = y;
    y += rule_height;
  }
  // The 4 puts the right side of the graph's frame level with the end of the content.
  panel.graph = {panel.content_width - graph_width + 4, y + 3, graph_width, graph_height};
  panel.width = panel.content_width + 2 * margin;
  // The 49 are 3 pixels down to the graph, its 40, one of frame and the margin of 5. A change to
  // any of them has to be made here too.
  panel.height = y + 49;
  return panel;
}

// The label has first claim on the width. The note gets what is left, and nothing at all if the
// label had to be cut.
RowFit fit_run_on_row(const FrameStatsRow& row, const TextWidth& width, const PanelLayout& panel) {
  // This is the x where text must end, not a width, hence the subtractions below.
  const i32 room = panel.width - margin;
  const std::string_view label = row.label.view();
  RowFit fit;
  fit.label_bytes = fitting(label, width, room - panel.text_x);
  fit.note_x = panel.text_x + width(label.substr(0, fit.label_bytes)) + gap;
  if (fit.label_bytes == label.size()) fit.note_bytes = fitting(row.note.view(), width, room - fit.note_x);
  return fit;
}

Rect battlefield_quarter(const MatchLayout& layout) {
  const i32 width = layout.canvas_width - layout.side_width,
            height = layout.canvas_height - layout.top_bar_height - layout.bottom_bar_height;
  // The halves are subtracted rather than repeated so that an odd size loses no pixel: 641 wide
  // gives an offset of 320 and a width of 321.
  return {layout.side_width + width / 2, layout.top_bar_height + height / 2, width - width / 2, height - height / 2};
}

PanelPlacement place_panel(const PanelLayout& panel, const MatchLayout& layout, i32 requested_scale) {
  constexpr i32 border = 4;
  const Rect quarter = battlefield_quarter(layout);
  i32 scale = std::max(requested_scale, 1);
  // Steps down until the panel and its border fit the quarter. A panel 252 wide in a quarter of
  // 800 takes 1024 at scale 4 but 768 at 3. Scale 1 is kept even when it doesn't fit.
  while (scale > 1 &&
         ((panel.width + border) * scale > quarter.width || (panel.height + border) * scale > quarter.height))
    --scale;
  const i32 width = panel.width * scale, height = panel.height * scale;
  return {{layout.canvas_width - border * scale - width,
           layout.canvas_height - border * scale - layout.bottom_bar_height - height, width, height},
          scale};
}

u8 severity_slot(frame_pacing::TimeSeverity severity, u8 otherwise) {
  switch (severity) {
    case frame_pacing::TimeSeverity::on_time:
      return 240;
    case frame_pacing::TimeSeverity::late:
      return 14;
    case frame_pacing::TimeSeverity::over_tick:
      return 12;
    case frame_pacing::TimeSeverity::none:
      break;
  }
  // Times without a severity take the colour that the caller passes.
  return otherwise;
}

// At least one pixel, so that a very short frame still shows in the graph.
i32 bar_height(u64 ns) { return std::max(rounded_ms(ns), 1); }
// One more than the bar, so a frame of exactly this time ends right below the line.
i32 line_rise(u64 ns) { return bar_height(ns) + 1; }

}  // namespace frame_stats_panel

namespace {

using namespace frame_stats_panel;
using formats::fnt::Font;
using frame_pacing::FrameStatsKind;
using frame_pacing::FrameStatsRow;
using frame_pacing::FrameStatsText;
using present::world_renderer::Surface;

// The same 40 ms at which rounded_ms caps a bar; the two have to change together.
constexpr u64 cut_off_ns = 40'000'000;
constexpr u32 opaque = 256;

// Colours of the interface.
constexpr u8 dark = 0, alarming = 12, title = 15, bright = 17, label = 20, line = 22, plain = 23, rule = 27;

// Paints in the panel's own pixels and leaves scaling and shifting to fill and text. It keeps
// references to the font and the layout, so both must outlive it.
class PanelPainter {
 public:
  PanelPainter(Runtime& runtime, const Font& font, const PanelLayout& panel, const PanelPlacement& placement)
      : runtime_(runtime), font_(font), panel_(panel), surface_(match_pictures(runtime).battlefield) {
    scale_ = placement.scale;
    // The placement is on the canvas, but the surface begins at the battlefield's corner, so the
    // side and the top bar are taken off.
    left_ = placement.panel.x - runtime.layout.side_width;
    top_ = placement.panel.y - runtime.layout.top_bar_height;
  }

  void draw_frame() {
    const i32 width = panel_.width, height = panel_.height;
    fill({0, 0, width, height}, dark, 232);
    edge({0, 0, width, height}, dark, dark);
    edge({1, 1, width - 2, height - 2}, bright, dark);
  }

  void draw_graph(const frame_pacing::FrameStatsWindow& stats) {
    const Rect& graph = panel_.graph;
    const i32 bottom = graph.y + graph.height;
    fill({graph.x - 1, graph.y - 1, graph.width + 2, graph.height + 2}, dark, 128);
    edge({graph.x - 1, graph.y - 1, graph.width + 2, graph.height + 2}, dark, bright);
    // Both lines are painted before the bars, which therefore cover them.
    fill({graph.x, bottom - line_rise(ns_in_tick), graph.width, 1}, line, 176);
    // The allowance gets its own dotted line only when it is shorter than a tick; otherwise the
    // tick's line is enough.
    if (stats.allowance_ns < ns_in_tick) {
      for (i32 x = 0; x < graph.width; x += 2)
        fill({graph.x + x, bottom - line_rise(stats.allowance_ns), 1, 1}, line, 144);
    }
    // Age zero is the newest frame and stands at the right end. Ages without a frame leave their
    // column empty.
    for (i32 age = 0; age < graph.width; ++age) {
      const auto [ns, severity] = frame_history_column(stats.history, static_cast<u64>(age));
      if (severity == frame_pacing::TimeSeverity::none) continue;
      const i32 x = graph.x + graph.width - 1 - age, rise = bar_height(ns);
      fill({x, bottom - rise, 1, rise}, severity_slot(severity, plain));
      // A bright tip marks a bar that was cut off at 40 ms.
      if (ns >= cut_off_ns) fill({x, bottom - rise, 1, 1}, title);
    }
  }

  void draw_row(std::size_t number, const FrameStatsRow& row) {
    const i32 y = panel_.row_y[number];
    if (row.kind == FrameStatsKind::title) return text(panel_.text_x, y, row.label.view(), title);
    if (row.kind == FrameStatsKind::run_on) {
      // Fitted with drawn_width rather than the font's own widths, so that the letters as drawn
      // stay inside the panel.
      const RowFit fit = fit_run_on_row(row, drawn_width(), panel_);
      text(panel_.text_x, y, row.label.view().substr(0, fit.label_bytes), label);
      return text(fit.note_x, y, row.note.view().substr(0, fit.note_bytes), plain);
    }
    if (row.kind == FrameStatsKind::header && panel_.rule_y >= 0)
      fill({panel_.text_x, panel_.rule_y, panel_.content_width, 1}, rule);
    text(panel_.text_x, y, row.label.view(), label);
    cell(panel_.least_right, y, row, row.least);
    cell(panel_.average_right, y, row, row.average);
    cell(panel_.most_right, y, row, row.most);
    text(panel_.note_x[number], y, row.note.view(), plain);
  }

  // Static because place_frame_stats has to measure before there is a painter. The font is held by
  // reference and must outlive the function returned.
  static TextWidth text_width(const Font& font) {
    return [&font](std::string_view text) { return static_cast<i32>(formats::fnt::measure_text(font, text)); };
  }

 private:
  void fill(const Rect& rect, u8 colour, u32 alpha = opaque) {
    const RgbColour rgb = ui_colour_rgb(runtime_, colour);
    const card::Rect area{left_ + rect.x * scale_, top_ + rect.y * scale_, rect.width * scale_, rect.height * scale_};
    // A translucent area is offered to paint_world_blend first and blended into the surface if
    // that declines. Opaque ones go straight to the surface.
    if (alpha < opaque && paint_world_blend(runtime_, surface_, area, {rgb[0], rgb[1], rgb[2]}, alpha)) return;
    ui::frontend_renderer::blend_rect(surface_, area.x, area.y, area.w, area.h, rgb.data(), alpha);
  }

  // One colour above and on the left, another below and on the right.
  void edge(const Rect& rect, u8 upper, u8 lower) {
    fill({rect.x, rect.y, rect.width, 1}, upper);
    // The sides begin a row lower, which leaves both top corners to the first line; the last line
    // leaves out the two corners that the sides have painted.
    fill({rect.x, rect.y + 1, 1, rect.height - 1}, upper);
    fill({rect.x + rect.width - 1, rect.y + 1, 1, rect.height - 1}, lower);
    fill({rect.x + 1, rect.y + rect.height - 1, rect.width - 2, 1}, lower);
  }

  void cell(i32 right, i32 y, const FrameStatsRow& row, const FrameStatsText& value) {
    if (value.view().empty()) return;
    // Values are aligned right, so their digits line up.
    const i32 left = right - text_width(font_)(value.view());
    if (value.severity == frame_pacing::TimeSeverity::over_tick)
      fill({left - 1, y, right - left + 1, panel_.line_height - 2}, alarming, 96);
    const u8 usual = row.kind == FrameStatsKind::units ? label : plain;
    text(left, y, value.view(), row.kind == FrameStatsKind::header ? plain : severity_slot(value.severity, usual));
  }

  // Outline letters may be wider than the font's own.
  TextWidth drawn_width() const {
    return [this](std::string_view words) {
      const i32 drawn = ui::frontend_renderer::scaled_text_width({.font = font_, .text = words, .scale = scale_});
      // The drawn width is in scaled pixels and is rounded up to the panel's: 31 at scale 3 counts
      // as 11.
      return std::max(text_width(font_)(words), (drawn + scale_ - 1) / scale_);
    };
  }

  void text(i32 x, i32 y, std::string_view words, u8 colour) {
    draw_target_text(runtime_, {.font = font_, .text = words, .scale = scale_, .ink = hud_rgb(runtime_, colour)},
                     left_ + x * scale_, top_ + y * scale_);
  }

  Runtime& runtime_;
  const Font& font_;
  const PanelLayout& panel_;
  Surface& surface_;
  i32 scale_ = 1, left_ = 0, top_ = 0;
};

}  // namespace

void show_frame_stats(Runtime& runtime, bool shown) { frame_clock(runtime).stats_shown = shown; }

std::optional<PlacedPanel> place_frame_stats(Runtime& runtime) {
  const Font* font = match_label_font(runtime);
  // The check of the font here is what lets draw_frame_stats dereference it.
  if (!frame_clock(runtime).stats_shown || !runtime.match || !font) return std::nullopt;
  const PanelLayout panel = lay_out_panel(frame_pacing::frame_stats_widest_table(), PanelPainter::text_width(*font),
                                          formats::fnt::line_height(*font));
  return PlacedPanel{panel, place_panel(panel, runtime.layout, battlefield_text_scale(runtime.layout))};
}

void draw_frame_stats(Runtime& runtime) {
  const std::optional<PlacedPanel> placed = place_frame_stats(runtime);
  if (!placed) return;
  const frame_pacing::FrameStatsWindow& stats = frame_clock(runtime).stats;
  const auto table = frame_stats_table(stats, frame_stats_notes(runtime), frame_stats_renderer(runtime));
  paint_on(runtime, PaintLayer::canvas);
  PanelPainter painter{runtime, *match_label_font(runtime), placed->layout, placed->placement};
  painter.draw_frame();
  painter.draw_graph(stats);
  // The row's number also indexes row_y and note_x, so the table must have no more than row_count
  // rows.
  for (std::size_t row = 0; row < table.rows.size(); ++row) painter.draw_row(row, table.rows[row]);
}

}  // namespace zq::app
