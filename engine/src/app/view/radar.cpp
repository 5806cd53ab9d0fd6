#include "app/view/radar.h"

namespace zq::app {

void draw_match_radar(Runtime&) {}

bool radar_contains(Runtime&, f32, f32) { return false; }
std::optional<FixedVec3> radar_world_point(Runtime&, f32, f32) { return {}; }
u16 pick_radar_unit(Runtime&, f32, f32) { return 0; }
void center_camera_on_radar_point(Runtime&, f32, f32) {}
bool pan_camera_from_radar(Runtime&, f32, f32) { return false; }

}  // namespace zq::app
