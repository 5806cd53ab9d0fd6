/*
 * Builds a drawable model straight from the decoded objects, with one piece for each object and
 * flat shading. The faces of an object are gathered into a single mesh, whose bounds are then
 * measured. Pieces keep the order of the objects, so an object's index also finds its piece.
 */
#include "workbench/plain-visual.h"

#include <algorithm>

#include "render/visuals/posing.h"

namespace kry::workbench {
namespace {

using zq::formats::objects3d::Object;
using zq::formats::objects3d::Primitive;

// Corners are appended first and cut off again if one points outside the object or fewer than
// three remain. Indices are added last, so a dropped face leaves nothing behind.
void add_face(render::Mesh& mesh, const Object& object, const Primitive& face) {
  const auto first = static_cast<std::uint32_t>(mesh.vertices.size());
  for (const auto point : face.vertices) {
    if (point >= object.vertices.size()) return mesh.vertices.resize(first);
    mesh.vertices.push_back({.position = render::model_point(object.vertices[point])});
  }
  const auto end = static_cast<std::uint32_t>(mesh.vertices.size());
  if (end - first < 3) return mesh.vertices.resize(first);
  const auto corner = [&](std::uint32_t n) { return mesh.vertices[first + n].position; };
  const render::Vec3 normal = normalize(cross(corner(1) - corner(0), corner(2) - corner(0)));
  // Corners aren't shared between faces, so each face keeps its own normal and its edges stay
  // sharp.
  for (std::uint32_t n = first; n < end; ++n) mesh.vertices[n].normal = normal;
  // A fan around the first corner: a face of four starting at 10 gives 10, 11, 12 and 10, 12, 13.
  for (std::uint32_t n = first + 2; n < end; ++n) mesh.indices.insert(mesh.indices.end(), {first, n - 1, n});
}

// None for a piece that only holds others: one without a mesh would make the whole unit's bounds unknown.
std::vector<render::UnitVisualSurface> surfaces_of(const Object& object) {
  render::Mesh mesh;
  for (std::size_t face = 0; face < object.primitives.size(); ++face) {
    // Leaves out the face that the object marks as its selection primitive. The comparison is safe
    // across signs, so a negative mark matches no face.
    if (std::cmp_not_equal(face, object.selection_primitive)) add_face(mesh, object, object.primitives[face]);
  }
  render::UnitVisualSurface surface{.name = "original", .tinted = true};
  if (mesh.vertices.empty()) return {};
  fit_bounds(mesh);
  render::Vec3 min = mesh.vertices[0].position, max = min;
  for (const render::Vertex& vertex : mesh.vertices) {
    const render::Vec3& at = vertex.position;
    min = {std::min(min.x, at.x), std::min(min.y, at.y), std::min(min.z, at.z)};
    max = {std::max(max.x, at.x), std::max(max.y, at.y), std::max(max.z, at.z)};
  }
  // One shared mesh fills all the levels, so a change of detail finds the same geometry.
  surface.meshes.fill({std::make_shared<const render::Mesh>(std::move(mesh)), min, max});
  return {surface};
}

}  // namespace

std::shared_ptr<const render::UnitVisualModel> plain_visual(const zq::formats::objects3d::Model& model) {
  auto visual = std::make_shared<render::UnitVisualModel>();
  for (const Object& object : model.objects) {
    const auto identity = static_cast<std::uint32_t>(visual->pieces.size());
    visual->pieces.push_back({.identity = identity, .name = object.name, .surfaces = surfaces_of(object)});
  }
  return visual;
}

}  // namespace kry::workbench
