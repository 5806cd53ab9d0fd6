/*
 * Lays out the messages over the battlefield and paints them with logos and, if wanted, dark boxes
 * behind the text. shown_log gathers the measures of one frame in a LogPaint and has the lines
 * placed; draw_match_message_log then paints boxes first and lines second. Layout in the modern
 * style and painting both break text with LogPaint::rows, so the space reserved for a line agrees
 * with what is drawn. message_log_rect gives the place of a number of rows relative to the overlay
 * area.
 */
#include "app/match/battle-panels/message-log.h"

#include <algorithm>
#include <string>

#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/kill-board.h"
#include "app/match/battle-panels/resource-panel.h"
#include "app/match/console/console-lines.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/view-settings.h"
#include "ui/battle-panels/message-log.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using ui::frontend_renderer::ScaledText;
using ui::hud::LogLine;

// Measures for a single frame. It refers to the runtime and a font without owning them, so it
// shouldn't be kept beyond the drawing.
struct LogPaint {
  Runtime& runtime;
  const formats::fnt::Font& font;
  i32 scale, text_size, row_height;
  CanvasPoint corner;  // of the log on the target
  i32 right;           // where rows are broken
  Rect32 board;        // that of kills
  bool backdrop;

  // Turns log units into pixels of the target: at scale 2, a point 10 units right of log_left lies
  // 20 pixels right of the corner.
  CanvasPoint place(i32 x, i32 y) const {
    return {corner.x + (x - ui::hud::log_left) * scale, corner.y + (y - ui::hud::log_top) * scale};
  }
  // Letters are styled only when no boxes lie behind them.
  ScaledText text(std::string_view words) const {
    return {.font = font, .text = words, .scale = scale, .styled = !backdrop, .most_percent = text_size};
  }

  // Lines in outline fonts are broken where the battlefield ends, and beside the kill board before it. Those of the
  // game's own font never are.
  std::vector<std::string> rows(const LogLine& line) const {
    const std::string_view words = line.entry->text;
    const CanvasPoint at = place(line.x, line.y);
    // The line's first row decides for all its rows: one that starts above the board's foot stays
    // narrow further down. A hidden board is an empty rectangle with its bottom at 0, so lines on
    // the target get the full width.
    const i32 end = at.y < board.bottom ? std::min(right, board.left) : right;
    std::vector<std::string> rows;
    if (!ui::frontend_renderer::needs_text_runs(words, true)) return {std::string{words}};
    const auto runs =
        ui::frontend_renderer::split_game_text(words, ui::frontend_renderer::fnt_font_characters(font), true);
    // Only a text that is one outline run throughout is broken; mixed texts stay in one row.
    if (runs.size() != 1 || !runs.front().modern) return {std::string{words}};
    const std::string& whole = runs.front().text;
    for (const auto& span : present::modern_text_rows(whole, ui::frontend_renderer::fnt_font_face(font), scale,
                                                      runs.front().size_percent, end - at.x)) {
      const bool utf8 = present::game_text_settings().utf8;
      // The pieces are cut from decoded text and encoded again, because they are drawn as game
      // text like unbroken lines.
      rows.push_back(present::encode_game_text(whole.substr(span.offset, span.length), utf8));
    }
    // There is always at least one row, so each line takes up space.
    return rows.empty() ? std::vector{std::string{words}} : rows;
  }

  void logo(const LogLine& line) const {
    if (!line.logo_side) return;
    const CanvasPoint at = place(ui::hud::log_left, line.y);
    const i32 side = line.logo_side * scale;
    // If the mark is recorded for the high resolution HUD, the small logo isn't painted as well.
    if (record_match_sender_mark(runtime, line.entry->player_byte, {at.x, at.y, side, side})) return;
    if (const auto picture = player_logo_frame(runtime, line.entry->player_byte))
      ui::frontend_renderer::blit_stretched(paint_target(runtime), *picture, at.x, at.y, side, side,
                                            hud_look(runtime).palette);
  }
  void dark_boxes(const LogLine& line) const {
    i32 y = line.y;
    for (const std::string& row : rows(line)) {
      // Pixels are rounded up to whole units so the box isn't narrower than its text: 101 pixels
      // at scale 2 give 51 units.
      const i32 width = (ui::frontend_renderer::scaled_text_width(text(row)) + scale - 1) / scale;
      const auto box = ui::hud::chat_backdrop_rect(line.x != ui::hud::log_left, y, width, row_height);
      const CanvasPoint from = place(box.x, box.y), to = place(box.x + box.w, box.y + box.h);
      // The fill includes its far edges, hence 1 less than the point where the box ends.
      fill_target_rect(runtime, {from.x, from.y, to.x - 1, to.y - 1}, game_colour(0));
      y += row_height;
    }
  }
  void line(const LogLine& line) const {
    logo(line);
    i32 y = line.y;
    for (const std::string& row : rows(line)) {
      ScaledText words = text(row);
      // The font of the panels has colours of its own.
      if (&font == &message_font(runtime))
        words.ink = hud_rgb(runtime, line.current ? hud_colour::good : hud_colour::plain);
      const CanvasPoint at = place(line.x, y);
      draw_target_text(runtime, words, at.x, at.y);
      y += row_height;
    }
  }
};

