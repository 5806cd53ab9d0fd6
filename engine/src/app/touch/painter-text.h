// Text on a painted picture.
#pragma once

#include <string>
#include <string_view>

#include "app/touch/painter.h"
#include "platform/text-font.h"

namespace zq::app::touch_paint {

using platform::text_font::FontStack;
using platform::text_font::LineMetrics;

// Sizes are kept between 1 and 256 pixels.
i32 text_width(FontStack& fonts, std::string_view text, i32 size, bool bold);
LineMetrics line_metrics(FontStack& fonts, i32 size, bool bold);

// `x` and `baseline`: where the text starts. What the fonts can't show is left out.
void paint_text(Painter& painter, FontStack& fonts, std::string_view text, i32 size, bool bold, i32 x, i32 baseline,
                Rgba colour);

}  // namespace zq::app::touch_paint
