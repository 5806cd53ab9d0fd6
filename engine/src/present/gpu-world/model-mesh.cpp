/*
 * Flattens a model and its prepared form into one set of vertex, triangle, primitive, piece and
 * texture arrays. build_model_mesh empties the result, lets check compare the two inputs, and then
 * runs a Builder over the objects in model order. For an object the Builder first turns the
 * vertices and computes normals, then adds the faces in their prepared order, so add_face relies
 * on scratch lists that add_piece has just filled. Textured quads are also projected to screen
 * pixels at rest, to pick the diagonal that comes nearest to the software renderer's picture. The
 * mesh reaches the caller only when no step has failed.
 */
#include "present/gpu-world/model-mesh.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "base/ascii.h"
#include "present/display-context.h"
#include "sim/models/model-runtime.h"

namespace zq::present::gpu_world {
namespace {

using formats::objects3d::FixedVector3;
using formats::objects3d::Object;
using formats::objects3d::Primitive;
using model::PreparedObject;
using model::PreparedPrimitive;

// Vertex and piece numbers are stored in 16 bits, so 65,536 parts is the most they can name: 0 to
// 65,535. The corner limit likewise keeps a count within the u16 of corner_count.
constexpr std::size_t most_parts = 65'536, most_corners = 1024, most_vertices = 4'194'304;
// Corner n of a textured face takes entry n, so the four run round the edge of the texture, not
// row by row.
constexpr std::array<std::array<f32, 2>, 4> texture_corners{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};

// Establishes the ranges that the Builder later indexes without looking: a face names an existing
// primitive, and its corners name existing vertices.
MeshResult check_object(const Object& object, const PreparedObject& prepared, u32 index) {
  if (object.vertices.size() > most_parts) return {"3DO object has too many vertices", index, 0};
  if (object.primitives.size() > most_parts) return {"3DO object has too many primitives", index, 0};
  if (prepared.primitives.size() != object.primitives.size())
    return {"prepared object does not match the model's", index, 0};
  for (const PreparedPrimitive& face : prepared.faces()) {
    // Has to come before the corner checks, which use this number as an index.
    if (face.primitive >= object.primitives.size())
      return {"prepared primitive names no primitive of the object", index,
              static_cast<u32>(&face - prepared.primitives.data())};
    const std::vector<u16>& corners = object.primitives[face.primitive].vertices;
    if (corners.size() > most_corners) return {"3DO primitive has too many corners", index, face.primitive};
    if (std::any_of(corners.begin(), corners.end(), [&](u16 corner) { return corner >= object.vertices.size(); }))
      return {"3DO primitive names a vertex past the object's", index, face.primitive};
  }
  return {};
}

// The order matters: a later test relies on the earlier ones, as the loop at the end indexes both
// object lists with one number and so needs equal sizes.
MeshResult check(const std::shared_ptr<const formats::objects3d::Model>& model, const model::PreparedModel& prepared) {
  if (!model || model->objects.empty()) return {"3DO model has no objects"};
  if (model->objects.size() > most_parts) return {"3DO model has too many objects"};
  if (prepared.model != model.get()) return {"prepared model was prepared for another model"};
  // Equal addresses don't prove that it is the same model, since a new one may lie where a freed
  // one was. The expired owner shows that case.
  if (prepared.owner.expired()) return {"prepared model's model has been freed"};
  if (prepared.objects.size() != model->objects.size()) return {"prepared model does not match the model"};
  if (const char* error = sim::model_runtime::model_hierarchy_error(model)) return {error};
  for (u32 i = 0; i < model->objects.size(); ++i)
    if (const MeshResult result = check_object(model->objects[i], prepared.objects[i], i); !result) return result;
  return {};
}

// A corner on the screen at rest, with its place on the texture.
struct ScreenCorner {
  f64 x, y, u, v;
};
// Straight-line mix of place and texture position alike: part 0 gives a, 0.5 the middle, 1 gives
// b.
ScreenCorner between(const ScreenCorner& a, const ScreenCorner& b, f64 part) {
  const auto mix = [part](f64 from, f64 to) { return from + (to - from) * part; };
  return {mix(a.x, b.x), mix(a.y, b.y), mix(a.u, b.u), mix(a.v, b.v)};
}

using Quad = std::array<ScreenCorner, 4>;

// Where the chain of edges from the top corner crosses a row; `step` 1 or 3 walks on or back.
bool cross_chain(const Quad& quad, std::size_t top, std::size_t step, f64 row, ScreenCorner& crossing) {
  // Step 3 is one corner back modulo 4, which lets the same loop walk the other side of the quad.
  for (std::size_t i = 0, at = top; i < quad.size(); ++i, at = (at + step) % 4) {
    const ScreenCorner &from = quad[at], &to = quad[(at + step) % 4];
    // The chain has turned upwards before reaching the row, so this side doesn't cross it.
    if (to.y < from.y) return false;
    // An edge owns its upper end but not its lower one. A row on a shared corner thus belongs to
    // one edge, and a level edge is passed over, which keeps the division below from having a zero
    // divisor.
    if (row < from.y || row >= to.y) continue;
    crossing = between(from, to, (row - from.y) / (to.y - from.y));
    return true;
  }
  return false;
}

// How far two triangles with this diagonal are from what the software renderer draws there. Negative: can't be told.
f64 diagonal_error(const Quad& quad, std::size_t first) {
  const ScreenCorner &a = quad[first], &b = quad[first + 2];
  const ScreenCorner middle = between(a, b, 0.5);
  std::size_t top = 0;
  for (std::size_t i = 1; i < quad.size(); ++i)
    if (quad[i].y < quad[top].y) top = i;
  ScreenCorner left, right;
  // Back from the top must be the left side and forward the right one. A quad that is wound the
  // other way, or has no width in this row, gives -1.
  if (!cross_chain(quad, top, 3, middle.y, left) || !cross_chain(quad, top, 1, middle.y, right) || right.x <= left.x)
    return -1;
  const ScreenCorner drawn = between(left, right, (middle.x - left.x) / (right.x - left.x));
  return std::max(std::abs(drawn.u - middle.u), std::abs(drawn.v - middle.v));
}

// The second diagonal wins only when it can be measured and is strictly better, or when the first
// can't be measured. Ties, and quads where neither can be measured, keep corner 0.
u32 first_corner_of_fan(const Quad& quad) {
  const f64 plain = diagonal_error(quad, 0), other = diagonal_error(quad, 1);
  return other >= 0 && (plain < 0 || plain > other) ? 1 : 0;
}

struct Builder {
  const formats::objects3d::Model& model;
  const model::PreparedModel& prepared;
  const model::TextureLibrary& textures;
  const Palette& palette;
  f32 gamma;
  ModelMesh mesh{};
  std::vector<base::geometry::Vec3f> origins{};  // of the pieces at rest
  // By lower-case name. A name that the library can't serve is kept as -1.
  std::unordered_map<std::string, i32> texture_numbers{};
  // These two lists belong to the object being added and are indexed by its own vertex numbers;
  // add_piece refills them for the next one.
  std::vector<VertexNormal> normals{};
  std::vector<FixedVector3> turned{};

