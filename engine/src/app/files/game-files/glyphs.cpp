/*
 * Draws the small pictures of the sheets from lines, circles and arcs. paint_game_files_glyph
 * builds a GlyphPen for the area, and draw picks the strokes for the glyph. The shapes are written
 * in units of a 24 x 24 grid; the pen turns them into canvas positions, so one description serves
 * every size.
 */
#include "app/files/game-files/glyphs.h"

#include <algorithm>
#include <initializer_list>
#include <numbers>

namespace zq::app {
namespace {

using touch_paint::Area;
using touch_paint::Painter;
using touch_paint::Rgba;
using touch_paint::Spot;
using ui::game_files::Glyph;

// Draws on a grid of 24 x 24 units.
struct GlyphPen {
  static constexpr f32 grid = 24;
  Painter& painter;
  Rgba colour;
  f32 unit, width;
  Spot origin;

  GlyphPen(Painter& on, const Area& area, Rgba in) : painter(on), colour(in) {
    const f32 side = std::min(area.width, area.height);
    unit = side / grid;
    width = std::max(1.1f, 1.6f * unit);
    origin = {area.x + (area.width - side) / 2, area.y + (area.height - side) / 2};
  }
  Spot at(Spot point) const { return {origin.x + point.x * unit, origin.y + point.y * unit}; }
  // Joins each point to the one before it, starting at the second. The list must not be empty, or
  // the loop would start beyond its end.
  void path(std::initializer_list<Spot> points) const {
    for (const Spot* to = points.begin() + 1; to != points.end(); ++to) {
      painter.stroke_line(at(to[-1]), at(*to), width, colour);
    }
  }
  // Adds the line from the last point back to the first, so the first need not be repeated in the
  // list.
  void closed(std::initializer_list<Spot> points) const {
    path(points);
    painter.stroke_line(at(*(points.end() - 1)), at(*points.begin()), width, colour);
  }
  void ring(Spot centre, f32 radius) const { painter.outline_circle(at(centre), radius * unit, width, colour); }
  void dot(Spot centre) const { painter.fill_circle(at(centre), 1.3f * unit, colour); }
};

void draw(const GlyphPen& pen, Glyph glyph) {
  constexpr f32 pi = std::numbers::pi_v<f32>;
  switch (glyph) {
    case Glyph::none:
    case Glyph::mark:
      return;
    case Glyph::folder:
      pen.closed({{3, 6}, {9.5f, 6}, {11.5f, 8.5f}, {21, 8.5f}, {21, 19}, {3, 19}});
      return pen.path({{3, 11}, {21, 11}});
    case Glyph::device:
      pen.closed({{3, 4.5f}, {21, 4.5f}, {21, 16}, {3, 16}});
      pen.path({{12, 16}, {12, 19.5f}});
      return pen.path({{7.5f, 19.5f}, {16.5f, 19.5f}});
    case Glyph::disk:
      pen.closed({{4, 4}, {17, 4}, {20, 7}, {20, 20}, {4, 20}});
      pen.path({{8, 4}, {8, 9}, {15, 9}, {15, 4}});
      return pen.path({{7.5f, 20}, {7.5f, 14}, {16.5f, 14}, {16.5f, 20}});
    case Glyph::clock:
      pen.ring({12, 12}, 8.5f);
      return pen.path({{12, 7}, {12, 12}, {15.5f, 14}});
    case Glyph::warning:
      pen.closed({{12, 3.5f}, {21.5f, 20}, {2.5f, 20}});
      pen.path({{12, 9}, {12, 14}});
      return pen.dot({12, 17});
    case Glyph::check:
      return pen.path({{4.5f, 12.5f}, {9.5f, 17.5f}, {19.5f, 6.5f}});
    case Glyph::cross:
      pen.path({{6, 6}, {18, 18}});
      return pen.path({{18, 6}, {6, 18}});
    case Glyph::minus:
      return pen.path({{6, 12}, {18, 12}});
    case Glyph::info:
      pen.ring({12, 12}, 8.5f);
      pen.dot({12, 7.8f});
      return pen.path({{12, 11}, {12, 16.5f}});
    case Glyph::stop: {
      pen.ring({12, 12}, 8.5f);
      // The square runs from 8.5 to 15.5 units, which centres it on 12 inside the ring. The
      // painter is called directly here, so each length has to be multiplied by the unit.
      const Spot corner = pen.at({8.5f, 8.5f});
      return pen.painter.fill_rounded_rect({corner.x, corner.y, 7 * pen.unit, 7 * pen.unit}, pen.unit, pen.colour);
    }
    case Glyph::play:
      return pen.closed({{7, 4.5f}, {19, 12}, {7, 19.5f}});
    case Glyph::bin:
      pen.path({{4, 6.5f}, {20, 6.5f}});
      pen.path({{9.5f, 6.5f}, {9.5f, 4}, {14.5f, 4}, {14.5f, 6.5f}});
      pen.path({{6, 6.5f}, {7, 20}, {17, 20}, {18, 6.5f}});
      pen.path({{10, 10}, {10, 16.5f}});
      return pen.path({{14, 10}, {14, 16.5f}});
    case Glyph::again:
      // The centre, radius and line width are converted to canvas sizes, while the angles are the
      // same at any scale. The path below adds the arrow's head.
      pen.painter.stroke_arc(pen.at({12, 12}), 8 * pen.unit, 0.15f * pi, 0.78f * pi, pen.width, pen.colour);
      return pen.path({{18.6f, 3.8f}, {19.4f, 8.6f}, {14.6f, 8.9f}});
    case Glyph::plus:
      pen.path({{12, 4.5f}, {12, 19.5f}});
      return pen.path({{4.5f, 12}, {19.5f, 12}});
    case Glyph::file:
      pen.closed({{6, 3.5f}, {14, 3.5f}, {18.5f, 8}, {18.5f, 20.5f}, {6, 20.5f}});
      return pen.path({{14, 3.5f}, {14, 8}, {18.5f, 8}});
  }
}

}  // namespace

void paint_game_files_glyph(Painter& painter, Glyph glyph, const Area& area, Rgba colour) {
  // An area without width or height must stop here: the lines' minimum width would still leave a
  // mark.
  if (std::min(area.width, area.height) > 0) draw({painter, area, colour}, glyph);
}

}  // namespace zq::app
