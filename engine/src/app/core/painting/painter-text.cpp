/*
 * Measures, cuts, wraps and paints text for a Painter. Size and weight become a font style in
 * style_of alone, so measuring and painting use the same one. The fonts deliver a coverage mask,
 * which draw_coverage lays on the canvas in the wanted colour.
 */
#include "app/core/painting/painter-text.h"

#include <algorithm>
#include <cmath>

#include "ui/game-files/sheet-text.h"

namespace zq::app::touch_paint {
namespace {

platform::text_font::Style style_of(i32 size, bool bold) {
  using platform::text_font::Weight;
  return {std::clamp(size, 1, platform::text_font::max_pixel_size), bold ? Weight::bold : Weight::regular, true, 0};
}

}  // namespace

i32 text_width(FontStack& fonts, std::string_view text, i32 size, bool bold) {
  const auto glyphs = fonts.layout(text, style_of(size, bold));
  // The right end of the last glyph; 0 when the layout fails or holds no glyphs.
  return glyphs && !glyphs->empty() ? glyphs->back().x + glyphs->back().width : 0;
}

LineMetrics line_metrics(FontStack& fonts, i32 size, bool bold) {
  return fonts.metrics(style_of(size, bold)).value_or(LineMetrics{});
}

std::string fit_text(FontStack& fonts, std::string_view text, i32 size, bool bold, i32 room) {
  ui::game_files::TextMeasure measure;
  measure.width = [&fonts](std::string_view part, i32 pixels, bool heavy) {
    return text_width(fonts, part, pixels, heavy);
  };
  return ui::game_files::SheetText{measure}.fit(text, size, bold, room);
}

std::vector<std::string> wrap_text(FontStack& fonts, std::string_view text, i32 size, bool bold, i32 room) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    const std::string word{text.substr(0, text.find(' '))};
    // The last word has no blank after it, so the min keeps the removal within the text.
    text.remove_prefix(std::min(text.size(), word.size() + 1));
    // Blanks in a row give empty words.
    if (word.empty()) continue;
    if (!lines.empty() && text_width(fonts, lines.back() + " " + word, size, bold) <= room) {
      lines.back() += " " + word;
    } else if (std::string cut = fit_text(fonts, word, size, bold, room); !cut.empty()) {
      // A word that fit_text cuts down to nothing adds no line.
      lines.push_back(std::move(cut));
    }
  }
  return lines;
}

void paint_text(Painter& painter, FontStack& fonts, std::string_view text, i32 size, bool bold, i32 x, i32 baseline,
                Rgba colour) {
  if (const auto line = fonts.draw(text, style_of(size, bold))) {
    // The mask's corner lies `origin` left of the start and `ascent` above the baseline.
    painter.draw_coverage(line->pixels, line->width, line->height, x - line->origin, baseline - line->ascent, colour);
  }
}

void paint_centred(Painter& painter, FontStack* fonts, std::string_view text, i32 size, Spot centre, f32 room,
                   Rgba colour) {
  if (!fonts || !(room > 0)) return;
  const std::string cut = fit_text(*fonts, text, size, true, trunc_i32(room));
  const f32 x = centre.x - static_cast<f32>(text_width(*fonts, cut, size, true)) / 2;
  // Half a capital's height below the centre: 7.3 pixels at size 20.
  const f32 baseline = centre.y + capital_height * static_cast<f32>(size) / 2;
  paint_text(painter, *fonts, cut, size, true, trunc_i32(std::round(x)), trunc_i32(std::round(baseline)), colour);
}

}  // namespace zq::app::touch_paint
