// Model shape: the polygons of one draw, as they lie on the map.
#pragma once

#include <span>
#include <vector>

#include "app/drawing/full-tier/card/card-frame.h"
#include "present/surface.h"

namespace zq::app::full {

struct Corner {
  i32 x = 0, y = 0;  // map pixels from the camera
  f32 u = 0, v = 0;  // 0 to 1 across the texture
  card::Colour colour{};
  i32 height = 0;  // more is nearer
};

struct Polygon {
  u32 first_corner = 0;
  u16 corner_count = 0;  // 0: hidden
  bool submerged = false;
  bool bright = false;      // its colours are halved, and its texture doubled
  bool opaque_key = false;  // the key index of its texture is a colour like the others
  u8 fan_corner = 0;        // that all its triangles share: 0, or 1 of a quad
  const Sprite* texture = nullptr;
  i32 height = 0;  // the mean of its corners

  u8 depth() const { return static_cast<u8>(height); }  // as a unit's picture would keep it
};

struct Shape {
  std::vector<Corner> corners;
  std::vector<Polygon> polygons;

  void clear() {
    corners.clear();
    polygons.clear();
  }
  std::span<const Corner> corners_of(const Polygon& polygon) const {
    return {corners.data() + polygon.first_corner, polygon.corner_count};
  }
};

// Its corners run clockwise on the screen.
inline bool faces_viewer(std::span<const Corner> corners) {
  if (corners.size() < 3) return false;
  i64 area = 0;
  const Corner* before = &corners.back();
  for (const Corner& corner : corners) {
    area += i64{before->x} * corner.y - i64{corner.x} * before->y;
    before = &corner;
  }
  return area > 0;
}

}  // namespace zq::app::full
