/*
 * Works out where boxes, cell outlines and bars lie on the classic screen and hands the finished
 * shapes to the callbacks of an OverlayRaster. The three small helpers check a callback before
 * using it, so a raster may leave some out. One function fills in a raster whose callbacks go to
 * the surface routines. World positions are made relative to the camera, moved to the
 * battlefield's corner and raised by half their height, while the bars take screen positions from
 * their caller.
 */
#include "present/world/overlay-raster.h"

#include <algorithm>

#include "base/measures.h"
#include "formats/objects3d.h"
#include "present/polygons.h"
#include "present/rectangles.h"
#include "present/text/bitmap-text.h"
#include "present/world/radar-picture.h"
#include "view/world-view.h"

namespace zq::present::world_renderer {
namespace {

constexpr i32 left_edge = 128, upper_edge = 32;
// Indices into the interface colours, used through game_ui_color or, in overlay_meter_bar,
// directly in the caller's table.
enum OverlayColour : u32 { rest = 4, box = 10, bar = 15 };

void line(const OverlayRaster& raster, const zq::Surface* surface, const PolygonVertex& from, const PolygonVertex& to,
          u8 colour) {
  if (raster.line) raster.line(raster.user, surface, from.x, from.y, to.x, to.y, colour);
}
void draw_outline(const OverlayRaster& raster, const zq::Surface* surface, const Rect32& rect, u8 colour) {
  if (raster.rect_outline) raster.rect_outline(raster.user, surface, rect, colour);
}
void fill(const OverlayRaster& raster, const zq::Surface* surface, const Rect32& rect, u8 colour) {
  if (raster.fill_rect) raster.fill_rect(raster.user, surface, rect, colour);
}

}  // namespace

// Not called by the engine.
OverlayRaster present_overlay_raster() {
  OverlayRaster raster;
  raster.line = [](void*, const zq::Surface* surface, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) {
    draw_clipped_line(surface, x0, y0, x1, y1, colour);
  };
  raster.rect_outline = [](void*, const zq::Surface* surface, const Rect32& rect, u8 colour) {
    draw_rect_outline(surface, rect, colour);
  };
  raster.fill_rect = [](void*, const zq::Surface* surface, const Rect32& rect, u8 colour) {
    fill_clipped_rect(surface, rect, colour);
  };
  // The count is held to 0 to 4 because the corners sit in a fixed array; further points are
  // ignored.
  raster.polygon = [](void*, const zq::Surface* surface, const i32* points, i32 count, u8 colour) {
    std::array<PolygonVertex, 4> corners;
    count = std::clamp(count, 0, 4);
    for (i32 i = 0; i < count; ++i) corners[static_cast<std::size_t>(i)] = {points[2 * i], points[2 * i + 1]};
    fill_polygon(surface, corners.data(), count, colour);
  };
  raster.set_font = [](void*, const void* font) { set_active_font(static_cast<const u8*>(font)); };
  raster.text_transparent = [](void*) { return text_transparent(); };
  raster.set_text_colors = [](void*, i32 foreground, i32 background) { set_text_colors(foreground, background); };
  raster.text = [](void*, const zq::Surface* surface, const char* text, i32 x, i32 y) {
    draw_text(surface, text, x, y, -1);
  };
  return raster;
}

// The origin must already be relative to the camera, in 16.16. Each corner is turned about the
// model's own origin first and moved afterwards; the other way round would swing it about the
// corner of the view. A corner 20 units up is drawn 10 pixels higher.
void overlay_rotated_box(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                         const FixedVec3& origin, const std::array<FixedVec3, 4>& corners,
                         const sim::model_runtime::RotationWords& words) {
  std::array<PolygonVertex, 4> points;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const auto turned = sim::model_runtime::rotate_vector({corners[i].x, corners[i].y, corners[i].z}, words);
    points[i] = {((origin.x + turned.x) >> 16) + left_edge,
                 ((origin.z - turned.z) >> 16) - ((origin.y + turned.y) >> 17) + upper_edge};
  }
  // The remainder joins the last corner to the first and closes the box.
  for (std::size_t i = 0; i < points.size(); ++i)
    line(raster, surface, points[i], points[(i + 1) % points.size()], game_ui_color(view, box));
}

