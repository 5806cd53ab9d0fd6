// View shake: great explosions shake the picture of the battlefield. What the pointer means stays where it was.
#pragma once

#include "app/match/view/camera/match-camera.h"

namespace zq::app {

void step_view_shake(Runtime&);    // each tick of the match
MapPoint shaken_camera(Runtime&);  // from where the battlefield is drawn

}  // namespace zq::app
