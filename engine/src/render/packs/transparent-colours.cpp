// The colour of transparent pixels.
#include "render/packs/transparent-colours.h"

#include <algorithm>

namespace kry::render {

// Spreads colour outwards from the pixels with alpha above 0, breadth first, so each transparent
// pixel takes the colour of a source reached in the fewest sideways or vertical steps. A texture
// whose pixel array does not match its size is left alone, and so is one that is wholly
// transparent, as the queue then starts empty.
void dilate_transparent_rgb(Texture& texture) {
  const std::uint64_t count = std::uint64_t{texture.width} * texture.height;
  if (count > UINT32_MAX || texture.pixels.size() != count * 4) return;
  const auto pixel = [&](std::size_t index) { return &texture.pixels[4 * index]; };
  std::vector<bool> reached(count);
  std::vector<std::uint32_t> queue;
  queue.reserve(count);
  for (std::uint32_t index = 0; index < count; ++index) {
    reached[index] = pixel(index)[3] != 0;
    if (reached[index]) queue.push_back(index);
  }
  // The queue doubles as the count of reached pixels, so the loop can stop once nothing is left to
  // fill.
  for (std::size_t next = 0; next < queue.size() && queue.size() < count; ++next) {
    const std::uint32_t from = queue[next], x = from % texture.width, y = from / texture.width;
    const auto spread = [&](std::uint32_t to) {
      if (reached[to]) return;
      reached[to] = true;
      std::copy_n(pixel(from), 3, pixel(to));
      queue.push_back(to);
    };
    if (x > 0) spread(from - 1);
    if (x + 1 < texture.width) spread(from + 1);
    if (y > 0) spread(from - texture.width);
    if (y + 1 < texture.height) spread(from + texture.width);
  }
}

}  // namespace kry::render
