/*
 * Brightens the outlines that focus_rings lays around a gadget by sending the nearest palette
 * index of a pixel through the ring's row of the light table. That table needs at least 32 rows of
 * 256 bytes, since the innermost ring reads row 31.
 */
#include "ui/frontend-renderer/focus-glow.h"

#include "ui/frontend-renderer/gadget-shapes.h"

namespace zq::ui::frontend_renderer {
namespace {

u8* pixel_at(Surface& surface, i32 x, i32 y) {
  return &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<u32>(x)) * 3];
}

}  // namespace

void draw_focus_glow(Surface& surface, const Rect32& gadget, const Rect32& panel, const PaletteBytes& palette,
                     std::span<const u8> light) {
  const Rect32 area = clip_to(surface, panel);
  for (const FocusRing& ring : focus_rings(gadget)) {
    const Rect32& r = ring.rect;
    const auto row = light.subspan(static_cast<std::size_t>(ring.level) * 256, 256);
    const auto brighten = [&](i32 x, i32 y) {
      // pixel_at checks no bounds, so this test also keeps the reads inside the surface.
      if (x < area.left || x > area.right || y < area.top || y > area.bottom) return;
      const u8 index =
          nearest_index(palette, pixel_at(surface, x, y));  // the edges of outline letters are in no palette
      // An index that the row maps to itself leaves the pixel alone, so a colour outside the
      // palette isn't rounded to its neighbour.
      if (row[index] != index) put_pixel(surface, x, y, &palette[row[index] * std::size_t{4}]);
    };
    for (i32 x = r.left; x <= r.right; ++x) brighten(x, r.top), brighten(x, r.bottom);
    for (i32 y = r.top; y <= r.bottom; ++y) brighten(r.left, y), brighten(r.right, y);
  }
}

}  // namespace zq::ui::frontend_renderer
