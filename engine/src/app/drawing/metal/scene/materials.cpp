/*
 * Opens the material packs of the visuals folder and finds materials by key. prepare_materials
 * runs first: it opens the packs and then binds the defaults, which themselves may come from a
 * pack. Later lookups go through caches in MetalMaterials. A fault in the general world pack is
 * printed and drawing goes on without it, whereas a refused unit pack or world profile throws
 * UnitVisualFailure.
 */
#include "app/drawing/metal/scene/materials.h"

#include <iostream>

#include "app/core/clocks/loading-phase.h"
#include "app/drawing/metal/state.h"
#include "platform/environment.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace render = kry::render;
using render::Material;

// A missing file is no error and stays silent; std::filesystem::exists sets the code only when it
// cannot tell. That case and a failed opening are printed and loading goes on.
void open_world_pack(MetalMaterials& materials, const fs::path& folder) {
  std::error_code unknown;
  const bool there = fs::exists(folder / "world-materials.tdf", unknown);
  std::string error = unknown ? unknown.message() : "";
  if (there) {
    const LoadingPhase phase{"materials.world-pack.open"};
    materials.world_material_pack = render::WorldMaterialPack::open(folder, error);
  }
  if (!error.empty()) std::cerr << "world material pack skipped: " << error << '\n';
}

// Returns false only when the file is known to be absent. Not being able to tell throws, so a
// broken folder is not taken for one without packs.
bool file_present(const fs::path& file, const char* what) {
  std::error_code unknown;
  const bool there = fs::exists(file, unknown);
  if (unknown) throw UnitVisualFailure(std::string{what} + " cannot be inspected: " + unknown.message());
  return there;
}

// `open` is given the place for its error text.
template <class Open>
auto opened(const char* phase_name, const char* what, Open open) {
  const LoadingPhase phase{phase_name};
  std::string error;
  // Whatever tests false counts as a refusal, which lets one helper serve results of different
  // types.
  auto result = open(error);
  if (!result) throw UnitVisualFailure(std::string{what} + " refused: " + error);
  return result;
}

// A folder without the manifest is allowed. With no unit pack open, register_flying_piece returns
// at once and pieces keep their original look.
void open_unit_pack(MetalMaterials& materials, const fs::path& folder) {
  if (!file_present(folder / "unit-visuals.uvp", "unit visual manifest")) return;
  materials.unit_visual_pack = opened("unit-visuals.pack.open", "unit visual pack",
                                      [&](std::string& error) { return render::UnitVisualPack::open(folder, error); });
}

void open_world_profile(MetalState& state, const fs::path& folder, const std::string& map_name) {
  if (!file_present(folder / "world/world-profiles.tdf", "world profile")) return;
  MetalMaterials& materials = state.materials;
  std::string error;
  {
    // The braces end this phase before the next one is opened.
    const LoadingPhase phase{"world-profile.load"};
    materials.world_profile = render::load_world_profile(folder, map_name, error);
  }
  if (!error.empty()) throw UnitVisualFailure("world profile refused: " + error);
  if (!materials.world_profile) return;  // the map shows its own tiles
  const render::WorldProfile& profile = *materials.world_profile;
  // Opened from the profile's own directory, not from `folder`. From here on bound_world_material
  // asks this pack instead of the general one.
  materials.selected_world_pack =
      opened("materials.selected-world-pack.open", "selected world packet",
             [&](std::string& error) { return render::WorldMaterialPack::open(profile.directory, error); });
  opened("scenery-registry.configure", "scenery registry",
         [&](std::string& error) { return state.scenery.configure(folder / "world/scenery.tdf", error); });
  std::cout << "selected world profile: " << profile.name << ", " << state.scenery.registered_features()
            << " exact scenery identities, " << (profile.atmosphere ? "atmospheric" : "airless")
            << "; unused biome packets remain unloaded" << std::endl;
}

SharedMaterial bound_or(MetalMaterials& materials, std::string_view key, const Material& otherwise) {
  const SharedMaterial bound = bound_material(materials, key);
  return bound ? bound : std::make_shared<const Material>(otherwise);
}

// Takes away the maps, the base colour and the picture placement, and keeps the rest, such as
// roughness and the normal map. If there is nothing to take away the same pointer comes back, and
// team_material relies on that to see whether the two forms differ.
SharedMaterial plain_form(const SharedMaterial& material) {
  const Material usual;
  if (!material->base_color_map && !material->emissive_map && material->base_color == usual.base_color &&
      material->uv_scale == usual.uv_scale && material->uv_offset == usual.uv_offset && !material->repeat)
    return material;
  Material plain = *material;
  plain.base_color_map = plain.emissive_map = nullptr;
  plain.base_color = usual.base_color;
  plain.uv_scale = usual.uv_scale;
  plain.uv_offset = usual.uv_offset;
  plain.repeat = false;
  return std::make_shared<const Material>(std::move(plain));
}

