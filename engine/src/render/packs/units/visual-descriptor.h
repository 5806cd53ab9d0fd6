// "unit-visuals.uvp": the units of a pack, the models they were made for, and their surfaces.
#pragma once

#include <map>
#include <string_view>

#include "render/packs/units/visual-model.h"

namespace kry::render {

using LevelPaths = std::array<std::string, 3>;  // empty: omitted

struct ModelBinding {
  UnitVisualModel model;                       // without materials and meshes
  std::vector<std::vector<LevelPaths>> paths;  // by piece, then by surface
};

struct VisualDescriptor {
  std::map<std::string, ModelBinding> bindings;  // by key in small letters
  std::uint64_t pieces = 0, surfaces = 0;
  std::uint64_t mesh_paths = 0;  // distinct ones
};

// Throws `PackRefusal`.
VisualDescriptor parse_visual_descriptor(std::string_view text);

}  // namespace kry::render
