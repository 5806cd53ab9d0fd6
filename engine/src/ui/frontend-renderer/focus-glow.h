// Focus glow and shade: pixels that are lit or darkened by the tables of the game's palette.
#pragma once

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

// The first index of exactly this colour, else 0.
u8 exact_index(const PaletteBytes& palette, const u8* colour);
u8 nearest_index(const PaletteBytes& palette, const u8* colour);

// Six rings around a gadget, each fainter than the one inside it; nothing outside `panel`.
void draw_focus_glow(Surface& surface, const Rect32& gadget, const Rect32& panel, const PaletteBytes& palette,
                     std::span<const u8> light);

// As what can't be pressed now. Nothing without a whole shade table.
void shade(Surface& surface, const Rect32& rect, const PaletteBytes& palette, std::span<const u8> table);

}  // namespace zq::ui::frontend_renderer
