// What each frame does besides drawing: announcements of units, the camera's motion.
#pragma once

namespace zq::app {

class Runtime;

void present_unit_announcements(Runtime&);
void move_match_camera(Runtime&);

}  // namespace zq::app
