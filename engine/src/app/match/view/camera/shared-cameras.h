// Cameras that players share: as rectangles on the radar, and as one that a watcher's own camera follows.
#pragma once

#include <optional>

#include "ui/battle-panels/shared-cameras.h"

namespace zq::app {

class Runtime;

std::optional<ui::hud::MapCentre> camera_centre(Runtime&);  // what this machine tells the others
void take_reported_cameras(Runtime&, const ui::hud::ReportedCameras& reports);

void draw_shared_camera_rectangles(Runtime&);
void follow_shared_cameras(Runtime&);  // once a frame

}  // namespace zq::app
