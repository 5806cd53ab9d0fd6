// Area filter: brings a battlefield that was drawn finer than the screen down to it, and enlarges one for the zoom.
#pragma once

#include <array>

#include "present/world/scaling-filters.h"

namespace zq::platform::job_pool {
class Pool;
}

namespace zq::present::world_renderer {

enum class AreaError : u32 {
  none,
  bad_scale,
  empty_picture,
  picture_too_large,
  no_plan,
  size_mismatch,
  scene_too_small,
  bad_stride,
  no_storage,
  bad_band,
  bad_phase
};
const char* area_error_text(AreaError error);

// The up to three scene pixels under one picture pixel, in parts of 65,536.
struct AreaTap {
  u32 first = 0;
  std::array<u32, 3> weights{};
};

// Made once for each scale, size and phase.
struct AreaPlan {
  u32 scale = 0;  // picture pixels to the scene pixel, 0x8000 to 0x10000; 0: no plan
  u32 picture_width = 0, picture_height = 0;
  u32 phase_x = 0, phase_y = 0;           // of the picture's edge over the scene, in 1/65,536 of a picture pixel
  u32 scene_width = 0, scene_height = 0;  // that are read
  i32 max_taps_x = 0, max_taps_y = 0;
  std::vector<AreaTap> column_taps, row_taps;
};

u32 area_scene_extent(u32 scale, u32 size, u32 phase);  // scene pixels for `size` picture pixels; 0 when out of range
AreaError plan_area_filter(AreaPlan& plan, u32 scale, u32 width, u32 height, u32 phase_x, u32 phase_y);
AreaError area_filter_rgb24(const AreaPlan& plan, const RgbSource& scene, const RgbTarget& picture,
                            platform::job_pool::Pool* pool);
AreaError area_filter_rgb24_rows(const AreaPlan& plan, const RgbSource& scene, const RgbTarget& picture, u32 first_row,
                                 u32 end_row);

u32 resample_scene_extent(f32 zoom, u32 size);
AreaError resample_nearest_rgb24(const RgbSource& scene, f32 zoom, const RgbTarget& picture,
                                 platform::job_pool::Pool* pool);

// How thick a line has to be in a finer scene to be seen on the screen.
i32 scene_line_thickness(f32 scene_scale, f32 zoom);

}  // namespace zq::present::world_renderer
