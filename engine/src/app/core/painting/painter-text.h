// Text on a painted picture.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/core/painting/painter.h"
#include "platform/graphics/text-font.h"

namespace zq::app::touch_paint {

using platform::text_font::FontStack;
using platform::text_font::LineMetrics;

// Sizes are kept between 1 and 256 pixels.
i32 text_width(FontStack& fonts, std::string_view text, i32 size, bool bold);
LineMetrics line_metrics(FontStack& fonts, i32 size, bool bold);

// Cut to `room` pixels, with an ellipsis; empty where not even that fits.
std::string fit_text(FontStack& fonts, std::string_view text, i32 size, bool bold, i32 room);
// Broken at blanks. A word that is wider than `room` is cut.
std::vector<std::string> wrap_text(FontStack& fonts, std::string_view text, i32 size, bool bold, i32 room);

// `x` and `baseline`: where the text starts. What the fonts can't show is left out.
void paint_text(Painter& painter, FontStack& fonts, std::string_view text, i32 size, bool bold, i32 x, i32 baseline,
                Rgba colour);

// A caption in bold capitals, cut to `room`, their middle at `centre`. Nothing without fonts.
void paint_centred(Painter& painter, FontStack* fonts, std::string_view text, i32 size, Spot centre, f32 room,
                   Rgba colour);
inline constexpr f32 capital_height = 0.73f;  // of a text's size

}  // namespace zq::app::touch_paint
