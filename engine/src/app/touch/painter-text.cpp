/*
 * Measures and paints single lines of text, with one shared style so that widths match what is
 * drawn.
 */
#include "app/touch/painter-text.h"

#include <algorithm>

namespace zq::app::touch_paint {
namespace {

platform::text_font::Style style_of(i32 size, bool bold) {
  using platform::text_font::Weight;
  // Sizes are kept within the font's range: 0 becomes 1.
  return {std::clamp(size, 1, platform::text_font::max_pixel_size), bold ? Weight::bold : Weight::regular, true, 0};
}

}  // namespace

i32 text_width(FontStack& fonts, std::string_view text, i32 size, bool bold) {
  const auto glyphs = fonts.layout(text, style_of(size, bold));
  // The last glyph's right edge: x 40 and width 9 give 49.
  return glyphs && !glyphs->empty() ? glyphs->back().x + glyphs->back().width : 0;
}

LineMetrics line_metrics(FontStack& fonts, i32 size, bool bold) {
  return fonts.metrics(style_of(size, bold)).value_or(LineMetrics{});
}

void paint_text(Painter& painter, FontStack& fonts, std::string_view text, i32 size, bool bold, i32 x, i32 baseline,
                Rgba colour) {
  if (const auto line = fonts.draw(text, style_of(size, bold))) {
    // The picture's top is the baseline less the ascent: 30 and 12 give 18.
    painter.draw_coverage(line->pixels, line->width, line->height, x - line->origin, baseline - line->ascent, colour);
  }
}

}  // namespace zq::app::touch_paint
