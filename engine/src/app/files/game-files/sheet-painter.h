// Sheet painter: the picture of a full-window sheet, from the list of things that it shows.
#pragma once

#include "app/core/painting/painter-text.h"
#include "ui/game-files/sheet-layout.h"

namespace zq::app {

inline constexpr touch_paint::Rgba sheet_background{27, 30, 25, 255};

// Paints the whole canvas. Without fonts there is no text.
void paint_game_files(touch_paint::Canvas& canvas, const ui::game_files::Layout& layout, touch_paint::FontStack* fonts);

// For laying sheets out; the fonts must outlive it. Without fonts the layout estimates.
ui::game_files::TextMeasure game_files_measure(touch_paint::FontStack* fonts);

}  // namespace zq::app
