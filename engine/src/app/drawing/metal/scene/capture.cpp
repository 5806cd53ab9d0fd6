/*
 * Rebuilds the metal view's scene for one frame from the match's draw lists. capture_scene bundles
 * the runtime, the state and the frame's limits into a Capture, and the steps then set the scene's
 * options, empty what the last frame left and append instances for each kind of thing drawn.
 * Several lists hold places in scene.instances, so emptying must come before appending, and the
 * order of instances must stay as it is until the close-up poses are applied. Watching and
 * counting come late, when the list is filled.
 */
#include "app/drawing/metal/scene/capture.h"

#include <bit>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/wreckage/fragments.h"
#include "app/drawing/output/output-layers.h"
#include "app/match/setup/match-content.h"
#include "app/screens/settings/apply-settings.h"
#include "render/scene/quality.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/routes/unit-movement.h"
#include "ui/engine-settings/settings.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace render = kry::render;
namespace model = present::model;

// The watcher is fetched here because add_model asks it, through motion_recorder, which units it
// follows. The draw observer is cleared each frame and set again by report_to_watcher, so no old
// observer outlives its watcher.
void apply_settings(const Capture& capture, render::QualityPreset preset) {
  const render::QualityOptions quality = render::quality_options(preset);
  const u16 options = capture.runtime.view->display_flags;
  render::Scene& scene = capture.state.scene;
  capture.state.motion_recorder = capture.runtime.metal_view.make().watcher;
  scene.draw_observer = nullptr;
  scene.shadow_map_size = quality.shadow_map_size;
  // Both must agree: a shadow map size of zero or a shadow level of zero turns shadows off.
  scene.cast_shadows = quality.shadow_map_size && capture.models.draws.shadow_level;
  scene.lighting = options & model::display_shaded;
  scene.brightness = output_layers(capture.runtime).gamma.factor;
  scene.sample_count = quality.sample_count;
  // The larger of two wishes: a setting of 0 with the antialiased flag gives 2, a setting of 4
  // gives 4 with or without it.
  scene.sample_limit = std::max(static_cast<u32>(engine_settings(capture.runtime).anti_aliasing),
                                options & model::display_antialiased ? 2u : 1u);
  // Reads lighting and cast_shadows, so it has to come after both are set for this frame.
  scene.cached_terrain_blend =
      preset == render::QualityPreset::low && minimum_native_lod() == 2 && !scene.lighting && !scene.cast_shadows;
}

// cinematic_draws and selection_beams hold places in scene.instances, and by_frame is keyed by
// addresses that may show another picture next time; none of them may outlive the instances.
void clear_last_frame(const Capture& capture) {
  MetalState& state = capture.state;
  state.scene.instances.clear();
  state.scene.point_light_count = 0;
  state.models.cinematic_draws.clear();
  state.models.cinematic_pieces = 0;
  // A pose survives one frame's gap in this count: at frame 10 one last used in frame 9 stays and
  // one from frame 8 goes. Without a close-up all of them go.
  std::erase_if(state.models.cinematic_poses, [&](const auto& entry) {
    return !capture.close_up || entry.second.last_frame + 1 < state.frame_counter;
  });
  state.flat_shapes.by_frame.clear();
  state.flat_shapes.selection_beams.clear();
}

void capture_terrain(const Capture& capture) {
  const f32 zoom = match_camera(capture.runtime).zoom;
  // Zoom 0.5 and above takes level 0, 0.3 takes level 1 and 0.2 takes level 2; a close-up takes
  // level 0 at any zoom. The minimum level below can only make this coarser, so level 0 with a
  // minimum of 2 draws the chunks of level 2.
  const unsigned level = capture.close_up || zoom >= 0.5f ? 0 : zoom >= 0.25f ? 1 : 2;
  render::Scene& scene = capture.state.scene;
  for (const SharedMesh& chunk : capture.state.world.terrain_chunks[std::max(level, minimum_native_lod())])
    scene.instances.push_back(
        {.mesh = chunk, .texture = scene.terrain_texture, .material = scene.terrain_material, .terrain_surface = true});
}

