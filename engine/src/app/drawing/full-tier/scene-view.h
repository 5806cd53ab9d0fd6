// Scene view: where the sprites and models of a frame land on what the graphics card draws into.
#pragma once

#include <algorithm>
#include <cmath>

#include "app/drawing/full-tier/card/card-frame.h"

namespace zq::app::full {

struct SceneView {
  f32 left = 0, top = 0;           // of the view on the target
  f32 output_scale = 1;            // pixels of the target to one of the view
  f32 zoom = 1;                    // pixels of the view to one of the map
  f64 offset_x = 0, offset_y = 0;  // the camera's part of a map pixel
  u32 width = 0, height = 0;       // of the view
  u32 before_x = 0, before_y = 0;  // of these lie before the map, and stay free
  i32 camera_x = 0, camera_y = 0;
  card::TargetHandle target = 0;
};

inline f32 pixels_per_map_pixel(const SceneView& view) { return view.zoom * view.output_scale; }

inline card::Rect scissor_of(const SceneView& view) {
  const auto whole = [](f32 value) { return static_cast<i32>(std::lround(value)); };
  const auto side = [&](u32 pixels) {
    return static_cast<i32>(std::ceil(view.output_scale * static_cast<f32>(pixels)));
  };
  const i32 before_x = side(view.before_x), before_y = side(view.before_y);
  return {whole(view.left) + before_x, whole(view.top) + before_y, std::max(side(view.width) - before_x, 0),
          std::max(side(view.height) - before_y, 0)};
}

// `gamma`: what each channel becomes, 256 bytes or null.
inline card::Colour flat_colour(u8 red, u8 green, u8 blue, const u8* gamma) {
  const auto channel = [gamma](u8 value) { return static_cast<f32>(gamma ? gamma[value] : value) / 255; };
  return {channel(red), channel(green), channel(blue), 1};
}

}  // namespace zq::app::full
