/*
 * Draws a set of cursors stroke by stroke and packs them into a GAF archive. `make` walks the
 * names, gives each frame a fresh Canvas, lets `draw` choose the strokes by the cursor's number,
 * and moves the finished frame into the sequence. Strokes all end in `Canvas::put`, which sets the
 * colour index and the mask together, so whatever no stroke touches stays transparent. Colours are
 * looked up in the given palette, never written as fixed indices.
 */
#include "app/match/view/pointer/replacement-cursors.h"

#include <cstdlib>

#include "app/match/view/pointer/drawn-hand.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app::replacement_cursors {
namespace {

// The centre of the drawings and, unless a cursor sets its own, the hot spot.
constexpr i32 middle = 16;

u8 nearest(const std::array<u8, 1024>& palette, const std::array<u8, 3>& colour) {
  return ui::frontend_renderer::nearest_index(palette, colour.data());
}

// Bresenham's line in whole numbers for any direction, with both ends plotted; `dy` is kept
// negative. From (0, 0) to (3, 1) it plots (0, 0), (1, 0), (2, 1) and (3, 1).
template <class Plot>
void line(Point from, Point to, Plot plot) {
  const i32 dx = std::abs(to.x - from.x), dy = -std::abs(to.y - from.y);
  const i32 step_x = from.x < to.x ? 1 : -1, step_y = from.y < to.y ? 1 : -1;
  for (i32 error = dx + dy;;) {
    plot(from);
    if (from.x == to.x && from.y == to.y) return;
    // Both tests need the error from before either step, so that one round can move diagonally.
    const i32 twice = 2 * error;
    if (twice >= dy) error += dy, from.x += step_x;
    if (twice <= dx) error += dx, from.y += step_y;
  }
}

// Fills a square with sides of 2 * reach + 1: a reach of 1 gives 3 x 3, and 2 gives 5 x 5.
void block(Canvas& canvas, Point centre, i32 reach, u8 colour) {
  for (i32 y = -reach; y <= reach; ++y) {
    for (i32 x = -reach; x <= reach; ++x) canvas.put(centre.x + x, centre.y + y, colour);
  }
}

// The midpoint method computes an eighth of the circle and mirrors it into the other seven. Radius
// 9 gives (0, 9), (1, 9), (2, 9), (3, 8), (4, 8), (5, 7) and (6, 7). Points on the axes come out
// twice, which does no harm as they get the same colour.
std::vector<Point> circle(i32 radius) {
  std::vector<Point> points;
  for (i32 x = 0, y = radius, d = 1 - radius; x <= y; ++x) {
    for (const auto& [a, b] : {Point{x, y}, Point{y, x}}) {
      for (const i32 i : {-1, 1}) {
        for (const i32 j : {-1, 1}) points.push_back({middle + i * a, middle + j * b});
      }
    }
    // `y--` hands over the old y, which the sum needs, and moves inwards for the next column.
    d += d < 0 ? 2 * x + 3 : 2 * (x - y--) + 5;
  }
  return points;
}

void plus(Canvas& c, i32 reach, u8 colour) {
  c.path({{middle - reach, middle}, {middle + reach, middle}}, colour);
  c.path({{middle, middle - reach}, {middle, middle + reach}}, colour);
}

void brackets(Canvas& c, u8 colour) {
  c.path({{11, 6}, {6, 6}, {6, 11}}, colour);
  c.path({{21, 6}, {26, 6}, {26, 11}}, colour);
  c.path({{6, 21}, {6, 26}, {11, 26}}, colour);
  c.path({{21, 26}, {26, 26}, {26, 21}}, colour);
}

void target(Canvas& c, i32 frame) {
  // One frame in four is a pixel wider, which makes the ring pulse.
  c.ring(frame == 2 ? 10 : 9, c.red);
  plus(c, 4, c.red);
}

void arrow_up(Canvas& c, u8 colour) {
  c.path({{16, 25}, {16, 6}}, colour);
  c.path({{10, 12}, {16, 6}, {22, 12}}, colour);
}

void hourglass(Canvas& c, i32 frame) {
  c.path({{8, 5}, {24, 5}, {24, 9}, {8, 23}, {8, 27}, {24, 27}, {24, 23}, {8, 9}, {8, 5}}, c.white);
  // The sand lies in the upper half for frames 0 and 1 and in the lower half for 2 and 3.
  const i32 sand = frame < 2 ? 9 : 23;
  c.path({{12, sand}, {20, sand}}, c.amber);
}

void hand(Canvas& c) {
  // The hot spot has to follow the offsets of 5 and 3 used below: (14, 15) is column 9 of row 12
  // in the drawn hand.
  c.frame.origin_x = 14;
  c.frame.origin_y = 15;
  for (i32 y = 0; y < 25; ++y) {
    // Rows 0 to 23 are taken as they are, then row 24 is skipped and row 25 closes the shape.
    const std::string_view row = hand_row(y < 24 ? y : 25);  // a row shorter than the one in the match
    for (i32 x = 0; x < static_cast<i32>(row.size()); ++x) {
      const char ink = row[static_cast<std::size_t>(x)];
      if (ink != ' ') c.put(5 + x, 3 + y, ink == '#' ? c.outline : c.white);
    }
  }
}

// The numbers are those of the game's own pointers.
void draw(Canvas& c, std::size_t number, i32 frame) {
  // Frames 3 and 0 are cyan, 1 and 2 white. As the last frame runs into the first, the glow
  // changes in two equal halves.
  const u8 glow = frame == 1 || frame == 2 ? c.white : c.cyan;
  switch (number) {
    case 1:
      return target(c, frame);
    case 2:
      target(c, frame);
      return c.path({{7, 3}, {16, 8}, {25, 3}}, c.amber);
    case 3:
      target(c, frame);
      return c.path({{5, 27}, {27, 5}}, c.amber);
    case 4:
      c.path({{10, 27}, {10, 5}, {23, 8}, {10, 14}}, glow);
      return plus(c, 2, c.white);
    case 5:
      c.path({{16, 4}, {26, 8}, {24, 21}, {16, 28}, {8, 21}, {6, 8}, {16, 4}}, glow);
      return plus(c, 3, c.white);
    case 6:
      return c.path({{8, 27}, {19, 16}, {15, 10}, {18, 5}, {20, 11}, {25, 12}, {28, 8}, {27, 16}, {23, 19}, {19, 16}},
                    glow);
    case 7:
      c.path({{6, 15}, {8, 8}, {16, 5}, {24, 9}, {25, 15}}, glow);
      c.path({{20, 11}, {25, 15}, {28, 9}}, glow);
      c.path({{26, 19}, {24, 25}, {16, 28}, {8, 24}, {7, 18}}, glow);
      c.path({{3, 24}, {7, 18}, {12, 22}}, glow);
      return block(c, {middle, middle}, 1, c.white);
    case 8:
      arrow_up(c, glow);
      return c.path({{7, 20}, {7, 27}, {25, 27}, {25, 20}}, c.white);
    case 9:
      c.path({{10, 6}, {5, 6}, {5, 26}, {10, 26}}, glow);
      c.path({{22, 6}, {27, 6}, {27, 26}, {22, 26}}, glow);
      return c.path({{19, 6}, {12, 16}, {20, 16}, {13, 26}}, c.amber);
    case 10:
      c.ring(11, glow);
      return plus(c, 6, c.white);
    case 11:
      c.path({{7, 26}, {21, 9}}, glow);
      return c.path({{12, 7}, {19, 5}, {27, 12}}, c.amber);
    case 12:
      c.path({{16, 6}, {16, 25}}, glow);
      c.path({{10, 19}, {16, 25}, {22, 19}}, glow);
      return c.path({{6, 21}, {6, 28}, {26, 28}, {26, 21}}, c.white);
    case 13:
      arrow_up(c, glow);
      return c.path({{6, 21}, {6, 28}, {26, 28}, {26, 21}}, c.white);
    case 14:
      c.path({{16, 5}, {27, 16}, {16, 27}, {5, 16}, {16, 5}}, glow);
      return plus(c, 3, c.white);
    case 15:
      brackets(c, c.white);
      return block(c, {middle, middle}, 1, c.cyan);
    case 16:
      brackets(c, glow);
      c.path({{12, 10}, {12, 23}}, c.white);
      c.path({{20, 10}, {20, 23}}, c.white);
      c.path({{10, 12}, {23, 12}}, c.white);
      return c.path({{10, 20}, {23, 20}}, c.white);
    case 17:
      c.ring(10, c.red);
      c.path({{12, 12}, {20, 20}}, c.red);
      return c.path({{12, 20}, {20, 12}}, c.red);
    case 18:
      brackets(c, glow);
      return plus(c, 4, c.cyan);
    case 19:
      return c.pointer();
    case 20:
      return hourglass(c, frame);
    case 21:
      c.path({{6, 24}, {12, 18}, {19, 18}, {25, 8}}, glow);
      return c.path({{19, 9}, {25, 8}, {26, 14}}, glow);
    case 22:
      return hand(c);
    default:
      return;
  }
}

// These pictures depend on neither `frame` nor `glow`. One that starts to use them must leave this
// list, or just its frame 0 would be drawn.
bool stands_still(std::size_t number) { return number == 15 || number == 19 || number == 22; }

}  // namespace

