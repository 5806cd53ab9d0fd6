// World target plan: how the battlefield is drawn with several samples to the pixel, and brought down to the view.
#pragma once

#include "app/drawing/full-tier/card/card-frame.h"

namespace zq::app::full_supersampling {

struct WorldTargetPlan {
  u32 factor = 1;             // 1: no target is used
  u32 width = 0, height = 0;  // of the target
  f32 drawing_zoom = 1;       // its logical pixels to the map pixel
  f32 level_zoom = 1;         // that chooses the atlas's level
  card::Rect source_part{};   // texels
  card::Rect destination{};   // from the view's corner
  bool two_level = false;
};

u32 target_side(u32 pixels);   // with room to be divided by every whole zoom
f32 texel_scale_of(f32 zoom);  // texels to the map pixel when zoomed out: 1, 0.5 or 0.25
WorldTargetPlan plan_world_target(f32 zoom, u32 factor, u32 width, u32 height);

}  // namespace zq::app::full_supersampling
