// Units in the scene, with the glow of their construction and the frame of their selection.
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/scene/capture.h"
#include "app/drawing/metal/wreckage/wreckage.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace render = kry::render;
namespace model = present::model;

// A negative index is no palette entry; it travels in the fourth component, with black as the
// colour.
render::Vec4 band_colour(const MetalState& state, i32 index) {
  if (index < 0) return {0, 0, 0, static_cast<f32>(index)};  // keeps the surface, or leaves it out
  return render::palette_tint(state.palette, static_cast<u64>(index));
}

// Leaves the placement as it was when no band is active. An empty `build_effect` is what later
// tells the caller that the unit is not under construction.
void show_construction(const Capture& capture, const model::ModelRef& ref, ModelPlacement& placement) {
  const model::ModelRenderer& renderer = capture.models.renderer;
  const auto bands = model::build_effect_bands(static_cast<u32>(renderer.tick - renderer.pulse_lag), *ref.unit);
  if (!bands.active) return;
  const MetalState& state = capture.state;
  placement.build_effect = {
      {static_cast<f32>(bands.threshold), static_cast<f32>(model::depth_base(ref)), placement.position.y, 1},
      band_colour(state, bands.above),
      band_colour(state, bands.below),
      band_colour(state, bands.edge)};
  placement.build_colour = render::palette_tint(state.palette, bands.outline);
}

// Changes instances already in the scene, so it must run after the model has been added and be
// given only that unit's share.
void show_cloaked(std::span<render::Instance> unit) {
  for (render::Instance& instance : unit) {
    instance.translucent = true;
    instance.tint.w = 0.5f;
  }
}

// Draws four beams around the unit type's box, moved to the unit's position but not turned with
// it. The tracked colour needs both: the camera is tracking, and this is the unit it follows.
void add_selection_box(const Capture& capture, const Unit& unit, const UnitDef& type) {
  constexpr render::Vec4 selected{0.1f, 1, 0.2f, 1}, tracked{1, 0.72f, 0.1f, 1};
  const MatchCamera& camera = match_camera(capture.runtime);
  const render::Vec4 colour = camera.tracking && camera.tracked_unit == unit.index ? tracked : selected;
  // One whole unit in 16.16 fixed point.
  constexpr i32 height = 65536;  // just above the ground
  const auto corner = [&](i32 x, i32 z) { return scene_point({unit.x, unit.y, unit.z}) + scene_point({x, height, z}); };
  const std::array corners{corner(type.box_min_x, type.box_min_z), corner(type.box_max_x, type.box_min_z),
                           corner(type.box_max_x, type.box_max_z), corner(type.box_min_x, type.box_max_z)};
  for (std::size_t k = 0; k < corners.size(); ++k) {
    // Noted before the beam is added, so the count of instances is the index that the beam is
    // about to take.
    capture.state.flat_shapes.selection_beams.push_back(capture.state.scene.instances.size());
    // The remainder closes the frame: after corner 3 comes corner 0 again.
    add_beam(capture.state, corners[k], corners[(k + 1) % corners.size()], colour);
  }
}

void capture_model(const Capture& capture, const model::ModelRef& ref, bool feature) {
  const Unit& unit = *ref.unit;
  ModelPlacement placement{.position = scene_point({unit.x, unit.y, unit.z}),
                           .rotation = model::rotation_of(unit),
                           .owner = feature ? 0u : unit.index,
                           .team = model::team_colour(capture.models.renderer, unit)};
  // Must come before `cinematic` is decided, as a unit with a build effect gets no smoothed pose.
  // Features get none either, since their owner is 0.
  show_construction(capture, ref, placement);
  placement.binding = visual_binding(capture.state, capture.runtime.assets, ref.unit_type, *ref.instance);
  placement.cinematic = capture.close_up && placement.owner && !placement.build_effect;
  const std::size_t first = capture.state.scene.instances.size();
  add_model(capture.state, *ref.instance, *ref.prepared, placement);
  // The span runs from `first` to the end of the scene. The selection box is added only
  // afterwards, or its beams would turn translucent too.
  if (unit.activation & activation_bit::cloaked) show_cloaked(std::span{capture.state.scene.instances}.subspan(first));
  if (ref.unit_type && (unit.state_flags & unit_state::selected)) add_selection_box(capture, unit, *ref.unit_type);
}

// Who has no sonar sees only what stands out of the water.
bool hidden_by_sea(const Capture& capture, const model::ModelRef& ref) {
  const Unit& unit = *ref.unit;
  const World& world = *capture.models.renderer.world;
  // The sea level is in whole units and positions are in 16.16 fixed point, so it is shifted to
  // match.
  const i32 sea = i32{world.sea_level} << 16;
  // A unit at or above the surface, one on sonar and one of the viewing player's own stay visible
  // however deep their top lies.
  if (unit.y >= sea || (unit.state_flags & unit_state::on_sonar) || unit.player_id == world.viewing_player)
    return false;
  // Hidden only when the top is below the surface too. With the sea at 10 and the unit at 4, a
  // height of 5 hides it, while a height of 6 reaches the surface and shows it. A model without a
  // known height counts as flat.
  return unit.y + formats::objects3d::maximum_height_fixed(*ref.instance->model).value.value_or(0) < sea;
}

// False: it keeps its model.
bool add_as_scenery(MetalState& state, const FeatureDraw& feature) {
  // Without a world profile nothing is tried or recorded, and the feature keeps its model.
  if (!state.materials.world_profile) return false;
  SceneryRecords& records = state.wreckage.make().scenery;
  const auto source = object_feature_source(records, state.match->world.feature_defs[feature.feature], feature);
  if (append_scenery(state, source)) return true;
  record_sprite_fallback(records, "object-feature", source.name, source.description, 0);
  return false;
}

}  // namespace

void capture_units(const Capture& capture) {
  const WorldDrawList& list = capture.models.draws;
  for (const ModelDraw& draw : list.models) {
    model::ModelRef ref = draw.ref;
    // The snapshot replaces the unit only in the local copy of the reference. This comes before
    // the null check, so a draw whose own unit is null can still be shown by its snapshot.
    if (draw.unit_snapshot >= 0) ref.unit = &list.unit_snapshots[static_cast<std::size_t>(draw.unit_snapshot)];
    if (!ref.unit || !ref.instance || !ref.prepared) continue;
    // A feature taken as scenery skips the test against the sea; a refused one goes through it and
    // is then drawn as a model.
    if (draw.feature && add_as_scenery(capture.state, *draw.feature)) continue;
    if (hidden_by_sea(capture, ref)) continue;
    capture_model(capture, ref, draw.feature);
  }
}

}  // namespace zq::app