void capture_water(MetalState& state) {
  if (!state.world.water_mesh) return;
  state.scene.instances.push_back(
      {.mesh = state.world.water_mesh, .translucent = true, .material = state.materials.default_water_material});
}

void capture_debris(const Capture& capture) {
  for (const DebrisDraw& piece : capture.models.draws.debris) {
    // Comes before add_object, which looks for a replacement by the object's address and otherwise
    // draws the original.
    register_flying_piece(capture, piece.model);
    add_object(capture.state, *piece.part.object, *piece.part.prepared, piece.rotation,
               render::from_fixed(piece.position), piece.emblem);
  }
}

void capture_fragments(const Capture& capture) {
  for (const FragmentDraw& draw : capture.models.draws.fragments) {
    register_flying_piece(capture, draw.fragment->model);
    const model::PreparedModel* prepared = model::find_prepared_model(capture.models.library, draw.fragment->model);
    const auto piece = static_cast<std::size_t>(draw.fragment->piece);
    // The prepared piece may be null: either the library does not know the model or the piece
    // number lies beyond its objects.
    add_fragment(capture.state, draw, capture.from_camera(draw.position), match_content(capture.runtime).loaded_types,
                 prepared && piece < prepared->objects.size() ? &prepared->objects[piece] : nullptr);
  }
}

void release_unused(MetalState& state) {
  constexpr std::size_t most_billboard_textures = 1024;
  // Emptied as a whole once it passes 1024 entries. The textures of this frame survive that, since
  // by_frame holds them too until the next clear_last_frame.
  if (state.flat_shapes.by_content.size() > most_billboard_textures) state.flat_shapes.by_content.clear();
  release_unused_visual_bindings(state);
  release_unused_fragments(state);
}

// Counts the frames in which any unit stands otherwise than in the last.
void probe_motion(const Capture& capture) {
  constexpr u64 basis = 0xcbf29ce484222325, prime = 0x100000001b3;
  std::unordered_map<u32, u64> digests;
  for (const render::Instance& instance : capture.state.scene.instances) {
    if (!instance.pick_id) continue;
    // A unit has many instances under one pick_id; only the first starts from the basis, the
    // others carry the digest on. The order of instances therefore counts as well as their
    // matrices.
    u64& digest = digests.try_emplace(instance.pick_id, basis).first->second;
    for (const f32 element : instance.model) digest = (digest ^ std::bit_cast<u32>(element)) * prime;
  }
  CaptureCounters& counters = capture.state.counters;
  ++counters.digest_frames;
  counters.interpolated_frames += capture.runtime.state.tick_alpha < 1;
  // Only units present in both frames are compared, so one that appears or vanishes is no change.
  // The new digests replace the old ones after this comparison.
  counters.changed_frames += std::ranges::any_of(digests, [&](const auto& now) {
    const auto before = counters.instance_digests.find(now.first);
    return before != counters.instance_digests.end() && before->second != now.second;
  });
  counters.instance_digests = std::move(digests);
}

// The renderer does not say which level it chose, but the mesh does.
void tell_watcher(void* watcher, const render::Instance& instance, const SharedMesh& mesh, const render::Mat4& model,
                  int, bool in_view) {
  // Stays -1 when the instance has no levels or the mesh is not among them; the third mesh of the
  // list gives 2.
  int level = -1;
  if (instance.lods && mesh) {
    const auto& levels = instance.lods->meshes;
    if (const auto found = std::ranges::find(levels, mesh); found != levels.end())
      level = static_cast<int>(found - levels.begin());
  }
  static_cast<DrawWatcher*>(watcher)->drawn(instance, mesh.get(), model, level, in_view);
}

