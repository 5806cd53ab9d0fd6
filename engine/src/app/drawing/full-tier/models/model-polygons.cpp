// The posed pieces of a unit as polygons, with their light and their textures.
#include <algorithm>

#include "app/drawing/full-tier/models/emitter.h"
#include "present/model/model-display.h"
#include "present/model/model-faces.h"

namespace zq::app::full {
namespace {

namespace model = present::model;
using present::gpu_world::MeshPrimitive;

// The row used for pieces without shading, and the limit above which a texture needs the brighter
// pages.
constexpr i32 plain_shade = 15;
// Row 15 comes to 1.03125 and is capped at full light, while row 14 gives 0.9625.
constexpr f32 shade_step = 0.06875f;  // of the light, from one row of the shade table to the next

// One piece, whose vertices are projected already.
struct PieceFaces {
  Emitter& emitter;
  const ModelMesh& mesh;
  const PieceLook& look;
  const model::PreparedObject& prepared;
  u8 team;
  bool shaded;
  StageState& stage = emitter.stage;

  // The normals are read only for a shaded piece. For others they may still be those of an earlier
  // piece.
  i32 shade_at(u16 vertex) const {
    return shaded ? model::shade_row(stage.normals[vertex], emitter.renderer.light, emitter.renderer.shade_scale)
                  : plain_shade;
  }

  card::Colour flat_colour_at(u8 colour, u16 vertex) const {
    const model::ModelDisplay* display = emitter.inputs.display;
    const u8* table = look.lit && display ? display->context.shade_table : nullptr;
    // The table has 256 entries to a row, so colour 10 in row 2 is entry 522. Unlit looks, or a
    // stage without a display, use the colour as it is.
    return emitter.palette_colour(table ? table[shade_at(vertex) * 256 + colour] : colour, look.alpha);
  }

  void light_texture(Polygon& polygon, std::span<Corner> corners, std::span<const u16> sources) const {
    // One corner above the plain row moves the whole polygon to the doubled texture, because a
    // polygon has one page. Its greys are then halved to match: row 20 gives 1.375, stored as
    // 0.6875, and row 8 in the same polygon gives 0.275 instead of 0.55.
    polygon.bright = std::ranges::any_of(sources, [this](u16 vertex) { return shade_at(vertex) > plain_shade; });
    for (std::size_t i = 0; i < corners.size(); ++i) {
      const f32 grey = std::min(static_cast<f32>(shade_at(sources[i])) * shade_step / (polygon.bright ? 2 : 1), 1.0f);
      corners[i].colour = {grey, grey, grey, look.alpha};
    }
  }

  void add(const MeshPrimitive& primitive) {
    const auto sources = std::span{mesh.source_vertices}.subspan(primitive.first_vertex, primitive.corner_count);
    // The mesh may name a vertex that the posed piece doesn't have. Such a face is dropped before
    // anything is pushed.
    if (std::ranges::any_of(sources, [this](u16 vertex) { return vertex >= stage.points.size(); })) return;
    std::vector<Corner>& corners = stage.shape.corners;
    // The fan corner is counted from the polygon's own first vertex: a first index of 42 with a
    // first vertex of 40 gives 2.
    Polygon polygon{.first_corner = static_cast<u32>(corners.size()),
                    .corner_count = primitive.corner_count,
                    .opaque_key = look.opaque_key,
                    .fan_corner = static_cast<u8>(mesh.triangles[primitive.first_index] - primitive.first_vertex)};
    if (primitive.kind != present::gpu_world::flat_mesh) {
      polygon.texture = primitive_texture(prepared.primitives[primitive.prepared], look.frozen, team);
      // Leaving here is still free of traces, since the corners are pushed only after it.
      if (!polygon.texture) return;
    }
    for (std::size_t i = 0; i < sources.size(); ++i) {
      const PixelPoint& point = stage.points[sources[i]];
      const auto& vertex = mesh.vertices[primitive.first_vertex + i];
      corners.push_back({point.x, point.y, vertex.u, vertex.v, {1, 1, 1, look.alpha}, point.depth});
      polygon.height += point.depth;
    }
    // The height is the mean of the corner depths: 10, 10, 14 and 14 add up to 48 and give 12.
    polygon.height /= primitive.corner_count;

    // Most of the work is in the colours, and half of all faces look away.
    const std::span<Corner> own{&corners[polygon.first_corner], sources.size()};
    // The span is made after the last `push_back`, which may move the corners elsewhere. Faces
    // that look away keep their white corners but are still added, so later steps find them in the
    // list.
    if (faces_viewer(own)) {
      if (polygon.texture && look.lit) light_texture(polygon, own, sources);
      // Without shading all corners have the same colour, so it is worked out for the first and
      // copied to the rest.
      for (std::size_t i = 0; !polygon.texture && i < own.size(); ++i)
        own[i].colour = i && !shaded ? own[0].colour : flat_colour_at(primitive.colour, sources[i]);
    }
    stage.shape.polygons.push_back(polygon);
  }
};

}  // namespace

// Points and normals are overwritten for each piece, so the faces of one must be added before the
// next is posed. Polygons are appended to what the shape already holds.
void add_unit_pieces(Emitter& emitter, const ModelRef& ref, const ModelMesh& mesh, const Placement& placement,
                     const PieceLook& look) {
  StageState& stage = emitter.stage;
  const u8 team = team_colour(emitter.renderer, *ref.unit);
  model::each_visible_piece(ref, [&](const model::PieceState& piece) {
    const bool taken = piece.flags & sim::model_runtime::piece_cached ? look.cached : look.uncached;
    if (!taken || piece.object >= mesh.pieces.size()) return;
    const model::PreparedObject& prepared = ref.prepared->objects[piece.object];
    const bool shaded = look.lit && (piece.flags & sim::model_runtime::piece_shaded);
    // Normals come from the posed vertices before projection, where they still have their three
    // dimensions.
    if (shaded) vertex_normals(ref.prepared->model->objects[piece.object], prepared, piece.vertices, stage.normals);
    stage.points.resize(piece.vertices.size());
    std::ranges::transform(piece.vertices, stage.points.begin(), placement);

    PieceFaces faces{emitter, mesh, look, prepared, team, shaded};
    const auto& part = mesh.pieces[piece.object];
    for (u32 i = 0; i < part.primitive_count; ++i) faces.add(mesh.primitives[part.first_primitive + i]);
  });
}

void hide_below(Shape& shape, i32 depth) {
  for (Polygon& polygon : shape.polygons)
    if (polygon.depth() <= depth) polygon.corner_count = 0;
}

// Heights have 16 fraction bits, so the shift gives whole units. With the sea at 50 and the unit
// at 30, the result is the unit's base depth plus 20. A unit exactly at sea level counts as dry.
i32 water_depth(const Emitter& emitter, const ModelRef& ref) {
  const i32 below = emitter.renderer.world->sea_level - (ref.unit->y >> 16);
  return below > 0 ? depth_base(ref) + below : -1;
}

}  // namespace zq::app::full