Canvas::Canvas(const std::array<u8, 1024>& palette)
    : outline(nearest(palette, {16, 22, 28})),
      white(nearest(palette, {242, 247, 249})),
      cyan(nearest(palette, {80, 226, 222})),
      amber(nearest(palette, {255, 205, 86})),
      red(nearest(palette, {250, 105, 95})) {
  frame.width = frame.height = size;
  frame.origin_x = frame.origin_y = middle;
  frame.duration = 5;
  frame.pixels.assign(size * size, 0);
  // A mask of 0 means untouched, so index 0 remains usable as a colour.
  frame.mask.assign(size * size, 0);
}

// Points outside the picture are dropped here, so the strokes needn't check their ends or the
// width of their outlines. Rows follow one another: (5, 3) is at 3 * 32 + 5 = 101.
void Canvas::put(i32 x, i32 y, u8 colour) {
  if (x < 0 || y < 0 || x >= size || y >= size) return;
  frame.pixels[static_cast<std::size_t>(y * size + x)] = colour;
  frame.mask[static_cast<std::size_t>(y * size + x)] = 255;
}

// The outlines of the whole path come before its colour. Done piece by piece, the outline of the
// next stretch would darken the end of the one before. Fewer than two points draw nothing.
void Canvas::path(std::span<const Point> points, u8 colour) {
  for (std::size_t i = 1; i < points.size(); ++i) {
    line(points[i - 1], points[i], [&](Point at) { block(*this, at, 2, outline); });
  }
  for (std::size_t i = 1; i < points.size(); ++i) {
    line(points[i - 1], points[i], [&](Point at) { put(at.x, at.y, colour); });
  }
}

