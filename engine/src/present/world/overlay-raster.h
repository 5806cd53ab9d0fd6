// Overlay raster: bars, boxes and grids over the battlefield, drawn through whatever can draw lines.
#pragma once

#include "present/surface.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/models/model-runtime.h"

namespace zq {
struct WorldView;
}

namespace zq::present::world_renderer {

// Points are those of the classic screen, whose battlefield begins at (128, 32). What a raster lacks isn't drawn.
struct OverlayRaster {
  void* user = nullptr;
  void (*line)(void* user, const zq::Surface* surface, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour) = nullptr;
  void (*rect_outline)(void* user, const zq::Surface* surface, const Rect32& rect, u8 colour) = nullptr;
  void (*fill_rect)(void* user, const zq::Surface* surface, const Rect32& rect, u8 colour) = nullptr;
  void (*polygon)(void* user, const zq::Surface* surface, const i32* points, i32 count,
                  u8 colour) = nullptr;  // x, y, x, y
  void (*set_font)(void* user, const void* font) = nullptr;
  i32 (*text_transparent)(void* user) = nullptr;
  void (*set_text_colors)(void* user, i32 foreground, i32 background) = nullptr;
  void (*text)(void* user, const zq::Surface* surface, const char* text, i32 x, i32 y) = nullptr;
};
OverlayRaster present_overlay_raster();  // straight onto the surface; polygons of up to four corners

void overlay_rotated_box(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                         const FixedVec3& origin, const std::array<FixedVec3, 4>& corners,
                         const sim::model_runtime::RotationWords& words);
// Round the model's foot, while the console has the boxes on.
void overlay_selection_box(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                           const Unit& unit, const formats::objects3d::Object& object);
void overlay_cell_outline(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface, i16 column,
                          i16 row, i16 width, i16 height, u8 ground, u32 colour);

void overlay_traffic_bar(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface,
                         const Rect32& rect, i32 percent);
// `colours` are the 16 of the interface.
void overlay_meter_bar(const OverlayRaster& raster, const zq::Surface* surface, i32 value, i32 maximum,
                       const Rect32& rect, const u8* colours, i32 dy);
void overlay_profile_bar(const WorldView& view, const OverlayRaster& raster, const zq::Surface* surface, i32 right,
                         i32 row_height, const char* label, i32 slot);

}  // namespace zq::present::world_renderer