CanvasPoint log_corner(Runtime& runtime) {
  // The log moves down when the clock line reaches below its usual top.
  return overlay_point(runtime, ui::hud::log_left, std::max(ui::hud::log_top, clock_line_end(runtime)));
}

i32 message_row_height(Runtime& runtime) {
  // The size is a percentage, and adding 50 rounds to the nearest unit: a font 15 high at 110
  // percent gives 1700 / 100 = 17.
  return (message_font(runtime).height * present::game_text_size() + 50) / 100;
}

// Those that end above the console's clock, or with the battlefield.
i32 message_log_most_rows(Runtime& runtime, const LogPaint& paint) {
  const auto area = overlay_area_on_picture(runtime);
  const auto clock = console_clock_pen_row(runtime);
  // One unit is left free above the clock.
  const i32 end = clock ? *clock - paint.scale : area.y + area.height;
  // With 300 pixels of room and rows of 14 units at scale 2, 300 / 28 gives 10 rows. The inner
  // limit prevents a division by zero, the outer one leaves a row even without room.
  return std::max(1, (end - paint.corner.y) / std::max(1, paint.row_height * paint.scale));
}

// The lines travel with the paint they were laid out for, since other measures could break them
// differently.
struct ShownLog {
  LogPaint paint;
  std::vector<LogLine> lines;
};

std::optional<ShownLog> shown_log(Runtime& runtime) {
  if (!runtime.match || hud_page(runtime).side.empty()) return {};
  const present::GameTextSettings settings = present::game_text_settings();
  const auto area = overlay_area_on_picture(runtime);
  const formats::fnt::Font& panel_font = hud_page(runtime).resources.font;
  // The values follow the order of LogPaint's fields. Several neighbours are plain i32, so a
  // changed order would compile and mix them up.
  const LogPaint paint{runtime,
                       panel_font.height != 0 ? panel_font : message_font(runtime),
                       hud_text_scale(runtime),
                       present::game_text_size(),
                       message_row_height(runtime),
                       log_corner(runtime),
                       area.x + area.width,
                       kill_board_on_picture(runtime),
                       chat_backdrop_shown(runtime) || (settings.style.modern && settings.style.background)};
  // Outside the modern style the layout gets neither a number of rows nor a way to count them.
  ui::hud::LogRoom room{.row_height = paint.row_height, .most_rows = 0, .rows_of = {}};
  if (settings.style.modern) {
    room.most_rows = message_log_most_rows(runtime, paint);
    // Refers to the local paint, so the layout has to be finished before this function returns, as
    // it is below.
    room.rows_of = [&](const LogLine& line) { return static_cast<i32>(paint.rows(line).size()); };
  }
  return ShownLog{paint, ui::hud::lay_out_message_log(*runtime.view, room)};
}

}  // namespace

void draw_match_message_log(Runtime& runtime) {
  const auto shown = shown_log(runtime);
  if (!shown) return;
  // Boxes reach into the rows beside them, so they all come first.
  for (const LogLine& line : shown->lines)
    if (shown->paint.backdrop) shown->paint.dark_boxes(line);
  for (const LogLine& line : shown->lines) shown->paint.line(line);
}

ui::display_layout::Rect message_log_rect(Runtime& runtime, i32 rows) {
  const auto area = overlay_area(runtime), on_picture = overlay_area_on_picture(runtime);
  const CanvasPoint corner = log_corner(runtime);
  // The corner is known on the picture; its distance from the picture's area is carried over to
  // the other overlay area.
  const i32 x = corner.x - on_picture.x, y = corner.y - on_picture.y;
  const i32 height = rows * battlefield_text_scale(runtime.layout) * message_row_height(runtime);
  // The height ends with the area: at y = 30 in an area 400 high, 340 fits as it is and 680 is cut
  // to 370. A corner below the area gives 0, not a negative height.
  return {area.x + x, area.y + y, area.width - x, std::min(height, std::max(0, area.height - y))};
}

}  // namespace zq::app
