// The metal view's materials: the packs of the visuals folder, and what stands in where they have nothing.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "present/model/model-library.h"
#include "render/packs/material-pack.h"
#include "render/packs/units/visual-pack.h"
#include "render/packs/world-profile.h"

namespace zq::app {

struct MetalState;

using SharedMaterial = std::shared_ptr<const kry::render::Material>;

struct MetalMaterials {
  std::optional<kry::render::WorldMaterialPack> world_material_pack, selected_world_pack;
  std::optional<kry::render::WorldProfile> world_profile;
  std::optional<kry::render::UnitVisualPack> unit_visual_pack;
  std::map<std::string, SharedMaterial, std::less<>> material_cache, selected_material_cache;  // refusals too

  std::set<std::string> team_textures;  // keys that were met on an emblem

  // All null with KRY_MATERIALS=classic.
  SharedMaterial default_object_material, default_water_material, default_effect_material;
  SharedMaterial plain_object_material;  // the first without what would hide a team's colour
};

// Throws `UnitVisualFailure`. `folder` may be empty.
void prepare_materials(MetalState& state, const std::filesystem::path& folder, const std::string& map_name);

// Null means that there is nothing special. Each key is asked of a pack once.
SharedMaterial bound_material(MetalMaterials& materials, std::string_view key);
SharedMaterial bound_world_material(MetalMaterials& materials, std::string_view key);  // throws `UnitVisualFailure`
SharedMaterial primitive_material(MetalMaterials& materials, const formats::objects3d::Object& object,
                                  const present::model::PreparedPrimitive& primitive);

}  // namespace zq::app
