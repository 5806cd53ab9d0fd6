/*
 * Draws debugging marks and contour lines over the battlefield. overlay_debug_grid walks the plots
 * in view, lifts their corners by half the ground's height, and hands each plot to Grid, which
 * draws what the chosen mode asks for; contours are added on top when an interval is set. Drawing
 * goes through the callbacks of OverlayRaster, and a missing one just leaves its marks out. One
 * Grid serves the whole walk, since the arrow colour carries over from plot to plot.
 */
#include "present/world/debug-grid.h"

#include <algorithm>
#include <cstdio>

#include "base/measures.h"
#include "present/world/radar-picture.h"
#include "sim/orders/map/spatial-state.h"
#include "view/world-view.h"

namespace zq::present::world_renderer {
namespace {

constexpr i32 map_left = 128, map_top = 32;
constexpr u8 goal_mark = 4;
// Indices for game_ui_color, not colours that can be drawn as they are.
enum GridColour : u32 { dark = 0, second = 4, below_sea = 13, bright = 15 };
constexpr std::array<u32, 3> movement_class_colours{4, 14, 10};

// Directions from up over the left all the way round.
constexpr std::array<PolygonVertex, 8> direction_steps{
    {{0, -1}, {-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}}};

// Finds where `level` lies on the line between two corners. With heights 0 and 1024 at x 0 and 16,
// level 256 gives x 4. The heights must differ, or this divides by zero; the contour loop only
// asks for levels above the lower corner and not above the higher one.
PolygonVertex between(const ContourVertex& low, const ContourVertex& high, i32 level) {
  const i64 up = i64{level} - low.height, down = i64{high.height} - level, all = i64{high.height} - low.height;
  return {static_cast<i32>((high.x * up + low.x * down) / all), static_cast<i32>((high.y * up + low.y * down) / all)};
}

struct Grid {
  const WorldView& view;
  const OverlayRaster& raster;
  const zq::Surface* surface;
  const DebugGridSources& sources;
  // Whether movement classes may be asked for; set once before the walk.
  bool movement = false;
  u8 arrow_colour = 0;  // an arrow of an unknown kind looks like the one before it

  u8 colour(u32 index) const { return game_ui_color(view, index); }
  void line(const PolygonVertex& from, const PolygonVertex& to, u8 with) const {
    if (raster.line) raster.line(raster.user, surface, from.x, from.y, to.x, to.y, with);
  }
  void diagonals(const std::array<PolygonVertex, 4>& p, u8 with) const {
    line(p[0], p[2], with);
    line(p[1], p[3], with);
  }
  // Two sides are enough, as the plots to the right and below draw the other two. Corners run from
  // the upper left clockwise.
  void edges(const std::array<PolygonVertex, 4>& p, u8 with) const {
    line(p[0], p[1], with);
    line(p[0], p[3], with);
  }
  void text(const char* words, const PolygonVertex& at, u8 with) const {
    if (raster.set_font) raster.set_font(raster.user, sources.font);
    if (raster.set_text_colors)
      raster.set_text_colors(raster.user, with, raster.text_transparent ? raster.text_transparent(raster.user) : 0);
    if (raster.text) raster.text(raster.user, surface, words, at.x, at.y);
  }

  void draw_movement(i32 column, i32 row, const std::array<PolygonVertex, 4>& p) {
    if (movement && sources.movement_class) {
      const u8 kind = sources.movement_class(sources.user, column, row);
      if (kind < movement_class_colours.size()) diagonals(p, colour(movement_class_colours[kind]));
    }
    if (!sources.route_mark) return;
    const u16 mark = sources.route_mark(sources.user, column, row);
    // The low byte holds the kind and the goal bit, bits 8 to 10 the direction: 0x0302 is kind 2
    // in direction 3.
    const u8 kind = static_cast<u8>(mark);
    if (kind & goal_mark) text("G", p[0], sources.mark_colour ? sources.mark_colour(sources.colour_user) : u8{0});
    // Without the goal bit, 0 and 3 have no arrow. The kind is passed on with that bit, so an
    // arrow on a goal plot matches neither 1 nor 2 and keeps the last colour.
    if (const u8 way = kind & static_cast<u8>(~goal_mark); way != 0 && way != 3) draw_arrow(kind, mark >> 8 & 7u, p[0]);
  }

