/*
 * Builds a table of offsets that magnifies, and draws with it. build_lens_frame stores, for each
 * pixel, the distance to the one that shows in its place; draw_displacement_sprite copies the
 * background into the sprite's plane, picks pixels from it by these offsets into a second block,
 * and draws that block as an ordinary keyed sprite.
 */
#include "present/sprites/lens-sprites.h"

#include <cmath>
#include <cstring>

#include "base/little-endian.h"
#include "present/sprites/sprite-drawing.h"

namespace zq::present {

u16 lens_offset(const Sprite& sprite, std::size_t index) { return base::load<u16>(sprite.pixels + 2 * index); }

SpriteBuffer build_lens_frame(i32 diameter, i32 height, i32 strength) {
  if (diameter < 0 || diameter >= 32'768 || height < 0 || height > UINT16_MAX ||
      i64{height} * diameter * 2 > max_sprite_pixels)
    return {};
  const std::size_t size = static_cast<std::size_t>(diameter) * static_cast<std::size_t>(height);
  SpriteBuffer lens;
  // Four bytes a pixel: two for the offset in `pixels`, then in `plane` one for the captured
  // picture and one for the bent one.
  lens.storage.resize(4 * size);
  lens.sprite.width = static_cast<u16>(diameter);
  lens.sprite.height = static_cast<u16>(height);
  const i32 cx = diameter / 2, cy = height / 2;
  lens.sprite.origin_x = static_cast<i16>(cx);
  lens.sprite.origin_y = static_cast<i16>(cy);
  lens.sprite.pixels = lens.storage.data();
  lens.sprite.plane = lens.storage.data() + 2 * size;

  u8* out = lens.sprite.pixels;
  for (i32 y = 0; y < height; ++y) {
    for (i32 x = 0; x < diameter; ++x, out += 2) {
      const i32 dx = x - cx, dy = y - cy;
      const f64 radius = std::sqrt(f64(dx) * dx + f64(dy) * dy);
      i16 offset = lens_hole;
      if (trunc_i32(radius) < diameter / 4) {
        // Magnification falls from the centre outwards. With a diameter and height of 64 and a
        // strength of 16, a pixel 8 right of the centre gets 24 / 16 = 1.5; 8 / 1.5 is cut to 5,
        // so the offset is -3. A diameter below 4 gives holes only.
        const f64 magnified = (cx - radius) / strength;
        offset = static_cast<i16>(cx - x + trunc_i32(dx / magnified, 0) +
                                  diameter * (cy + trunc_i32(dy / magnified, 0) - y));
      }
      std::memcpy(out, &offset, 2);
    }
  }
  return lens;
}

void draw_displacement_sprite(const Surface* surface, Sprite& sprite, i32 x, i32 y) {
  if (!sprite.pixels || !sprite.plane) return;
  const i32 size = sprite.width * sprite.height;
  u8* const captured = sprite.plane;
  u8* const bent = sprite.plane + size;
  Sprite picture = sprite;
  picture.plane = nullptr;
  picture.pixels = captured;
  // `picture` has the lens's size and origin, so the block taken is the one drawn over below.
  if (surface) capture_under_sprite(*surface, picture, x, y);
  for (i32 i = 0; i < size; ++i) {
    const i32 offset = static_cast<i16>(lens_offset(sprite, static_cast<std::size_t>(i)));
    const i32 from = i + offset;
    // A strong lens may point past the block that was taken: nothing shows there.
    bent[i] = offset == lens_hole || from < 0 || from >= size ? sprite.key : captured[from];
  }
  picture.pixels = bent;
  draw_sprite(surface, &picture, x, y);
}

}  // namespace zq::present
