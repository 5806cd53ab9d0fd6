// Clearance measurement: proves, tick by tick, that the pieces of a unit keep clear of each other and of the ground.
#pragma once

#include "checks/motion/clearance/separated-proofs.h"

namespace zq::app::motion_clearance {

class ClearanceMeasurement {
 public:
  struct Verdict {
    bool ok = true;
    u64 narrow_calls = 0;
  };

  // The fixture outlives it. `write` gets the evidence, one record a line. The bounds are those of one tick.
  ClearanceMeasurement(const Node& fixture, u64 most_triangle_pairs, u64 most_triangles, LineWriter write);

  // Throws `std::runtime_error` when the samples are not the expected surfaces and some terrain, or beyond a bound.
  Verdict measure(u32 tick, std::span<const MeshSample> samples, const std::set<SurfaceName>& expected,
                  bool limits_reviewed);

 private:
  struct Surface {
    const MeshSample& sample;
    SharedEntry entry;
    const std::optional<ExactCenteredShape>& shape;
  };
  struct KnownShape {
    std::weak_ptr<const TransformedGeometryCache::Entry> entry;
    std::optional<ExactCenteredShape> shape;
  };

  std::vector<Surface> select_geometry(std::span<const MeshSample> samples);
  Node pair_identity(const Surface& a, const Surface& b, bool limits_reviewed, const std::string* certificate) const;
  void measure_pair(TickClearance& tick, const Surface& a, const Surface& b);

  const Node& fixture_;
  std::string fixture_digest_;
  u64 most_triangle_pairs_, most_triangles_;
  LineWriter write_;
  TransformedGeometryCache geometry_;
  std::map<const TransformedGeometryCache::Entry*, KnownShape> shapes_;
  ExactClearanceCache pair_proofs_;
  u64 retention_budget_ = 256 << 20;
  SeparatedProofs separated_;
};

}  // namespace zq::app::motion_clearance
