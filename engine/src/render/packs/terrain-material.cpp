// The ground's material.
#include "render/packs/terrain-material.h"

#include <algorithm>

#include "render/packs/manifest-text.h"

namespace kry::render {
namespace {

// Merges three pack materials into one ground material with a shared set of layers. The builder
// checks keys, options and heightfield, then takes the materials in key order, checks each and
// copies its maps and factors into the layer of the same index. Layer 0 also supplies the ground's
// own colour map and texture scale. A failed check throws, and the builder turns that into a null
// result with an error text.
constexpr std::uint64_t max_samples = 1 << 24;
constexpr double max_extent = 1e7, max_height = 1e6;

// NaN fails both comparisons, so it counts as outside every range.
bool within(double value, double low, double high) { return value >= low && value <= high; }

bool valid_texture(const std::shared_ptr<const Texture>& texture) {
  return texture && texture->mipmaps && opaque_pack_texture(*texture);
}

bool supported(const TerrainMaterialOptions& options) {
  return std::ranges::all_of(options.repeat_length, [](float length) { return within(length, 1, 4096); }) &&
         std::ranges::all_of(options.roughness, [](float roughness) { return within(roughness, 0.2f, 1); }) &&
         within(options.slope_sharpness, 1, 16);
}

// A row of n samples spans n - 1 cells: 513 samples at a cell size of 16 give 8192. Zero samples
// would wrap around, so `bounded` tests for at least 2 first.
double extent(const Terrain& terrain, std::uint32_t samples) { return double{terrain.cell_size} * (samples - 1); }

bool bounded(const Terrain& terrain) {
  // Widened before multiplying, as the product of two 32-bit sizes can overflow 32 bits.
  const std::uint64_t samples = std::uint64_t{terrain.width} * terrain.height;
  return terrain.width >= 2 && terrain.height >= 2 && terrain.cell_size >= 0.0001f && samples <= max_samples &&
         terrain.heights.size() == samples && extent(terrain, std::max(terrain.width, terrain.height)) <= max_extent &&
         std::ranges::all_of(terrain.heights, [](float height) { return std::abs(height) <= max_height; });
}

// Needs a non-null `base_color_map` and layers below `index` that are already filled, because both
// are dereferenced here.
void set_layer(TerrainLayers& layers, unsigned index, const Material& material, const TerrainMaterialOptions& options) {
  for (const auto& map : {material.normal_map, material.orm_map})
    refuse_unless(!map || valid_texture(map), "terrain detail maps require bounded opaque mipmapped standalone pixels");
  const Texture& albedo = *material.base_color_map;
  // Compares contents, not pointers, so two textures loaded separately from equal pixels are
  // refused too.
  for (unsigned earlier = 0; earlier < index; ++earlier)
    refuse_unless(
        layers.albedo_maps[earlier]->width != albedo.width || layers.albedo_maps[earlier]->pixels != albedo.pixels,
        "terrain rock, dust and gravel require distinct albedo pixels");
  layers.albedo_maps[index] = material.base_color_map;
  layers.normal_maps[index] = material.normal_map;
  layers.orm_maps[index] = material.orm_map;
  layers.normal_strength[index] = material.normal_strength;
  layers.occlusion_strength[index] = material.occlusion_strength;
  // With an ORM map the material's own factors scale it. Without one, roughness comes from the
  // options and the layer is not metallic.
  layers.roughness[index] = material.orm_map ? material.roughness : options.roughness[index];
  layers.metallic[index] = material.orm_map ? material.metallic : 0;
  layers.inverse_repeat[index] =
      1 / (material.repeat_length > 0 ? material.repeat_length : options.repeat_length[index]);
}

}  // namespace

std::shared_ptr<const Material> build_terrain_material(const Terrain& terrain, const WorldMaterialPack& pack,
                                                       const std::array<std::string, 3>& keys, std::string& error,
                                                       const TerrainMaterialOptions& options) try {
  error.clear();
  refuse_unless(
      std::ranges::all_of(keys, plain_texture_key) && keys[0] != keys[1] && keys[0] != keys[2] && keys[1] != keys[2],
      "terrain layer keys must be three distinct material identities");
  // None of the keys present is a normal outcome and leaves `error` empty; one or two present is
  // an incomplete set and is refused.
  const auto present = std::ranges::count_if(keys, [&](const std::string& key) { return pack.has(key); });
  if (present == 0) return nullptr;
  refuse_unless(present == std::ssize(keys), "terrain layers require all three rock, dust and gravel bindings");
  refuse_unless(supported(options),
                "terrain layer repeat lengths, roughness or slope sharpness are outside their supported ranges");
  refuse_unless(bounded(terrain), "terrain material requires a bounded finite existing heightfield");

  const auto [lowest, highest] = std::ranges::minmax(terrain.heights);
  // Keeps the height range at least 1 wide, so that flat ground at 5 gets 5 to 6 and not an empty
  // range.
  auto layers = std::make_shared<TerrainLayers>(TerrainLayers{
      .min_height = lowest, .max_height = std::max(lowest + 1, highest), .slope_sharpness = options.slope_sharpness});
  auto ground = std::make_shared<Material>(Material{.roughness = 0.9f, .repeat = true, .terrain_layers = layers});
  for (unsigned index = 0; index < keys.size(); ++index) {
    const auto material = pack.material(keys[index], error);
    if (!material) return nullptr;
    refuse_unless(valid_texture(material->base_color_map) && material->base_color.w == 1,
                  "terrain layer albedos require bounded opaque mipmapped standalone pixels");
    // The ground has a single colour factor for its three layers. Index 0 is exempt because
    // `ground` still holds its default colour then.
    refuse_unless(index == 0 || material->base_color == ground->base_color,
                  "terrain layer albedos require a shared color factor");
    ground->base_color = material->base_color;
    set_layer(*layers, index, *material, options);
  }
  ground->base_color_map = layers->albedo_maps[0];
  // Counts how often layer 0 repeats across the ground: an extent of 8192 with a repeat length of
  // 64 gives 128.
  ground->uv_scale = {static_cast<float>(layers->inverse_repeat[0] * extent(terrain, terrain.width)),
                      static_cast<float>(layers->inverse_repeat[0] * extent(terrain, terrain.height))};
  return ground;
} catch (const std::exception& failure) {
  error = failure.what();
  return nullptr;
}

std::shared_ptr<const Material> build_terrain_material(const Terrain& terrain, const WorldMaterialPack& pack,
                                                       std::string& error, const TerrainMaterialOptions& options) {
  return build_terrain_material(
      terrain, pack, {"texture:terrain-rock", "texture:terrain-dust", "texture:terrain-gravel"}, error, options);
}

}  // namespace kry::render
