// Pair search: how far apart two surfaces are, never wrong to the unsafe side, and which of their triangles may touch.
#pragma once

#include "checks/motion/clearance/mesh-sample.h"
#include "checks/motion/geometry/geometry-cache.h"
#include "checks/motion/motion-document.h"

namespace zq::app::motion_clearance {

using SharedEntry = std::shared_ptr<const TransformedGeometryCache::Entry>;

struct ClearanceLimits {
  bool reviewed = false;
  double minimum_separation = 0, comparison_error = 0;

  bool cleared_by(double lower_bound) const {
    return !reviewed || down(lower_bound - comparison_error) >= minimum_separation;
  }
};

// What the pairs of one tick share.
struct TickClearance {
  const Node& fixture;
  u32 tick = 0;
  ClearanceLimits limits;
  u64 most_narrow_calls = 0;
  u64 narrow_calls = 0;  // pairs of triangles examined closely
  bool ok = true;
};

struct PairResult {
  double certified = infinity, witness = infinity;  // the distance lies between them
  u64 contacts = 0, narrow_calls = 0;
  bool ok = true;
};

// `record` gets a record for each contact, and last a summary. Throws `std::runtime_error` beyond the tick's bound.
PairResult search_pair(TickClearance& tick, const MeshSample& a, const TriangleHierarchy& tree_a, const MeshSample& b,
                       const TriangleHierarchy& tree_b, const std::function<void(const Node&)>& record);

// Rounded for people, and under a second name to the bit.
void put_bound(Node& record, const std::string& name, double value);

}  // namespace zq::app::motion_clearance
