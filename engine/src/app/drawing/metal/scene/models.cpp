/*
 * Turns posed models into scene instances, piece by piece. A piece with a binding shows the
 * surfaces of its replacement; otherwise the original object is drawn, as one mesh for the team
 * where that is possible and face by face where not. Single objects are wrapped as models of one
 * piece and take the same path through add_model. For close-ups a second matrix is noted beside
 * each such instance by its place in the list, and apply_cinematic_poses later writes these in, so
 * instances must not be moved or removed in between.
 */
#include "app/drawing/metal/scene/models.h"

#include "app/drawing/metal/state.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using formats::objects3d::Object;
using present::model::PreparedObject;
using present::model::PreparedPrimitive;
using render::Mat4;

// Its maps are meant for one face each.
bool unfit_for_atlas(const render::Material* material) {
  return material &&
         (material->base_color_map || material->normal_map || material->orm_map || material->emissive_map ||
          material->repeat || material->uv_scale != render::Vec2{1, 1} || material->uv_offset != render::Vec2{});
}

ObjectGeometry& object_geometry(MetalState& state, const SharedModel& model, u32 index,
                                const PreparedObject& prepared) {
  // Keyed by the model's address. The entry holds the model too, so the address cannot pass to
  // another model while the entry lives.
  ModelGeometry& known = state.models.geometry[model.get()];
  if (!known.model) known = {model, std::vector<ObjectGeometry>(model->objects.size())};
  ObjectGeometry& geometry = known.objects[index];
  // Marks the object as prepared and leaves if it already was; the materials are looked up only
  // the first time.
  if (std::exchange(geometry.prepared, true)) return geometry;

  const Object& object = model->objects[index];
  geometry.meshes.resize(object.primitives.size());
  geometry.materials.assign(object.primitives.size(), state.materials.default_object_material);
  // A default material with maps of its own rules out the shared atlas for every object, and below
  // any face with its own material does so for its object.
  geometry.needs_faces = unfit_for_atlas(state.materials.default_object_material.get());
  for (const PreparedPrimitive& primitive : prepared.primitives) {
    if (SharedMaterial own = primitive_material(state.materials, object, primitive)) {
      // primitive_material gives null for a number out of range, so this index is valid.
      geometry.materials[primitive.primitive] = std::move(own);
      geometry.needs_faces = true;
    }
  }
  return geometry;
}

// The remainder closes the loop: four corners give the beams 0-1, 1-2, 2-3 and 3-0.
void outline_face(MetalState& state, const render::Mesh& face, const Mat4& matrix, render::Vec4 colour) {
  const auto corner = [&](std::size_t k) {
    return render::transform_point(matrix, face.vertices[k % face.vertices.size()].position);
  };
  for (std::size_t k = 0; k < face.vertices.size(); ++k) add_beam(state, corner(k), corner(k + 1), colour);
}

void add_faces(MetalState& state, const Object& object, const PreparedObject& prepared, ObjectGeometry& geometry,
               const Mat4& matrix, const ModelPlacement& placement) {
  for (const PreparedPrimitive& primitive : prepared.primitives) {
    const SharedMesh face = primitive_mesh(state, object, primitive, geometry);
    // Faces without a mesh, such as the selection face, are passed over, outline and all.
    if (!face) continue;
    state.scene.instances.push_back(
        {.mesh = face,
         .model = matrix,
         .pick_id = placement.owner,
         .texture = sprite_image(state, present::model::primitive_texture(primitive, false, placement.team)),
         .build_effect = placement.build_effect.value_or(render::BuildEffect{}),
         .material = geometry.materials[primitive.primitive]});
    if (placement.build_effect) outline_face(state, *face, matrix, placement.build_colour);
  }
}

bool recorded(const MetalState& state, const ModelPlacement& placement) {
  return state.motion_recorder && state.motion_recorder->follows(placement.owner);
}

void add_visual_piece(MetalState& state, const VisualBinding& binding, u32 piece, const Mat4& matrix,
                      const ModelPlacement& placement) {
  const render::Vec4 tint = team_tint(state, placement.team);
  const auto& surfaces = binding.visual->pieces[piece].surfaces;
  for (std::size_t k = 0; k < surfaces.size(); ++k) {
    // The reference holds only until the next instance is added, so all changes to it are made
    // within this turn of the loop.
    render::Instance& instance =
        state.scene.instances.emplace_back(render::unit_surface_instance(surfaces[k], matrix, tint, placement.owner));
    if (placement.build_effect) instance.build_effect = *placement.build_effect;
    // The levels are indexed by piece and surface exactly as the visual's own lists are, so both
    // must have the same shape.
    instance.lods = binding.lods[piece][k];
    instance.lod_center = placement.position;  // all of a unit changes its level at once
    if (recorded(state, placement))
      instance.recorded_piece = {placement.owner, piece, static_cast<u32>(k), matrix, surfaces[k].rest};
  }
  state.counters.visual_piece_instances += surfaces.size();
}

// Samples the unit's motion for this frame and leaves the result in models.cinematic_pose. That
// buffer is shared, so add_model must use it up before the next model is posed.
void pose_for_close_ups(MetalState& state, const render::ModelInstance& instance, const ModelPlacement& placement) {
  ModelCaches& models = state.models;
  CinematicPose& pose = models.cinematic_poses[placement.owner];
  // After a gap the old motion no longer fits: a pose last used in frame 7 starts afresh in frame
  // 9, while one from frame 8 goes on.
  if (pose.last_frame + 1 < state.frame_counter) pose.motion = {};
  pose.last_frame = state.frame_counter;
  render::build_piece_matrices(instance, placement.rotation, pose.motion.sample(instance, models.clock),
                               models.cinematic_pose);
}

