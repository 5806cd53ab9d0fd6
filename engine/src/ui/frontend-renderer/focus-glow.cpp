#include "ui/frontend-renderer/focus-glow.h"

#include <algorithm>
#include <array>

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
      if (x < area.left || x > area.right || y < area.top || y > area.bottom) return;
      const u8 index =
          nearest_index(palette, pixel_at(surface, x, y));  // the edges of outline letters are in no palette
      if (row[index] != index) put_pixel(surface, x, y, &palette[row[index] * std::size_t{4}]);
    };
    for (i32 x = r.left; x <= r.right; ++x) brighten(x, r.top), brighten(x, r.bottom);
    for (i32 y = r.top; y <= r.bottom; ++y) brighten(r.left, y), brighten(r.right, y);
  }
}

void draw_even_ring(const LargePicture& picture, const Rect32& inside, i32 thickness) {
  const auto at = [&](i32 x, i32 y) {
    return &picture.pixels[static_cast<std::size_t>((y * picture.width + x) * picture.channels)];
  };
  const i32 left = std::max(inside.left - thickness, 0), top = std::max(inside.top - thickness, 0),
            right = std::min(inside.right + thickness, picture.width - 1),
            bottom = std::min(inside.bottom + thickness, picture.height - 1), middle = (left + right) / 2;
  if (inside.top < 1 || inside.top > bottom || middle < 0 || middle > right) return;
  std::array<u8, 4> colour{};
  std::copy_n(at(middle, inside.top - 1), picture.channels, colour.begin());
  for (i32 y = top; y <= bottom; ++y) {
    const bool line = y < inside.top || y > inside.bottom;
    for (i32 x = left; x <= right; ++x)
      if (line || x < inside.left || x > inside.right) std::copy_n(colour.begin(), picture.channels, at(x, y));
  }
}

}  // namespace zq::ui::frontend_renderer
