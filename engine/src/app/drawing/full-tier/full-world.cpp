/*
 * Turns the state of a match into the batches of one frame: ground first, then sprites and models,
 * then fog. The zoom and the world target to be had decide the way: all of it through a target
 * with several samples a pixel, only the ground through a target at a whole zoom, or all straight
 * to the window. Batches are appended in drawing order to the frame the caller has emptied, and
 * nothing is executed here. Pages the batches read are uploaded once the scene is complete.
 */
#include "app/drawing/full-tier/full-world.h"

#include <cmath>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/pages-and-targets.h"
#include "app/drawing/output/match-fog.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/settings/apply-settings.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::app {
namespace {

using card::Blend;
using card::Destination;
using full_terrain::TerrainPlan;
using full_terrain::TerrainView;

constexpr card::Colour black{0, 0, 0, 1};

full::SightView sight_view(Runtime& runtime, bool dithered) {
  sim::match_runtime::Match& match = *runtime.match;
  const std::span<const u16> coverage = player_coverage(match, match.state.world->viewing_player);
  // Without coverage for the viewing player an empty view is returned, which also leaves the
  // dither flag at its default.
  if (coverage.empty()) return {};
  return {coverage, static_cast<i32>(match.knowledge->sight_grid.width),
          static_cast<i32>(match.knowledge->sight_grid.height), match_fog_options(runtime).line_of_sight, dithered};
}

class WorldComposer {
 public:
  WorldComposer(Runtime& runtime, const card::Rect& viewport) : runtime_(runtime), viewport_(viewport) {}

  void compose() {
    const bool pixel_art = full_.executor.capabilities().has_pixel_art &&
                           accelerated_output(runtime_).ladder.card_filter == render_policy::CardFilter::pixel_art;
    facts_.terrain = full_terrain::plan_terrain_draw(view_.zoom, pixel_art);
    // Must run before the plan below, which reads the factor this call settles on; that may be
    // lower than the one asked for.
    ensure_full_world_target(runtime_, supersample_asked(engine_settings(runtime_)), view_.width, view_.height);
    facts_.world = full_supersampling::plan_world_target(view_.zoom, full_.targets.factor, view_.width, view_.height);
    if (facts_.world.factor > 1) return add_supersampled();
    facts_.terrain.between_whole_zooms ? add_ground_between_whole_zooms() : add_ground(facts_.terrain, view_, window_);
    // Target 0 is the window, and the scene is placed at the viewport's corner without scaling.
    add_scene(view_.output_x, view_.output_y, 1, 0);
    add_fog(view_, window_);
  }

 private:
  void add_supersampled() {
    const full_supersampling::WorldTargetPlan& plan = facts_.world;
    const card::TargetHandle target = full_.targets.world.handle;
    // Replaces the plan made for the window, as the ground is now drawn at the zoom of the
    // target's level.
    facts_.terrain = full_terrain::plan_terrain_draw(plan.level_zoom, false);
    facts_.through_target = true;
    // Texels of the target into logical pixels, rounded up so the last part is covered: 1601
    // texels at factor 2 give (1601 + 1) / 2 = 801.
    const auto logical = [&plan](i32 texels) { return (static_cast<u32>(texels) + plan.factor - 1) / plan.factor; };
    const TerrainView view =
        view_on_target(plan.drawing_zoom, logical(plan.source_part.w), logical(plan.source_part.h));
    // The target still holds the last frame, so it is cleared before anything is drawn into it.
    frame_.batches.push_back(card::clear_batch(target, black));
    add_ground(facts_.terrain, view, {target});
    // The scene is laid out at the view's zoom and scaled to the target's: a drawing zoom of 1 for
    // a view at 0.5 gives a scale of 2. Ground and fog take the drawing zoom directly.
    add_scene(0, 0, plan.drawing_zoom / view_.zoom, target);
    add_fog(view, {target});

    card::Batch& resolve = add_resolve(target, plan.destination.w, plan.destination.h);
    if (!plan.two_level) return;
    resolve.operation = card::Operation::blend_reduce;
    resolve.source_part = plan.source_part;
  }

