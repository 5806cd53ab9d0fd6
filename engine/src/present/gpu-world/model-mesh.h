// Model mesh: a model as triangles for the graphics card, which poses it piece by piece.
#pragma once

#include <string>

#include "present/model/model-library.h"
#include "present/model/vertex-normals.h"

namespace zq::present::gpu_world {

using VertexNormal = base::geometry::Vec3f;
using model::shade_row;
using model::vertex_normals;

enum MeshKind : u8 { flat_mesh = 0, textured_mesh = 1, animated_mesh = 3, logo_mesh = 5 };

struct MeshVertex {  // in pixels, relative to its piece
  f32 x = 0, y = 0, z = 0;
  f32 normal_x = 0, normal_y = 0, normal_z = 0;
  f32 u = 0, v = 0;
  u8 red = 0, green = 0, blue = 0, alpha = 255;
  u16 piece = 0;
  u8 colour = 0;  // palette index
  u8 kind = flat_mesh;
};
struct MeshPrimitive {
  u32 first_index = 0, index_count = 0, first_vertex = 0;
  i32 texture = -1;
  u32 source = 0, prepared = 0;  // the face in the object, and in its drawing order
  u16 corner_count = 0;
  u8 colour = 0;
  u8 kind = flat_mesh;
};
struct MeshPiece {
  u32 object = 0;
  i32 parent = -1;
  f32 x = 0, y = 0, z = 0;  // from the parent, at rest
  u32 first_vertex = 0, vertex_count = 0, first_primitive = 0, primitive_count = 0;
};
struct MeshTexture {
  std::string name;
  const model::TextureEntry* entry = nullptr;  // of the texture library, which must outlive the mesh
  u16 frame_count = 0, width = 0, height = 0;  // size of the first frame
  bool sizes_differ = false;
  enum Kind : u8 { still, moving, logo };
  Kind kind = still;
  bool has_pixels = false;
};

struct ModelMesh {
  std::vector<MeshVertex> vertices;
  std::vector<u16> source_vertices;  // of each vertex in its object
  std::vector<u32> triangles;
  std::vector<MeshPrimitive> primitives;
  std::vector<MeshPiece> pieces;
  std::vector<MeshTexture> textures;
  u32 inexact_coordinates = 0;                                     // that a float can't hold
  u32 skipped_shapes = 0, skipped_textures = 0, skipped_flat = 0;  // faces
};

struct MeshResult {
  const char* message = nullptr;  // null: all is well
  u32 object = 0, primitive = 0;
  explicit operator bool() const { return !message; }
};
// The mesh is empty unless all is well.
MeshResult build_model_mesh(const std::shared_ptr<const formats::objects3d::Model>& model,
                            const model::PreparedModel& prepared, const model::TextureLibrary& textures,
                            const Palette& palette, f32 gamma, ModelMesh& mesh);
u64 mesh_bytes(const ModelMesh& mesh);

struct PixelPoint {
  i32 x = 0, y = 0, depth = 0;
};
// The very pixel on which the software renderer puts a point.
PixelPoint pixel_of_model_point(f32 x, f32 y, f32 z, i32 depth_base);
PixelPoint pixel_of_model_point(const formats::objects3d::FixedVector3& point, i32 depth_base);

}  // namespace zq::present::gpu_world
