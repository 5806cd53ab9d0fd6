/*
 * Chooses the features and units that a frame shows and turns them into entries of the world draw
 * list. collect_sites comes first: it narrows the features to a range of plots, drops those under
 * the fog, gathers the units that are near and visible, poses the moving ones on several threads
 * and plans the order. Then draw_feature and draw_unit add one thing at a time to models.draws,
 * and draw_unit counts on the poses being ready. The metal view goes a shorter way, with no
 * planned order and no selection boxes.
 */
#include "app/drawing/scene/unit-and-feature-sites.h"

#include <algorithm>
#include <numeric>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/setup/match-content.h"
#include "app/outside/director/mode.h"
#include "app/screens/settings/profile-layers.h"
#include "base/measures.h"
#include "data/mods/mod-profile.h"
#include "formats/tnt.h"
#include "platform/processes/job-pool.h"
#include "present/world/feature-plans.h"
#include "present/world/overlay-raster.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "ui/console/console.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace model = present::model;

constexpr u8 box_colour = 10;

// --- Features ---

void draw_feature_model(MatchModels& models, FeatureDraw& feature) {
  // One unit is shared by all feature models as a scratch record. It is overwritten here and
  // copied into the snapshots below, so nothing may keep a pointer to it.
  Unit& unit = models.feature_unit;
  unit.x = feature.position.x;
  unit.y = feature.position.y;
  unit.z = feature.position.z;
  unit.roll = static_cast<i16>(feature.model->rotation.z);
  unit.heading = feature.model->rotation.y;
  unit.pitch = static_cast<i16>(feature.model->rotation.x);
  ModelDraw draw;
  draw.ref = {&feature.model->instance, model::prepare_model(models.library, feature.model->instance.model),
              &feature.model->state, nullptr, nullptr};
  draw.feature = &feature;
  // The index is taken before the push, so it names the copy that is about to be added. An index
  // stays right when the vector grows and moves its records, which a pointer would not.
  draw.unit_snapshot = static_cast<i32>(models.draws.unit_snapshots.size());
  models.draws.unit_snapshots.push_back(unit);
  models.draws.add(std::move(draw));
}

// Null for a number past the list. A moving animation shows its current frame, held to the last
// one, and a still one shows frame 0, so an animation in the list must have at least one frame.
const formats::gaf::RenderedFrame* animation_frame(const FeatureDraws& draws, std::size_t animation, bool moving) {
  if (animation >= draws.animations.size()) return nullptr;
  const MatchGafFeatureAnim& shown = draws.animations[animation];
  return &shown.frames[moving ? std::min<std::size_t>(shown.frame, shown.frames.size() - 1) : 0];
}

// A feature that burns, dies or is reclaimed plays a sequence of its own.
const formats::gaf::RenderedFrame* playing_frame(Runtime& runtime, const World& world, const FeatureDraw& feature,
                                                 bool shadow) {
  const MapPlot& plot = world.plots[feature.row * world.width_cells + feature.column];
  const auto* record = sim::feature_runtime::feature_record(world, plot.feature_slot);
  // A plot without a running record has no sequence of its own, and the caller then decides
  // whether a standing frame takes its place.
  if (!record) return nullptr;
  const auto& cursor = shadow ? record->shadow_cursor : record->cursor;
  return feature_sequence_image(match_content(runtime), *runtime.feature_draws.get(), cursor.sequence, cursor.frame);
}

// Adds one sprite for each layer of the plan that has a frame to show. A layer in mode 2 asks for
// the running sequence first; the other modes take the feature's standing animation, where mode 0
// means its first frame.
void draw_feature_sprites(Runtime& runtime, MatchModels& models, const SceneView& view, const FeatureDraw& feature) {
  constexpr u8 playing = 2;
  const World& world = *models.match->state.world;
  const FeatureDraws& draws = *runtime.feature_draws.get();
  const auto at = project_match_point(view.on_scene, feature.position);
  const model::FeatureDrawPlan plan = model::plan_feature_draw(*runtime.view, feature.column, feature.row);
  for (const model::FeatureLayer& layer : std::span{plan.layers}.first(plan.layer_count)) {
    const bool shadow = layer.kind == model::FeatureLayer::shadow, plays = layer.mode == playing;
    if (shadow && !models.draws.shadow_level) continue;
    const auto* frame = plays ? playing_frame(runtime, world, feature, shadow) : nullptr;
    // Links the sprite to its feature only while it shows the standing look. A frame from a
    // running sequence leaves this null.
    const FeatureDraw* const unchanged = frame ? nullptr : &feature;
    // When a running sequence has no frame, the body falls back to the standing animation but the
    // shadow is left out, since a standing shadow wouldn't fit.
    if (!frame && !(plays && shadow))
      frame = animation_frame(draws, shadow ? feature.shadow : feature.animation, layer.mode);
    if (!frame) continue;
    models.draws.add(layer.second_mode ? WorldDrawKind::blended_sprite : WorldDrawKind::sprite,
                     SpriteDraw{frame, at, shadow, feature.position, unchanged});
  }
}

