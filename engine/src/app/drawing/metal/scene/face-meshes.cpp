// One face of a 3DO model as a mesh, and its picture as a texture.
#include "app/drawing/metal/scene/models.h"
#include "app/drawing/metal/state.h"

namespace zq::app {
namespace {

namespace render = kry::render;

// A flat face takes its palette colour, unless a material other than the default brings a base
// colour map. All other faces are white.
render::Vec4 face_colour(const MetalState& state, const present::model::PreparedPrimitive& primitive,
                         const SharedMaterial& material) {
  const bool replaced = material && material != state.materials.default_object_material && material->base_color_map;
  if (replaced || !(primitive.flags & present::model::primitive_flat)) return {1, 1, 1, 1};
  return render::palette_tint(state.palette, primitive.colour);
}

}  // namespace

// Built at first use and kept in `geometry`, whose lists object_geometry must have sized before.
// Null means a face not to be drawn: a number out of range, the selection face, or fewer than
// three usable points.
SharedMesh primitive_mesh(const MetalState& state, const formats::objects3d::Object& object,
                          const present::model::PreparedPrimitive& primitive, ObjectGeometry& geometry) {
  constexpr render::Vec2 corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  const u32 index = primitive.primitive;
  // std::cmp_equal respects the sign, so a negative selection_primitive matches no face.
  if (index >= object.primitives.size() || std::cmp_equal(index, object.selection_primitive)) return nullptr;
  if (geometry.meshes[index]) return geometry.meshes[index];

  const std::vector<u16>& points = object.primitives[index].vertices;
  const render::Vec4 colour = face_colour(state, primitive, geometry.materials[index]);
  render::Mesh mesh;
  for (std::size_t k = 0; k < points.size(); ++k) {
    if (points[k] >= object.vertices.size()) continue;
    // The picture's corner goes by the place in the face's own list, so skipping a bad point does
    // not shift the others; a fifth point starts again at (0, 0).
    mesh.vertices.push_back(
        {.position = render::model_point(object.vertices[points[k]]), .color = colour, .uv = corners[k % 4]});
  }
  if (mesh.vertices.size() < 3) return nullptr;
  const render::Vec3 first = mesh.vertices[0].position;
  const render::Vec3 normal = normalize(cross(mesh.vertices[1].position - first, mesh.vertices[2].position - first));
  for (render::Vertex& vertex : mesh.vertices) vertex.normal = normal;
  // A fan around the first point: five points give 0-1-2, 0-2-3 and 0-3-4.
  for (u32 k = 2; k < mesh.vertices.size(); ++k) mesh.indices.insert(mesh.indices.end(), {0, k - 1, k});
  fit_bounds(mesh);
  return geometry.meshes[index] = std::make_shared<const render::Mesh>(std::move(mesh));
}

SharedTexture sprite_image(MetalState& state, const Sprite* sprite) {
  if (!sprite || !sprite->pixels || sprite->compressed || sprite->child_count || !sprite->width || !sprite->height)
    return nullptr;
  SharedTexture& known = state.models.images[sprite];
  if (known) return known;
  render::Texture texture{sprite->width, sprite->height};
  const std::size_t count = std::size_t{sprite->width} * sprite->height;
  texture.pixels.assign(count * 4, 255);
  // The palette has four bytes to a colour, of which three are copied: pixel 5 reads bytes 20 to
  // 22. Alpha keeps the 255 it was filled with.
  for (std::size_t k = 0; k < count; ++k)
    std::copy_n(&state.palette[sprite->pixels[k] * 4u], 3, &texture.pixels[k * 4]);
  return known = std::make_shared<const render::Texture>(std::move(texture));
}

}  // namespace zq::app
