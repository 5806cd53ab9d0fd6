// Plain visual: the faces of a unit's original model, for one that the visuals pack doesn't know.
#pragma once

#include "formats/objects3d.h"
#include "render/packs/units/visual-model.h"

namespace kry::workbench {

// Without pictures, in the team's colour, and the same at each level of detail.
std::shared_ptr<const render::UnitVisualModel> plain_visual(const zq::formats::objects3d::Model& model);

}  // namespace kry::workbench