// --- Units ---

// What stands still on the ground keeps its moving textures still, too.
bool stands_still(const sim::match_runtime::Match& match, u16 unit) {
  // A unit without a ground runtime doesn't count as standing still, so its textures go on moving.
  const auto& ground = match.movement->ground_runtimes[unit];
  return ground && ground->motion.speed == 0;
}

// Takes lines on the classic screen to the scene.
struct BoxLines {
  MatchModels& models;
  i32 right, down;
  u8 colour;

  // A callback for the overlay code: user must point at a BoxLines that outlives the call. The
  // surface and the colour handed in are ignored, because the line goes to the draw list with the
  // colour chosen beforehand.
  static void add(void* user, const zq::Surface*, i32 x0, i32 y0, i32 x1, i32 y1, u8) {
    const auto& [models, right, down, colour] = *static_cast<BoxLines*>(user);
    models.draws.add(WorldDrawKind::palette_line, LineDraw{x0 + right, y0 + down, x1 + right, y1 + down, {}, colour});
  }
};

void draw_selection_box(Runtime& runtime, MatchModels& models, const SceneView& view, const model::ModelRef& ref) {
  constexpr i32 classic_left = 128, classic_top = 32;
  if (director_hides_interface(runtime.director.get())) return;
  const Unit& unit = *ref.unit;
  // The check for objects also guards the call of front() below.
  if (!(unit.state_flags & unit_state::selected) || ref.instance->model->objects.empty()) return;
  const model::ModelRenderer& renderer = models.renderer;
  const bool tracked = view.highlight_tracked && view.tracked_unit == unit.index;
  // Moves from the classic screen, whose map begins at 128, 32, to the picture. With both cameras
  // at x 500 and an origin of 0, right is -128, and a line at classic x 200 lands at 72.
  BoxLines lines{models, renderer.origin_x - renderer.camera_x + runtime.view->camera_x - classic_left,
                 renderer.origin_y - renderer.camera_y + runtime.view->camera_z - classic_top,
                 tracked ? view.highlight : ui_colour_index(runtime, box_colour)};
  present::world_renderer::overlay_selection_box(*runtime.view, {.user = &lines, .line = BoxLines::add}, nullptr, unit,
                                                 ref.instance->model->objects.front());
}

// Some features of the map, such as metal deposits, aren't remembered under the fog. What came later always is.
bool hidden_by_fog(const data::mod_profile::UiMapFeaturesIgnoreLos& rule, sim::match_runtime::Match& match,
                   const FeatureDraw& feature) {
  const World& world = *match.state.world;
  const FeatureDef& definition = world.feature_defs[feature.feature];
  // Feature numbers past the map's own list came later, so they are remembered. The same test
  // keeps the rule below to kinds that the map itself names.
  if (!feature.hides_in_fog || feature.feature >= match.inputs.map->features.size()) return false;
  const i32 place = feature.row * world.width_cells + feature.column;
  const MapPlot& plot = world.plots[place];
  constexpr u8 of_map = sim::feature_runtime::no_owner, of_everyone = 11;
  // The owner is packed into the flags of the plot and must be masked before the shift.
  u8 owner = static_cast<u8>((plot.flags & sim::feature_runtime::owner_bits) >> sim::feature_runtime::owner_shift);
  const bool as_on_map = match.inputs.map->attributes[place].feature == feature.feature;
  // The rule may give the map's own features another owner, taken from the low four bits. This has
  // to come before the next test: a rule value of 11 then makes them visible to everyone.
  if (rule.on && owner == of_map && as_on_map) owner = static_cast<u8>(rule.feature_owner & 15);
  if (rule.on && owner == of_everyone) return false;
  // The viewing player's own features show without a look at the fog. Others are hidden when
  // neither their cell nor a corner of their footprint is visible.
  return owner != world.viewing_player &&
         !cell_or_footprint_corner_visible(match, world.viewing_player, feature.column, feature.row,
                                           definition.footprint_x, definition.footprint_z, plot.height);
}

