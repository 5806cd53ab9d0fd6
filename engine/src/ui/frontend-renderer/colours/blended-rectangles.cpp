/*
 * Moves the colours inside a rectangle towards one colour by a share in 256ths. blend_rect cuts
 * the rectangle to the surface, sends partial blends through recolour_text for the text on it, and
 * then changes the pixels, three bytes each.
 */
#include "ui/frontend-renderer/colours/blended-rectangles.h"

#include <algorithm>

#include "ui/frontend-renderer/text/text-recolouring.h"

namespace zq::ui::frontend_renderer {
namespace {

struct Blend {
  u32 kept;      // 256ths of the old colour
  u32 added[3];  // of the new one, with half a step for rounding

  // Old 100 towards 200 with an alpha of 64: (100 * 192 + 64 * 200 + 128) >> 8 = 125. The two
  // shares add up to 256, so the result never passes 255.
  u8 channel(u8 old, int c) const { return static_cast<u8>((old * kept + added[c]) >> 8); }
};

}  // namespace

void blend_rect(present::world_renderer::Surface& surface, i32 x, i32 y, i32 width, i32 height, const u8* colour,
                u32 alpha) {
  const i64 surface_width = surface.width, surface_height = surface.height;
  if (static_cast<i64>(surface.pixels.size()) < surface_width * surface_height * 3) return;
  // The sums are made in 64 bits so that x + width can't overflow; a negative width counts as 0.
  const i64 left = std::max(x, 0), right = std::min(i64{x} + std::max(width, 0), surface_width);
  const i64 top = std::max(y, 0), bottom = std::min(i64{y} + std::max(height, 0), surface_height);
  if (left >= right || top >= bottom) return;

  const u32 a = std::min(alpha, 256u);
  const Blend blend{256 - a, {a * colour[0] + 128, a * colour[1] + 128, a * colour[2] + 128}};
  if (a && a < 256) {
    recolour_text(
        surface,
        {static_cast<i32>(left), static_cast<i32>(top), static_cast<i32>(right) - 1, static_cast<i32>(bottom) - 1},
        [&blend](Rgb old) {
          return Rgb{blend.channel(old.red, 0), blend.channel(old.green, 1), blend.channel(old.blue, 2)};
        });
  }
  if (a == 256) {
    // Full cover needs no blending: the first row is filled pixel by pixel and then copied to the
    // rows below.
    u8* first = &surface.pixels[static_cast<std::size_t>((top * surface_width + left) * 3)];
    for (i64 column = 0; column < right - left; ++column) std::copy_n(colour, 3, first + column * 3);
    for (i64 row = 1; row < bottom - top; ++row) {
      std::copy_n(first, (right - left) * 3, first + row * surface_width * 3);
    }
    return;
  }
  for (i64 row = top; row < bottom; ++row) {
    u8* pixel = &surface.pixels[static_cast<std::size_t>((row * surface_width + left) * 3)];
    for (i64 column = left; column < right; ++column, pixel += 3) {
      for (int c = 0; c < 3; ++c) pixel[c] = blend.channel(pixel[c], c);
    }
  }
}

}  // namespace zq::ui::frontend_renderer
