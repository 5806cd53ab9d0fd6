// Terrain picture: the ground below everything else, drawn when the view has moved.
#pragma once

#include "app/match/view/camera/match-camera.h"

namespace zq::app {

struct WorldScaling;

void refresh_terrain_picture(Runtime&, MapPoint camera, const WorldScaling& scaling);

}  // namespace zq::app
