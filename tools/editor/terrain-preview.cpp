/*
 * Builds a scene from a document: the terrain mesh with its tile picture, a marker for each
 * placement of one schema, and a sheet of water. The terrain is made first, because the markers
 * ask it for their height. Long steps look at the cancel flag as they go, so an outdated build
 * need not run to its end. The document is only read.
 */
#include "editor/terrain-preview.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "render/scene/terrain.h"

namespace kry::editor::native {
namespace {

using namespace render;
namespace tnt = zq::formats::tnt;

// Larger tile images are sampled down to this side.
constexpr std::uint32_t max_picture_side = 4096;

Terrain terrain_of(const tnt::Map& map) {
  Terrain terrain{map.width, map.height, cell_size};
  terrain.heights.reserve(map.attributes.size());
  for (const tnt::Attribute& cell : map.attributes) terrain.heights.push_back(cell.height);
  terrain.colors.assign(map.attributes.size(), {1, 1, 1, 1});
  return terrain;
}

// Picks the nearest tile pixel for each picture pixel. For terrain 8192 pixels wide the picture is
// 4096 wide, and its column 3 reads x = 6. Each side is limited separately, so the proportions of
// the picture may differ from those of the map.
std::shared_ptr<Texture> picture_of(const tnt::Map& map, Palette palette, const std::atomic<bool>* cancel) {
  const std::size_t across = map.tiles_across * tile_side, down = map.tiles_down * tile_side;
  if (!across || !down) throw std::runtime_error("The terrain has no drawable tile image");
  auto picture = std::make_shared<Texture>();
  picture->width = std::min<std::uint32_t>(across, max_picture_side);
  picture->height = std::min<std::uint32_t>(down, max_picture_side);
  picture->pixels.resize(std::size_t{4} * picture->width * picture->height);
  // The palette is a copy, so making all its colours opaque leaves the caller's alone.
  for (std::size_t alpha = 3; alpha < palette.size(); alpha += 4) palette[alpha] = 255;
  std::vector<std::size_t> columns;
  // The source columns are the same in each row and are worked out once.
  for (std::size_t column = 0; column < picture->width; ++column) columns.push_back(column * across / picture->width);

  std::uint8_t* out = picture->pixels.data();
  for (std::size_t row = 0; row < picture->height; ++row) {
    check_cancel(cancel);
    const std::size_t y = row * down / picture->height;
    const std::size_t first_tile = y / tile_side * map.tiles_across, line = y % tile_side * tile_side;
    for (const std::size_t x : columns) {
      // The checked access throws on a bad tile index instead of reading past the table; this path
      // does not go through the checks of terrain_bytes.
      const std::size_t tile = map.tile_map.at(first_tile + x / tile_side);
      std::memcpy(out, &palette[4 * map.tile_pixels.at(tile * tile_bytes + line + x % tile_side)], 4);
      out += 4;
    }
  }
  return picture;
}

// A pyramid 20 units wide and 30 high, with the middle of its base at the origin, so that moving
// it to a place stands it on the ground there. Four triangles are sides and two are the base.
Mesh marker() {
  return {{{{-10, 0, -10}}, {{10, 0, -10}}, {{10, 0, 10}}, {{-10, 0, 10}}, {{0, 30, 0}}},
          {0, 4, 1, 1, 4, 2, 2, 4, 3, 3, 4, 0, 0, 1, 2, 0, 2, 3}};
}

std::shared_ptr<const Mesh> water_mesh(const tnt::Map& map) {
  const float level = map.sea_level, width = map.width * cell_size, depth = map.height * cell_size;
  Mesh mesh{{{{0, level, 0}}, {{width, level, 0}}, {{width, level, depth}}, {{0, level, depth}}}, {0, 2, 1, 0, 3, 2}};
  // The alpha of 0.65 goes with the translucent flag that build_preview sets on this mesh.
  for (Vertex& vertex : mesh.vertices) vertex.color = {0.08f, 0.25f, 0.45f, 0.65f};
  return std::make_shared<Mesh>(std::move(mesh));
}

Vec4 colour_of(std::string_view kind, const Node& entry) {
  if (kind == "features") return {0.3f, 1, 0.3f, 1};
  if (kind == "specials") return {1, 0.8f, 0.1f, 1};
  // A unit without a player counts as player 1 and is blue.
  return entry.number("Player", 1) == 1 ? Vec4{0.2f, 0.5f, 1, 1} : Vec4{1, 0.2f, 0.2f, 1};
}

void add_markers(Preview& preview, const Node& schema, const std::atomic<bool>* cancel) {
  // All markers share this one mesh and differ only in position and tint.
  const auto mesh = std::make_shared<const Mesh>(marker());
  for (const std::string_view kind : placement_kinds) {
    const Node* group = schema.find(kind);
    if (!group) continue;
    for (const Node& entry : group->children) {
      check_cancel(cancel);
      const Place place = place_of(kind, entry);
      const float x = static_cast<float>(place.x), z = static_cast<float>(place.z);
      // Where the terrain gives no height the marker stands at 0 rather than being left out.
      const float y = terrain_height(preview.terrain, x, z).value_or(0);
      preview.scene.instances.push_back(
          {.mesh = mesh, .model = translation({x, y, z}), .tint = colour_of(kind, entry)});
    }
  }
}

}  // namespace

Preview build_preview(const State& document, int schema, const Palette& palette, const std::atomic<bool>* cancel) {
  check_cancel(cancel);
  Preview preview;
  preview.terrain = terrain_of(document.map);
  preview.scene.terrain_mesh = build_terrain(preview.terrain);
  check_cancel(cancel);
  preview.scene.terrain_texture = picture_of(document.map, palette, cancel);
  // An unknown schema is no failure: the terrain is then shown without markers.
  if (const Node* section = document.find_schema(schema)) add_markers(preview, *section, cancel);
  if (document.map.sea_level != 0) {
    preview.scene.instances.push_back({.mesh = water_mesh(document.map), .translucent = true});
  }
  check_cancel(cancel);
  return preview;
}

}  // namespace kry::editor::native
