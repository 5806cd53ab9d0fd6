/*
 * Checks the panel of frame statistics by drawing it over the battlefield and comparing pixels
 * with what its layout, colours and layers should give. Canvas keeps one picture taken without the
 * panel, and later pictures are held against it, so the scene itself must not change in between.
 * The tests mostly read the picture drawn last, so a render has to come before them. The panel is
 * first checked with the program's own timings, then with made-up ones whose bars, lines and table
 * colours can be worked out, and at the end it must vanish without a trace.
 */
#include "checks/console/console-stats-check.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/console/match-console.h"
#include "app/match/view/match-pictures.h"
#include "base/measures.h"
#include "checks/reports.h"
#include "sim/match-runtime/match.h"
#include "ui/frontend-renderer/colours/blended-rectangles.h"
#include "view/messages.h"

namespace zq::app {
namespace {

using namespace frame_stats_panel;
using frame_pacing::FrameStatsWindow;
using frame_pacing::TimeSeverity;
using present::world_renderer::Surface;

// Bars of this time or longer carry cut_mark at their top instead of their own colour.
constexpr u64 cut_off_ns = 40'000'000;
// Colour slots, which ui_colour_rgb turns into the RGB values found in the picture.
constexpr u8 outline = 0, alarming = 12, cut_mark = 15, raised = 17, line = 22, plain = 23;

constexpr Requirement require{"console check: "};

// Touching edges count as inside, so a rectangle lies inside itself. A single pixel is tested as a
// rectangle of 1 by 1.
bool inside(const Rect& inner, const Rect& outer) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.x + inner.width <= outer.x + outer.width &&
         inner.y + inner.height <= outer.y + outer.height;
}

// The battlefield's picture at places of the canvas.
class Canvas {
 public:
  // Copies the picture as it is now, so the panel must be hidden when a Canvas is made. The
  // runtime member is declared first because render needs it while the copy is initialised.
  explicit Canvas(Runtime& runtime) : runtime_(runtime), bare_(render()) {}

  // The reference leads to the program's own picture, which the next render draws over; only bare_
  // is kept.
  const Surface& render() {
    sim::messages::clear_messages(*runtime_.view);
    runtime_.state.status_text.clear();
    render_match_surface(runtime_);
    return match_pictures(runtime_).battlefield;
  }
  // Draws afresh and wants each byte as it was, so anything that moved on the battlefield would
  // fail it too.
  bool bare() { return render().pixels == bare_.pixels; }

  RgbColour now(i32 x, i32 y) const { return pixel(match_pictures(runtime_).battlefield, x, y); }
  bool shows(i32 x, i32 y, u8 colour) const { return now(x, y) == ui_colour_rgb(runtime_, colour); }
  bool shows_within(const Rect& rect, u8 colour) const {
    for (i32 y = rect.y; y < rect.y + rect.height; ++y)
      for (i32 x = rect.x; x < rect.x + rect.width; ++x)
        if (shows(x, y, colour)) return true;
    return false;
  }

  struct Layer {
    u8 colour;
    u32 alpha;
  };
  // Whether a pixel is what it was without the panel, under these layers.
  bool shows_under(i32 x, i32 y, std::initializer_list<Layer> layers) const {
    // Starts from the pixel without the panel and blends the layers over it in the order given,
    // the lowest first, on a picture of one pixel. The result must match the current pixel
    // exactly, with no tolerance for rounding.
    const RgbColour before = pixel(bare_, x, y);
    Surface dot;
    dot.width = dot.height = 1;
    dot.pixels.assign(before.begin(), before.end());
    for (const Layer& layer : layers)
      ui::frontend_renderer::blend_rect(dot, 0, 0, 1, 1, ui_colour_rgb(runtime_, layer.colour).data(), layer.alpha);
    return std::ranges::equal(dot.pixels, now(x, y));
  }