void overlay_selection_box(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                           const Unit& unit, const formats::objects3d::Object& object) {
  if (!(view.world.game_options & game_option::selection_boxes)) return;
  const auto [x0, y0, z0, x1, y1, z1] = formats::objects3d::object_bounds(object);
  const FixedVec3 origin{unit.x - view.camera_x * 65'536, unit.y, unit.z - view.camera_z * 65'536};
  // All four corners share one height, and they go round the rectangle in order, since neighbours
  // in the list are joined; another order would draw crossing lines.
  overlay_rotated_box(view, raster, surface, origin, {{{x0, y0, z0}, {x1, y0, z0}, {x1, y0, z1}, {x0, y0, z1}}},
                      {static_cast<u16>(unit.roll), unit.heading, static_cast<u16>(unit.pitch)});
}

// Not called by the engine.
void overlay_cell_outline(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface, i16 column,
                          i16 row, i16 width, i16 height, u8 ground, u32 colour) {
  // Ground is in whole units here, so halving it matches the shift by 17 in overlay_rotated_box:
  // ground 30 raises the outline 15 pixels.
  const i32 x = column * plot_size - view.camera_x + left_edge,
            y = row * plot_size - ground / 2 - view.camera_z + upper_edge;
  // An outline in the rest colour sits one pixel further in on each side, so it doesn't coincide
  // with one in another colour round the same cells.
  const i32 inset = colour == rest ? 1 : 0;
  draw_outline(raster, surface, {x + inset, y + inset, x + width * plot_size - inset, y + height * plot_size - inset},
               game_ui_color(view, colour));
}

// Below 1 percent only the frame is drawn, and above 100 the bar is simply full. With left 10,
// right 60 and 30 percent the filling ends at 10 + 50 * 30 / 100 = 25.
void overlay_traffic_bar(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                         const Rect32& rect, i32 percent) {
  const u8 colour = game_ui_color(view, bar);
  draw_outline(raster, surface, rect, colour);
  if (percent < 1) return;
  const i32 right = rect.left + (rect.right - rect.left) * std::min(percent, 100) / 100;
  fill(raster, surface, {rect.left, rect.top, right, rect.bottom}, colour);
}

// A maximum of 0 draws nothing, which also keeps the division from failing. The value is held
// between 0 and the maximum, and the product is taken in 64 bits so that large values don't
// overflow. From 0 to 40 with 3 of 4, the first part ends at 30 and the rest begins at 31.
void overlay_meter_bar(const OverlayRaster& raster, const zq::Surface* surface, i32 value, i32 maximum,
                       const Rect32& rect, const u8* colours, i32 dy) {
  if (!maximum || !colours) return;
  const i64 full = std::min(std::max(value, 0), maximum);
  const i32 right = rect.left + static_cast<i32>((rect.right - rect.left) * full / maximum);
  fill(raster, surface, {rect.left, rect.top + dy, right, rect.bottom + dy}, colours[box]);
  // A full bar has no rest to draw.
  if (right != rect.right)
    fill(raster, surface, {right + 1, rect.top + dy, rect.right, rect.bottom + dy}, colours[rest]);
}

void overlay_profile_bar(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface, i32 right,
                         i32 row_height, const char* label, i32 slot) {
  const ProfileTimes& times = view.profile_times;
  // The slot indexes the table of times, so one outside it draws nothing, not even the frame.
  if (slot < 0 || static_cast<std::size_t>(slot) >= std::size(times.window)) return;
  draw_outline(raster, surface, {right - 290, 38, 639, row_height * 9 + 41}, 255);
  const i32 top = slot * row_height + 40;
  if (raster.text) raster.text(raster.user, surface, label, right - 85, top);
  // The product is widened before multiplying, and a total of 0 counts as 1 to avoid dividing by
  // zero.
  const i32 share = static_cast<i32>(u64{times.window[slot]} * 100 / std::max(times.window_total, 1u));
  // Bars grow leftwards from right - 90 at two pixels a percent: 25 percent begins at right - 140,
  // and 100 percent reaches right - 290, the left side of the frame. The colour follows the slot,
  // so neighbouring rows differ.
  fill(raster, surface, {right - 90 - 2 * share, top, right - 90, top + row_height}, static_cast<u8>(slot + 1));
}

}  // namespace zq::present::world_renderer