  // Turns 16.16 fixed point into pixels. A float has 24 significant bits, so 16,777,217 becomes
  // 16,777,216 and is counted. The count is of conversions: a vertex shared by three faces is
  // converted three times.
  f32 pixels(i32 fixed) {
    const f32 value = static_cast<f32>(fixed);
    if (static_cast<f64>(value) != fixed) ++mesh.inexact_coordinates;
    return value / 65'536;
  }

  // One piece per object in the same order makes piece and object numbers equal, so parent numbers
  // carry over unchanged.
  MeshResult run() {
    mesh.pieces.reserve(model.objects.size());
    for (u32 i = 0; i < model.objects.size(); ++i)
      if (const MeshResult result = add_piece(i); !result) return result;
    return {};
  }

  MeshResult add_piece(u32 index) {
    const Object& object = model.objects[index];
    MeshPiece piece;
    piece.object = index;
    piece.parent = object.parent == formats::objects3d::no_object ? -1 : static_cast<i32>(object.parent);
    // The model looks the other way than its file says.
    piece.x = pixels(-object.offset.x);
    piece.y = pixels(object.offset.y);
    piece.z = pixels(-object.offset.z);
    piece.first_vertex = static_cast<u32>(mesh.vertices.size());
    piece.first_primitive = static_cast<u32>(mesh.primitives.size());
    // The piece itself keeps its offset from the parent; this sum along the chain serves only to
    // project quads at rest. The parent's origin is read from the list, so a parent must have been
    // added before its children.
    base::geometry::Vec3f origin{piece.x, piece.y, piece.z};
    if (piece.parent >= 0) {
      const auto& parent = origins[static_cast<std::size_t>(piece.parent)];
      origin = {origin.x + parent.x, origin.y + parent.y, origin.z + parent.z};
    }
    origins.push_back(origin);

    turned.clear();
    // Turned in the same way as the offset. Negating two axes is a half turn about the vertical
    // one, not a mirroring, so the winding of the faces is kept.
    for (const FixedVector3& vertex : object.vertices) turned.push_back({-vertex.x, vertex.y, -vertex.z});
    vertex_normals(object, prepared.objects[index], turned, normals);
    for (const PreparedPrimitive& face : prepared.objects[index].faces())
      if (const MeshResult result = add_face(index, face); !result) return result;
    // Taken from how far the shared arrays have grown, so skipped faces don't count and a piece
    // without drawn faces gets 0.
    piece.vertex_count = static_cast<u32>(mesh.vertices.size()) - piece.first_vertex;
    piece.primitive_count = static_cast<u32>(mesh.primitives.size()) - piece.first_primitive;
    mesh.pieces.push_back(piece);
    return {};
  }

