// Chrome probes: column, bars, radar and the battlefield's edge are where the layout says, and take their clicks.
#include <cmath>

#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/side-column.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "checks/hud/unit-pages-run.h"
#include "checks/synthetic-clicks.h"
#include "ui/display-layout/layout-mapping.h"
#include "view/pointer.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using std::to_string;

// Columns of the side column's own picture before scaling, and also the game's screen column at
// which the battlefield begins.
constexpr i32 side_column_width = 128;
using pointer_flag::over_battlefield, pointer_flag::radar_scrolls;

// Notes a failure under the window size being tried and carries on. A probe whose later steps need
// the condition has to return by itself.
void expect(UnitPagesRun& run, bool holds, const std::string& text) {
  if (!holds) run.record_failure(run.size + ": " + text);
}

// An unscaled run must have the plain chrome layout. A scaled one must have the column shrunk
// until its tallest page just fits the window: 600 rows in a window 1080 high need a scale of 1.8,
// which makes the column lround(1.8 * 128) = 230 pixels wide.
void probe_column(UnitPagesRun& run) {
  const auto& layout = run.runtime.layout;
  const bool narrowed = layout.side_scale > 0 && layout.side_scale < layout.scale;
  if (!run.scaled) {
    const auto chrome = ui::display_layout::make_match_layout(layout.canvas_width, layout.canvas_height, 2.0);
    return expect(run,
                  !narrowed && layout.side_width == chrome.side_width && layout.frame_width == chrome.frame_width &&
                      layout.side_scale == chrome.scale,
                  "the side column is not the chrome's width and scale");
  }
  const i32 rows = side_column_page_rows(run.runtime);
  expect(run, narrowed, "the side column is not narrowed to its tallest page's " + to_string(rows) + " rows");
  if (!narrowed) return;
  ++run.narrowed_sizes;
  const auto width = std::lround(layout.side_scale * side_column_width);
  expect(
      run, layout.side_width == width,
      "the side column is " + to_string(layout.side_width) + " pixels wide, not its 128 columns' " + to_string(width));
  expect(run, std::lround(rows * layout.side_scale) == layout.canvas_height,
         "the tallest page's " + to_string(rows) + " rows do not end on the window's last row");
}

// Tells whether any pixel in the frame's rightmost column is not black within the bar's rows. The
// rows are cut to the frame, so a bar outside it reads nothing and gives false.
bool last_column_lit(const Surface& frame, const ui::display_layout::Rect& bar) {
  for (i32 y = std::max(bar.y, 0); y < std::min(bar.y + bar.height, static_cast<i32>(frame.height)); ++y) {
    // The last pixel of row y comes just before row y + 1, at three bytes a pixel: in a frame 640
    // wide, row 0 ends with pixel 639 at byte 1917.
    const u8* pixel = &frame.pixels[((static_cast<std::size_t>(y) + 1) * frame.width - 1) * 3];
    if (pixel[0] || pixel[1] || pixel[2]) return true;
  }
  return false;
}

void probe_strips(UnitPagesRun& run) {
  const auto& layout = run.runtime.layout;
  const Surface frame = run.frame();
  const HudStrips strips = match_hud_strips(run.runtime);
  const HudStrip& column = strips[side_column_strip];
  expect(run,
         column.source.x == 0 && column.source.width == side_column_width && column.canvas.x == 0 &&
             column.canvas.y == 0 && column.canvas.width == layout.side_width,
         "the side column's 128 columns do not fill its width");
  expect(run,
         strips[top_bar_strip].canvas.x == layout.side_width && strips[bottom_bar_strip].canvas.x == layout.side_width,
         "the bars and the battlefield do not start at the side column's edge");
  for (const auto& [place, name] : {std::pair{top_bar_strip, "top"}, {bottom_bar_strip, "bottom"}}) {
    const auto& [source, canvas] = strips[place];
    const i32 end = canvas.x + canvas.width;
    // The bar must reach the window's edge with no source column to spare. With the bar at 230, a
    // scale of 2 and a window 1920 wide, 845 columns end at 1920 and the last begins at 1918,
    // which fits. One fewer ends short at 1918, and one more would begin at 1920, outside the
    // window. The difference of 1 allows for rounding.
    expect(run,
           end >= layout.canvas_width && canvas.x + (source.width - 1) * layout.scale < layout.canvas_width &&
               std::abs(layout.scale * source.width - canvas.width) <= 1 && last_column_lit(frame, canvas),
           std::string{"the "} + name + " bar ends at " + to_string(end) + ", not at the window's right edge " +
               to_string(layout.canvas_width) + " with its art at the bars' scale");
  }
}

