// Placing buildings: the frame under the pointer, and the order to build there.
#pragma once

#include <optional>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;

struct PendingBuildSite {
  FixedVec3 position;          // the middle of the footprint
  i32 cell_x = 0, cell_z = 0;  // its first plot
  i32 width = 0, depth = 0;    // plots
  bool buildable = false;
  bool kickout = false;  // units stand there that have to move away
};

std::optional<PendingBuildSite> pending_build_site(Runtime&, const FixedVec3& point);
std::optional<PendingBuildSite> build_site_under(Runtime&, f32 x, f32 y);  // canvas pixels

void place_pending_build(Runtime&, f32 x, f32 y);
void place_pending_build_at(Runtime&, const FixedVec3& point, bool queued);

void draw_build_site(Runtime&);  // on the battlefield's picture, while a building is to be placed

}  // namespace zq::app
