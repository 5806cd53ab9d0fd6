// The radar picture of the side column: what it shows, and the way from it to the map.
#pragma once

#include <optional>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;

void draw_match_radar(Runtime&);  // into the picture of column and bars

bool radar_contains(Runtime&, f32 x, f32 y);
std::optional<FixedVec3> radar_world_point(Runtime&, f32 x, f32 y);
u16 pick_radar_unit(Runtime&, f32 x, f32 y);  // 0: none
void center_camera_on_radar_point(Runtime&, f32 x, f32 y);
bool pan_camera_from_radar(Runtime&, f32 x, f32 y);  // false outside the picture

}  // namespace zq::app