void report_to_watcher(MetalState& state) {
  if (!state.motion_recorder) return;
  const ModelCaches& models = state.models;
  // Poses of the last frame may still be in the map, so those used in this frame are counted apart
  // from its size.
  const auto damped = std::ranges::count_if(
      models.cinematic_poses, [&](const auto& entry) { return entry.second.last_frame == state.frame_counter; });
  state.motion_recorder->renderer_activity({state.view.on_ground(), state.panel_live, models.cinematic_pieces,
                                            static_cast<u64>(damped), models.cinematic_poses.size()});
  // tell_watcher casts this context back to a DrawWatcher, so the two fields belong together.
  state.scene.draw_observer_context = state.motion_recorder;
  state.scene.draw_observer = tell_watcher;
}

}  // namespace

void capture_scene(Runtime& runtime, MetalState& state) {
  const render::QualityPreset preset = render::quality_preset();
  const Capture capture{runtime, state, match_models(runtime), render::quality_options(preset).point_light_limit,
                        state.panel_live || state.view.on_ground()};
  apply_settings(capture, preset);
  clear_last_frame(capture);
  capture_terrain(capture);
  capture_units(capture);
  capture_water(state);
  capture_sprites(capture);
  capture_lines(capture);
  capture_projectiles(capture);
  capture_debris(capture);
  capture_fragments(capture);
  release_unused(state);
  // Runs before apply_cinematic_poses overwrites matrices, so the digests follow the ordinary
  // poses even in the ground view.
  if (runtime.options.showcase != Showcase::none) probe_motion(capture);
  add_scenery_subjects(runtime, state);
  offer_scene_to_panel(state);
  if (state.view.on_ground()) apply_cinematic_poses(state.models, state.scene);
  state.counters.pose_override_frames += state.models.cinematic_pieces > 0;
  report_to_watcher(state);
}

void add_point_light(const Capture& capture, const render::PointLight& light) {
  render::Scene& scene = capture.state.scene;
  // The quality's limit may exceed the scene's fixed array, so the smaller of the two holds. Zero
  // means no lights at all, and the search further down relies on at least one.
  const u32 limit = std::min(capture.light_limit, render::max_point_lights);
  if (!scene.lighting || !limit || !in_sight(scene, light.position)) return;
  if (scene.point_light_count < limit) {
    scene.point_lights[scene.point_light_count++] = light;
    return;
  }
  const MainCamera& view = capture.state.view;
  // On the ground the eye counts as the viewer; from above it is the point looked at.
  const render::Vec3 viewer = view.on_ground() ? view.camera.eye : view.camera.target;
  // Squared distance over the ground, without height; the root is not needed to compare.
  const auto distance = [&](const render::PointLight& other) {
    const render::Vec3 way = other.position - viewer;
    return way.x * way.x + way.z * way.z;
  };
  // With a limit of 2, lights at distances 10 and 40 and a new one at 30, 900 is less than 1600
  // and the one at 40 is replaced. At equal distance the old light stays.
  render::PointLight& farthest = *std::ranges::max_element(std::span{scene.point_lights}.first(limit), {}, distance);
  if (distance(light) < distance(farthest)) farthest = light;
}

void register_flying_piece(const Capture& capture, const formats::objects3d::Model* model) {
  if (!capture.state.materials.unit_visual_pack) return;
  // The address of the first object stands for the whole model: if it is known, the model was
  // registered before.
  if (!model->objects.empty() && capture.state.visuals.loose_visuals.contains(model->objects.data())) return;
  const auto& types = match_content(capture.runtime).loaded_types;
  const auto type = std::ranges::find(types, model, [](const auto& loaded) { return loaded.model.get(); });
  if (type == types.end()) return;
  // The place in loaded_types serves as the index into unit_defs, so the two lists must keep the
  // same order.
  register_visual_model(capture.state, capture.runtime.assets,
                        &capture.runtime.match->world.unit_defs[type - types.begin()], type->model, true);
}

}  // namespace zq::app