  // Skipped faces are only counted and the build goes on; a returned message ends it. The face
  // must be passed by reference from the prepared list, because its place there is worked out from
  // its address.
  MeshResult add_face(u32 piece, const PreparedPrimitive& face) {
    const Primitive& source = model.objects[piece].primitives[face.primitive];
    const std::vector<u16>& corners = source.vertices;
    const bool flat = face.flags & model::primitive_flat;
    MeshPrimitive primitive;
    if (flat) {
      // Fewer than three corners make no triangle, and count - 2 below relies on this.
      if (corners.size() < 3) return ++mesh.skipped_flat, MeshResult{};
      primitive.colour = face.colour;
    } else {
      if (source.texture.empty() || (!face.texture && !face.entry)) return ++mesh.skipped_textures, MeshResult{};
      if (corners.size() != 4) return ++mesh.skipped_shapes, MeshResult{};
      primitive.texture = texture_number(source.texture);
      if (primitive.texture < 0) return {"prepared primitive names a texture the library lacks", piece, face.primitive};
      // A face with both flags becomes a logo, as that flag is tested first.
      primitive.kind = face.flags & model::primitive_logo       ? logo_mesh
                       : face.flags & model::primitive_sequence ? animated_mesh
                                                                : textured_mesh;
    }
    if (mesh.vertices.size() + corners.size() > most_vertices)
      return {"mesh has too many vertices", piece, face.primitive};
    const u32 count = static_cast<u32>(corners.size());
    primitive.first_vertex = static_cast<u32>(mesh.vertices.size());
    primitive.first_index = static_cast<u32>(mesh.triangles.size());
    // A fan over n corners has n - 2 triangles: 6 indices for a quad, 9 for a pentagon.
    primitive.index_count = 3 * (count - 2);
    primitive.source = face.primitive;
    primitive.prepared = static_cast<u32>(&face - prepared.objects[piece].primitives.data());
    primitive.corner_count = static_cast<u16>(count);
    // Corners are not shared between faces, since colour, kind and texture position belong to the
    // face.
    for (u32 i = 0; i < count; ++i) add_vertex(piece, primitive, corners[i], i);
    // Reads back the vertices just added, so it must follow them. Only textured faces are sure to
    // have the four corners it needs.
    const u32 first = flat ? 0 : first_corner_of_fan(quad_at_rest(piece, primitive.first_vertex));
    // With first 1 and four corners this gives 1, 2, 3 and 1, 3, 0, which splits along the
    // diagonal from 1 to 3; first 0 gives 0, 1, 2 and 0, 2, 3.
    for (u32 i = 1; i + 1 < count; ++i)
      for (const u32 corner : {first, first + i, first + i + 1})
        mesh.triangles.push_back(primitive.first_vertex + corner % count);
    mesh.primitives.push_back(primitive);
    return {};
  }

  // The corner is the vertex number in the object, while number is the position within the face,
  // which chooses the texture corner.
  void add_vertex(u32 piece, const MeshPrimitive& primitive, u16 corner, u32 number) {
    const FixedVector3& at = turned[corner];
    const VertexNormal& normal = normals[corner];
    MeshVertex vertex;
    vertex.x = pixels(at.x);
    vertex.y = pixels(at.y);
    vertex.z = pixels(at.z);
    vertex.normal_x = normal.x;
    vertex.normal_y = normal.y;
    vertex.normal_z = normal.z;
    if (primitive.kind == flat_mesh) {
      const PaletteEntry& colour = palette[primitive.colour];
      vertex.red = gamma_channel(colour.red, gamma);
      vertex.green = gamma_channel(colour.green, gamma);
      vertex.blue = gamma_channel(colour.blue, gamma);
    } else {
      vertex.red = vertex.green = vertex.blue = 255;
      vertex.u = texture_corners[number][0];
      vertex.v = texture_corners[number][1];
    }
    vertex.piece = static_cast<u16>(piece);
    vertex.colour = primitive.colour;
    vertex.kind = primitive.kind;
    mesh.vertices.push_back(vertex);
    mesh.source_vertices.push_back(corner);
  }

