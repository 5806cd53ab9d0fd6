/*
 * Draws squares, lines and sprites straight onto the RGB pixels of one band. WorldTarget::drawn
 * gives the part of the picture that may be written, and all drawing is cut to it. Shapes are
 * worked out from the whole picture and only then cut to the band, so that they meet without a
 * seam where two bands touch. Sprites go through each_pixel, which picks the source pixels, while
 * put mixes the colours in.
 */
#include "app/drawing/scene/world-pixels.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <utility>

#include "present/model/model-display.h"

namespace zq::app {
namespace {

using formats::gaf::RenderedFrame;

constexpr i32 full_alpha = 64;

// Doesn't check its bounds, so callers must have cut x and y to the target first. Rows follow each
// other without padding.
u8* pixel(const WorldTarget& target, i32 x, i32 y) {
  return target.pixels +
         (static_cast<std::size_t>(y) * static_cast<std::size_t>(target.width) + static_cast<std::size_t>(x)) * 3;
}

// Adds 32, half of 64, to round: 200 over 100 at alpha 16 is (3200 + 4800 + 32) >> 6 = 125. Alpha
// must lie between 0 and 64, as the subtraction is unsigned.
u8 mix(u32 above, u32 below, u32 alpha) {
  return static_cast<u8>((alpha * above + (full_alpha - alpha) * below + 32) >> 6);
}

void put(u8* to, u8 red, u8 green, u8 blue, i32 alpha) {
  if (alpha >= full_alpha) {
    to[0] = red;
    to[1] = green;
    to[2] = blue;
    return;
  }
  const u32 share = static_cast<u32>(alpha);
  to[0] = mix(red, to[0], share);
  to[1] = mix(green, to[1], share);
  to[2] = mix(blue, to[2], share);
}

struct Point {
  f64 x, y;
};
// The part of the line between the two points inside the window, which is given with its last column and row.
std::optional<std::pair<Point, Point>> clip(Point from, Point to, const Rect32& window) {
  // Enter and leave are shares of the way, narrowed by one edge after another. From x -10 to 30
  // with the left edge at 0, step is -40 and room -10, so the line enters at 0.25, which is x 0.
  f64 enter = 0, leave = 1;
  const Point way{to.x - from.x, to.y - from.y};
  const auto cut = [&](f64 step, f64 room) {  // keeps where step * t <= room
    // A line along this edge never crosses it: it is wholly inside or wholly outside, and dividing
    // by 0 is avoided.
    if (step == 0) return room >= 0;
    const f64 t = room / step;
    step < 0 ? enter = std::max(enter, t) : leave = std::min(leave, t);
    return enter <= leave;
  };
  const bool seen = cut(-way.x, from.x - window.left) && cut(way.x, window.right - from.x) &&
                    cut(-way.y, from.y - window.top) && cut(way.y, window.bottom - from.y);
  if (!seen) return std::nullopt;
  return std::pair{Point{from.x + way.x * enter, from.y + way.y * enter},
                   Point{from.x + way.x * leave, from.y + way.y * leave}};
}

// Calls draw(pixel, place in the frame) for each pixel of the sprite that shows. Steps by whole numbers, so that a
// sprite looks the same in every band.
template <class Draw>
void each_pixel(const WorldTarget& target, const SpritePlacement& sprite, Draw&& draw) {
  const RenderedFrame& frame = *sprite.frame;
  const std::size_t count = std::size_t{frame.width} * frame.height;
  // A frame that is empty, or whose pixels or mask are too short for its size, draws nothing.
  if (!count || frame.pixels.size() < count || frame.mask.size() < count) return;
  const Rect32 covered = sprite.covered();
  const i32 left = covered.left, top = covered.top, width = covered.right - left + 1, height = covered.bottom - top + 1;

  const Rect32 drawn = target.drawn();
  const i32 first_row = std::max(drawn.top - top, 0), end_row = std::min(drawn.bottom - top, height);
  const i32 first_column = std::max(drawn.left - left, 0), end_column = std::min(drawn.right - left, width);
  if (first_column >= end_column) return;
  const i64 first_place = i64{first_column} * frame.width;
  for (i32 row = first_row; row < end_row; ++row) {
    const std::size_t source = static_cast<std::size_t>(i64{row} * frame.height / height) * frame.width;
    // Column and rest carry the division on without dividing again: 4 source columns shown 6 wide
    // give 0, 0, 1, 2, 2, 3. They start from the first column shown, so a sprite cut at the left
    // picks the same columns as a whole one.
    i32 column = static_cast<i32>(first_place / width), rest = static_cast<i32>(first_place % width);
    u8* to = pixel(target, left + first_column, top + row);
    for (i32 x = first_column; x < end_column; ++x, to += 3) {
      const std::size_t place = source + static_cast<std::size_t>(column);
      if (frame.mask[place]) draw(to, frame.pixels[place]);
      // A loop rather than a single test, since a sprite that is shrunk may pass over several
      // source columns at once.
      for (rest += frame.width; rest >= width; rest -= width) ++column;
    }
  }
}

}  // namespace

// The right and bottom edges are outside here, unlike those of covered().
Rect32 WorldTarget::drawn() const {
  return {std::max(scene.x, 0), std::max({scene.y, first_row, 0}), std::min(scene.x + scene.width, width),
          std::min({scene.y + scene.height, end_row, height})};
}

// A scale of 0 or less counts as 1, and even a tiny sprite keeps one pixel. Ten wide with origin 4
// at x 100 and scale 1.5 covers 94 to 108, the last column included.
Rect32 SpritePlacement::covered() const {
  const f32 by = scale > 0 ? scale : 1;
  const auto scaled = [by](i32 value) { return static_cast<i32>(std::lround(static_cast<f32>(value) * by)); };
  const i32 left = at.x - scaled(frame->origin_x), top = at.y - scaled(frame->origin_y);
  return {left, top, left + std::max(scaled(frame->width), 1) - 1, top + std::max(scaled(frame->height), 1) - 1};
}

void fill_world_square(const WorldTarget& target, const SquareDraw& square) {
  const Rect32 drawn = target.drawn();
  for (i32 y = std::max(square.y0, drawn.top); y < std::min(square.y1, drawn.bottom); ++y)
    for (i32 x = std::max(square.x0, drawn.left); x < std::min(square.x1, drawn.right); ++x)
      std::ranges::copy(square.colour, pixel(target, x, y));
}

void draw_world_line(const WorldTarget& target, const LineDraw& line) {
  // The whole picture cuts the line and the band only its pixels, so that the bands draw one and the same line.
  WorldTarget whole = target;
  whole.first_row = 0;
  whole.end_row = target.height;
  const Rect32 window = whole.drawn(), drawn = target.drawn();
  if (window.left >= window.right || window.top >= window.bottom) return;
  // The window loses its last column and row because clip() takes them as inside. A point at the
  // edge can then be written without leaving the picture.
  const auto seen = clip({static_cast<f64>(line.x0), static_cast<f64>(line.y0)},
                         {static_cast<f64>(line.x1), static_cast<f64>(line.y1)},
                         {window.left, window.top, window.right - 1, window.bottom - 1});
  if (!seen) return;
  i32 x = static_cast<i32>(std::lround(seen->first.x)), y = static_cast<i32>(std::lround(seen->first.y));
  const i32 end_x = static_cast<i32>(std::lround(seen->second.x)),
            end_y = static_cast<i32>(std::lround(seen->second.y));
  const i32 width = std::abs(end_x - x), height = -std::abs(end_y - y);
  const i32 step_x = x < end_x ? 1 : -1, step_y = y < end_y ? 1 : -1;
  // Whole-number line stepping, with height kept negative. From 0, 0 to 4, 2 it visits 0, 0 then
  // 1, 1 then 2, 1 then 3, 2 then 4, 2. It walks through rows of other bands without writing, and
  // a single point is drawn once.
  for (i32 error = width + height;;) {
    if (y >= drawn.top && y < drawn.bottom) std::ranges::copy(line.colour, pixel(target, x, y));
    if (x == end_x && y == end_y) return;
    const i32 twice = 2 * error;
    if (twice >= height) {
      error += height;
      x += step_x;
    }
    if (twice <= width) {
      error += width;
      y += step_y;
    }
  }
}

void draw_world_sprite(const WorldTarget& target, const SpritePlacement& sprite,
                       const present::world_renderer::PaletteBytes& palette) {
  each_pixel(target, sprite, [&](u8* to, u8 index) {
    // Palette entries take four bytes, of which the first three are used: index 10 starts at byte
    // 40.
    const u8* colour = palette.data() + index * 4;
    put(to, colour[0], colour[1], colour[2], sprite.alpha);
  });
}

void draw_blended_sprite(const WorldTarget& target, const SpritePlacement& sprite,
                         const present::model::ModelDisplay& display, present::model::RgbBridge& bridge,
                         present::model::BridgeBand& band) {
  const u8* table = display.context.alpha_table;
  // Without an alpha table, or when its flag is off, nothing is drawn.
  if (!table || !(display.context.flags & present::alpha_table_present)) return;
  each_pixel(target, sprite, [&](u8* to, u8 index) {
    // The table works on palette indices, so the colour below is turned into one first. Sprite
    // index 3 over index 5 reads entry 3 * 256 + 5 = 773, and that colour is then mixed in by the
    // sprite's alpha.
    const u8 below = present::model::bridge_index(bridge, band, to[0], to[1], to[2]);
    const PaletteEntry& colour = display.palette[table[index * 256 + below]];
    put(to, colour.red, colour.green, colour.blue, sprite.alpha);
  });
}

}  // namespace zq::app
