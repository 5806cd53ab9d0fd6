// Interface pass: what is drawn over the battlefield, and beside it.
#pragma once

#include "app/view/match-camera.h"

namespace zq::app {

struct SceneModels;

void draw_match_interface(Runtime&, SceneModels& models, MapPoint camera);

}  // namespace zq::app