void bind_defaults(MetalState& state, const std::string& map_name) {
  const LoadingPhase phase{"materials.defaults.bind"};
  MetalMaterials& materials = state.materials;
  materials.default_object_material = bound_or(materials, "default:object", {.metallic = 0.18f, .roughness = 0.65f});
  materials.default_water_material = bound_or(materials, "default:water", {.roughness = 0.14f});
  materials.default_effect_material = bound_or(materials, "default:effect", {.unlit = true});
  materials.plain_object_material = plain_form(materials.default_object_material);
  // With a world profile the terrain material is not set here.
  if (materials.world_profile) return;
  // The map's own entry goes first, then the pack's general terrain, then a plain rough material.
  // A map named "isle" asks for "terrain:maps/isle.tnt".
  const SharedMaterial own = bound_material(materials, "terrain:maps/" + map_name + ".tnt");
  state.scene.terrain_material = own ? own : bound_or(materials, "default:terrain", {.roughness = 0.94f});
}

// A pack's picture has no frame for each player, so an emblem keeps the game's own.
SharedMaterial team_material(MetalMaterials& materials, const std::string& key) {
  // The insertion succeeds only the first time a key is met, so the message comes once for each
  // key, not for each face.
  if (materials.world_material_pack && !key.empty() && materials.team_textures.insert(key).second &&
      materials.world_material_pack->has(key))
    std::cerr << "team material skipped: static replacement has no owner-frame binding\n";
  // Null leaves the face with the default material in object_geometry, which lets the object still
  // be drawn as one batch. A differing plain form forces it to be drawn face by face.
  return materials.plain_object_material != materials.default_object_material ? materials.plain_object_material
                                                                              : nullptr;
}

}  // namespace

void prepare_materials(MetalState& state, const fs::path& folder, const std::string& map_name) {
  const LoadingPhase phase{"materials.prepare"};
  state.scene.physical = platform::environment_value("KRY_MATERIALS") != "classic";
  // In classic mode the function ends before any pack is opened or default bound.
  if (!state.scene.physical) return;
  state.scene.exposure = 1;
  // Without a folder the defaults are still bound, from the built-in values.
  if (!folder.empty()) {
    open_world_pack(state.materials, folder);
    open_unit_pack(state.materials, folder);
    open_world_profile(state, folder, map_name);
  }
  // Must come after the packs: bound_material looks in the world pack, and a loaded profile
  // changes what happens to the terrain.
  bind_defaults(state, map_name);
}

// Null results are cached as well, so a refused key is reported once and then quietly gives null.
// Without a pack nothing is cached.
SharedMaterial bound_material(MetalMaterials& materials, std::string_view key) {
  if (!materials.world_material_pack) return nullptr;
  if (const auto known = materials.material_cache.find(key); known != materials.material_cache.end())
    return known->second;
  std::string error;
  SharedMaterial material = materials.world_material_pack->material(key, error);
  if (!error.empty()) std::cerr << "world material skipped: " << error << '\n';
  return materials.material_cache[std::string{key}] = std::move(material);
}

SharedMaterial bound_world_material(MetalMaterials& materials, std::string_view key) {
  if (key.empty()) return nullptr;
  // Without a selected pack the lenient lookup serves, where an absent material is merely null.
  if (!materials.selected_world_pack) return bound_material(materials, key);
  auto& cache = materials.selected_material_cache;
  if (const auto known = cache.find(key); known != cache.end()) return known->second;
  std::string error;
  const SharedMaterial material = cache[std::string{key}] = materials.selected_world_pack->material(key, error);
  if (material) return material;
  // Reached when the selected pack gave no material, with or without an error text; the general
  // pack is not tried in its place.
  throw UnitVisualFailure("selected world material refused: " + std::string{key} +
                          (error.empty() ? " is absent" : ": " + error));
}

SharedMaterial primitive_material(MetalMaterials& materials, const formats::objects3d::Object& object,
                                  const present::model::PreparedPrimitive& primitive) {
  // object_geometry uses the same number as an index once a material comes back, so a number out
  // of range must give null.
  if (primitive.primitive >= object.primitives.size()) return nullptr;
  const std::string& texture = object.primitives[primitive.primitive].texture;
  const std::string key = texture.empty() ? "" : "texture:" + texture;
  // Asked before the empty key is, so an emblem without a texture name still gets the plain
  // material.
  if (primitive.flags & present::model::primitive_logo) return team_material(materials, key);
  return key.empty() ? nullptr : bound_material(materials, key);
}

}  // namespace zq::app
