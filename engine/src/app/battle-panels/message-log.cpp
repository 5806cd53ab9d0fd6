/*
 * Draws the message log of the running match onto the paint target. One LogPaint gathers font,
 * scale, corner and target size for a single draw. The layout decides which lines appear and
 * where, and with modern text it asks back how many rows a message takes. That answer comes from
 * the same rows function that later splits the message for drawing, so the space reserved and the
 * rows drawn agree.
 */
#include "app/battle-panels/message-log.h"

#include <algorithm>
#include <string>

#include "app/hud/hud-pages.h"
#include "app/hud/hud-paint.h"
#include "app/hud/side-hud.h"
#include "app/runtime/runtime.h"
#include "app/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/message-log.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using present::TextRun;
using ui::frontend_renderer::ScaledText;
using ui::hud::LogLine;

// Holds the runtime and the font by reference, so it must not outlive the draw that made it.
struct LogPaint {
  Runtime& runtime;
  const formats::fnt::Font& font;
  i32 scale, row_height;
  CanvasPoint corner;  // of the log on the target
  i32 width, height;   // of the target
  bool backdrop;

  // Log positions are unscaled, so only the distance from the log's corner is multiplied. Other
  // members keep to unscaled units until they call this.
  CanvasPoint place(i32 x, i32 y) const {
    return {corner.x + (x - ui::hud::log_left) * scale, corner.y + (y - ui::hud::log_top) * scale};
  }
  ScaledText text(std::string_view words) const {
    return {.font = font, .text = words, .scale = scale, .styled = !backdrop, .keeps_font_size = false};
  }

  // Lines in outline fonts are broken where the battlefield ends; those of the game's own font are not.
  std::vector<std::string> rows(std::string_view words, i32 x) const {
    std::vector<std::string> rows;
    if (!ui::frontend_renderer::needs_text_runs(words, true)) return {std::string{words}};
    const auto runs =
        ui::frontend_renderer::split_game_text(words, ui::frontend_renderer::fnt_font_characters(font), true);
    // Text that falls into several runs, or into the game's own font, stays in one row.
    if (runs.size() != 1 || !runs.front().modern) return {std::string{words}};
    const std::string& whole = runs.front().text;
    // The room for a row is what remains from its first pixel to the right edge of the target.
    for (const auto& span : present::modern_text_rows(whole, ui::frontend_renderer::fnt_font_face(font), scale,
                                                      runs.front().size_percent, width - place(x, 0).x)) {
      const bool utf8 = present::game_text_settings().utf8;
      rows.push_back(present::encode_game_text(whole.substr(span.offset, span.length), utf8));
    }
    // A message always takes at least one row, even when breaking it yields none.
    return rows.empty() ? std::vector{std::string{words}} : rows;
  }

  void logo(const LogLine& line) const {
    if (!line.logo_side) return;
    const CanvasPoint at = place(ui::hud::log_left, line.y);
    const i32 side = line.logo_side * scale;
    // Without a picture for the player the logo's place stays blank, and the text keeps its
    // position.
    if (const auto picture = player_logo(runtime, line.entry->player_byte))
      ui::frontend_renderer::blit_stretched(paint_target(runtime), *picture, at.x, at.y, side, side,
                                            hud_look(runtime).palette);
  }
  // Reaches 4 units past the text on both sides and 1 above and below. Text 100 pixels wide at x
  // 50 and scale 2 gets a box from 42 to 158. It has to be painted before the words it lies under.
  void dark_box(const ScaledText& words, const CanvasPoint& at) const {
    constexpr i32 beside = 4, above = 1;
    const i32 right = at.x + ui::frontend_renderer::scaled_text_width(words) + beside * scale;
    fill_target_rect(runtime, {at.x - beside * scale, at.y - above * scale, right, at.y + (row_height + above) * scale},
                     hud_colour::dark);
  }
  void line(const LogLine& line) const {
    logo(line);
    i32 y = line.y;
    for (const std::string& row : rows(line.entry->text, line.x)) {
      ScaledText words = text(row);
      if (line.current) words.ink = hud_rgb(runtime, hud_colour::good);
      const CanvasPoint at = place(line.x, y);
      if (backdrop) dark_box(words, at);
      draw_target_text(runtime, words, at.x, at.y);
      // Further rows start at the same x, one unscaled row height lower, because place applies the
      // scale.
      y += row_height;
    }
  }
};

}  // namespace

void draw_match_message_log(Runtime& runtime) {
  const HudPage& page = hud_page(runtime);
  if (!runtime.match || page.file.empty()) return;
  const present::GameTextSettings settings = present::game_text_settings();
  const auto& rules = ui_rules(runtime).text_rendering;
  const auto& target = paint_target(runtime);
  const i32 percent = present::game_text_size();
  // The rows are as high as the message font asks, but never so low that the letters touch.
  const i32 row = std::max<i32>(message_font(runtime).height, formats::fnt::line_height(page.resources.font));
  // The values follow the order of LogPaint's fields. The row height is rounded to the nearest
  // unit: 11 at 150 percent gives (1650 + 50) / 100 = 17.
  const LogPaint paint{runtime,
                       page.resources.font,
                       hud_text_scale(runtime),
                       (row * percent + 50) / 100,
                       hud_canvas(runtime, ui::hud::log_left, ui::hud::log_top),
                       static_cast<i32>(target.width),
                       static_cast<i32>(target.height),
                       (rules.on && rules.chat_backdrop) || (settings.style.modern && settings.style.background)};
  ui::hud::LogRoom room{.row_height = paint.row_height, .most_rows = 0, .rows_of = {}};
  if (settings.style.modern) {
    // Counts the rows between the log's corner and the bottom of the target: 1040 pixels with rows
    // of 17 at scale 2 give 30. The inner limit prevents a division by zero, and the outer one
    // leaves room for one row.
    room.most_rows = std::max(1, (paint.height - paint.corner.y) / std::max(1, paint.row_height * paint.scale));
    room.rows_of = [&](const char* text, i32 x) { return static_cast<i32>(paint.rows(text, x).size()); };
  }
  for (const LogLine& line : ui::hud::lay_out_message_log(runtime.match->world, room)) paint.line(line);
}

}  // namespace zq::app
