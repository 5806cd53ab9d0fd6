// Posed models as instances of the scene: by their replacement, as one mesh to the piece, or face by face.
#pragma once

#include <array>
#include <map>
#include <unordered_map>

#include "app/drawing/metal/scene/bindings.h"
#include "app/drawing/metal/scene/materials.h"
#include "render/visuals/piece-motion.h"

namespace zq::app {

using SharedMesh = std::shared_ptr<const kry::render::Mesh>;
using SharedTexture = std::shared_ptr<const kry::render::Texture>;

// All faces of a piece in one team's colours.
struct TeamBatch {
  bool tried = false;
  SharedMesh mesh;      // null: it is drawn face by face
  SharedTexture atlas;  // null: no face has a texture
};

struct ObjectGeometry {
  bool prepared = false;
  bool needs_faces = false;               // their materials differ, or would not fit an atlas
  std::vector<SharedMesh> meshes;         // by primitive
  std::vector<SharedMaterial> materials;  // the same
  std::array<TeamBatch, 10> teams;
};

struct ModelGeometry {
  SharedModel model;  // keeps the key alive
  std::vector<ObjectGeometry> objects;
};

struct LooseObject {
  kry::render::ModelInstance instance;
  present::model::PreparedModel prepared;
};

struct CinematicPose {
  kry::render::CinematicPieceMotion motion;
  u64 last_frame = 0;
};

// Where an instance of the scene stands in close-ups, whose poses are smoothed.
struct CinematicDraw {
  std::size_t instance = 0;
  kry::render::Mat4 model{};
};

struct ModelCaches {
  std::unordered_map<const formats::objects3d::Model*, ModelGeometry> geometry;
  std::unordered_map<const Sprite*, SharedTexture> images;
  std::map<const formats::objects3d::Object*, LooseObject> loose_objects;

  // Room that is kept from one unit to the next.
  kry::render::PoseScratch pose, cinematic_pose;
  std::vector<kry::render::Mat4> placed_pieces;
  std::vector<u8> shown_pieces;

  std::unordered_map<u32, CinematicPose> cinematic_poses;  // by unit
  f64 clock = 0;                                           // seconds
  // Of this frame.
  std::vector<CinematicDraw> cinematic_draws;
  u64 cinematic_pieces = 0;
};

struct ModelPlacement {
  kry::render::Vec3 position{};
  kry::render::RotationWords rotation{};
  u32 owner = 0;  // the unit; 0 for none
  u8 team = 0;
  std::optional<kry::render::BuildEffect> build_effect{};
  kry::render::Vec4 build_colour{0, 0, 0, 1};  // of the outline
  const VisualBinding* binding = nullptr;
  std::optional<u32> binding_piece{};  // none: each piece is that of its own object
  bool cinematic = false;
};

void add_model(MetalState& state, const kry::render::ModelInstance& instance,
               const present::model::PreparedModel& prepared, const ModelPlacement& placement);

// A piece that has left its unit.
void add_object(MetalState& state, const formats::objects3d::Object& object,
                const present::model::PreparedObject& prepared, kry::render::RotationWords rotation,
                kry::render::Vec3 position, u8 team);
// One piece from its own faces, wherever `matrix` puts it.
void add_original_piece(MetalState& state, const SharedModel& model, u32 object,
                        const present::model::PreparedObject& prepared, const kry::render::Mat4& matrix,
                        const ModelPlacement& placement);

void apply_cinematic_poses(const ModelCaches& models, kry::render::Scene& scene);  // the state's scene, or a copy

// In face-meshes.cpp. Both answer null for what cannot be drawn.
SharedMesh primitive_mesh(const MetalState& state, const formats::objects3d::Object& object,
                          const present::model::PreparedPrimitive& primitive, ObjectGeometry& geometry);
SharedTexture sprite_image(MetalState& state, const Sprite* sprite);

TeamBatch object_batch(MetalState& state, const formats::objects3d::Object& object,
                       const present::model::PreparedObject& prepared, ObjectGeometry& geometry, u8 team);

}  // namespace zq::app