// It or what it carries has moved since the older tick.
bool presented_between_ticks(const MatchModels& models, const Unit& unit) {
  if (mirrored_pose(models, unit)) return true;  // those never stand where the match has them
  // Exactly on a tick the match's own state is what should be shown, so no pose has to be made.
  if (!models.presentation.between_ticks()) return false;
  if (models.motions[unit.index].moving) return true;
  bool moving = false;
  // Each call overwrites moving, so the answer depends on the walk ending as soon as the callback
  // returns false, at the first carried unit that moves.
  model::each_carried(models.match->state.world.get(), unit, [&](const Unit& carried) {
    moving = models.motions[carried.index].moving;
    return !moving;
  });
  return moving;
}

PlotRange feature_range(const SceneView& view, const World& world) {
  const i32 left = view.on_scene.map_x, top = view.on_scene.map_y;
  if (view.metal) {
    // The metal view has its own camera, so its range is a square around the middle of the view.
    // Without a known reach the whole map is taken, and near() sorts out the rest.
    const auto reach = metal_reach(*view.metal, view.margin);
    if (!reach) return {0, 0, world.width_cells, world.height_cells};
    const i32 column = (left + view.visible_width / 2) / plot_size, row = (top + view.visible_height / 2) / plot_size;
    // The extra plot makes up for the division rounding down. If a plot were 16 wide, a reach of
    // 100 would give 6 + 1 = 7 plots to each side.
    const i32 plots = static_cast<i32>(*reach) / plot_size + 1;
    return {column - plots, row - plots, column + plots, row + plots};
  }
  // High ground lifts features into the view from below it.
  constexpr i32 highest_lift = 128;
  // The lower edge reaches 128 further because near() moves things up by half their height: a
  // feature at height 200 appears 100 rows above its place. The range isn't cut to the map here.
  return {(left - view.margin) / plot_size, (top - view.margin) / plot_size,
          (left + view.visible_width + view.margin) / plot_size + 1,
          (top + view.visible_height + view.margin + highest_lift) / plot_size + 1};
}

// What costs most of each unit, by several threads.
void pose_units(MatchModels& models, const std::vector<u16>& units, platform::job_pool::Pool* pool) {
  // Bands take every sixteenth entry, so band 3 poses entries 3, 19, 35 and so on. No entry
  // belongs to two bands, and neighbours in the list, which may cost alike, are spread out.
  constexpr u32 bands = 16;
  platform::job_pool::run_bands(pool, bands, [&](u32 band) {
    for (std::size_t i = band; i < units.size(); i += bands)
      if (presented_between_ticks(models, models.match->state.world->units[units[i]]))
        pose_between_ticks(models, units[i]);
  });
}

// A depth buffer needs no order.
void plan_all(SceneSites& sites) {
  // The plan holds places in the site lists, not unit or feature numbers. Three features give 0,
  // 1, 2. The interleaved part must be emptied, or it would keep the plan of an earlier frame.
  sites.plan.interleaved.clear();
  sites.plan.flat_features.resize(sites.features.size());
  sites.plan.other_units.resize(sites.units.size());
  std::iota(sites.plan.flat_features.begin(), sites.plan.flat_features.end(), 0u);
  std::iota(sites.plan.other_units.begin(), sites.plan.other_units.end(), 0u);
}

}  // namespace

bool SceneView::near(const FixedVec3& position) const {
  if (metal) return metal_shows(*metal, position, margin);
  // Positions are fixed point with 16 fraction bits. The shift by 17 takes half the height: at z
  // 300, height 40 and map_y 100, the row is 300 - 100 - 20 = 180.
  const i32 x = (position.x >> 16) - on_scene.map_x;
  const i32 y = (position.z >> 16) - on_scene.map_y - (position.y >> 17);
  return x >= -margin && x < visible_width + margin && y >= -margin && y < visible_height + margin;
}