// For the instances from `first` on, which show one piece: its surfaces in their order, if it is `replaced`.
void note_cinematic_piece(MetalState& state, std::size_t first, const Mat4& matrix,
                          const render::UnitVisualPiece* replaced) {
  // With a replacement, place k must be surface k. That holds because add_visual_piece adds one
  // instance for each surface, in order, and nothing else.
  const std::size_t count = state.scene.instances.size() - first;
  for (std::size_t k = 0; k < count; ++k)
    state.models.cinematic_draws.push_back(
        {first + k, replaced ? render::multiply(matrix, replaced->surfaces[k].rest) : matrix});
  // Adds one for the whole piece, however many instances it has, and nothing for a piece that
  // added none.
  state.models.cinematic_pieces += count > 0;
}

// Keeps one wrapping model for each object address. As object_geometry caches by model, a new
// wrapper in each frame would miss that cache and build the meshes again.
LooseObject& loose_object(ModelCaches& models, const Object& object, const PreparedObject& prepared) {
  const auto [entry, fresh] = models.loose_objects.try_emplace(&object);
  if (fresh) {
    const SharedModel model = render::loose_piece_model(object);
    entry->second = {sim::model_runtime::make_instance(model, 0, {}), {model.get(), model, {prepared}}};
  }
  return entry->second;
}

}  // namespace

void add_original_piece(MetalState& state, const SharedModel& model, u32 index, const PreparedObject& prepared,
                        const Mat4& matrix, const ModelPlacement& placement) {
  const Object& object = model->objects[index];
  ObjectGeometry& geometry = object_geometry(state, model, index, prepared);
  // One mesh will do only if no face needs its own material and nothing is being built, since the
  // build outline is drawn around single faces. The team must also have a place in the array.
  if (!placement.build_effect && !geometry.needs_faces && placement.team < geometry.teams.size()) {
    TeamBatch& batch = geometry.teams[placement.team];
    if (!batch.tried) batch = object_batch(state, object, prepared, geometry, placement.team);
    // An attempt that gave no mesh falls through to the faces below.
    if (batch.mesh) {
      return state.scene.instances.push_back({.mesh = batch.mesh,
                                              .model = matrix,
                                              .pick_id = placement.owner,
                                              .texture = batch.atlas,
                                              .material = state.materials.default_object_material});
    }
  }
  add_faces(state, object, prepared, geometry, matrix, placement);
}

void add_model(MetalState& state, const render::ModelInstance& instance, const present::model::PreparedModel& prepared,
               const ModelPlacement& placement) {
  if (!instance.model) return;
  // A unit that the watcher follows must have a replacement; drawing the original instead would
  // leave the recording without its pieces.
  if (!placement.binding && recorded(state, placement))
    throw UnitVisualFailure("diagnostic source owner has no replacement binding");
  ModelCaches& models = state.models;
  render::build_piece_matrices(instance, placement.rotation, {}, models.pose);
  if (placement.cinematic) pose_for_close_ups(state, instance, placement);
  // A piece's object number indexes both the model and the prepared list, so the shorter one sets
  // the bound.
  const std::size_t objects = std::min(instance.model->objects.size(), prepared.objects.size());
  for (std::size_t k = 0; k < instance.pieces.size(); ++k) {
    const auto& piece = instance.pieces[k];
    if (!(piece.flags & sim::model_runtime::piece_visible) || piece.object >= objects) continue;
    const Mat4 matrix = render::placed_piece_matrix(models.pose.matrices[k], placement.position);
    // Taken before the piece is added, so that note_cinematic_piece can tell which instances
    // belong to it.
    const std::size_t first = state.scene.instances.size();
    // A loose object's wrapper has its own numbering, so binding_piece names the piece within the
    // replacement. If it is 3, surfaces come from piece 3 whatever piece.object says.
    const u32 bound_piece = placement.binding_piece.value_or(piece.object);
    if (placement.binding)
      add_visual_piece(state, *placement.binding, bound_piece, matrix, placement);
    else
      add_original_piece(state, instance.model, piece.object, prepared.objects[piece.object], matrix, placement);
    // The ordinary matrix stays in the scene for now; the close-up matrix of the same piece is
    // only noted.
    if (placement.cinematic)
      note_cinematic_piece(state, first,
                           render::placed_piece_matrix(models.cinematic_pose.matrices[k], placement.position),
                           placement.binding ? &placement.binding->visual->pieces[bound_piece] : nullptr);
  }
  state.counters.bound_model_draws += placement.binding != nullptr;
}

void add_object(MetalState& state, const Object& object, const PreparedObject& prepared, render::RotationWords rotation,
                render::Vec3 position, u8 team) {
  const LooseObject& loose = loose_object(state.models, object, prepared);
  ModelPlacement placement{.position = position, .rotation = rotation, .team = team};
  // Found by the object's address, which register_flying_piece also uses to see what is known. An
  // object not found keeps a null binding and is drawn in its original form.
  if (const auto known = state.visuals.loose_visuals.find(&object); known != state.visuals.loose_visuals.end()) {
    placement.binding = resolve_visual_binding(state, *known->second.entry).get();
    placement.binding_piece = known->second.piece;
    ++state.counters.bound_loose_objects;
  } else {
    ++state.counters.unbound_loose_objects;
  }
  add_model(state, loose.instance, loose.prepared, placement);
}

// Replaces only the matrices. capture_scene calls it for the ground view alone, after the scene
// was offered to the panel.
void apply_cinematic_poses(const ModelCaches& models, render::Scene& scene) {
  for (const CinematicDraw& draw : models.cinematic_draws) scene.instances[draw.instance].model = draw.model;
}

}  // namespace zq::app