  void draw_arrow(u8 kind, u32 direction, const PolygonVertex& corner) {
    if (kind == 1) arrow_colour = colour(bright);
    if (kind == 2) arrow_colour = colour(second);
    const PolygonVertex middle{corner.x + 8, corner.y + 8};
    const auto stroke = [&](u32 way, i32 length) {
      const PolygonVertex& step = direction_steps[way & 7];
      // Strokes end in the middle, so the arrow's tip is there and its shaft comes from behind.
      // Direction 2 points left, and its shaft starts 14 pixels to the right.
      line({middle.x - length * step.x, middle.y - length * step.y}, middle, arrow_colour);
    };
    stroke(direction, 14);
    stroke(direction + 1, 4);
    // Adding 7 is one step back in the circle of eight, without going below zero.
    stroke(direction + 7, 4);
  }

  void draw_contents(const MapPlot& cell, const std::array<PolygonVertex, 4>& p) const {
    const bool feature = cell.feature != feature_word::none;
    // An occupant goes before a feature when the plot has both, and its index gives the fill
    // colour.
    if ((cell.occupant || feature) && raster.polygon) {
      const std::array<i32, 8> points{p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y, p[3].x, p[3].y};
      raster.polygon(raster.user, surface, points.data(), 4,
                     static_cast<u8>(cell.occupant ? cell.occupant.index : cell.feature - 56));
    }
    if (cell.air_occupant) diagonals(p, static_cast<u8>(cell.air_occupant.index));
    if (!(cell.flags & sim::spatial_state::yard_solid_mark)) return;
    const auto middle = [&](std::size_t a, std::size_t b, i32 dx, i32 dy) {
      return PolygonVertex{(p[a].x + p[b].x) / 2 + dx, (p[a].y + p[b].y) / 2 + dy};
    };
    // The middles of the four sides, each moved 2 pixels inwards, so that the diamond stays clear
    // of the plot's edges.
    const std::array<PolygonVertex, 4> diamond{middle(0, 1, 0, 2), middle(1, 2, -2, 0), middle(2, 3, 0, -2),
                                               middle(3, 0, 2, 0)};
    for (std::size_t i = 0; i < 4; ++i) line(diamond[i], diamond[(i + 1) % 4], colour(bright));
  }

  void draw_coverage(i32 column, i32 row, const PolygonVertex& corner) const {
    // One value covers two by two plots, so it is marked at each of the four. With a coverage
    // width of 32, column 7 and row 5 read entry 2 * 32 + 3 = 67.
    const std::size_t cell = static_cast<std::size_t>(row / 2 * sources.coverage_width + column / 2);
    if (cell < sources.coverage.size() && sources.coverage[cell] && raster.fill_rect)
      raster.fill_rect(raster.user, surface, {corner.x - 5, corner.y - 5, corner.x + 5, corner.y + 5}, colour(bright));
  }