void collect_sites(Runtime& runtime, MatchModels& models, const SceneView& view, SceneSites& sites) {
  sim::match_runtime::Match& match = *models.match;
  const World& world = *match.state.world;
  visible_features(runtime, feature_range(view, world), sites.features);
  const auto& rule = ui_rules(runtime).map_features_ignore_los;
  // The plot range is a rough cut that suffices for the flat view, while the metal view tests each
  // place again. This must run before the sites are built, so that both lists match.
  std::erase_if(sites.features, [&](const FeatureDraw* feature) {
    return (view.metal && !view.near(feature->position)) || hidden_by_fog(rule, match, *feature);
  });
  sites.feature_sites.clear();
  // Sites stand in the same order as the features, so that a place in the plan names the same
  // entry in both lists. The units below keep to this as well.
  for (const FeatureDraw* feature : sites.features)
    sites.feature_sites.push_back(
        {feature->column, feature->row, static_cast<i8>(world.feature_defs[feature->feature].height)});

  sites.units.clear();
  sites.unit_sites.clear();
  // Slot 0 is passed over, and so are slots without a type or not in play.
  for (u32 i = 1; i < world.unit_count; ++i) {
    const Unit& unit = world.units[i];
    if (!unit.type_index || !(unit.state_flags & unit_state::in_play)) continue;
    // A mirrored unit is judged and ordered by where it is shown, not by where the match has it.
    const auto pose = mirrored_pose(models, unit);
    const FixedVec3 position = pose ? pose->position : FixedVec3{unit.x, unit.y, unit.z};
    if (!view.near(position)) continue;
    // Visibility is tested after the cheaper test of the place. A unit without a model instance
    // can't be drawn and is left out.
    if (!unit_visible(match, world.viewing_player, unit) || !match.spawn->runtimes[i].instance) continue;
    sites.units.push_back(unit.index);
    sites.unit_sites.push_back({position.z, unit.state_flags});
  }
  // All poses are made before drawing begins. The test inside is the one draw_unit asks again, so
  // the same units are posed here and fetched there.
  pose_units(models, sites.units, draw_pool(runtime));
  if (view.metal) return plan_all(sites);
  present::world_renderer::plan_battlefield_draws(sites.feature_sites, sites.unit_sites, models.renderer.camera_y,
                                                  sites.plan);
}

void draw_feature(Runtime& runtime, MatchModels& models, const SceneView& view, FeatureDraw& feature) {
  feature.model ? draw_feature_model(models, feature) : draw_feature_sprites(runtime, models, view, feature);
}

void draw_unit(Runtime& runtime, MatchModels& models, const SceneView& view, u16 unit) {
  FrameClock& clock = frame_clock(runtime);
  // Counted before the test for an instance, so a unit that ends up without a draw is counted too.
  ++clock.units_drawn;
  ModelDraw draw;
  draw.presented = presented_between_ticks(models, models.match->state.world->units[unit]);
  if (draw.presented) ++clock.units_between_ticks;
  draw.ref = draw.presented ? presented_unit(models, unit) : unit_model(models, unit);
  if (!draw.ref.instance) return;
  // Notes the place from the reference that is drawn, which may lie between two ticks, so that it
  // agrees with the picture.
  if (WatchedUnit& watched = models.presentation.watched; watched.unit == unit)
    watched.drawn_at = FixedVec3{draw.ref.unit->x, draw.ref.unit->y, draw.ref.unit->z};
  if (view.metal) {  // there what is carried stands by itself
    if (!(draw.ref.unit->state_flags & unit_state::carried_inside)) models.draws.add(std::move(draw));
    return;
  }
  // This comes before the test for a carrier, so a selected unit that is being carried still gets
  // its box.
  draw_selection_box(runtime, models, view, draw.ref);
  if (draw.ref.unit->carried_by != no_unit) return;  // its carrier shows it
  // The results are dropped: the calls are made for what they do to the carried units, which are
  // shown with this one. They must use the same state as the carrier, between ticks or on one.
  model::each_carried(models.match->state.world.get(), *draw.ref.unit, [&](const Unit& carried) {
    draw.presented ? presented_unit(models, carried.index) : unit_model(models, carried.index);
    return true;
  });
  draw.still = stands_still(*models.match, unit);
  draw.supersampling = view.supersampling;
  models.draws.add(std::move(draw));
}

}  // namespace zq::app
