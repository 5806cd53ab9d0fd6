/*
 * Draws straight lines and rings of chords on surfaces of one byte a pixel, by setting, remapping
 * or xoring pixels. Lines are first clipped, to a clip rectangle or to the whole picture, and then
 * stepped through by walk, which checks no bounds itself. Functions that take a surface pointer
 * lock the display when it is null and unlock it after drawing.
 */
#include "present/lines.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "present/band-refusal.h"
#include "present/display-context.h"

namespace zq::present {
namespace {

struct Point {
  i32 x, y;
};

// Calls pixel(x, y) for each pixel, from left to right.
template <class Pixel>
void walk(i32 x0, i32 y0, i32 x1, i32 y1, Pixel&& pixel) {
  // With the ends in a fixed order, a line covers the same pixels whichever end is given first.
  if (x1 < x0 || (x0 == x1 && y1 < y0)) std::swap(x0, x1), std::swap(y0, y1);
  const i32 dx = x1 - x0, dy = std::abs(y1 - y0), down = y1 < y0 ? -1 : 1;
  const i32 major = std::max(dx, dy), minor = std::min(dx, dy);
  // The sign of the error tells whether the shorter direction steps too. From (0,0) to (4,2) it
  // starts at 0 and gives (0,0), (1,1), (2,1), (3,2), (4,2): both ends, major + 1 pixels.
  i32 error = 2 * minor - major;
  for (i32 left = major; left >= 0; --left) {
    pixel(x0, y0);
    const bool both = error >= 0;
    error += both ? 2 * (minor - major) : 2 * minor;
    if (dx >= dy) {
      ++x0;
      if (both) y0 += down;
    } else {
      y0 += down;
      if (both) ++x0;
    }
  }
}

template <class Draw>
bool drawn_on_target(const Surface* surface, Draw&& draw) {
  // With a surface the result is true even if nothing was visible; without one it tells whether
  // locking and unlocking worked.
  if (surface) {
    draw(*surface);
    return true;
  }
  Surface display;
  if (!lock_display_surface(display)) return false;
  draw(display);
  return unlock_display_surface();
}

// Multiplies in 64 bits before dividing, and drops the fraction towards zero.
i32 part(i64 length, i64 of, i64 whole) { return static_cast<i32>(length * of / whole); }

// The sine of 512 steps to the turn; 8192 is 1.
i32 ring_sine(u32 step) { return base::geometry::trig_sin(static_cast<u16>(step * 128)); }

// A quarter turn is 128 steps, so the sine at step + 128 is the cosine. Adding 4096, half of 8192,
// rounds to nearest.
Point ring_point(i32 cx, i32 cy, i32 radius, u32 step) {
  const auto side = [radius](u32 at) { return static_cast<i32>((i64{radius} * ring_sine(at) + 4096) >> 13); };
  return {cx + side(step + 128), cy + side(step)};
}

}  // namespace

// Moves the ends in place, and may have moved them even when it returns false.
bool clip_line_to_extent(i32 width, i32 height, i32& x0, i32& y0, i32& x1, i32& y1) {
  if (width < 1 || height < 1) return false;
  const i32 right = width - 1, bottom = height - 1;
  const auto inside = [&](i32 x, i32 y) { return x >= 0 && x <= right && y >= 0 && y <= bottom; };
  // Moves `a` onto the nearest side that it lies beyond; the other coordinate follows the line.
  const auto pull = [](i32& a, i32& b, i32 other_a, i32 other_b, i32 last) {
    if (a >= 0 && a <= last) return;
    const i32 edge = a < 0 ? 0 : last;
    // With width 10, the line from (-5,0) to (5,10) enters at x = 0 with y = 0 + 5 * 10 / 10 = 5.
    // Equal coordinates would divide by zero.
    if (other_a != a) b += part(i64{edge} - a, i64{other_b} - b, i64{other_a} - a);
    a = edge;
  };
  // Two rounds settle any line; the rest is for coordinates so large that the divisions lose their way.
  for (int round = 0; !inside(x0, y0) || !inside(x1, y1); ++round) {
    if (round == 16) return false;
    if ((x0 < 0 && x1 < 0) || (x0 > right && x1 > right) || (y0 < 0 && y1 < 0) || (y0 > bottom && y1 > bottom))
      return false;
    pull(x0, y0, x1, y1, right);
    pull(y0, x0, y1, x1, bottom);
    pull(x1, y1, x0, y0, right);
    pull(y1, x1, y0, x0, bottom);
  }
  return true;
}

// Not called by the engine.
bool clip_segment_to_extent(u16 width, u16 height, Rect32& segment) {
  return clip_line_to_extent(width, height, segment.left, segment.top, segment.right, segment.bottom);
}

// The clip's right and bottom still belong to it. Both ends are cut with the slope of the original
// line, so moving one does not bend the other's path.
bool clip_line_to_rect(const Surface& surface, i32& x0, i32& y0, i32& x1, i32& y1) {
  const Rect32& clip = surface.clip;
  const Point a{x0, y0}, b{x1, y1};
  const i64 dx = i64{b.x} - a.x, dy = i64{b.y} - a.y;
  const auto clip_end = [&](i32& x, i32& y, const Point& from, const Point& to) {
    if (x < clip.left) {
      // A line that starts beyond a side and does not head towards it never enters. Passing this
      // test also means that dx is not 0 below.
      if (from.x >= to.x) return false;
      y += part(i64{clip.left} - x, dy, dx);
      x = clip.left;
    }
    if (y < clip.top) {
      if (from.y >= to.y) return false;
      x += part(i64{clip.top} - y, dx, dy);
      y = clip.top;
    }
    if (x > clip.right) {
      if (to.x >= from.x) return false;
      y += part(i64{clip.right} - x, dy, dx);
      x = clip.right;
    }
    if (y > clip.bottom) {
      if (to.y >= from.y) return false;
      x += part(i64{clip.bottom} - y, dx, dy);
      y = clip.bottom;
    }
    return true;
  };
  return clip_end(x0, y0, a, b) && clip_end(x1, y1, b, a);
}

// Clips to the surface's size, not to its clip rectangle. Rows outside the band are stepped
// through but not written, so the pixels do not depend on where the band lies.
void fill_line(const Surface& surface, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) {
  if (!surface.pixels || !clip_line_to_extent(surface.width, surface.height, x0, y0, x1, y1)) return;
  const auto [first, end] = surface_band(surface);
  const auto row = [&](i32 y) { return surface.pixels + static_cast<std::ptrdiff_t>(y) * surface.pitch; };
  if (y0 == y1) {
    if (y0 >= first && y0 < end)
      std::memset(row(y0) + std::min(x0, x1), colour, static_cast<std::size_t>(std::abs(x1 - x0)) + 1);
    return;
  }
  walk(x0, y0, x1, y1, [&, first = first, end = end](i32 x, i32 y) {
    if (y >= first && y < end) row(y)[x] = colour;
  });
}

bool draw_clipped_line(const Surface* surface, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) {
  return drawn_on_target(surface, [&](const Surface& target) {
    if (clip_line_to_rect(target, x0, y0, x1, y1)) fill_line(target, x0, y0, x1, y1, colour);
  });
}

bool draw_point(const Surface* surface, i32 x, i32 y, u8 colour) {
  return draw_clipped_line(surface, x, y, x, y, colour);
}

// Does not clip: both ends must lie on the surface. `row` picks 256 bytes of the table, which give
// the new value for each old one.
void remap_line(const Surface& surface, i32 x0, i32 y0, i32 x1, i32 y1, i32 row, const u8* table) {
  require_no_band(surface, "remap_line does");
  const u8* remap = table + row * 256;
  walk(x0, y0, x1, y1, [&](i32 x, i32 y) {
    u8& pixel = surface.pixels[static_cast<std::ptrdiff_t>(y) * surface.pitch + x];
    pixel = remap[pixel];
  });
}

bool light_clipped_line(const Surface* surface, i32 x0, i32 y0, i32 x1, i32 y1, i32 level) {
  const DisplayContext* context = display_context();
  if (!context || !context->light_table) return false;
  return drawn_on_target(surface, [&](const Surface& target) {
    if (!target.pixels || !clip_line_to_rect(target, x0, y0, x1, y1)) return;
    // The clip rectangle alone does not bound the line by the surface's size, which remap_line
    // relies on.
    if (clip_line_to_extent(target.width, target.height, x0, y0, x1, y1))
      remap_line(target, x0, y0, x1, y1, std::clamp(level, 0, 31), context->light_table);
  });
}

// Drawing the same line again with the same value restores the picture, since walk visits each
// pixel once.
void xor_line(const PitchedBitmap& bitmap, i32 width, i32 height, i32 x0, i32 y0, i32 x1, i32 y1, u8 value) {
  if (!clip_line_to_extent(width, height, x0, y0, x1, y1)) return;
  walk(x0, y0, x1, y1,
       [&](i32 x, i32 y) { bitmap.pixels[static_cast<std::ptrdiff_t>(y) * bitmap.pitch + x] ^= value; });
}

// Joins 32 chords of 16 steps each, which makes the full 512.
void draw_range_ring(const Surface* surface, i32 cx, i32 cy, i32 radius, u8 colour) {
  Point from{cx + radius, cy};
  for (u32 corner = 1; corner <= 32; ++corner) {
    const Point to = ring_point(cx, cy, radius, corner * 16);
    draw_clipped_line(surface, from.x, from.y, to.x, to.y, colour);
    from = to;
  }
}

// Draws only the chords with an odd phase, so raising `phase` by one swaps dashes and gaps. Eight
// segments at phase 0 show chords 2, 4, 6 and 8.
void draw_dashed_range_ring(const Surface* surface, i32 cx, i32 cy, i32 radius, u8 colour, i32 segments, i32 phase) {
  if (segments <= 0) return;
  const u32 step = std::max(65'536u / static_cast<u32>(segments), 1u);
  Point from{cx + radius, cy};
  for (u32 angle = step; angle <= 65'536; angle += step, ++phase) {
    // Turns 65536ths of a turn into 512ths. The 32 helps to close the ring: six segments end at
    // 65532, which gives 512 and not 511.
    const Point to = ring_point(cx, cy, radius, (angle + 32) >> 7);
    if (phase & 1) draw_clipped_line(surface, from.x, from.y, to.x, to.y, colour);
    from = to;
  }
}

}  // namespace zq::present
