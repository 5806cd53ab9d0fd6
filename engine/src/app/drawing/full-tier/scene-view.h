// Scene view: where the sprites and models of a frame land on what the graphics card draws into.
#pragma once

#include <cmath>

#include "app/drawing/full-tier/card/card-frame.h"

namespace zq::app::full {

struct SceneView {
  f32 left = 0, top = 0;           // of the view on the target
  f32 output_scale = 1;            // pixels of the target to one of the view
  f32 zoom = 1;                    // pixels of the view to one of the map
  f64 offset_x = 0, offset_y = 0;  // the camera's part of a map pixel
  u32 width = 0, height = 0;       // of the view
  u32 camera_x = 0, camera_y = 0;
  card::TargetHandle target = 0;
};

inline f32 pixels_per_map_pixel(const SceneView& view) { return view.zoom * view.output_scale; }

inline card::Rect scissor_of(const SceneView& view) {
  const auto whole = [](f32 value) { return static_cast<i32>(std::lround(value)); };
  const auto side = [&](u32 pixels) {
    return static_cast<i32>(std::ceil(view.output_scale * static_cast<f32>(pixels)));
  };
  return {whole(view.left), whole(view.top), side(view.width), side(view.height)};
}

// `gamma`: what each channel becomes, 256 bytes or null.
inline card::Colour flat_colour(u8 red, u8 green, u8 blue, const u8* gamma) {
  const auto channel = [gamma](u8 value) { return static_cast<f32>(gamma ? gamma[value] : value) / 255; };
  return {channel(red), channel(green), channel(blue), 1};
}

}  // namespace zq::app::full
