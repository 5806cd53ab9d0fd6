/*
 * Both steps have empty bodies, so idle_tick calls them without effect.
 */
#include "app/runtime/frame-duties.h"

namespace zq::app {

void present_unit_announcements(Runtime&) {}
void move_match_camera(Runtime&) {}

}  // namespace zq::app