  struct Change {
    u32 pixels = 0, outside = 0;
  };
  // Counts the pixels that differ from the bare picture, and those of them beyond the panel. The
  // picture starts at the battlefield's corner, so the side column and the top bar are added to
  // get canvas coordinates: its first pixel lies at (side_width, top_bar_height).
  Change change(const Rect& panel) const {
    const Surface& picture = match_pictures(runtime_).battlefield;
    Change change;
    for (std::size_t i = 0; i < bare_.pixels.size(); i += 3) {
      if (std::equal(&bare_.pixels[i], &bare_.pixels[i] + 3, &picture.pixels[i])) continue;
      const i32 x = static_cast<i32>(i / 3 % picture.width) + runtime_.layout.side_width,
                y = static_cast<i32>(i / 3 / picture.width) + runtime_.layout.top_bar_height;
      ++change.pixels;
      change.outside += !inside({x, y, 1, 1}, panel);
    }
    return change;
  }

 private:
  // Takes canvas coordinates and subtracts what change adds, then reads three bytes a pixel.
  RgbColour pixel(const Surface& picture, i32 x, i32 y) const {
    const auto row = static_cast<std::size_t>(y - runtime_.layout.top_bar_height),
               column = static_cast<std::size_t>(x - runtime_.layout.side_width);
    const u8* at = &picture.pixels.at((row * picture.width + column) * 3);
    return {at[0], at[1], at[2]};
  }

  Runtime& runtime_;
  Surface bare_;
};

// The layout's graph is unscaled and relative to the panel: with the panel at x 100, graph.x 10
// and scale 2, it starts at 120.
Rect graph_of(const PlacedPanel& placed) {
  const auto& [panel, scale] = placed.placement;
  const Rect& graph = placed.layout.graph;
  return {panel.x + graph.x * scale, panel.y + graph.y * scale, graph.width * scale, graph.height * scale};
}

// Needs a picture drawn with the panel shown. It answers the place, so that callers can go on to
// the graph and the table and can compare two placements.
PlacedPanel check_panel(Runtime& runtime, const Canvas& canvas, const std::string& name) {
  const std::string what = "+stats " + name;
  const std::optional<PlacedPanel> placed = place_frame_stats(runtime);
  require(placed.has_value(), what + " noted no place for its panel");
  const auto& [panel, scale] = placed->placement;
  const auto& layout = runtime.layout;
  // The inset grows with the scale: at scale 2 on a canvas 1280 wide, the panel's right edge lies
  // at 1272.
  require(inside(panel, battlefield_quarter(layout)) && panel.x + panel.width == layout.canvas_width - 4 * scale &&
              panel.y + panel.height == layout.canvas_height - layout.bottom_bar_height - 4 * scale,
          what + " placed its panel other than at its inset in the bottom right quarter");
  const auto [pixels, outside] = canvas.change(panel);
  require(pixels >= 40 && outside == 0,
          what + " changed " + std::to_string(pixels) + " pixels, " + std::to_string(outside) + " outside its panel");

  const i32 middle = panel.x + panel.width / 2, half = panel.y + panel.height / 2;
  // At the bottom and the right the outline lies one scale step inside the panel's edge: with
  // height 100 and scale 2, row 97 is tested and rows 98 and 99 are not.
  require(canvas.shows(middle, panel.y, outline) && canvas.shows(panel.x, half, outline) &&
              canvas.shows(middle, panel.y + panel.height - scale - 1, outline) &&
              canvas.shows(panel.x + panel.width - scale - 1, half, outline) &&
              canvas.shows(middle, panel.y + scale, raised) && canvas.shows(panel.x + scale, half, raised),
          what + " drew its panel without its outline and raised edge");
  // Two steps in, past the outline and the raised edge, is the first place where only the panel's
  // dark layer covers the battlefield.
  require(canvas.shows_under(panel.x + 2 * scale, half, {{outline, 232}}),
          what + " did not darken the battlefield under its panel");
  const Rect graph = graph_of(*placed);
  require(inside(graph, panel) && canvas.shows(graph.x + graph.width / 2, graph.y + graph.height, raised) &&
              canvas.shows(graph.x - 1, graph.y + graph.height / 2, outline),
          what + " drew no graph in its panel");
  return *placed;
}

// Works on layouts alone and draws nothing, so it can try window sizes other than the one that is
// open.
void check_placements(const PanelLayout& panel) {
  constexpr struct {
    i32 width, height, scale;  // 0: any
  } windows[] = {{640, 480, 1},   {800, 600, 0},  {960, 720, 0},   {1024, 768, 0},  {1280, 720, 0}, {1280, 960, 2},
                 {1280, 1024, 2}, {1600, 900, 0}, {1920, 1080, 2}, {2560, 1440, 2}, {3840, 2160, 2}};
  for (const auto& [width, height, scale] : windows) {
    const MatchLayout layout = ui::display_layout::make_match_layout(width, height, 2);
    const i32 requested = std::max(static_cast<i32>(std::lround(layout.scale)), 1);
    const PanelPlacement placed = place_panel(panel, layout, requested);
    // The panel may come out smaller than requested to fit the quarter, but not larger; a listed
    // scale other than 0 must be met exactly.
    require(inside(placed.panel, battlefield_quarter(layout)) && placed.scale > 0 && placed.scale <= requested &&
                (!scale || placed.scale == scale),
            "+stats at " + std::to_string(width) + "x" + std::to_string(height) + " placed its panel at scale " +
                std::to_string(placed.scale) + " outside the battlefield's bottom right quarter");
  }
}

// --- Two seconds in which some frames are late ---

struct LateFrames {
  u64 budget, late;  // what frames take that are in time, and a little late
  FrameStatsWindow stats;

