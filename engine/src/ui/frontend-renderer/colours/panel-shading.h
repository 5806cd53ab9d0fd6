// Panel shading: darkens what lies below a panel in the colours that the game itself would use.
#pragma once

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

// Nothing without a whole shade table. Pixels of exactly the `key` colour stay; null for none.
void shade_panel_below(Surface& surface, const Rect32& rect, const PaletteBytes& palette, std::span<const u8> shade,
                       const u8* key = nullptr);
void darken_picture(Surface& picture);  // one of a pack, which has more colours than a palette

}  // namespace zq::ui::frontend_renderer
