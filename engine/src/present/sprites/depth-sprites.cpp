/*
 * Works on sprites with a depth plane beside their pixels: lays one over another where it is as
 * near or nearer, and tints or clears what lies at or below a depth. A sprite that lacks one of
 * the two layers counts as size 0 and is left alone.
 */
#include "present/sprites/depth-sprites.h"

#include <algorithm>

#include "present/display-context.h"

namespace zq::present {
namespace {

std::size_t size_of(const Sprite& sprite) {
  return sprite.pixels && sprite.plane ? std::size_t{sprite.width} * sprite.height : 0;
}

}  // namespace

void composite_depth_sprite(const Sprite& source, const Sprite& target, i32 x, i32 y, i32 bias) {
  // Shifts the place so that the origins meet: with x 0, a target origin of 32 and a source origin
  // of 10, the source begins at column 22.
  x += target.origin_x - source.origin_x;
  y += target.origin_y - source.origin_y;
  if (x < 0 || y < 0 || !size_of(source) || !size_of(target)) return;
  const i32 rows = std::min<i32>(source.height, target.height - y),
            columns = std::min<i32>(source.width, target.width - x);
  for (i32 row = 0; row < rows && columns > 0; ++row) {
    const std::ptrdiff_t from = std::ptrdiff_t{row} * source.width, to = std::ptrdiff_t{y + row} * target.width + x;
    const u8 *s = source.pixels + from, *near = source.plane + from;
    u8 *t = target.pixels + to, *plane = target.plane + to;
    for (i32 column = 0; column < columns; ++column) {
      // Kept in i32, so that 3 with a bias of -5 is -2 and loses to every plane value instead of
      // wrapping to 254.
      const i32 depth = near[column] + bias;
      if (s[column] == source.key || depth < plane[column]) continue;
      t[column] = s[column];
      plane[column] = static_cast<u8>(depth);
    }
  }
}

void tint_sprite_below_depth(const Sprite& sprite, u8 level) {
  const DisplayContext* context = display_context();
  if (!context || !context->blue_table) return;
  const std::size_t size = size_of(sprite);
  for (std::size_t i = 0; i < size; ++i)
    if (sprite.plane[i] <= level && sprite.pixels[i] != sprite.key)
      sprite.pixels[i] = context->blue_table[sprite.pixels[i]];
}

void clear_sprite_below_depth(const Sprite& sprite, u8 level) {
  const std::size_t size = size_of(sprite);
  u8* __restrict pixels = sprite.pixels;
  const u8* __restrict plane = sprite.plane;
  // Cleared pixels take the key, while their depths stay.
  for (std::size_t i = 0; i < size; ++i) pixels[i] = plane[i] <= level ? sprite.key : pixels[i];
}

}  // namespace zq::present
