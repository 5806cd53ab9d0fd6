/*
 * Turns the selected map into what the metal view draws beneath its units: ground chunks, sky,
 * layered ground or a picture of the tiles, and water. The terrain comes first, because the
 * layered material and the water plane are both computed from it. Sky and layers are attempted
 * only for a physical scene with a unit visual pack. The tile picture comes last, as the fallback
 * when the chosen material covers the ground with neither a colour map nor layers. Results go
 * partly into the scene and partly into `MetalWorld`, which share one terrain.
 */
#include "app/drawing/metal/world.h"

#include <algorithm>
#include <iostream>

#include "app/core/clocks/loading-phase.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/state.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "base/measures.h"
#include "platform/environment.h"
#include "render/packs/photographic-environment.h"
#include "render/packs/terrain-material.h"
#include "render/scene/terrain.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using formats::tnt::Map;
using present::world_renderer::PaletteBytes;

// Null where a map names tiles that it lacks.
const u8* tile_colour(const Map& map, const PaletteBytes& palette, u32 x, u32 y) {
  // Tiles are listed row by row: on a map three tiles across, column 1 of row 2 is entry 7. Only
  // the end of the list is checked, so an x beyond the right edge would read from the next row.
  const std::size_t place = std::size_t{y / tile_side} * map.tiles_across + x / tile_side;
  if (place >= map.tile_map.size()) return nullptr;
  // The pixels of a tile lie together, row by row, before those of the next tile. The byte found
  // is a palette index, and each palette entry takes four bytes.
  const std::size_t at = (std::size_t{map.tile_map[place]} * tile_side + y % tile_side) * tile_side + x % tile_side;
  return at < map.tile_pixels.size() ? &palette[map.tile_pixels[at] * 4u] : nullptr;
}

void build_ground(const Map& map, MetalWorld& world) {
  constexpr unsigned chunk_cells = 32;
  const LoadingPhase phase{"terrain.geometry.prepare"};
  render::Terrain terrain{.width = map.width, .height = map.height};
  terrain.heights.reserve(map.attributes.size());
  for (const auto& cell : map.attributes) terrain.heights.push_back(cell.height);
  // Sized from the heights, so that every height has its colour.
  terrain.colors.assign(terrain.heights.size(), {1, 1, 1, 1});
  // Levels 0, 1 and 2 pass steps of 1, 2 and 4. This has to come before the terrain is moved into
  // its shared pointer below.
  for (unsigned level = 0; level < world.terrain_chunks.size(); ++level)
    world.terrain_chunks[level] = render::build_terrain_chunks(terrain, chunk_cells, 1u << level);
  world.terrain = std::make_shared<const render::Terrain>(std::move(terrain));
}

// An unset variable counts as "on"; any other word than the two is refused instead of being read
// as one of them.
bool atmosphere_setting() {
  const std::string setting = platform::environment_value("KRY_ATMOSPHERE").value_or("on");
  if (setting != "on" && setting != "off") throw UnitVisualFailure("Unsupported atmosphere setting");
  return setting == "on";
}

void load_photographic_sky(render::Scene& scene, const std::filesystem::path& folder) {
  const LoadingPhase phase{"photographic-environment.load"};
  try {
    scene.photographic_environment = render::load_photographic_environment(folder);
  } catch (const std::exception& error) {
    // Rethrown as the one failure type that callers of `build_metal_world` are told to expect.
    throw UnitVisualFailure(std::string{"photographic environment refused: "} + error.what());
  }
  // No panorama without an exception is not a failure: the scene keeps the plain colours set
  // before.
  if (!scene.photographic_environment) return;
  const render::LinearPanorama &visible = *scene.photographic_environment->visible,
                               &lighting = *scene.photographic_environment->lighting;
  std::cout << "photographic environment loaded: " << visible.width << 'x' << visible.height << " visible, "
            << lighting.width << 'x' << lighting.height << " lighting, "
            << (visible.pixels.size() + lighting.pixels.size()) * sizeof(u16)
            << " retained source bytes; shared battlefield views" << std::endl;
}

void build_sky(MetalState& state, const std::filesystem::path& folder) {
  render::Scene& scene = state.scene;
  scene.atmosphere = atmosphere_setting();
  scene.sky_color = {0.55f, 0.68f, 0.86f};
  scene.ground_color = {0.18f, 0.13f, 0.09f};
  // A profile without an atmosphere replaces the daylight colours by near black and clears the
  // air. It leaves `scene.atmosphere` alone, so the setting still decides below whether a
  // photographic sky is looked for.
  if (const auto& profile = state.materials.world_profile; profile && !profile->atmosphere) {
    scene.sky_color = {0.008f, 0.009f, 0.012f};
    scene.air_density = scene.haze_density = scene.cloud_cover = 0;
  }
  if (scene.atmosphere && !folder.empty()) load_photographic_sky(scene, folder);
}

