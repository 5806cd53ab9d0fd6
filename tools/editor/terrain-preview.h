// Terrain preview: a document as a scene, with a marker for everything that a schema places.
#pragma once

#include "editor/catalog.h"
#include "editor/document/document.h"
#include "render/scene/scene.h"

namespace kry::editor::native {

struct Preview {
  render::Scene scene;
  render::Terrain terrain;
};

Preview build_preview(const State& document, int schema, const Palette& palette, const std::atomic<bool>* cancel);

}  // namespace kry::editor::native