  void draw(i32 column, i32 row, const MapPlot& cell, const std::array<PolygonVertex, 4>& p) {
    // Ground exactly at sea level takes the below_sea colour.
    const u8 edge = colour(cell.height > view.world.sea_level ? bright : below_sea);
    switch (sources.mode) {
      case DebugGrid::movement:
        return draw_movement(column, row, p);
      case DebugGrid::contents:
        edges(p, edge);
        return draw_contents(cell, p);
      case DebugGrid::numbers: {
        edges(p, edge);
        char number[20];
        std::snprintf(number, sizeof number, "%d", cell.metal);
        return text(number, {p[0].x + 2, p[0].y + 2}, colour(bright));
      }
      case DebugGrid::coverage:
        edges(p, colour(dark));
        return draw_coverage(column, row, p[0]);
      // Off ends up here when only the contour lines are wanted.
      default:
        return;
    }
  }
};

}  // namespace

void overlay_contour_triangle(const OverlayRaster& raster, const zq::Surface* surface, const ContourStyle& style,
                              ContourVertex a, ContourVertex b, ContourVertex c) {
  // An interval of 0 would divide by zero below, and a negative one would not step downwards.
  if (style.interval <= 0) return;
  // Three swaps sort the corners by height, a lowest and c highest.
  if (c.height < b.height) std::swap(b, c);
  if (b.height < a.height) std::swap(a, b);
  if (c.height < b.height) std::swap(b, c);
  // Starts one step too high and goes down to the first level not above c. With c at 1000,
  // interval 300 and phase 50 it starts from 1250 and stops at 950; the lines are then 950, 650,
  // 350 and so on, while above a.
  i32 level = c.height - c.height % style.interval + style.phase + style.interval;
  do level -= style.interval;
  while (level > c.height);
  for (; level > a.height; level -= style.interval) {
    if (!raster.line) return;
    // A level line crosses the long side a-c and one of the short ones: b-c above the middle
    // corner, a-b at or below it. A flat triangle has no level above a and gets no line.
    const PolygonVertex from = between(a, c, level),
                        to = level > b.height ? between(b, c, level) : between(a, b, level);
    // Levels are in 1/256 of a height step. Ground at the base gets shade 16, and every 16 heights
    // make one shade: 40 above it gives 296 >> 4 = 18.
    const i32 shade = std::clamp(((level >> 8) - style.base + 256) >> 4, 0, 31);
    raster.line(raster.user, surface, from.x, from.y, to.x, to.y, contour_ramp[static_cast<std::size_t>(shade)]);
  }
}

void overlay_contour_quad(const OverlayRaster& raster, const zq::Surface* surface, const ContourStyle& style,
                          const std::array<PolygonVertex, 4>& points, const std::array<u8, 4>& heights) {
  std::array<ContourVertex, 4> corners;
  // The 2s round the division by 4 below. The height needs none: four times 64 make the 256 that
  // corner heights are scaled by, so 10, 10, 10 and 12 give 2688, which is 10.5.
  ContourVertex middle{2, 2, 0};
  for (std::size_t i = 0; i < 4; ++i) {
    corners[i] = {points[i].x, points[i].y, heights[i] * 256};
    middle = {middle.x + points[i].x, middle.y + points[i].y, middle.height + heights[i] * 64};
  }
  middle.x /= 4;
  middle.y /= 4;
  // Four triangles around the middle, so that the lines do not depend on which diagonal would
  // split the plot.
  for (std::size_t i = 0; i < 4; ++i)
    overlay_contour_triangle(raster, surface, style, corners[i], corners[(i + 1) % 4], middle);
}

void overlay_debug_grid(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                        const DebugGridSources& sources) {
  const World& game = view.world;
  // Contours can be drawn without a grid, so being off is not enough to stop here.
  if (!sources.cells || (sources.mode == DebugGrid::off && !sources.contour_interval)) return;
  Grid grid{view, raster, surface, sources};
  if (sources.mode == DebugGrid::movement)
    grid.movement = sources.movement_ready && sources.movement_ready(sources.user);
  const ContourStyle style{static_cast<i32>(sources.contour_interval), static_cast<i32>(sources.contour_phase),
                           static_cast<u8>(game.sea_level)};
  const i32 first_column = std::max(view.camera_x / plot_size, 0);
  // The last column and row are left out, because each plot reads the heights of its neighbours to
  // the right and below.
  const i32 end_column = std::min(game.width_cells - 1, first_column + sources.view_columns + 1);
  for (i32 row = std::max(view.camera_z / plot_size, 0); row < game.height_cells - 1; ++row) {
    bool all_below = true;
    for (i32 column = first_column; column < end_column; ++column) {
      const MapPlot* cell = sources.cells + std::ptrdiff_t{row} * game.width_cells + column;
      const std::array<u8, 4> heights{cell[0].height, cell[1].height, cell[game.width_cells + 1].height,
                                      cell[game.width_cells].height};
      const i32 x = column * plot_size - view.camera_x + map_left, y = row * plot_size + map_top - view.camera_z;
      const std::array<PolygonVertex, 4> corners{{{x, y - heights[0] / 2},
                                                  {x + plot_size, y - heights[1] / 2},
                                                  {x + plot_size, y + plot_size - heights[2] / 2},
                                                  {x, y + plot_size - heights[3] / 2}}};
      // Tested on the lifted corners, since high ground can reach into the view from a row that
      // would lie below it when flat. The walk ends after a row whose upper left corners are all
      // at or below the view's bottom.
      all_below = all_below && corners[0].y >= sources.view_bottom;
      grid.draw(column, row, *cell, corners);
      if (sources.contour_interval) overlay_contour_quad(raster, surface, style, corners, heights);
    }
    if (all_below) return;
  }
}

void overlay_debug_cursor_cross(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                                DebugGrid mode) {
  if (mode != DebugGrid::contents || !raster.line) return;
  const FixedVec3& at = view.pointer_position;
  const i32 x = (at.x >> 16) - view.camera_x + map_left;
  // Shifting the height by 17 takes its whole part and halves it in one go, to match the lift of
  // the plot corners.
  const i32 y = (at.z >> 16) - (at.y >> 17) - view.camera_z + map_top;
  const u8 colour = game_ui_color(view, bright);
  raster.line(raster.user, surface, x - 2, y, x + 2, y, colour);
  raster.line(raster.user, surface, x, y - 2, x, y + 2, colour);
}

}  // namespace zq::present::world_renderer
