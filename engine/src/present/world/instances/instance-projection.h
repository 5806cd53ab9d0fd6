// Instance projection: where the points of a model and of its shadow lie on a picture of full colours.
#pragma once

#include <cmath>

#include "present/polygons.h"
#include "present/world/instances/colored-instance.h"

namespace zq::present::world_renderer {

struct ClipBounds {  // right and bottom are outside
  i32 left = 0, top = 0, right = 0, bottom = 0;
  bool empty() const { return right <= left || bottom <= top; }
  bool contains(i32 x, i32 y) const { return x >= left && x < right && y >= top && y < bottom; }
};

struct InstanceProjection {
  const UnitProjection& unit;

  // Scale 0 and 1 return the value as it is, so no rounding through f64 takes place at normal
  // size. At scale 0.5 a value of 7 gives 3.5, which rounds to 4.
  i32 scaled(i64 value) const {
    if (unit.scale == 0 || unit.scale == 1) return static_cast<i32>(value);
    return trunc_i32(std::round(static_cast<f64>(value) * unit.scale), 0);
  }
  // Sums are taken in 64 bits and 16.16. The model's z runs against the world's, hence the minus.
  // Height lifts a point by half its amount: 10 units up means 5 pixels higher, and a depth of 60
  // before the bias.
  ShadedVertex operator()(const formats::objects3d::FixedVector3& v, i32 depth_bias, i32 shade) const {
    const i64 x = i64{unit.origin.x} + v.x - i64{unit.map_left} * 65'536;
    const i64 z = i64{unit.origin.z} - v.z - i64{unit.map_top} * 65'536, height = i64{unit.origin.y} + v.y;
    return {scaled(x >> 16) + unit.screen_left, scaled((z >> 16) - (height >> 17)) + unit.screen_top,
            depth_bias + static_cast<i32>(height >> 16) + 50, shade};
  }
  // The unit's own height is left out: the anchor lies on the ground even when the unit is above
  // it. The 5 pixels are added before scaling, so they shrink and grow with the picture.
  PolygonVertex shadow_anchor(i32 ground) const {
    const i64 x = ((i64{unit.origin.x} - i64{unit.map_left} * 65'536) >> 16) + 5;
    const i64 y = ((i64{unit.origin.z} - i64{unit.map_top} * 65'536) >> 16) - (ground >> 17);
    return {scaled(x) + unit.screen_left, scaled(y) + unit.screen_top};
  }
  // Height slants the shadow by a quarter to the right and up: a point 8 units high moves 2 pixels
  // each way.
  PolygonVertex shadow(const PolygonVertex& anchor, const formats::objects3d::FixedVector3& v) const {
    return {anchor.x + scaled((v.x >> 16) + (v.y >> 18)), anchor.y + scaled((-v.z >> 16) - (v.y >> 18))};
  }
};

// Darkens the ground under the model's shadow, each pixel once.
void stamp_instance_shadow(Surface& surface, const sim::model_runtime::Instance& instance,
                           const InstanceProjection& projection, i32 ground, const ClipBounds& clip);

}  // namespace zq::present::world_renderer
