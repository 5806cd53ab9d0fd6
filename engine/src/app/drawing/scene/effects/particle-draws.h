// Particle draws: smoke, flames, wakes and sprays, explosions, and the pieces that fly off.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;
struct MatchModels;
struct SceneView;

void draw_particle_layer(Runtime&, MatchModels& models, const SceneView& view, u32 layer);
void draw_flying_debris(Runtime&, MatchModels& models);
void draw_nano_lines(Runtime&, MatchModels& models,
                     const SceneView& view);  // from builders to their work, for developers
void draw_match_explosions(Runtime&, MatchModels& models, const SceneView& view);

}  // namespace zq::app
