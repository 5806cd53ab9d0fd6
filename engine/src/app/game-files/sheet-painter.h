// Sheet painter: the picture of a full-window sheet, from the list of things that it shows.
#pragma once

#include "app/touch/painter-text.h"
#include "ui/game-files/sheet-layout.h"

namespace zq::app {

// Paints the whole canvas. Without fonts there is no text.
void paint_sheet(touch_paint::Canvas& canvas, const ui::game_files::Layout& layout, touch_paint::FontStack* fonts);

// For laying sheets out; the fonts must outlive it. Without fonts the layout estimates.
ui::game_files::TextMeasure sheet_measure(touch_paint::FontStack* fonts);

}  // namespace zq::app
