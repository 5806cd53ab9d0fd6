// Review stage: the neutral ground and light on which a unit is shown, and the camera that frames it.
#pragma once

#include "render/packs/units/visual-model.h"
#include "render/scene/camera.h"

namespace kry::render {

struct ReviewStage {
  bool physical = true, sky_lighting = true, ambient_contact = true;
  std::shared_ptr<const PhotographicEnvironment> environment = {};
  bool ground = true;
};

Scene review_stage(const UnitVisualBounds& bounds, const ReviewStage& stage);
Camera review_overhead_camera(const UnitVisualBounds& bounds, float aspect);

}  // namespace kry::render
