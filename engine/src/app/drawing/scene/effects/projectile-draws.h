// Projectile draws: beams, bolts, shells, flames and missiles, each as its weapon looks.
#pragma once

namespace zq::app {

class Runtime;
struct MatchModels;
struct SceneView;

void draw_model_projectiles(Runtime&, MatchModels& models, const SceneView& view);
void draw_other_projectiles(Runtime&, MatchModels& models, const SceneView& view);

}  // namespace zq::app
