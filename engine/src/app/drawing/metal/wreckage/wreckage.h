// Wreckage: what the metal view keeps of all that lies about or flies apart.
#pragma once

#include "app/drawing/metal/wreckage/fragments.h"
#include "app/drawing/metal/wreckage/scenery.h"

namespace zq::app {

struct Wreckage {
  Fragments fragments;
  FragmentCells cells;
  SceneryRecords scenery;
};

// Lines of the statistics, on the standard output.
void report_scenery(const MetalState& state, const SceneryRecords& scenery);
void report_fragments(const Wreckage& wreckage);
void report_sprite_fallbacks(const SceneryRecords& scenery);

}  // namespace zq::app