  explicit LateFrames(u32 rate) : budget(frame_pacing::frame_budget_ns(rate)) {
    stats.allowance_ns = frame_pacing::frame_allowance_ns(rate, frame_pacing::FrameWait::precise);
    // Halfway between the allowance and a tick, so it is late without being over a tick, as long
    // as the allowance is the shorter: 20 ms and 30 ms would give 25 ms.
    late = (stats.allowance_ns + ns_in_tick) / 2;
    roll_frame_stats(stats, 0);
    for (u64 clock = 0, frame = 0; clock < 2'000'000'000; ++frame) {
      // Of thirty frames, the last takes two ticks, the 10th and the 20th are a little late, and
      // 27 keep to the budget. The 30th fits both conditions, so the longer time has to be asked
      // for first.
      const u64 time = frame % 30 == 29 ? 2 * ns_in_tick : frame % 10 == 9 ? late : budget;
      note_frame_measure(stats, frame_pacing::FrameMeasure::frame, time);
      note_frame_measure(stats, frame_pacing::FrameMeasure::work, time);
      // The clock advances before the roll, so each frame is rolled at the moment it ends.
      roll_frame_stats(stats, clock += time);
    }
    // The newest frame, noted after the loop, belongs at the graph's right end. At 36.3 ms it
    // stays under the 40 ms cut-off, so its bar is drawn whole.
    note_frame_measure(stats, frame_pacing::FrameMeasure::frame, 36'333'333);
  }
};

// Tells whether the bar of one frame has its colour and height, age 0 being the newest at the
// right. An age without a frame fails, so the history must fill the graph.
bool column_right(const Canvas& canvas, const FrameStatsWindow& stats, const Rect& graph, i32 scale, i32 age) {
  const auto [ns, severity] = frame_history_column(stats.history, static_cast<u64>(age));
  if (severity == TimeSeverity::none) return false;
  // Each age takes one scale step from the right: for a graph from 100 to 220 at scale 2, age 0 is
  // at x 218 and age 3 at 212.
  const i32 x = graph.x + graph.width - (age + 1) * scale, bottom = graph.y + graph.height, rise = bar_height(ns);
  const u8 colour = severity_slot(severity, plain);
  const bool cut = ns >= cut_off_ns;
  // Tests the foot, the top and the row above the top: with bottom 200, rise 10 and scale 2, row
  // 180 is coloured and 179 is not. A cut bar has the mark at its top, and nothing is asked of the
  // row above.
  if (!canvas.shows(x, bottom - 1, colour) || !canvas.shows(x, bottom - rise * scale, cut ? cut_mark : colour) ||
      (!cut && canvas.shows(x, bottom - rise * scale - 1, colour)))
    return false;
  return std::ranges::all_of(std::array{ns_in_tick, stats.allowance_ns}, [&](u64 time) {
    // Lines run behind the bars, so a line no higher than the bar must be hidden by the bar's
    // colour. For a cut bar the top step belongs to the mark, and the bool takes it off: a rise of
    // 20 leaves 19.
    const i32 height = line_rise(time);
    return height > rise - cut || canvas.shows(x, bottom - height * scale, colour);
  });
}

void check_graph(const Canvas& canvas, const LateFrames& frames, const PlacedPanel& placed) {
  const Rect graph = graph_of(placed);
  const i32 scale = placed.placement.scale, ages = placed.layout.graph.width, bottom = graph.y + graph.height;
  const FrameStatsWindow& stats = frames.stats;
  i32 on_time = -1;
  for (i32 age = 0; age < ages; ++age) {
    require(column_right(canvas, stats, graph, scale, age), "+stats drew the graph's column " + std::to_string(age) +
                                                                " from the right at the wrong height or in the wrong "
                                                                "colour");
    // Within 1 ms of the budget counts as on time. Later ages overwrite earlier ones, so the
    // oldest such column remains; its bar is short, and the lines can be seen above it.
    if (frame_history_column(stats.history, static_cast<u64>(age)).first < frames.budget + 1'000'000) on_time = age;
  }
  require(frame_history_column(stats.history, 0).second == TimeSeverity::over_tick,
          "+stats did not graph the newest frame last");
  require(on_time >= 0, "+stats graphed no frame on time");

  const i32 x = graph.x + graph.width - (on_time + 1) * scale;
  // From the bottom up: the panel's dark layer, the graph's own, and the line.
  require(canvas.shows_under(x, bottom - line_rise(ns_in_tick) * scale, {{outline, 232}, {outline, 128}, {line, 176}}),
          "+stats drew no line at a tick behind its bars");
  // With an allowance of a tick or more, no separate line is looked for.
  if (stats.allowance_ns >= ns_in_tick) return;
  const i32 y = bottom - line_rise(stats.allowance_ns) * scale;
  // Dots stand on the even columns, counted from the left: with 60 ages, age 57 is column 2 and
  // has a dot, age 58 is column 1 and has none.
  const bool dot = (ages - 1 - on_time) % 2 == 0;
  require(dot ? canvas.shows_under(x, y, {{outline, 232}, {outline, 128}, {line, 144}})
              : canvas.shows_under(x, y, {{outline, 232}, {outline, 128}}),
          "+stats drew no dotted line at the frame's allowance");
}

void check_times(Runtime& runtime, const Canvas& canvas, const LateFrames& frames, const PlacedPanel& placed) {
  const auto& [panel, scale] = placed.placement;
  const PanelLayout& layout = placed.layout;
  const auto table = frame_stats_table(frames.stats, frame_stats_notes(runtime), frame_stats_renderer(runtime));
  // Left and right are already in canvas pixels from the panel's edge; only the row's own measures
  // are scaled here.
  const auto row_of = [&](std::size_t row, i32 left, i32 right) {
    return Rect{panel.x + left, panel.y + layout.row_y[row] * scale, right - left, (layout.line_height - 2) * scale};
  };
  for (const TimeSeverity grade : {TimeSeverity::on_time, TimeSeverity::late, TimeSeverity::over_tick}) {
    // Where the allowance leaves no room below a tick, the middle time isn't graded late, and its
    // colour can't be asked for.
    if (grade == TimeSeverity::late && frame_pacing::time_severity(frames.late, frames.stats.allowance_ns) != grade)
      continue;
    bool told = false;
    for (std::size_t row = 0; row < table.rows.size(); ++row)
      told |= table.rows[row].kind == frame_pacing::FrameStatsKind::measure &&
              canvas.shows_within(row_of(row, 2 * scale, panel.width - 2 * scale), severity_slot(grade, plain));
    require(told && canvas.shows_within(graph_of(placed), severity_slot(grade, plain)),
            "+stats did not show a time of each grade in its colour");
  }

  const auto late = std::ranges::find(table.rows, TimeSeverity::over_tick,
                                      [](const frame_pacing::FrameStatsRow& row) { return row.most.severity; });
  if (late == table.rows.end()) return;
  const auto number = static_cast<std::size_t>(late - table.rows.begin());
  const struct {
    const frame_pacing::FrameStatsText& text;
    i32 right;
  } cells[] = {
      {late->least, layout.least_right}, {late->average, layout.average_right}, {late->most, layout.most_right}};
  // Times are aligned to the right: with scale 2 and a right edge at 100, the colour must appear
  // in columns 96 to 99 and be absent from 100 to 115.
  for (const auto& [text, end] : cells) {
    const i32 right = end * scale;
    const u8 colour = severity_slot(text.severity, plain);
    require(canvas.shows_within(row_of(number, right - 2 * scale, right), colour) &&
                !canvas.shows_within(row_of(number, right, right + 8 * scale), colour),
            "+stats did not end the frame row's times at their columns' right edge");
  }
  const Rect row = row_of(number, 0, layout.most_right * scale);
  // The cell's last corner pixel should show its red over the panel's dark layer, with no text on
  // it.
  require(canvas.shows_under(row.x + row.width - 1, row.y + row.height - 1, {{outline, 232}, {alarming, 96}}),
          "+stats drew no red cell behind a time over a tick");
}

void check_late_frames(Runtime& runtime, Canvas& canvas, const PlacedPanel& before) {
  FrameClock& clock = frame_clock(runtime);
  // Uses the pacer's rate once it is anchored, and the frame limit from the options until then.
  const LateFrames frames{clock.pacer.anchored ? clock.pacer.rate : runtime.options.max_fps};
  // The made-up statistics are in place only while one picture is drawn. They go back before the
  // tests, so that a failed one doesn't leave them in the frame clock.
  const FrameStatsWindow own = std::exchange(clock.stats, frames.stats);
  canvas.render();
  clock.stats = own;
  const PlacedPanel placed = check_panel(runtime, canvas, "with late frames");
  // The layout must not depend on the numbers shown, or the panel would shift as the times change.
  require(placed == before, "+stats moved its panel or its columns");
  check_graph(canvas, frames, placed);
  check_times(runtime, canvas, frames, placed);
}

}  // namespace

