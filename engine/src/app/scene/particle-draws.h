// Particle draws: smoke, flames, wakes and sprays, explosions, and the pieces that fly off.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;
struct SceneModels;
struct SceneView;

void draw_particle_layer(Runtime&, SceneModels& models, const SceneView& view, u32 layer);
void draw_flying_debris(Runtime&, SceneModels& models);
void draw_nano_lines(Runtime&, SceneModels& models,
                     const SceneView& view);  // from builders to their work, for developers
void draw_match_explosions(Runtime&, SceneModels& models, const SceneView& view);

}  // namespace zq::app