void build_ground_layers(MetalState& state, const std::string& map_name) {
  const MetalMaterials& packs = state.materials;
  std::string error;
  // A pack selected together with a profile is binding: its layers are built or the match view
  // fails. The older pack further down is optional, and its failure only leaves the ground to the
  // tile picture.
  if (packs.world_profile && packs.selected_world_pack) {
    const LoadingPhase phase{"terrain.selected-material.build"};
    state.scene.terrain_material = render::build_terrain_material(*state.world.terrain, *packs.selected_world_pack,
                                                                  packs.world_profile->layers, error);
    if (state.scene.terrain_material) return;
    // The builder can return nothing without giving an error, which here means that the pack lacks
    // layers the profile needs.
    throw UnitVisualFailure("selected terrain refused: " + (error.empty() ? "required layers are absent" : error));
  }
  // Packs from before the profiles have grounds for this one map.
  if (!packs.world_material_pack || map_name != "Embar Plateau") return;
  const LoadingPhase phase{"terrain.material.build"};
  if (auto layers = render::build_terrain_material(*state.world.terrain, *packs.world_material_pack, error))
    state.scene.terrain_material = std::move(layers);
  else if (!error.empty())
    std::cerr << "layered terrain skipped: " << error << '\n';
}

// The map's own tiles; of a very large map every second pixel, or fewer.
std::shared_ptr<const render::Texture> tile_picture(const Map& map, const PaletteBytes& palette) {
  constexpr u32 longest_side = 8192;
  const LoadingPhase phase{"terrain.original-texture.prepare"};
  const u32 width = map.tiles_across * tile_side, height = map.tiles_down * tile_side;
  // Rounds up to the smallest step that fits. Both sides are whole tiles, so adding the limit less
  // one tile is enough: 8192 pixels give step 1, one tile more gives 2, and 16384 still give 2.
  const u32 step = std::max(1u, (std::max(width, height) + longest_side - tile_side) / longest_side);
  render::Texture picture{std::max(1u, width / step), std::max(1u, height / step)};
  // The new bytes are zero, so a pixel without a tile stays transparent black.
  picture.pixels.resize(std::size_t{picture.width} * picture.height * 4);
  u8* texel = picture.pixels.data();
  // The bounds come from the picture and not from the map, so exactly as many texels are written
  // as were allocated; a remainder smaller than a step is dropped.
  for (u32 y = 0; y < picture.height * step; y += step) {
    // The texel advances in the loop header, so that a skipped pixel still uses up its place.
    for (u32 x = 0; x < picture.width * step; x += step, texel += 4) {
      const u8* colour = tile_colour(map, palette, x, y);
      if (!colour) continue;
      std::copy_n(colour, 3, texel);
      texel[3] = 255;
    }
  }
  return std::make_shared<const render::Texture>(std::move(picture));
}

std::shared_ptr<const render::Mesh> water_plane(const render::Terrain& terrain, f32 level) {
  constexpr render::Vec4 colour{0.12f, 0.28f, 0.42f, 0.38f};
  // The width counts height samples, and the plane spans the cells between them: 129 samples make
  // 128 cells.
  const f32 east = static_cast<f32>(terrain.width - 1) * terrain.cell_size;
  const f32 south = static_cast<f32>(terrain.height - 1) * terrain.cell_size;
  // Two triangles share the diagonal from corner 0 to corner 2, both wound the same way round.
  render::Mesh mesh{.indices = {0, 2, 1, 0, 3, 2}};
  for (const render::Vec2 uv : {render::Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}})
    mesh.vertices.push_back({.position = {uv.x * east, level, uv.y * south}, .color = colour, .uv = uv});
  return std::make_shared<const render::Mesh>(std::move(mesh));
}

}  // namespace

void build_metal_world(Runtime& runtime, MetalState& state) {
  const SelectedMap& selected = selected_map(runtime);
  const Map& map = *selected.terrain;
  render::Scene& scene = state.scene;
  build_ground(map, state.world);
  scene.terrain = state.world.terrain;
  if (scene.physical && state.materials.unit_visual_pack) {
    build_sky(state, runtime.options.visuals_dir);
    build_ground_layers(state, selected.name);
  }
  // Checked only after the layers had their chance, because the tile picture can be up to 8192
  // texels on a side and is wasted under a material that brings its own colours.
  const render::Material* ground = scene.terrain_material.get();
  if (!ground || (!ground->base_color_map && !ground->terrain_layers))
    scene.terrain_texture = tile_picture(map, state.palette);
  state.world.sea_level = static_cast<f32>(map.sea_level);
  // A sea level of zero means a dry map, and the water mesh stays null.
  if (map.sea_level > 0) state.world.water_mesh = water_plane(*scene.terrain, state.world.sea_level);
}

}  // namespace zq::app