void check_console_stats(Runtime& runtime, const std::function<void(const std::string&)>& command) {
  const FlatDrawing flat{runtime};  // the panel lies on the battlefield's own picture
  const auto shown = [&runtime] { return frame_clock(runtime).stats_shown; };
  // The panel must be off before the Canvas takes its bare picture, or later comparisons would
  // start with it drawn.
  show_frame_stats(runtime, false);
  Canvas canvas{runtime};

  u16& options = runtime.match->world.game_options;  // neither needs the passphrase
  const u16 before = options;
  // Takes the passphrase away for this one command, to show that it works without. The whole
  // options word is restored before the requirement, so that a failure leaves it as it was.
  options = static_cast<u16>(options & ~game_option::passphrase_given);
  command("+stats");
  options = before;
  require(shown(), "+stats did not show the frame statistics");
  constexpr u32 asked = ui::console::display_group | ui::console::local_echo;
  // Stats 1 states the value where a plain +stats toggles, so the panel stays shown. Both flags
  // must be in the answer, not just one.
  require((console_execute(*match_console(runtime), "Stats 1", asked) & asked) == asked && shown(),
          "Stats is not an option echoed to this machine");

  const std::optional<PlacedPanel> placed = place_frame_stats(runtime);
  require(placed.has_value(), "+stats has no font to lay its panel out in");
  check_placements(placed->layout);
  canvas.render();
  // The argument is evaluated first, so the panel is checked with its own timings before the late
  // frames are drawn, and its place then serves as the one to compare with.
  check_late_frames(runtime, canvas, check_panel(runtime, canvas, "shown"));

  // Switches off by value, then on and off by toggling; after each switch off, bare draws again
  // and finds whatever remains of the panel.
  command("+stats 0");
  require(!shown() && canvas.bare(), "+stats 0 left the frame statistics drawn");
  command("+stats");
  require(shown(), "+stats did not show the statistics again");
  command("+stats");
  require(!shown() && canvas.bare(), "+stats typed again left the statistics drawn");
}

}  // namespace zq::app
