// Debug grid: what the match knows of each plot, and lines of equal height, drawn over the ground.
#pragma once

#include "present/polygons.h"
#include "present/world/overlay-raster.h"

namespace zq::present::world_renderer {

// From deep water over the shore to the peaks.
inline constexpr std::array<u8, 32> contour_ramp{0,  0,  0,  0,  0,  0,  0,  0,  0,  0,   111, 110, 109, 108, 107, 106,
                                                 88, 87, 86, 85, 84, 83, 82, 81, 80, 255, 255, 255, 255, 255, 255, 255};

struct ContourStyle {
  i32 interval = 0;  // between the lines, in 1/256 of a height unit; none up to 0
  i32 phase = 0;
  u8 base = 0;  // sea level, in height units
};
struct ContourVertex {
  i32 x = 0, y = 0;
  i32 height = 0;  // in 1/256 of a height unit
};
void overlay_contour_triangle(const OverlayRaster& raster, const zq::Surface* surface, const ContourStyle& style,
                              ContourVertex a, ContourVertex b, ContourVertex c);
void overlay_contour_quad(const OverlayRaster& raster, const zq::Surface* surface, const ContourStyle& style,
                          const std::array<PolygonVertex, 4>& points, const std::array<u8, 4>& heights);

enum class DebugGrid : u8 { off, movement, contents, numbers, coverage };

struct DebugGridSources {
  DebugGrid mode = DebugGrid::off;
  i32 view_columns = 0, view_bottom = 0;  // plots across, and the classic screen's last row of the battlefield
  const MapPlot* cells = nullptr;
  std::span<const u16> coverage;  // of the viewing player, one for 2 x 2 plots
  i32 coverage_width = 0;
  const void* font = nullptr;
  u32 contour_interval = 0, contour_phase = 0;
  void* user = nullptr;  // for the next three
  bool (*movement_ready)(void* user) = nullptr;
  u8 (*movement_class)(void* user, i32 column, i32 row) = nullptr;
  u16 (*route_mark)(void* user, i32 column, i32 row) = nullptr;  // low byte: kind, 4 is a goal; high byte: direction
  void* colour_user = nullptr;
  u8 (*mark_colour)(void* colour_user) = nullptr;
};
void overlay_debug_grid(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                        const DebugGridSources& sources);
void overlay_debug_cursor_cross(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                                DebugGrid mode);

}  // namespace zq::present::world_renderer
