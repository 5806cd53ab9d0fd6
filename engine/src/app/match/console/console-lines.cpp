/*
 * Draws the game clock and the debug status line over the battlefield, each only while its option
 * or flag is on. The clock's row is worked out by a function of its own, which gives nothing when
 * there is no text or no font, and the drawing relies on that answer. The status line is placed in
 * the measures of the classic screen and carried over to the canvas.
 */
#include "app/match/console/console-lines.h"

#include <algorithm>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/screens/frontend/frontend-services.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/game-time.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

void write(Runtime& runtime, const formats::fnt::Font& font, std::string_view text, CanvasPoint at) {
  draw_target_text(
      runtime,
      {.font = font, .text = text, .scale = hud_text_scale(runtime), .ink = hud_rgb(runtime, hud_colour::plain)}, at.x,
      at.y);
}

// Empty while none shows.
std::string clock_text(Runtime& runtime) {
  if (!runtime.match || !(runtime.match->world.game_options & game_option::clock_shown)) return {};
  return ui::hud::format_game_time(runtime.match->world, translate_ui("Game Time"));
}

}  // namespace

const formats::fnt::Font* console_clock_font(Runtime& runtime) {
  if (!runtime.match) return nullptr;
  // Without room for message lines the label font is used, and that one may be null.
  return runtime.view->line_capacity != 0 ? &message_font(runtime) : match_label_font(runtime);
}

std::optional<i32> console_clock_pen_row(Runtime& runtime) {
  if (clock_text(runtime).empty()) return {};
  const formats::fnt::Font* font = console_clock_font(runtime);
  if (!font) return {};
  const auto area = overlay_area_on_picture(runtime);
  // The height at the text size in percent, rounded to the nearest row and at most 255: a font 11
  // high at 150 percent gives (1650 + 50) / 100 = 17.
  const i32 height = std::min((font->height * present::game_text_size() + 50) / 100, 255);
  // Two spare rows are added before scaling: a height of 17 at scale 2 puts the pen 38 rows above
  // the lower edge.
  return area.y + area.height - (height + 2) * battlefield_text_scale(runtime.layout);
}

static void draw_console_clock(Runtime& runtime) {
  const auto row = console_clock_pen_row(runtime);
  // A row is given only when there is a font, so the font can be dereferenced below without a
  // test.
  if (!row) return;
  const i32 scale = hud_text_scale(runtime);
  const std::string time = clock_text(runtime);
  const ui::frontend_renderer::ScaledText line{.font = *console_clock_font(runtime),
                                               .text = time,
                                               .scale = scale,
                                               .ink = hud_rgb(runtime, hud_colour::plain),
                                               .most_percent = present::game_text_size()};
  const auto area = overlay_area_on_picture(runtime);
  draw_target_text(runtime, line, area.x + 2 * scale, *row);
}

i32 debug_status_row(const formats::fnt::Font& font) {
  constexpr i32 below_top_bar = 32;  // which would hide the line of a small font
  // With a lift of 0, a font 10 high would come to 20 and is moved down to 32, while one 20 high
  // stays at 50.
  return std::max(3 * font.height - 10, below_top_bar + row_lift(font));
}

static void draw_debug_status_line(Runtime& runtime) {
  // Without a match the view isn't read, and the flags count as 0.
  const u16 flags = runtime.match ? runtime.view->match_flags : u16{0};
  if (!(flags & ui::console::debug_keys_on)) return;
  const formats::fnt::Font& font = message_font(runtime);
  const i32 rate =
      frame_rate_sample(runtime.console.make().frame_rate, static_cast<u32>(frame_clock_milliseconds(runtime)));
  const i32 row = debug_status_row(font);
  write(runtime, font, "FRATE: " + std::to_string(rate), hud_canvas(runtime, 131, row));
  write(runtime, font, "[Release]", hud_canvas(runtime, 188, row));
  write(runtime, font, flags & ui::console::info_words ? "MODE DEBUG INFO ON" : "MODE DEBUG INFO OFF",
        hud_canvas(runtime, 494, row));
}

void draw_console_lines(Runtime& runtime) {
  // The layer must be chosen before either line is drawn, since neither function chooses one
  // itself.
  paint_on(runtime, PaintLayer::canvas);
  draw_console_clock(runtime);
  draw_debug_status_line(runtime);
}

}  // namespace zq::app
