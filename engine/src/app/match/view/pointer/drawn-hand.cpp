/*
 * Builds the dragging hand as a GAF sequence of one frame from a drawing in text. Its two greys
 * are matched to the given palette, so the sequence suits only pictures shown with that palette.
 */
#include "app/match/view/pointer/drawn-hand.h"

#include <string_view>

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {

using ui::frontend_renderer::nearest_index;

namespace {

constexpr u16 width = 24, height = 26;
constexpr u8 dark_grey[3] = {20, 20, 20}, light_grey[3] = {238, 238, 238};
constexpr std::string_view rows[height] = {
    "         ##",          "        #..#",         "     ## #..# ##",      "    #..##..##..#",
    "    #..##..##..# ##",  "    #..##..##..##..#", "    #..##..##..##..#", "    #..##..##..##..#",
    "    #..##..##..##..#", "    #.............#",  "    #.............#",  " ## #.............#",
    "#..##.............#",  "#...#.............#",  " #................#",  "  #...............#",
    "   #..............#",  "    #.............#",  "     #............#",  "      #..........#",
    "       #........#",    "       #........#",    "       #........#",    "       #........#",
    "       #........#",    "        ########"};

}  // namespace

// The row must be from 0 to 25; it is not checked here.
std::string_view hand_row(i32 row) { return rows[row]; }

formats::gaf::Sequence drawn_hand(const std::array<u8, 1024>& palette) {
  const u8 dark = nearest_index(palette, dark_grey), light = nearest_index(palette, light_grey);
  formats::gaf::Frame frame;
  frame.width = width;
  frame.height = height;
  // The origin is the pixel that lies on the pointer: with the pointer at x 100, the picture's
  // left edge is painted at 89.
  frame.origin_x = 11;
  frame.origin_y = 13;
  while (frame.transparent == dark || frame.transparent == light) ++frame.transparent;
  // By now the transparent index differs from both greys; starting from 0 with dark 0 and light 1,
  // it would end at 2. Otherwise parts of the hand would count as see-through.
  frame.pixels.assign(width * height, frame.transparent);
  frame.mask.assign(width * height, 0);
  for (std::size_t y = 0; y < height; ++y) {
    // Rows end at their last drawn pixel, so what remains of the 24 columns keeps the transparent
    // fill and a mask of 0.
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