  // Drawn at the whole zoom above and smoothed from there, the ground's pixels stay sharp and of one size.
  void add_ground_between_whole_zooms() {
    ensure_full_target(runtime_, view_.width, view_.height);
    const FullTarget& target = full_.targets.zoom;
    const u32 whole = facts_.terrain.whole_zoom;
    // Whole texels of the map that fit the target, at the view's zoom: 1600 / 2 = 800, times 1.25
    // is 1000 pixels, enough for a view of 800.
    const auto covers = [&](u32 side, u32 pixels) { return static_cast<f64>(side / whole) * view_.zoom >= pixels; };
    if (!target.handle || !covers(target.width, view_.width) || !covers(target.height, view_.height)) {
      // A copy is changed, so the recorded facts keep the plan as it was made. This way serves
      // both a missing target and one too small for the view.
      TerrainPlan smooth = facts_.terrain;
      smooth.passes[0].sampling = card::Sampling::linear;
      return add_ground(smooth, view_, window_);
    }
    facts_.through_target = true;
    frame_.batches.push_back(card::clear_batch(target.handle, black));
    // Only as much of the target as will show.
    const auto shown = [&](u32 pixels) { return static_cast<u32>(std::ceil(pixels / f64{view_.zoom} + 1)) * whole; };
    add_ground(facts_.terrain, view_on_target(static_cast<f32>(whole), shown(view_.width), shown(view_.height)),
               {target.handle});
    // The size the entire target takes up on the window: 1600 texels at whole zoom 2 and a view
    // zoom of 1.25 become 1000 pixels. Scaling the whole keeps the ratio exact, even where it
    // reaches past the viewport.
    const auto pixels = [&](u32 side) { return static_cast<i32>(std::lround(f64{view_.zoom} * side / whole)); };
    add_resolve(target.handle, pixels(target.width), pixels(target.height));
  }

  TerrainView view_on_target(f32 zoom, u32 width, u32 height) const {
    return {view_.origin_x, view_.origin_y, 0, 0, zoom, width, height};
  }

  // The reference points into the frame's batches, so it may be used only until another batch is
  // appended.
  card::Batch& add_resolve(card::TargetHandle source, i32 width, i32 height) {
    return frame_.batches.emplace_back(
        resolve_batch(window_, source, {viewport_.x, viewport_.y, width, height}, Blend::none));
  }

  void add_ground(const TerrainPlan& plan, const TerrainView& view, const Destination& to) {
    const FullTerrain& terrain = full_.terrain;
    std::array<full_fog::GreyedLevel, 2> levels;
    for (u32 i = 0; i < plan.pass_count; ++i) {
      const full_terrain::TerrainPass& pass = plan.passes[i];
      facts_.terrain_tiles += append_terrain_tiles(frame_, terrain.atlas, terrain.pages, view, pass, to);
      levels[i] = {pass.level, pass.sampling, pass.weight};
    }
    // The two weights must sum to one: with 0.3 for the second level, the first gets 0.7. Grey
    // ground is thus mixed from the levels as the coloured ground is.
    if (plan.pass_count > 1) levels[0].weight = 1 - levels[1].weight;
    // Dithered fog greys no ground; add_fog lays its pattern over the finished scene instead.
    if (full_.fog.dithered) return;
    facts_.fog_quads += append_unseen_terrain(frame_, full_.fog.grid, terrain.atlas, terrain.greyed_pages,
                                              std::span{levels}.first(plan.pass_count), view, to);
  }

  // Comes after the scene so that it covers sprites and models too, with the unmapped parts last.
  void add_fog(const TerrainView& view, const Destination& to) {
    const FullFog& fog = full_.fog;
    if (fog.dithered) facts_.fog_quads += full_fog::append_unseen_dither(frame_, fog.grid, fog.dither_colour, view, to);
    facts_.fog_quads += full_fog::append_unmapped(frame_, fog.grid, fog.unmapped_colour, view, to);
  }

