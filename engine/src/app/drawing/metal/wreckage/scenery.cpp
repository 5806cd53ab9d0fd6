/*
 * Describes map features as scenery sources, adds them to the scene as meshes and keeps count of
 * what was added. A source takes its frame either from a rendered picture or, for a feature with a
 * model, from its footprint and height. `append_scenery` then finds the material, appends the
 * instance and counts the level of detail the camera would choose. Callers that draw a sprite
 * instead report it through `record_sprite_fallback`, and both tallies end up in `SceneryRecords`.
 */
#include "app/drawing/metal/wreckage/scenery.h"

#include <cstring>

#include "app/drawing/metal/state.h"
#include "app/drawing/metal/wreckage/wreckage.h"
#include "app/drawing/scene/match-models.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "render/scene/placement.h"

namespace zq::app {
namespace {

namespace render = kry::render;

// The texts are views into the definition's arrays, so the definition must outlive the source.
// `strnlen` bounds them because a full array may have no terminator. Negative footprints become 0,
// while the height is read as a signed byte: 200 turns into -56.
render::ScenerySource frameless_source(const FeatureDef& definition, render::Vec3 position) {
  const std::string_view name{definition.name, strnlen(definition.name, sizeof definition.name)};
  return {.name = name,
          .description = {definition.description, strnlen(definition.description, sizeof definition.description)},
          .position = position,
          .footprint_x = std::max<i32>(definition.footprint_x, 0),
          .footprint_z = std::max<i32>(definition.footprint_z, 0),
          .height = static_cast<f32>(static_cast<i8>(definition.height)),
          .seed = render::scenery_occurrence_seed(name, position)};
}

// Measures each model once. A fresh entry holds no model, so the comparison fails and the height
// is worked out; later calls return the stored one. Heights are in 65536ths, so 98304 gives 1.5,
// and a missing or negative height gives 0.
f32 envelope_height(SceneryRecords& records, const SharedModel& model) {
  ObjectFeatureEnvelope& envelope = records.envelopes[model.get()];
  if (envelope.model != model) {
    const i32 highest = formats::objects3d::maximum_height_fixed(*model).value.value_or(0);
    envelope = {model, static_cast<f32>(std::max(highest, 0)) / 65536};
  }
  return envelope.height;
}

// The instance must have its `lods` set. The level is chosen from its own centre if it has one,
// else from the mesh's centre moved into the world.
void count_level(SceneryRecords& records, const render::Instance& instance, const render::Camera& camera) {
  const render::Vec3 centre =
      instance.lod_center.value_or(render::transform_point(instance.model, instance.mesh->bounds_center));
  const unsigned level = render::select_mesh_lod(instance.lods->distances, camera, centre);
  ++records.scenery_lod_instances[level];
  records.scenery_lod_triangles[level] += instance.lods->meshes[level]->indices.size() / 3;
}

}  // namespace

render::ScenerySource scenery_source(const FeatureDef& definition, render::Vec3 position,
                                     const formats::gaf::RenderedFrame& frame) {
  render::ScenerySource source = frameless_source(definition, position);
  source.frame_width = frame.width;
  source.frame_height = frame.height;
  source.frame_origin_x = frame.origin_x;
  source.frame_origin_y = frame.origin_y;
  return source;
}

// It has no picture, so it is given the frame of one that would just cover it.
render::ScenerySource object_feature_source(SceneryRecords& records, const FeatureDef& definition,
                                            const FeatureDraw& feature) {
  render::ScenerySource source = frameless_source(definition, scene_point(feature.position));
  // A declared height below 1, negative ones included, gives way to the height of the model.
  if (source.height < 1) source.height = envelope_height(records, feature.model->instance.model);
  source.frame_width = static_cast<f32>(std::max(plot_size * source.footprint_x, 1));
  source.frame_origin_x = source.frame_width / 2;
  // At least 1, so that a flat feature still has a frame with an area. The origin is halfway
  // across and one full frame height down.
  source.frame_height = source.frame_origin_y = std::max(source.height, 1.0f);
  return source;
}

bool append_scenery(MetalState& state, const render::ScenerySource& source) {
  const SharedMaterial material = bound_world_material(state.materials, state.scenery.material_key(source));
  if (!state.scenery.append(state.scene, source, material)) return false;
  SceneryRecords& records = state.wreckage.make().scenery;
  ++records.scenery_instances;
  // Relies on the new instance being the last in the scene, so nothing may be appended between the
  // two steps. A refused source has returned by now and is not counted.
  count_level(records, state.scene.instances.back(), state.view.camera);
  return true;
}

void record_sprite_fallback(SceneryRecords& records, std::string_view kind, std::string_view name,
                            std::string_view detail, u32 role) {
  auto& fallbacks = records.sprite_fallbacks;
  // A tuple of views: the map compares it with its string keys directly, so strings are made only
  // when a new route is stored.
  const std::tuple key{kind, name, detail, role};
  if (const auto known = fallbacks.find(key); known != fallbacks.end())
    ++known->second;
  else if (fallbacks.size() < SceneryRecords::most_sprite_fallbacks)
    fallbacks.emplace(key, 1);
  else
    ++records.sprite_fallback_overflow;
}

}  // namespace zq::app
