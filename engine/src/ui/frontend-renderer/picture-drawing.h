// Picture drawing: sprites, boxes and texts of the game's fonts on a picture of red, green and blue.
#pragma once

#include <array>
#include <span>
#include <string_view>

#include "base/geometry.h"
#include "formats/fnt.h"
#include "formats/pictures/gaf.h"
#include "present/world/viewport.h"
#include "ui/display-layout/match-layout.h"

namespace zq::ui::frontend_renderer {

using present::world_renderer::Surface;
using PaletteBytes = std::array<u8, 1024>;
using ColourRow = std::span<const u8>;  // replaces indices by others; empty for none

// The first index of exactly this colour, else 0.
u8 exact_index(const PaletteBytes& palette, const u8* colour);
// By the sum of squares; the first of equals.
u8 nearest_index(const PaletteBytes& palette, const u8* colour);

void put_pixel(Surface& surface, i32 x, i32 y, const u8* colour);
Rect32 clip_to(const Surface& surface, Rect32 rect);
void fill(Surface& surface, const Rect32& rect, const u8* colour);

// The upper left corner goes to (x, y), wherever the sprite's origin is.
void blit(Surface& surface, const formats::gaf::RenderedFrame& frame, i32 x, i32 y, const PaletteBytes& palette,
          ColourRow remap = {});
void blit_stretched(Surface& surface, const formats::gaf::RenderedFrame& frame, i32 x, i32 y, i32 width, i32 height,
                    const PaletteBytes& palette, ColourRow remap = {});

// Nearest pixels; what leaves either picture is cut.
void stretch(Surface& out, const display_layout::Rect& target, const Surface& from, const display_layout::Rect& source);

// Without a character that would only partly fit before the clip's right edge.
void draw_clipped_text(Surface& surface, const formats::fnt::Font& font, std::string_view text, i32 x, i32 y,
                       const Rect32& clip, const PaletteBytes& palette, ColourRow remap = {},
                       bool prefer_modern = false);

}  // namespace zq::ui::frontend_renderer
