// Contour lines: lines of equal height on the ground, while the console has them on.
#pragma once

namespace zq::app {

class Runtime;
struct SceneModels;
struct SceneView;

void draw_contour_lines(Runtime&, SceneModels& models, const SceneView& view);

}  // namespace zq::app
