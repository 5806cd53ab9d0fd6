// Capture: the steps by which the draw list of a frame becomes the metal view's scene.
#pragma once

#include "app/drawing/metal/state.h"
#include "app/drawing/scene/match-models.h"

namespace zq::app {

struct Capture {
  Runtime& runtime;
  MetalState& state;
  MatchModels& models;
  u32 light_limit = 0;
  bool close_up = false;  // the ground view or the panel looks on

  // Of a point that the list has from the camera on.
  kry::render::Vec3 from_camera(FixedVector3 point) const {
    return kry::render::from_fixed(point) +
           kry::render::Vec3{static_cast<f32>(models.renderer.camera_x), 0, static_cast<f32>(models.renderer.camera_y)};
  }
};

void capture_scene(Runtime& runtime, MetalState& state);  // all of these steps
void capture_units(const Capture& capture);               // and features that have a model
void capture_sprites(const Capture& capture);
void capture_lines(const Capture& capture);  // and dots
void capture_projectiles(const Capture& capture);

// When there are as many as the quality allows, the one farthest from the viewer goes.
void add_point_light(const Capture& capture, const kry::render::PointLight& light);

// Makes the replacement of the kind of unit known that a flying piece came from.
void register_flying_piece(const Capture& capture, const formats::objects3d::Model* model);

}  // namespace zq::app
