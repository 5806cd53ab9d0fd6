/*
 * Builds a one-frame cursor from a picture written as text. A '#' takes the palette's nearest dark
 * grey and a '.' its nearest light one, so the hand keeps its look under different palettes.
 * Spaces stay transparent with a mask of 0.
 */
#include "app/view/drawn-hand.h"

#include <string_view>

namespace zq::app {
namespace {

constexpr u16 width = 24, height = 26;
// Rows may be shorter than the width; the rest of such a row stays transparent.
constexpr std::string_view rows[height] = {
    "         ##",          "        #..#",         "     ## #..# ##",      "    #..##..##..#",
    "    #..##..##..# ##",  "    #..##..##..##..#", "    #..##..##..##..#", "    #..##..##..##..#",
    "    #..##..##..##..#", "    #.............#",  "    #.............#",  " ## #.............#",
    "#..##.............#",  "#...#.............#",  " #................#",  "  #...............#",
    "   #..............#",  "    #.............#",  "     #............#",  "      #..........#",
    "       #........#",    "       #........#",    "       #........#",    "       #........#",
    "       #........#",    "        ########"};

// Compares the first three of each entry's four bytes by squared difference: 16, 24, 20 against
// level 20 gives 16 + 16 + 0 = 32. On a tie the lower index stays.
u8 nearest_grey(const std::array<u8, 1024>& palette, i32 level) {
  i32 least = INT32_MAX;
  u8 nearest = 0;
  for (i32 i = 0; i < 256; ++i) {
    i32 difference = 0;
    for (i32 c = 0; c < 3; ++c) {
      const i32 d = palette[static_cast<std::size_t>(i * 4 + c)] - level;
      difference += d * d;
    }
    if (difference >= least) continue;
    least = difference;
    nearest = static_cast<u8>(i);
  }
  return nearest;
}

}  // namespace

formats::gaf::Sequence drawn_hand(const std::array<u8, 1024>& palette) {
  const u8 dark = nearest_grey(palette, 20), light = nearest_grey(palette, 238);
  formats::gaf::Frame frame;
  frame.width = width;
  frame.height = height;
  frame.origin_x = 11;
  frame.origin_y = 13;
  while (frame.transparent == dark || frame.transparent == light) ++frame.transparent;
  // The transparent index was first moved off both greys; if it equalled one, that part of the
  // hand would share the background's index.
  frame.pixels.assign(width * height, frame.transparent);
  frame.mask.assign(width * height, 0);
  for (std::size_t y = 0; y < height; ++y) {
    for (std::size_t x = 0; x < rows[y].size(); ++x) {
      if (rows[y][x] == ' ') continue;
      frame.pixels[y * width + x] = rows[y][x] == '#' ? dark : light;
      frame.mask[y * width + x] = 255;
    }
  }
  formats::gaf::Sequence hand;
  hand.name = "cursorhand";
  hand.frames.push_back(std::move(frame));
  return hand;
}

}  // namespace zq::app