  // Sprites and models, in the order of the draw list.
  void add_scene(f32 left, f32 top, f32 scale, card::TargetHandle target) {
    const u64 began = frame_pacing::steady_now_ns();
    const MatchModels& models = match_models(runtime_);
    const FinePoint phase = accelerated_output(runtime_).scene_phase;
    const full::SceneView view{.left = left,
                               .top = top,
                               .output_scale = scale,
                               .zoom = view_.zoom,
                               .offset_x = phase.x,
                               .offset_y = phase.y,
                               .width = view_.width,
                               .height = view_.height,
                               .camera_x = view_.origin_x,
                               .camera_y = view_.origin_y,
                               .target = target};
    const full::ModelFrameInputs inputs = model_frame_inputs(models);
    full::ModelStage& stage = full_.model_stage;
    full::SpriteFrame sprites{
        {&models.draws, view, sight_view(runtime_, full_.fog.dithered), &models.palette, display_gamma_table(runtime_)},
        full_.sprite_pages,
        [this](u32 page) { return sprite_card_page(full_, page); },
        frame_};
    // All model shadows go in before the first draw of the list, so they lie beneath every sprite
    // and model.
    stage.emit_shadows(inputs, view, full_.executor, frame_);
    for (const WorldDraw& draw : models.draws.draws) {
      if (full::sprite_kind(draw.kind)) sprites.emit(draw);
      if (full::model_kind(draw.kind)) stage.emit_draw(inputs, view, draw, full_.executor, frame_);
    }
    // Finished before the report and the uploads, since only then is it known whether sprites were
    // dropped and which pages are complete.
    facts_.sprites = sprites.finish();
    report_what_is_missing();
    upload_sprite_pages(full_);
    // Waits until all models are emitted, because emitting is what fills the stage's pages; the
    // frame is executed only later.
    if (!stage.upload(full_.executor))
      throw full::CardError{"the model stage's pages could not be uploaded: " + stage.error()};
    facts_.stage_ns = frame_pacing::steady_now_ns() - began;
  }

  void report_what_is_missing() {
    // The flag is set only when there is something to report, and freeing the textures does not
    // clear it, so a lasting shortage is logged once and not each frame.
    if (facts_.sprites.dropped && !std::exchange(full_.sprites_reported, true))
      log_graphics("the frame's sprites do not fit the sprite pages; the card draws none of them this frame");
    const std::string& error = full_.model_stage.error();
    if (!error.empty() && !std::exchange(full_.model_error_reported, true))
      log_graphics("the full tier's model stage: " + error + "; it draws on without what it could not make");
  }

  // Members are set up in the order they stand in, and later ones read earlier ones: full_ needs
  // runtime_, and view_ needs full_ and viewport_. Moving them would read values not yet set.
  Runtime& runtime_;
  card::Rect viewport_;
  FullPresentationState& full_ = full_state(runtime_);
  card::CardFrame& frame_ = full_.frame;
  FullFrameFacts& facts_ = full_.facts;
  Destination window_{0, viewport_};
  TerrainView view_{.origin_x = full_.canvas.origin_x,
                    .origin_y = full_.canvas.origin_y,
                    .output_x = static_cast<f32>(viewport_.x),
                    .output_y = static_cast<f32>(viewport_.y),
                    .zoom = full_.canvas.zoom,
                    .width = static_cast<u32>(viewport_.w),
                    .height = static_cast<u32>(viewport_.h),
                    .snap = full_.canvas.zoom < 0.5f};
};

}  // namespace

// The result holds pointers into the models, so they must outlive it. A shadow sprite without
// pixels is passed as null.
full::ModelFrameInputs model_frame_inputs(const MatchModels& models) {
  return {&models.draws, &models.renderer, &models.library.textures, &models.display,
          models.shadow_sprite.pixels ? &models.shadow_sprite : nullptr};
}

void append_full_world(Runtime& runtime, const card::Rect& viewport) { WorldComposer{runtime, viewport}.compose(); }

}  // namespace zq::app
