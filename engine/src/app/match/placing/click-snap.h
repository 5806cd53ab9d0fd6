// Click snap: clicks near to what they are meant for land on it, when the mod wants that.
#pragma once

#include <functional>
#include <optional>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;
struct PendingBuildSite;

struct SnapCell {
  i32 x = 0, z = 0;  // plots
  i32 score = 0;
  bool operator==(const SnapCell&) const = default;
};
// The plot of the highest score up to `radius` plots from `start`, and among equals the one nearest to the pointer,
// which is given in world units. None where no score is above 0.
std::optional<SnapCell> snap_cell(SnapCell start, i32 radius, f64 pointer_x, f64 pointer_z,
                                  const std::function<i32(i32 x, i32 z)>& score);

// A building that lives on metal or on a vent finds it near the pointer; none when the plain site stands.
std::optional<PendingBuildSite> snapped_build_site(Runtime&, f32 x, f32 y);  // canvas pixels

// Where a click to reclaim goes that hit nothing; none when it stays where it is.
std::optional<FixedVec3> snapped_reclaim_point(Runtime&, const FixedVec3& point);

}  // namespace zq::app
