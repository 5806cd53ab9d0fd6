// The polygons of a draw as triangles in the card frame.
#include <algorithm>

#include "app/drawing/full-tier/models/emitter.h"
#include "app/drawing/full-tier/models/quad-strips.h"

namespace zq::app::full {
namespace {

using card::Blend;
using card::Vertex;

constexpr f32 solid_texel = 0.5f;  // where the solid page is read

// The indices count from the first of the given vertices and are shifted to where these land in
// the frame: with 100 vertices there already, index 2 becomes 102. The index count is taken before
// anything is added, as it marks the start of this draw.
void append(card::CardFrame& frame, const card::Batch& batch, std::span<const Vertex> vertices,
            std::span<const u32> indices) {
  const u32 first = frame.index_count(), base = static_cast<u32>(frame.vertices.size());
  frame.vertices.insert(frame.vertices.end(), vertices.begin(), vertices.end());
  for (const u32 index : indices) frame.indices.push_back(base + index);
  count_draw(frame, batch, first);
}

// Makes two triangles fewer than there are corners, so it needs at least three. The last one wraps
// round to corner 0 if the fan starts at 1: a quad gives 1, 2, 3 and 1, 3, 0.
void make_fan(const Polygon& polygon, std::vector<u32>& indices) {
  const u32 count = polygon.corner_count, first = polygon.fan_corner;
  indices.resize(3 * (count - 2));
  for (u32 i = 0, next = first + 1; i < indices.size(); i += 3, ++next) {
    indices[i] = first;
    indices[i + 1] = next;
    indices[i + 2] = next + 1 == count ? 0 : next + 1;
  }
}

// The processor's texture runs from its first texel to its last one, and the corners lie on them.
void make_vertices(Emitter& emitter, const Polygon& polygon, const PlacedFrame& texture) {
  // Half a texel leads to the middle of a texel, while a whole canvas takes a smaller step.
  // Submerged polygons lose half their colour but keep their alpha.
  const f32 inset = emitter.canvas.whole() ? 1.0f / 64 : 0.5f, dim = polygon.submerged ? 0.5f : 1;
  std::vector<Vertex>& vertices = emitter.stage.vertices;
  vertices.clear();
  for (const Corner& corner : emitter.stage.shape.corners_of(polygon)) {
    const card::Colour& c = corner.colour;
    Vertex& vertex =
        vertices.emplace_back(emitter.canvas.vertex(corner.x, corner.y, {c.r * dim, c.g * dim, c.b * dim, c.a}));
    if (!texture.page) continue;
    // A texture 64 wide at 128 on a page of 1024, with an inset of 0.5, runs from 128.5 / 1024 to
    // 191.5 / 1024.
    vertex.u = (corner.u * (texture.width - 1) + inset + texture.x) / texture.side;
    vertex.v = (corner.v * (texture.height - 1) + inset + texture.y) / texture.side;
  }
}

// Strips are a nicety: they stop while the frame has room for all the rest.
bool cut_into_strips(Emitter& emitter, const Polygon& polygon) {
  // Needs the vertices of this polygon in the stage already. On false the caller draws the plain
  // fan.
  StageState& stage = emitter.stage;
  if (!polygon.texture || polygon.corner_count != 4 || emitter.frame.vertices.size() >= card::most_vertices / 2 ||
      emitter.frame.indices.size() >= card::most_indices / 2)
    return false;
  const card::Rect& clip = *emitter.canvas.to.clip;
  // Emptied first, because the walk only appends.
  stage.strip_vertices.clear();
  stage.strip_indices.clear();
  return walk_strips(stage.shape.corners_of(polygon).first<4>(), std::span<const Vertex>{stage.vertices}.first<4>(),
                     static_cast<f32>(clip.y), static_cast<f32>(clip.y + clip.h), stage.strip_vertices,
                     stage.strip_indices);
}

// True when nothing shows through: each vertex has full alpha, and the texture has no keyed texels
// or its key counts as a colour. It reads the texture, so the polygon must have one, which a quad
// cut into strips does.
bool opaque(StageState& stage, const Polygon& polygon) {
  return std::ranges::all_of(stage.vertices, [](const Vertex& vertex) { return vertex.colour.a >= 1; }) &&
         (polygon.opaque_key || !stage.pages.has_keyed_texels(*polygon.texture));
}

// Draws the same outline once more and adds blue to what is there. It reuses the vertices and
// indices of the plain fan and overwrites the vertices, so it must come after all other uses of
// them.
void add_blue_of_water(Emitter& emitter) {
  StageState& stage = emitter.stage;
  const card::PageHandle solid = stage.pages.solid_page(emitter.executor);
  if (!solid) return;
  const card::Colour blue{0, 0, emitter.blue_of_water(), 1};
  for (Vertex& vertex : stage.vertices) vertex = {vertex.x, vertex.y, blue, solid_texel, solid_texel};
  append(emitter.frame, emitter.canvas.batch(solid, Blend::additive), stage.vertices, stage.indices);
}

// False when the polygon faces away or its texture finds no page. Both are settled before anything
// is appended, so a dropped polygon leaves no trace in the frame.
bool emit_polygon(Emitter& emitter, const Polygon& polygon) {
  StageState& stage = emitter.stage;
  if (!faces_viewer(stage.shape.corners_of(polygon))) return false;
  PlacedFrame texture;
  if (polygon.texture) {
    // Without a key, the texels of the key index are placed as ordinary colours.
    const auto key = polygon.opaque_key ? std::nullopt : std::optional{present::model::model_key};
    texture = stage.pages.place_frame(emitter.executor, *polygon.texture, {polygon.bright, key});
    if (!texture.page) return false;
  }
  make_vertices(emitter, polygon, texture);
  make_fan(polygon, stage.indices);

  const card::Batch batch = emitter.canvas.batch(texture.page, Blend::alpha);
  // A see-through quad is drawn as strips alone, since strips over the plain quad would blend
  // twice on the same pixels.
  const bool in_strips = cut_into_strips(emitter, polygon);
  // Below strips the plain quad closes the cracks between their short edges and the neighbour's long one.
  if (!in_strips || opaque(stage, polygon)) append(emitter.frame, batch, stage.vertices, stage.indices);
  if (in_strips) append(emitter.frame, batch, stage.strip_vertices, stage.strip_indices);
  if (polygon.submerged) add_blue_of_water(emitter);
  return true;
}

}  // namespace

// Hidden polygons count neither as drawn nor as dropped. The others are drawn in list order, so
// any sorting must be done before.
void emit_polygons(Emitter& emitter) {
  ModelStageCounts& counts = emitter.stage.counts;
  for (const Polygon& polygon : emitter.stage.shape.polygons)
    if (polygon.corner_count >= 3) ++(emit_polygon(emitter, polygon) ? counts.polygons : counts.dropped_polygons);
}

// Draws the outlines of the stage's shape in one flat colour, on a canvas that may differ from the
// emitter's own. Textures play no part, so one batch serves for all polygons.
void emit_silhouettes(Emitter& emitter, const Canvas& canvas, Blend blend, const card::Colour& colour) {
  StageState& stage = emitter.stage;
  const card::PageHandle solid = stage.pages.solid_page(emitter.executor);
  if (!solid) return;
  const card::Batch batch = canvas.batch(solid, blend);
  for (const Polygon& polygon : stage.shape.polygons) {
    const std::span<const Corner> corners = stage.shape.corners_of(polygon);
    // This also passes over hidden polygons, which have no corners, and so keeps the fan to three
    // corners or more.
    if (!faces_viewer(corners)) continue;
    stage.vertices.clear();
    for (const Corner& corner : corners)
      stage.vertices.push_back(canvas.vertex(corner.x, corner.y, colour, solid_texel, solid_texel));
    make_fan(polygon, stage.indices);
    append(emitter.frame, batch, stage.vertices, stage.indices);
    ++stage.counts.shadows;
  }
}

}  // namespace zq::app::full
