#include "app/match/battle-panels/message-log.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "app/core/runtime/runtime.h"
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
#include "ui/display-layout/bar-growth.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using ui::frontend_renderer::ScaledText;
using ui::hud::LogLine;

struct LogPaint {
  Runtime& runtime;
  const formats::fnt::Font& font;
  i32 scale, text_size, row_height;
  CanvasPoint corner;  // of the log on the target
  i32 right;           // where rows are broken
  bool backdrop;
  bool beside_panel;

  CanvasPoint place(i32 x, i32 y) const {
    return {corner.x + (x - ui::hud::log_left) * scale, corner.y + (y - ui::hud::log_top) * scale};
  }
  ScaledText text(std::string_view words) const {
    return {.font = font, .text = words, .scale = scale, .styled = !backdrop, .most_percent = text_size};
  }

  std::vector<std::string> broken(std::string_view words, i32 width) const {
    std::vector<std::string> rows(1);
    while (!words.empty()) {
      const std::string_view word = words.substr(0, words.find(' ', 1));  // with the blank before it
      words.remove_prefix(word.size());
      const std::string longer = rows.back() + std::string{word};
      if (rows.back().empty() || ui::frontend_renderer::scaled_text_width(text(longer)) <= width)
        rows.back() = longer;
      else
        rows.emplace_back(word.substr(1));
    }
    return rows;
  }

  // Lines in outline fonts are broken where the battlefield ends; those of the game's own font only beside a panel.
  std::vector<std::string> rows(std::string_view words, i32 x) const {
    std::vector<std::string> rows;
    if (beside_panel && !present::game_text_settings().style.modern) return broken(words, right - place(x, 0).x);
    if (!ui::frontend_renderer::needs_text_runs(words, true)) return {std::string{words}};
    const auto runs =
        ui::frontend_renderer::split_game_text(words, ui::frontend_renderer::fnt_font_characters(font), true);
    if (runs.size() != 1 || !runs.front().modern) return {std::string{words}};
    const std::string& whole = runs.front().text;
    for (const auto& span :
         present::modern_text_rows(whole, ui::frontend_renderer::fnt_font_face(font), scale,
                                   std::min(runs.front().size_percent, text_size), right - place(x, 0).x)) {
      const bool utf8 = present::game_text_settings().utf8;
      rows.push_back(present::encode_game_text(whole.substr(span.offset, span.length), utf8));
    }
    return rows.empty() ? std::vector{std::string{words}} : rows;
  }

  void logo(const LogLine& line) const {
    if (!line.logo_side) return;
    const CanvasPoint at = place(ui::hud::log_left, line.y);
    const i32 side = line.logo_side * scale;
    if (record_match_sender_mark(runtime, line.entry->player_byte, {at.x, at.y, side, side})) return;
    if (const auto picture = player_logo_frame(runtime, line.entry->player_byte))
      ui::frontend_renderer::blit_stretched(paint_target(runtime), *picture, at.x, at.y, side, side,
                                            hud_look(runtime).palette);
  }
  void dark_boxes(const LogLine& line) const {
    i32 y = line.y;
    for (const std::string& row : rows(line.entry->text, line.x)) {
      const i32 width = (ui::frontend_renderer::scaled_text_width(text(row)) + scale - 1) / scale;
      const auto box = ui::hud::chat_backdrop_rect(line.x != ui::hud::log_left, y, width, row_height);
      const CanvasPoint from = place(box.x, box.y), to = place(box.x + box.w, box.y + box.h);
      fill_target_rect(runtime, {from.x, from.y, to.x - 1, to.y - 1}, game_colour(0));
      y += row_height;
    }
  }
  void line(const LogLine& line) const {
    logo(line);
    i32 y = line.y;
    for (const std::string& row : rows(line.entry->text, line.x)) {
      ScaledText words = text(row);
      if (line.current) words.ink = hud_rgb(runtime, hud_colour::good);
      const CanvasPoint at = place(line.x, y);
      draw_target_text(runtime, words, at.x, at.y);
      y += row_height;
    }
  }
};

CanvasPoint log_corner(Runtime& runtime) {
  return overlay_point(runtime, ui::hud::log_left, std::max(ui::hud::log_top, clock_line_end(runtime)));
}

// What large texts may take: a quarter of the view, also of what lies below a phone's controls. In a small window a
// long line of the chat, the answer to it and a report still have room in the usual size.
i32 large_log_height(Runtime& runtime) {
  constexpr i32 least_rows = 6;
  return std::max(battlefield_size(runtime.layout).height / 4,
                  least_rows * message_font(runtime).height * battlefield_text_scale(runtime.layout));
}

// In percent. Messages lie over the battlefield: they grow with the bars and no further, or a few would hide a base.
// On a phone, whose bars keep their size, they grow as long as the log has room for a long one.
i32 message_text_size(Runtime& runtime) {
  constexpr f64 least = 1.25;  // where the window has no room for larger bars
  const auto& layout = runtime.layout;
  i32 most = static_cast<i32>(std::lround(100 * std::max(layout.scale / panel_scale(layout), least)));
  if (layout.placed) {
    const i32 row = ui::hud::highest_message_row(overlay_area(runtime).width, overlay_area(runtime).height / 4);
    most = std::max(100 * row / (message_font(runtime).height * battlefield_text_scale(layout)), 100);
  }
  return std::min(present::game_text_size(), most);
}

