/*
 * Draws models straight onto a surface, without a depth plane or a kept sprite. Vertices are
 * turned if need be, moved to their place, projected to screen points and handed face by face to
 * the polygon and texture routines. Debris comes in world positions and has the camera taken off
 * here; shots and splinters come already counted from the camera's corner. The point lists are
 * scratch memory of the thread, so one model has to be finished before the next begins.
 */
#include "present/model/loose-models.h"

#include "present/model/model-faces.h"
#include "present/model/textures/textured-quads.h"
#include "sim/rules/effects/particles.h"

namespace zq::present::model {
namespace {

template <class TextureOf>
void draw_faces(const Surface* surface, const Object& object, const PreparedObject& prepared,
                const std::vector<PolygonVertex>& points, TextureOf&& texture_of) {
  // A face that isn't flat needs exactly the corners of a textured quad and a texture; otherwise
  // it is left out.
  each_face(object, prepared, points, [&](const PreparedPrimitive& face, std::span<const PolygonVertex> corners) {
    if (face.flags & primitive_flat)
      fill_polygon(surface, corners.data(), static_cast<i32>(corners.size()), face.colour);
    else if (corners.size() == textured_corners)
      if (const Sprite* texture = texture_of(face)) texture_quad(surface, texture, corners.data());
  });
}

// Where a point lies whose place is counted from the camera's corner.
PolygonVertex on_screen(const ModelRenderer& renderer, i64 x, i64 y, i64 z) {
  // Coordinates are in 65,536ths of a pixel. The shift by 17 halves the height: a point 10 pixels
  // up is drawn 5 pixels higher.
  return {static_cast<i32>(x >> 16) + renderer.origin_x,
          static_cast<i32>(z >> 16) + renderer.origin_y - static_cast<i32>(y >> 17)};
}

// There is one list for each thread, and each call empties it. A reference from an earlier call
// then sees the new points.
std::vector<PolygonVertex>& scratch_points() {
  thread_local std::vector<PolygonVertex> points;
  points.clear();
  return points;
}

}  // namespace

void draw_rotated_debris(const ModelRenderer& renderer, const Surface* surface, const Rect32& clip,
                         const Object& object, const PreparedObject& prepared, const RotationWords& words,
                         const FixedVector3& position, u8 logo, std::vector<FixedVector3>& scratch) {
  scratch.clear();
  // Negating x and z is half a turn about the upright axis, and it has to come before the
  // rotation. The result stays in the caller's `scratch`.
  for (const FixedVector3& vertex : object.vertices)
    scratch.push_back(sim::model_runtime::rotate_vector({-vertex.x, vertex.y, -vertex.z}, words));
  draw_debris_piece(renderer, surface, clip, object, prepared, scratch, position, logo);
}

void draw_debris_piece(const ModelRenderer& renderer, const Surface* surface, const Rect32& clip, const Object& object,
                       const PreparedObject& prepared, std::span<const FixedVector3> vertices,
                       const FixedVector3& position, u8 logo) {
  // The camera counts in whole pixels, so it is scaled up to match the position. In 64 bits
  // neither the product nor the difference can overflow.
  const i64 x = position.x - i64{renderer.camera_x} * 65'536, z = position.z - i64{renderer.camera_y} * 65'536;
  const PolygonVertex middle = on_screen(renderer, x, position.y, z);
  // The test looks at the piece's own place alone: a piece whose place is inside is drawn with all
  // its faces, even those that reach out of `clip`.
  if (!base::geometry::rect_contains_point(&clip, middle.x, middle.y)) return;
  auto& points = scratch_points();
  for (const FixedVector3& vertex : vertices)
    points.push_back(on_screen(renderer, x + vertex.x, i64{position.y} + vertex.y, z - vertex.z));
  draw_faces(surface, object, prepared, points,
             [logo](const PreparedPrimitive& face) { return primitive_texture(face, false, logo); });
}

// The vertices are turned just as they come; a caller that wants the half turn does it beforehand.
void draw_rotated_object(const ModelRenderer& renderer, const Surface* surface, const FixedVector3& position,
                         std::span<const FixedVector3> vertices, const Object& object, const PreparedObject& prepared,
                         const RotationWords& words) {
  auto& points = scratch_points();
  for (const FixedVector3& vertex : vertices) {
    const FixedVector3 turned = sim::model_runtime::rotate_vector(vertex, words);
    points.push_back(
        on_screen(renderer, i64{position.x} + turned.x, i64{position.y} + turned.y, i64{position.z} - turned.z));
  }
  // Shots belong to nobody's colours: even an emblem runs through its frames.
  draw_faces(surface, object, prepared, points, [](const PreparedPrimitive& face) {
    return primitive_texture(face, false, static_cast<u8>(face.cursor.frame));
  });
}

void draw_projectile_model(const ModelRenderer& renderer, const Surface* surface, const FixedVector3& position,
                           const Object& object, const PreparedObject& prepared, const RotationWords& words) {
  // A list of its own, since draw_rotated_object fills the shared points while it still reads
  // these vertices.
  thread_local std::vector<FixedVector3> vertices;
  vertices.clear();
  for (const FixedVector3& vertex : object.vertices) vertices.push_back({-vertex.x, vertex.y, -vertex.z});
  draw_rotated_object(renderer, surface, position, vertices, object, prepared, words);
}

// The eight vertices stay at zero, because the corners come from the fragment and just the faces
// are used. Corner i of the side 0 1 2 3 is joined to corner 7 - i of the opposite one: 0 to 7, 1
// to 6, 2 to 5, 3 to 4. A fragment's vertices have to follow that order.
const Object& shatter_box() {
  static const Object box = [] {
    Object object;
    object.vertices.resize(8);
    for (const std::vector<u16>& corners :
         {std::vector<u16>{0, 1, 2, 3}, {2, 1, 6, 5}, {0, 3, 4, 7}, {1, 0, 7, 6}, {3, 2, 5, 4}, {4, 5, 6, 7}})
      object.primitives.emplace_back().vertices = corners;
    return object;
  }();
  return box;
}

const PreparedObject& shatter_sides(const sim::effect_particles::ShatterFragment& fragment,
                                    const PreparedPrimitive& primitive) {
  thread_local PreparedObject prepared;
  PreparedPrimitive side = primitive;
  side.colour = static_cast<u8>(fragment.colour);
  side.flags = fragment.flags;
  // An emblem is looked up for the owner's colour; other sides keep the texture of the face they
  // broke from.
  if ((fragment.flags & 7) == primitive_logo && primitive.entry)
    side.texture = primitive_texture(primitive, false, fragment.owner_colour);
  prepared.primitives.assign(shatter_box().primitives.size(), side);
  // All six are copies of one face, so each needs its own index, or the same side of the box would
  // be drawn six times.
  for (u32 i = 0; i < prepared.primitives.size(); ++i) prepared.primitives[i].primitive = i;
  return prepared;
}

void draw_shatter_fragment(const ModelRenderer& renderer, const Surface* surface, const FixedVector3& position,
                           const sim::effect_particles::ShatterFragment& fragment, const PreparedPrimitive& primitive,
                           const RotationWords& words) {
  std::array<FixedVector3, 8> corners;
  for (std::size_t i = 0; i < corners.size(); ++i)
    corners[i] = {fragment.vertices[i].x, fragment.vertices[i].y, fragment.vertices[i].z};
  draw_rotated_object(renderer, surface, position, corners, shatter_box(), shatter_sides(fragment, primitive), words);
}

}  // namespace zq::present::model
