// Plane order: in which order polygons cover each other rightly, for a renderer that keeps no depth.
#pragma once

#include <unordered_map>

#include "app/drawing/full-tier/models/model-shape.h"

namespace zq::app::full {

// The polygons by their number, from the lowest to the highest wherever they overlap.
void find_plane_order(const Shape& shape, std::vector<u32>& order);

// Keeps each unit's order for as long as it has the same shape, wherever it goes.
class PlaneOrders {
 public:
  void sort(Shape& shape, const void* unit);
  u64 orders_found() const { return found_; }

 private:
  struct KeptPlaneOrder {
    u64 signature = 0;
    std::vector<u32> order;
  };
  std::unordered_map<const void*, KeptPlaneOrder> kept_;
  std::vector<Polygon> sorted_;
  u64 found_ = 0;
};

}  // namespace zq::app::full
