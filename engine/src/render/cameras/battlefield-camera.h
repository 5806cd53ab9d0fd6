// The battlefield camera: looks at the map from above, and tilts towards the horizon as the player zooms in.
#pragma once

#include "render/scene/camera.h"
#include "render/scene/scene.h"

namespace kry::render {

// `base` is the view from above. The answer is no lower than `angle`, and steep enough for the ground to show.
Camera battlefield_camera(const Camera& base, const Terrain& terrain, float angle);

// Moves the camera in the horizontal plane until `anchor` lies at `screen`. False changes nothing.
bool pan_battlefield_camera(Camera& camera, Vec3 anchor, Vec2 screen);

}  // namespace kry::render