i32 message_row_height(Runtime& runtime, i32 text_size) {
  return (message_font(runtime).height * text_size + 50) / 100;
}

// Where the panel of the allies' stores begins, unless it was moved over the log itself.
std::optional<i32> panel_beside_log(Runtime& runtime) {
  constexpr i32 least_width = 160, gap = 4;
  const auto left = resource_panel_left(runtime);
  const i32 scale = hud_text_scale(runtime);
  if (!left || *left < log_corner(runtime).x + least_width * scale) return {};
  return *left - gap * scale;
}

// Those that end above the console's clock. At the usual text size the log has all the lines that the player has asked
// for; larger texts give way.
i32 message_log_most_rows(Runtime& runtime, const LogPaint& paint) {
  const auto area = overlay_area_on_picture(runtime);
  const auto clock = console_clock_pen_row(runtime);
  const i32 row = std::max(1, paint.row_height * paint.scale);
  const bool large = runtime.layout.placed || message_text_size(runtime) > 100;
  const i32 height = large ? large_log_height(runtime) : runtime.view->line_capacity * row;
  const i32 end = std::min(clock ? *clock - paint.scale : area.y + area.height, paint.corner.y + height);
  return std::max(1, (end - paint.corner.y) / row);
}

struct ShownLog {
  LogPaint paint;
  ui::hud::MessageLog log;
};

ShownLog log_with(Runtime& runtime, i32 text_size) {
  const present::GameTextSettings settings = present::game_text_settings();
  const auto area = overlay_area_on_picture(runtime);
  const auto panel = panel_beside_log(runtime);
  const LogPaint paint{runtime,
                       hud_page(runtime).resources.font,
                       hud_text_scale(runtime),
                       text_size,
                       message_row_height(runtime, text_size),
                       log_corner(runtime),
                       panel.value_or(area.x + area.width),
                       chat_backdrop_shown(runtime) || (settings.style.modern && settings.style.background),
                       panel.has_value()};
  ui::hud::LogRoom room{.row_height = paint.row_height, .most_rows = 0, .rows_of = {}};
  room.most_rows = settings.style.modern ? message_log_most_rows(runtime, paint) : runtime.view->line_capacity;
  if (settings.style.modern || panel) {
    room.rows_of = [&](const char* text, i32 x) { return static_cast<i32>(paint.rows(text, x).size()); };
  }
  return {paint, ui::hud::lay_out_message_log(*runtime.view, room)};
}

// Texts are as large as the player wants them, but for a long line of the chat that has no room then.
std::optional<ShownLog> shown_log(Runtime& runtime) {
  if (!runtime.match || hud_page(runtime).side.empty()) return {};
  i32 size = message_text_size(runtime);
  for (;;) {
    ShownLog shown = log_with(runtime, size);
    if (!shown.log.crowded || size <= 100) return shown;
    size = std::max(size * 9 / 10, 100);
  }
}

}  // namespace

void draw_match_message_log(Runtime& runtime) {
  const auto shown = shown_log(runtime);
  if (!shown) return;
  // Boxes reach into the rows beside them, so they all come first.
  for (const LogLine& line : shown->log.lines)
    if (shown->paint.backdrop) shown->paint.dark_boxes(line);
  for (const LogLine& line : shown->log.lines) shown->paint.line(line);
}

MessageEntry* message_at(Runtime& runtime, f32 x, f32 y, f32 reach) {
  paint_on(runtime, PaintLayer::canvas);  // it is measured as it is drawn
  const auto shown = shown_log(runtime);
  if (!shown) return nullptr;
  const auto area = overlay_area(runtime), on_picture = overlay_area_on_picture(runtime);
  const f32 column = x - static_cast<f32>(area.x - on_picture.x), row = y - static_cast<f32>(area.y - on_picture.y);
  const LogLine* nearest = nullptr;
  for (const LogLine& line : shown->log.lines) {
    const CanvasPoint corner = shown->paint.place(line.x, line.y);
    i32 width = 0;
    for (const std::string& words : shown->paint.rows(line.entry->text, line.x))
      width = std::max(width, ui::frontend_renderer::scaled_text_width(shown->paint.text(words)));
    const f32 left = static_cast<f32>(corner.x), top = static_cast<f32>(corner.y);
    const f32 height = static_cast<f32>(line.rows * shown->paint.row_height * shown->paint.scale);
    const f32 distance = std::max({top - row, row - top - height, 0.0f});
    if (column < left || column >= left + static_cast<f32>(width) || distance > reach) continue;
    nearest = &line;
    reach = distance;
  }
  MessageEntry* messages = runtime.view->messages;
  return nearest ? &messages[nearest->entry - messages] : nullptr;
}

ui::display_layout::Rect message_log_rect(Runtime& runtime, i32 rows) {
  const auto area = overlay_area(runtime), on_picture = overlay_area_on_picture(runtime);
  const CanvasPoint corner = log_corner(runtime);
  const i32 x = corner.x - on_picture.x, y = corner.y - on_picture.y;
  const i32 height =
      rows * battlefield_text_scale(runtime.layout) * message_row_height(runtime, message_text_size(runtime));
  return {area.x + x, area.y + y, area.width - x, std::min(height, std::max(0, area.height - y))};
}

}  // namespace zq::app