// Its outline reaches one pixel to each side, where that of a path reaches two.
void Canvas::ring(i32 radius, u8 colour) {
  const std::vector<Point> points = circle(radius);
  for (const Point& at : points) block(*this, at, 1, outline);
  for (const Point& at : points) put(at.x, at.y, colour);
}

void Canvas::pointer() {
  // The hot spot is the tip, the first point of `head`, so the two must change together.
  frame.origin_x = frame.origin_y = 3;
  constexpr Point tail[] = {{9, 19}, {14, 29}}, head[] = {{3, 3}, {3, 24}, {8, 20}, {16, 24}, {3, 3}};
  path(tail, white);
  path(head, white);
  // The outlines lie over the inside, and over the tail's beginning.
  for (i32 y = 4; y < 24; ++y) {
    // Rows 21 to 23 leave a gap for the notch between the head's lower points. In row 22 this is
    // 2, and the row ends at 14: x from 4 to 6 and from 12 to 14 is filled, and 7 to 11 stays
    // open.
    const i32 below_notch = std::max(y - 20, 0);
    for (i32 x = 4; x <= 3 + 13 * (y - 3) / 21; ++x) {
      if (!below_notch || x <= 8 - 5 * below_notch / 4 || x >= 8 + 2 * below_notch) put(x, y, white);
    }
  }
  line(tail[0], tail[1], [&](Point at) { put(at.x, at.y, white), put(at.x + 1, at.y, white); });
}

formats::gaf::Archive make(const std::array<u8, 1024>& palette, std::span<const char* const> names) {
  formats::gaf::Archive archive;
  for (std::size_t number = 0; number < names.size(); ++number) {
    // A skipped name still uses up its number, so later pictures keep theirs, though their place
    // in the archive moves forward.
    if (!*names[number]) continue;
    formats::gaf::Sequence sequence;
    sequence.name = names[number];
    sequence.flags = 1;
    for (i32 frame = 0; frame < (stands_still(number) ? 1 : 4); ++frame) {
      Canvas canvas{palette};
      draw(canvas, number, frame);
      sequence.frames.push_back(std::move(canvas.frame));
    }
    archive.sequences.push_back(std::move(sequence));
  }
  return archive;
}

}  // namespace zq::app::replacement_cursors