// The camera has to grow on both axes, so the end point must lie right of and below the start.
void drag_radar(UnitPagesRun& run, MapPoint from, MapPoint to) {
  Runtime& runtime = run.runtime;
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, from);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, from, SDL_BUTTON_RIGHT);
  expect(run, sim::gameplay_input::pointer_flags(run.view()) & radar_scrolls,
         "a press on the radar did not scroll with it");
  // Moves to the same spot again while the button is held, so that the camera is read after it has
  // followed the press and only the next move is measured.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, from);
  const MapPoint before = view_camera(runtime);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, to);
  const MapPoint after = view_camera(runtime);
  const MapSize visible = visible_map_size(runtime), map = shown_map_size(runtime);
  expect(run,
         (visible.width >= map.width || after.x > before.x) && (visible.height >= map.height || after.y > before.y),
         "the radar scroll did not follow the pointer");
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, from, SDL_BUTTON_RIGHT);
  ++run.clicks;
}

void probe_radar(UnitPagesRun& run) {
  const auto& layout = run.runtime.layout;
  const RadarState* radar = run.runtime.radar.get();
  if (!radar || radar->canvas.width <= 0 || radar->canvas.height <= 0)
    return expect(run, false, "the radar is not drawn");
  const auto shown = radar->canvas;
  const auto place = radar->place;
  // Compares the drawn place with the one worked out from the source picture; the test after this
  // one goes the other way, from canvas to source.
  if (shown != source_rect_to_canvas(layout, place.x, place.y, place.w, place.h) ||
      shown.x + shown.width > layout.side_width) {
    return expect(run, false, "the radar is not drawn in the side column at its scale");
  }
  const MapPoint middle{shown.x + shown.width / 2, shown.y + shown.height / 2};
  const auto source = canvas_to_source(layout, middle.x, middle.y);
  expect(run,
         source.x >= place.x && source.x < place.x + place.w && source.y >= place.y && source.y < place.y + place.h,
         "the radar's middle does not map onto its picture");
  // A quarter of the size from the middle stays inside the radar: 100 pixels wide, it goes from 50
  // to 75.
  drag_radar(run, middle, {middle.x + shown.width / 4, middle.y + shown.height / 4});
}

// Presses at half the battlefield's height in column x. Left of the side column's edge the press
// must not reach the battlefield. From the edge on it must, and it must also map to game column
// 128, so such an x has to be the battlefield's very first column.
void probe_edge(UnitPagesRun& run, i32 x) {
  Runtime& runtime = run.runtime;
  const MapPoint at{x, battlefield_corner(runtime.layout).y + battlefield_size(runtime.layout).height / 2};
  LeftDrag& drag = pointer_state(runtime).left;
  // Cleared first, so that a drag left over from an earlier press is not taken for this one.
  drag.active = false;
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
  const bool over = (sim::gameplay_input::pointer_flags(run.view()) & over_battlefield) != 0;
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at, SDL_BUTTON_LEFT);
  // Read between press and release, while the drag is still under way.
  const bool drags = drag.active;
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, SDL_BUTTON_LEFT);
  ++run.clicks;
  drag.active = false;

  const std::string press = "a press at column " + to_string(x);
  if (x < runtime.layout.side_width)
    return expect(run, !over && !drags, press + " reached the battlefield, not the side column");
  const MapPoint on_screen = game_screen_point(runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
  expect(run, over && drags && on_screen.x == side_column_width, press + " did not reach the battlefield");
}

}  // namespace

void probe_chrome(UnitPagesRun& run) {
  run.select_alone(0);
  probe_column(run);
  probe_strips(run);
  probe_radar(run);
  // The two calls straddle the border: the battlefield's first pixel column and the side column's
  // last.
  probe_edge(run, run.runtime.layout.side_width);
  probe_edge(run, run.runtime.layout.side_width - 1);
  // The edge probes press on the battlefield itself, so no command is left armed for what runs
  // next.
  reset_match_command(run.runtime);
}

}  // namespace zq::app
