// Emitter: the model stage at work on one draw. Only the stage's own sources include this.
#pragma once

#include "app/drawing/full-tier/models/model-pages.h"
#include "app/drawing/full-tier/models/model-stage.h"
#include "app/drawing/full-tier/models/plane-order.h"
#include "present/gpu-world/model-mesh.h"
#include "present/model/model-faces.h"

namespace zq::app::full {

using present::gpu_world::ModelMesh;
using present::gpu_world::PixelPoint;
using present::model::ModelRef;

struct MeshEntry {
  ModelMesh mesh;
  std::weak_ptr<const formats::objects3d::Model> model;  // another one may get its address
  bool failed = false;
};

// Pixels in a row of the outline of a unit under construction.
struct OutlineRun {
  i32 x = 0, y = 0, length = 0;
  u8 depth = 0;  // as that of a polygon
  card::Colour colour;
};

struct StageState {
  Palette palette{};
  f32 gamma = 1;
  bool has_palette = false;
  std::string message;
  ModelStageCounts counts;

  ModelPages pages{message};
  std::unordered_map<const formats::objects3d::Model*, MeshEntry> meshes;
  PlaneOrders plane_orders;
  struct {
    card::TargetHandle handle = 0;
    i32 width = 0, height = 0;
  } shadow_target;

  // Of one draw; kept for their memory.
  Shape shape;
  std::vector<OutlineRun> outline;
  std::vector<PixelPoint> points;
  std::vector<present::gpu_world::VertexNormal> normals;
  std::vector<card::Vertex> vertices, strip_vertices;
  std::vector<u32> indices, strip_indices;
};

// Where batches go, and where the camera's corner lies there.
struct Canvas {
  card::Destination to;
  f32 x = 0, y = 0;
  f32 scale = 1;  // pixels to the map pixel

  card::Vertex vertex(i32 map_x, i32 map_y, const card::Colour& colour, f32 u = 0, f32 v = 0) const {
    return {x + scale * static_cast<f32>(map_x), y + scale * static_cast<f32>(map_y), colour, u, v};
  }
  bool whole() const { return scale == std::floor(scale); }
  card::Batch batch(card::PageHandle page, card::Blend blend) const {
    return draw_batch(to, page, blend, whole() ? card::Sampling::nearest : card::Sampling::linear);
  }
};
Canvas canvas_of(const SceneView& view);

struct Emitter {
  StageState& stage;
  const ModelFrameInputs& inputs;
  const SceneView& view;
  card::Executor& executor;
  card::CardFrame& frame;

  const present::model::ModelRenderer& renderer = *inputs.renderer;
  Canvas canvas = canvas_of(view);

  const ModelMesh* mesh_of(const ModelRef& ref);  // null when it has none
  card::Colour palette_colour(u8 index, f32 alpha = 1) const;
  f32 blue_of_water() const;  // added to what lies in it, at half its brightness
  FixedVector3 from_camera(const FixedVector3& position) const;
  bool in_view(const Rect32& area) const;  // of map pixels from the camera
};

// --- Pieces to polygons (model-polygons.cpp) ---

// The processor rounds a unit's picture to a whole pixel first, but not the pieces that it draws beside it.
struct Placement {
  FixedVector3 offset{};  // from the camera, before the rounding
  PixelPoint shift{};     // after it

  PixelPoint operator()(const FixedVector3& vertex) const {
    const auto [x, y, depth] = present::model::ModelProjection{1, shift.x, shift.y, shift.depth, offset}(vertex);
    return {x, y, depth};
  }
};

struct PieceLook {
  bool cached = true, uncached = true;  // which pieces are taken
  bool frozen = true;                   // moving textures stand still
  bool lit = false;
  f32 alpha = 1;
  bool opaque_key = false;
};
void add_unit_pieces(Emitter& emitter, const ModelRef& ref, const ModelMesh& mesh, const Placement& placement,
                     const PieceLook& look);
void hide_below(Shape& shape, i32 depth);                      // and at it
i32 water_depth(const Emitter& emitter, const ModelRef& ref);  // the depth of the sea's face; below 0 on dry land

// --- Polygons to triangles (polygon-triangles.cpp) ---

void emit_polygons(Emitter& emitter);
void emit_silhouettes(Emitter& emitter, const Canvas& canvas, card::Blend blend, const card::Colour& colour);

// --- The build effect (build-glow.cpp) ---

// To the polygons from `first` on, which are those of `ref`.
void apply_nanoframe(Emitter& emitter, std::size_t first, const ModelRef& ref, const Placement& placement);
void emit_outline(Emitter& emitter);

// --- Whole draws ---

bool drawable(const Emitter& emitter, const ModelDraw& draw);
void draw_unit(Emitter& emitter, const ModelDraw& draw);
void draw_projectile(Emitter& emitter, const ProjectileDraw& draw);
void draw_debris(Emitter& emitter, const DebrisDraw& draw);
void draw_fragment(Emitter& emitter, const FragmentDraw& draw);
void draw_shadows(Emitter& emitter);

}  // namespace zq::app::full
