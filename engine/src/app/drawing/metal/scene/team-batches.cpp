// Team batches: the faces of a piece joined in one mesh, with their pictures side by side in one atlas.
#include "app/drawing/metal/scene/models.h"
#include "app/drawing/metal/state.h"

namespace zq::app {
namespace {

namespace render = kry::render;
namespace model = present::model;

// Sides double between these bounds, so an atlas is tried at 16, 32, 64 and so on up to 2048.
constexpr u32 least_side = 16, greatest_side = 2048;
constexpr u32 white_side = 4;  // of the block in the corner, where faces without a picture look
constexpr u32 border = 1;      // around each tile, so that filtering takes nothing from its neighbour

// `x` and `y` are the corner of the picture itself, inside its border.
struct Tile {
  SharedTexture texture;
  u32 x = 0, y = 0;
};
// The tile is an index and not a pointer, because the list of tiles still grows while faces are
// gathered. No tile means a plain white face.
struct Face {
  SharedMesh mesh;
  std::optional<std::size_t> tile;
};

// Fills rows from left to right in the given order, starting beside the white block. With side 16,
// an 8 by 8 picture needs 10 by 10 and lands at 5, 1. A second one wraps to row 10 and fails, as
// 20 exceeds 16; with side 32 it lands at 15, 1. After a failure the positions are partly set, but
// the next attempt writes them all again.
bool pack_tiles(std::vector<Tile>& tiles, u32 side) {
  u32 x = white_side, y = 0, row_height = white_side;
  for (Tile& tile : tiles) {
    const u32 width = tile.texture->width + 2 * border, height = tile.texture->height + 2 * border;
    if (x + width > side) {
      // Moves down by the tallest tile of the finished row and starts the new row's height at
      // zero.
      y += std::exchange(row_height, 0);
      x = 0;
    }
    if (width > side || y + height > side) return false;
    row_height = std::max(row_height, height);
    tile.x = x + border;
    tile.y = y + border;
    x += width;
  }
  return true;
}

SharedTexture paint_atlas(const std::vector<Tile>& tiles, u32 side) {
  render::Texture atlas{side, side, std::vector<u8>(std::size_t{side} * side * 4), false};
  const auto texel = [&](u32 x, u32 y) { return &atlas.pixels[(std::size_t{y} * side + x) * 4]; };
  for (u32 y = 0; y < white_side; ++y) std::fill_n(texel(0, y), white_side * 4, u8{255});
  for (const Tile& tile : tiles) {
    const render::Texture& picture = *tile.texture;
    // Repeats the picture's edge in the border: for size 8, positions 0 and 1 both read texel 0,
    // and 8 and 9 both read texel 7. The size must be at least 1, or the clamp would have its
    // bounds reversed.
    const auto inside = [](u32 at, u32 size) { return std::size_t{std::clamp(at, border, size) - border}; };
    for (u32 y = 0; y < picture.height + 2 * border; ++y)
      for (u32 x = 0; x < picture.width + 2 * border; ++x)
        std::copy_n(&picture.pixels[(inside(y, picture.height) * picture.width + inside(x, picture.width)) * 4], 4,
                    texel(tile.x - border + x, tile.y - border + y));
  }
  return std::make_shared<const render::Texture>(std::move(atlas));
}

render::Vec2 atlas_point(const Tile* tile, render::Vec2 uv, u32 side) {
  const auto share = [&](f32 within, u32 size, u32 corner) {
    return (within * static_cast<f32>(size) + static_cast<f32>(corner)) / static_cast<f32>(side);
  };
  // 1.5 texels from the corner is the centre of a texel inside the white block, so filtering meets
  // only white around it.
  if (!tile) return {share(0.5f, 1, 1), share(0.5f, 1, 1)};
  // For a picture 8 wide at x 5 in an atlas of 32, u 0.5 becomes (4 + 5) / 32 = 0.28125.
  return {share(uv.x, tile->texture->width, tile->x), share(uv.y, tile->texture->height, tile->y)};
}

SharedMesh join_faces(const std::vector<Face>& faces, const std::vector<Tile>& tiles, u32 side) {
  render::Mesh joined;
  for (const Face& face : faces) {
    const u32 first = static_cast<u32>(joined.vertices.size());
    // The indices of each face count from its own first vertex, so they are shifted by the
    // vertices already joined.
    for (const u32 index : face.mesh->indices) joined.indices.push_back(first + index);
    for (render::Vertex vertex : face.mesh->vertices) {
      if (!tiles.empty()) vertex.uv = atlas_point(face.tile ? &tiles[*face.tile] : nullptr, vertex.uv, side);
      joined.vertices.push_back(vertex);
    }
  }
  fit_bounds(joined);
  return std::make_shared<const render::Mesh>(std::move(joined));
}

// A logo passes even with the sequence bit, since its picture is looked up by team.
bool animated(const model::PreparedPrimitive& primitive) {
  return (primitive.flags & model::primitive_sequence) && !(primitive.flags & model::primitive_logo);
}

}  // namespace

// Each answer has `tried` set, refusals included. A single animated face refuses the whole piece,
// because the atlas is painted once.
TeamBatch object_batch(MetalState& state, const formats::objects3d::Object& object,
                       const model::PreparedObject& prepared, ObjectGeometry& geometry, u8 team) {
  const TeamBatch refused{true, nullptr, nullptr};
  if (std::ranges::any_of(prepared.primitives, animated)) return refused;
  std::vector<Face> faces;
  std::vector<Tile> tiles;
  for (const model::PreparedPrimitive& primitive : prepared.primitives) {
    Face face{primitive_mesh(state, object, primitive, geometry), std::nullopt};
    if (!face.mesh) continue;
    if (const SharedTexture texture = sprite_image(state, model::primitive_texture(primitive, false, team))) {
      // Faces that share a texture share its tile, found by comparing pointers.
      face.tile = static_cast<std::size_t>(std::ranges::find(tiles, texture, &Tile::texture) - tiles.begin());
      if (face.tile == tiles.size()) tiles.push_back({texture});
    }
    faces.push_back(std::move(face));
  }
  if (faces.empty()) return refused;
  // Takes the smallest side that holds all tiles. Without tiles the first side succeeds at once,
  // and the atlas stays null.
  for (u32 side = least_side; side <= greatest_side; side *= 2)
    if (pack_tiles(tiles, side))
      return {true, join_faces(faces, tiles, side), tiles.empty() ? nullptr : paint_atlas(tiles, side)};
  return refused;
}

}  // namespace zq::app
