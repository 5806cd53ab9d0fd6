// Glyphs of the full-window sheets, drawn as strokes so that they are sharp at every size.
#pragma once

#include "app/core/painting/painter.h"
#include "ui/game-files/sheet-layout.h"

namespace zq::app {

// In the middle of the area, as large as it allows. The program's mark is a picture, not a glyph.
void paint_game_files_glyph(touch_paint::Painter& painter, ui::game_files::Glyph glyph, const touch_paint::Area& area,
                            touch_paint::Rgba colour);

}  // namespace zq::app
