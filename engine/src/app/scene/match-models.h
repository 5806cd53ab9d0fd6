// Match models: what the scene keeps from frame to frame to draw a match with.
#pragma once

#include "present/world/viewport.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

struct SceneModels {
  const sim::match_runtime::Match* owner = nullptr;  // another match needs them made anew
  present::world_renderer::PaletteBytes palette_bytes{};
};

SceneModels& match_models(Runtime&);  // of the match that runs now

}  // namespace zq::app
