/*
 * Maps each colour of one palette to the closest in another by comparing it with all 256 entries.
 * The last result is kept for each thread, so repeated calls with equal palettes cost two
 * comparisons and no lock is needed.
 */
#include "formats/pictures/palette.h"

#include <algorithm>
#include <cstdlib>

namespace zq {
namespace {

u8 nearest(const u8* colour, std::span<const u8, 1024> to) {
  int best = 0, least = INT32_MAX;
  for (int i = 0; i < 256; ++i) {
    const u8* other = &to[i * 4];
    const int difference =
        std::abs(colour[0] - other[0]) + std::abs(colour[1] - other[1]) + std::abs(colour[2] - other[2]);
    if (difference < least) best = i, least = difference;
  }
  return static_cast<u8>(best);
}

}  // namespace

std::array<u8, 256> remap_palette(std::span<const u8, 1024> from, std::span<const u8, 1024> to) {
  // Pictures of one screen are asked for one after the other, all with the same two palettes.
  struct Last {
    bool known = false;
    std::array<u8, 1024> from, to;
    std::array<u8, 256> table;
  };
  thread_local Last last;
  // Compares contents, not addresses, as a caller may refill the same buffer with other colours.
  if (last.known && std::ranges::equal(from, last.from) && std::ranges::equal(to, last.to)) return last.table;
  for (int i = 0; i < 256; ++i) last.table[i] = nearest(&from[i * 4], to);
  std::ranges::copy(from, last.from.begin());
  std::ranges::copy(to, last.to.begin());
  last.known = true;
  return last.table;
}

}  // namespace zq
