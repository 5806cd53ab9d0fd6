// Flat objects: shots, flying pieces and splinters, which have neither light nor depth.
#include "app/drawing/full-tier/models/emitter.h"
#include "present/model/loose-models.h"
#include "present/model/model-faces.h"
#include "sim/rules/effects/particles.h"

namespace zq::app::full {
namespace {

namespace model = present::model;
using model::PreparedPrimitive;

// Shots belong to nobody's colours: even an emblem runs through its frames.
const Sprite* cursor_texture(const PreparedPrimitive& face, u8) {
  return primitive_texture(face, false, static_cast<u8>(face.cursor.frame));
}
const Sprite* debris_texture(const PreparedPrimitive& face, u8 emblem) {
  return primitive_texture(face, false, emblem);
}

// Over the stage's points.
void add_flat_object(Emitter& emitter, const model::Object& object, const model::PreparedObject& prepared,
                     const Sprite* (*texture_of)(const PreparedPrimitive&, u8), u8 emblem) {
  Shape& shape = emitter.stage.shape;
  // Faces pick their corners from the stage's points by vertex index, so those must come from this
  // very object and be complete before the call.
  model::each_face(object, prepared, emitter.stage.points,
                   [&](const PreparedPrimitive& face, std::span<const PixelPoint> points) {
                     const bool flat = face.flags & model::primitive_flat;
                     // A textured face must have four corners, because the texture coordinates
                     // below exist for a quad only. A flat face needs just three or more. What
                     // fits neither case is left out before anything is pushed, so no stray
                     // corners remain.
                     const Sprite* texture = !flat && points.size() == 4 ? texture_of(face, emblem) : nullptr;
                     if (flat ? points.size() < 3 : !texture) return;
                     // The start is read before the corners are appended, so the polygon must be
                     // pushed first.
                     shape.polygons.push_back({.first_corner = static_cast<u32>(shape.corners.size()),
                                               .corner_count = static_cast<u16>(points.size()),
                                               .opaque_key = true,
                                               .texture = texture});
                     const card::Colour colour = flat ? emitter.palette_colour(face.colour) : card::Colour{};
                     for (std::size_t i = 0; i < points.size(); ++i) {
                       // The corners of a quad run around the texture: 0 gets (0, 0), 1 gets (1,
                       // 0), 2 gets (1, 1) and 3 gets (0, 1). Flat faces get such values too, but
                       // have no texture to use them on.
                       shape.corners.push_back(
                           {points[i].x, points[i].y, i == 1 || i == 2 ? 1.0f : 0.0f, i >= 2 ? 1.0f : 0.0f, colour});
                     }
                   });
}

// `position`: from the camera. A model looks the other way than its file says.
void project_object(Emitter& emitter, const model::Object& object, const RotationWords& rotation,
                    const FixedVector3& position) {
  // Fills the stage's points in the order of the object's vertices and drops those of the object
  // before, so its faces must be added before the next object is projected.
  const Placement placement{.offset = position};
  emitter.stage.points.clear();
  // Changing the sign of both x and z is a half turn about the upright axis, not a mirror image:
  // (3, 4, 5) becomes (-3, 4, -5). It comes before the object's own rotation, which would
  // otherwise turn about the wrong heading.
  for (const FixedVector3& vertex : object.vertices)
    emitter.stage.points.push_back(
        placement(sim::model_runtime::rotate_vector({-vertex.x, vertex.y, -vertex.z}, rotation)));
}

}  // namespace

// Without a body nothing is drawn or counted, while a missing flame is merely skipped. The
// position is taken as already relative to the camera, unlike that of debris. Both parts gather in
// one shape and go out together.
void draw_projectile(Emitter& emitter, const ProjectileDraw& draw) {
  if (!draw.body.object || !draw.body.prepared) return;
  ++emitter.stage.counts.projectiles;
  for (const ModelPart& part : {draw.body, draw.flame}) {
    if (!part.object || !part.prepared) continue;
    project_object(emitter, *part.object, draw.rotation, draw.position);
    add_flat_object(emitter, *part.object, *part.prepared, cursor_texture, 0);
  }
  emit_polygons(emitter);
}

void draw_debris(Emitter& emitter, const DebrisDraw& draw) {
  const FixedVector3 position = emitter.from_camera(draw.position);
  // Projecting the zero vertex gives the pixel of the position itself. That single point, as a
  // rectangle without size, decides whether the piece is in view, before the cost of turning its
  // vertices.
  const PixelPoint middle = Placement{.offset = position}({});
  if (!draw.part.object || !draw.part.prepared || !emitter.in_view({middle.x, middle.y, middle.x, middle.y})) return;
  ++emitter.stage.counts.debris_pieces;
  project_object(emitter, *draw.part.object, draw.rotation, position);
  add_flat_object(emitter, *draw.part.object, *draw.part.prepared, debris_texture, draw.emblem);
  emit_polygons(emitter);
}

void draw_fragment(Emitter& emitter, const FragmentDraw& draw) {
  if (!draw.fragment || !draw.primitive) return;
  ++emitter.stage.counts.fragments;
  const Placement placement{.offset = draw.position};
  emitter.stage.points.clear();
  // The corners belong to the fragment, while the faces over them come from the shared box, so
  // their order must be that of the box's vertices. They are not given the half turn that whole
  // models get.
  for (const FixedVec3& corner : draw.fragment->vertices)
    emitter.stage.points.push_back(
        placement(sim::model_runtime::rotate_vector({corner.x, corner.y, corner.z}, draw.rotation)));
  add_flat_object(emitter, model::shatter_box(), model::shatter_sides(*draw.fragment, *draw.primitive), cursor_texture,
                  0);
  emit_polygons(emitter);
}

}  // namespace zq::app::full
