/*
 * Replaces pixels by shaded palette colours: the nearest index of a pixel goes through row 8 of a
 * table of 32 rows, and the colour of the resulting index is written back. `recolour_text` gets
 * the same mapping for text in the area. Pictures are instead blended with black, without a
 * palette.
 */
#include "ui/frontend-renderer/colours/panel-shading.h"

#include <algorithm>

#include "ui/frontend-renderer/colours/palette-index.h"
#include "ui/frontend-renderer/placement-drawing.h"
#include "ui/frontend-renderer/text/text-recolouring.h"

namespace zq::ui::frontend_renderer {
namespace {

constexpr std::size_t table_bytes = 32 * 256, shade_row = 8;

struct Shading {
  PaletteIndex& index;
  std::span<const u8> row;
  const u8* key;

  // Rgb is read and written as three consecutive bytes from `red` on, so its members have to stay
  // in that order without gaps.
  Rgb operator()(const u8* pixel) const {
    const bool kept = key && std::equal(pixel, pixel + 3, key);
    return rgb_of(kept ? pixel : index.colour(row[index(pixel)]));
  }
};

}  // namespace

void shade_panel_below(Surface& surface, const Rect32& rect, const PaletteBytes& palette, std::span<const u8> shade,
                       const u8* key) {
  const Rect32 area = clip_to(surface, rect);
  const std::size_t pixels = std::size_t{surface.width} * surface.height;
  if (shade.size() != table_bytes || surface.pixels.size() != pixels * 3) return;
  // clip_to returns an inverted rectangle when nothing is left, so stop before the text is
  // recoloured.
  if (area.right < area.left || area.bottom < area.top) return;
  thread_local PaletteIndex index;
  index.use(palette);
  const Shading shading{index, shade.subspan(shade_row * 256, 256), key};
  recolour_text(surface, area, [&shading](Rgb colour) { return shading(&colour.red); });
  for (i32 y = area.top; y <= area.bottom; ++y) {
    u8* row = &surface.pixels[static_cast<std::size_t>(y) * surface.width * 3];
    for (i32 x = area.left; x <= area.right; ++x) {
      const Rgb shaded = shading(row + x * 3);
      std::copy_n(&shaded.red, 3, row + x * 3);
    }
  }
}

void darken_picture(Surface& picture) {
  constexpr u8 strength = 96;
  const SourceRect all{0, 0, static_cast<i32>(picture.width), static_cast<i32>(picture.height)};
  blend_source_rect(picture, as_it_is, all, {0, 0, 0}, strength);
}

}  // namespace zq::ui::frontend_renderer