  Quad quad_at_rest(u32 piece, u32 first_vertex) const {
    const base::geometry::Vec3f& origin = origins[piece];
    Quad quad;
    for (u32 i = 0; i < 4; ++i) {
      const MeshVertex& vertex = mesh.vertices[first_vertex + i];
      // The origin is added before rounding to whole pixels, since rounding the two apart could
      // land on another pixel.
      const PixelPoint pixel = pixel_of_model_point(vertex.x + origin.x, vertex.y + origin.y, vertex.z + origin.z, 0);
      quad[i] = {static_cast<f64>(pixel.x), static_cast<f64>(pixel.y), vertex.u, vertex.v};
    }
    return quad;
  }

  i32 texture_number(const std::string& name) {
    // The number is the size of the texture list before anything is added. A failed name adds no
    // texture, so numbers stay equal to positions in the list.
    const auto [found, is_new] = texture_numbers.try_emplace(base::lower(name), static_cast<i32>(mesh.textures.size()));
    if (!is_new) return found->second;
    const auto entry = textures.entries.find(found->first);
    if (entry == textures.entries.end() || entry->second.frames.empty()) return found->second = -1;
    const std::vector<Sprite>& frames = entry->second.frames;
    MeshTexture& texture = mesh.textures.emplace_back();
    texture.name = found->first;
    texture.entry = &entry->second;
    texture.frame_count = static_cast<u16>(frames.size());
    texture.width = frames[0].width;
    texture.height = frames[0].height;
    // The first frame sets the size, and one frame that departs from it is enough.
    texture.sizes_differ = std::any_of(frames.begin(), frames.end(), [&](const Sprite& frame) {
      return frame.width != texture.width || frame.height != texture.height;
    });
    texture.kind = entry->second.logo  ? MeshTexture::logo
                   : frames.size() > 1 ? MeshTexture::moving
                                       : MeshTexture::still;
    texture.has_pixels = frames[0].pixels != nullptr;
    return found->second;
  }
};

template <class T>
u64 bytes_of(const std::vector<T>& items) {
  return items.size() * sizeof(T);
}

}  // namespace

MeshResult build_model_mesh(const std::shared_ptr<const formats::objects3d::Model>& model,
                            const model::PreparedModel& prepared, const model::TextureLibrary& textures,
                            const Palette& palette, f32 gamma, ModelMesh& mesh) {
  // Done before the checks, so that a refusal leaves an empty mesh and not the previous one.
  mesh = {};
  if (const MeshResult result = check(model, prepared); !result) return result;
  Builder builder{*model, prepared, textures, palette, gamma};
  const MeshResult result = builder.run();
  if (result) mesh = std::move(builder.mesh);
  return result;
}

u64 mesh_bytes(const ModelMesh& mesh) {
  u64 bytes = bytes_of(mesh.vertices) + bytes_of(mesh.source_vertices) + bytes_of(mesh.triangles) +
              bytes_of(mesh.primitives) + bytes_of(mesh.pieces) + bytes_of(mesh.textures);
  // The characters of the names come on top of the string objects, which are already part of the
  // texture items.
  for (const MeshTexture& texture : mesh.textures) bytes += texture.name.size();
  return bytes;
}

// Half the height lifts a point up the screen. For (10.5, 5.2, -20.25) the height is 5, x is 10, y
// is 20 - 2 = 18 and the depth is the base plus 5. The shift rounds down below zero too: -3 gives
// -2. The i16 cast keeps the height in the range that the upper half of a 16.16 number has.
PixelPoint pixel_of_model_point(f32 x, f32 y, f32 z, i32 depth_base) {
  const auto floored = [](f32 value) { return trunc_i32(std::floor(f64{value})); };
  const i32 height = floored(y);
  return {floored(x), floored(-z) - (height >> 1), depth_base + static_cast<i16>(height)};
}

// The shifts round down as the floors above do, and y >> 17 equals the whole height halved and
// rounded down, so both forms agree on the half pixel.
PixelPoint pixel_of_model_point(const FixedVector3& point, i32 depth_base) {
  return {point.x >> 16, (-point.z >> 16) - (point.y >> 17), depth_base + (point.y >> 16)};
}

}  // namespace zq::present::gpu_world
