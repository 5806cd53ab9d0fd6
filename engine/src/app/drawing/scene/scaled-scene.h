// Scaled scene: a battlefield that is drawn at another scale than it shows at, and brought to its size afterwards.
#pragma once

#include <optional>

#include "app/match/view/camera/world-scaling.h"

namespace zq::app {

class Runtime;

// For the next drawing of the match.
WorldScaling world_scaling(Runtime&);

// From the scene's picture to the battlefield's. Both throw std::runtime_error when the two don't fit together.
void resample_scene(Runtime&, const WorldScaling& scaling);
void area_filter_scene(Runtime&, const WorldScaling& scaling);

void render_match_surface_at(Runtime&, std::optional<f32> scene_scale);
// For whoever wants the pictures of the match: draws the last frame again as the processor alone would show it,
// unless it was drawn so.
void ensure_screen_world(Runtime&);

}  // namespace zq::app
