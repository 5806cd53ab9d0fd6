// Camera range: how far the view may go. It ends with the map, and on a phone as far beyond it as controls cover the
// battlefield, so that all of the map can be looked at and tapped.
#pragma once

#include "app/match/view/camera/match-camera.h"

namespace zq::app {

struct CameraRange {
  MapPoint first, last;  // of the view's upper left corner
  MapPoint nearest(MapPoint camera) const;
};

CameraRange camera_range(Runtime&);

}  // namespace zq::app
