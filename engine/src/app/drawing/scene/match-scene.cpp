/*
 * Draws one frame of a match, with the processor or by leaving the world to the graphics card.
 * render_match_surface picks the painter, observes the latest tick, settles the camera, and then
 * lists what stands on the ground from the bottom upwards. That list is either drawn in bands over
 * the terrain or left to the card, with the picture filled with a key colour. Fog, resampling and
 * the interface follow. The steps share MatchModels and the match pictures, and their order
 * matters: poses need the observed tick, and all drawing needs the final camera.
 */
#include "app/drawing/scene/match-scene.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/full-tier/world-quads.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/match-fog.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/drawing/scene/effects/particle-draws.h"
#include "app/drawing/scene/effects/projectile-draws.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/model-planning.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/drawing/scene/motion/unit-poses.h"
#include "app/drawing/scene/overlays/battlefield-overlays.h"
#include "app/drawing/scene/overlays/interface-pass.h"
#include "app/drawing/scene/overlays/match-debug-grid.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/drawing/scene/terrain-picture.h"
#include "app/match/console/console-lines.h"
#include "app/match/console/match-options.h"
#include "app/match/hud/match-hud.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/camera/view-shake.h"
#include "app/match/view/camera/world-scaling.h"
#include "app/match/view/commander-placement.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/whiteboard.h"
#include "app/outside/director/mode.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "base/float-precision.h"
#include "data/mods/mod-profile.h"
#include "present/keyed-picture.h"
#include "sim/match-runtime/match.h"
#include "ui/engine-settings/settings.h"
#include "view/speed.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using present::world_renderer::BattlefieldViewport;
using present::world_renderer::Surface;

// Where the scene's picture shows which piece of the map.
BattlefieldViewport scene_viewport(MapPoint camera, const WorldScaling& scaling) {
  const u32 width = static_cast<u32>(scaling.scene_width), height = static_cast<u32>(scaling.scene_height);
  return {camera.x, camera.y, 0, 0, width, height, width, height, scaling.draw_scale};
}

// The map on the battlefield's own picture, which may show it from a part of a pixel beyond the camera.
BattlefieldViewport battlefield_viewport(Runtime& runtime, MapPoint camera, FinePoint offset) {
  BattlefieldViewport view = live_viewport(runtime, camera);
  // The picture shifts against the camera: half a map pixel further right at scale 2 gives -1.
  view.screen_x = -static_cast<i32>(std::lround(offset.x * view.scale));
  view.screen_y = -static_cast<i32>(std::lround(offset.y * view.scale));
  return view;
}

SceneView scene_view(Runtime& runtime, FramePainter painter, MapPoint camera, const WorldScaling& scaling) {
  constexpr i32 least_margin = 256;  // and more where large pixels show what reaches in from outside
  const MapSize visible = visible_map_size(runtime);
  SceneView view;
  // A null pointer here also tells list_world that it has to plan the models itself.
  view.metal = painter == FramePainter::metal_view ? &runtime : nullptr;
  view.on_scene = scene_viewport(camera, scaling);
  view.visible_width = visible.width;
  view.visible_height = visible.height;
  // The margin exceeds 256 once the zoom passes 2: zoom 1 keeps 256, zoom 3 gives 384.
  view.margin = std::max(least_margin, static_cast<i32>(std::lround(match_camera(runtime).zoom * 128)));
  view.highlight_tracked = match_camera(runtime).tracking;
  view.tracked_unit = match_camera(runtime).tracked_unit;
  // Films draw units without supersampling.
  view.supersampling = present::model::unit_supersampling_from_factor(
      director_mode(runtime) ? 1 : static_cast<u32>(engine_settings(runtime).anti_aliasing));
  return view;
}

// A single fix counts only while the profile's main switch is on. The number isn't checked, so it
// must be one of the profile's fix constants.
bool interface_fix_on(Runtime& runtime, std::size_t fix) {
  const auto& fixes = ui_rules(runtime).interface_fixes;
  return fixes.on && fixes.fixes[fix];
}

void step_textures(MatchModels& models) {
  constexpr u32 most_steps = 30;  // after a long pause the rest doesn't matter
  const u32 tick = models.presentation.tick;
  // On the first call, or when the tick has gone back, counting restarts from now. Otherwise the
  // unsigned difference below would wrap round and ask for the full 30 steps.
  if (!models.textures_started || tick < models.texture_tick) models.texture_tick = tick;
  models.textures_started = true;
  release_expired_models(models.library);
  // From tick 100 to 103 this takes three steps; from 100 to 1000 it takes 30. The stored tick
  // then jumps to the present, so the skipped steps aren't made up later.
  for (u32 step = std::min(tick - models.texture_tick, most_steps); step > 0; --step)
    step_texture_animations(models.library);
  models.texture_tick = tick;
}

// Must follow prepare_renderer, which writes the display flags afresh each frame and would bring
// back the shadow bit cleared here.
void prepare_shadows(MatchModels& models, f32 zoom) {
  models.draws.shadow_level = present::model::shadow_level(zoom);
  // Cleared first, so that a zoom without shadows doesn't leave the renderer with the table of an
  // earlier frame.
  models.renderer.shadow_table = nullptr;
  if (!models.draws.shadow_level) {
    models.renderer.display_flags &= static_cast<u16>(~present::model::display_shadows);
    return;
  }
  // The table is prepared for the marked colours: index 0 and those that the shadow sprite adds.
  present::model::ColourMarks colours{};
  colours[0] = true;
  present::model::note_shadow_colours(&models.shadow_sprite, colours);
  models.renderer.shadow_table = models.shadows.prepare(models.display, models.draws.shadow_level, colours);
}

void prepare_renderer(Runtime& runtime, MatchModels& models, MapPoint camera, f32 zoom) {
  present::model::ModelRenderer& renderer = models.renderer;
  const World& world = *models.match->state.world;
  // Stores the new flags and compares the old ones in one go; kept pictures made under other
  // options are dropped. The comparison uses the view's flags and not the renderer's, since
  // prepare_shadows may have cleared a bit in the latter.
  if (std::exchange(models.display_options, runtime.view->display_flags) != runtime.view->display_flags) {
    release_model_images(runtime);
  }
  renderer.display_flags = runtime.view->display_flags;
  renderer.view_rule = interface_fix_on(runtime, data::mod_profile::fix_nanoframe_raster);
  renderer.tick = world.game_tick;
  renderer.pulse_lag = advance_build_pulse(models.pulse, world.game_tick, zoom);
  renderer.camera_x = camera.x;
  renderer.camera_y = camera.y;
  renderer.origin_x = renderer.origin_y = 0;
  for (std::size_t player = 0; player < renderer.player_colours.size(); ++player) {
    // Setup numbers start at 1: number 3 reads setups[2]. A player with 0 or a number past the
    // table gets colour 0.
    const u32 setup = world.players[player].setup_index;
    renderer.player_colours[player] =
        setup >= 1 && setup <= std::size(world.setups) ? world.setups[setup - 1].colour : 0;
  }
}

// Where everything stands in this picture, between the last two ticks.
void begin_presentation(Runtime& runtime, MatchModels& models) {
  auto& shown = models.presentation;
  // Comes before the fraction is set, because it decides which tick and how many steps that
  // fraction goes over.
  observe_match_tick(models);
  shown.fraction = tick_fraction(runtime.state.tick_alpha);
  ++shown.frame;
  const PlayoutState& playout = unit_playout(runtime);
  // This points into the runtime's own playout state and is set again each frame. It is null while
  // there is nothing to show.
  shown.playout = playout.shown ? &playout.playout : nullptr;
}

// Needs the flight record and the fraction from begin_presentation. Entry i belongs to projectile
// i of the world, so drawing can look a pose up by the same index.
void present_shots(MatchModels& models) {
  const World& world = *models.match->state.world;
  models.shots.resize(static_cast<std::size_t>(std::max(world.projectile_count, 0)));
  for (std::size_t i = 0; i < models.shots.size(); ++i)
    models.shots[i] = presented_shot(models.flight, i, world.projectiles[i], models.presentation.fraction);
}

// From the ground upwards. Particles lie in layers between everything else.
void fill_draw_list(Runtime& runtime, MatchModels& models, const SceneView& view) {
  using present::world_renderer::BattlefieldDraw;
  SceneSites& sites = models.sites;
  // The plan holds indices into the sites' features and units, so it has to be collected before
  // anything below reads it.
  collect_sites(runtime, models, view, sites);
  const auto layers = [&](std::initializer_list<u32> numbers) {
    for (const u32 layer : numbers) draw_particle_layer(runtime, models, view, layer);
  };
  // What is drawn later covers what came before. Over the whole function the calls take layers 0
  // to 9 once each, in rising order; moving one changes what its particles hide.
  layers({0, 1, 2});
  for (const u32 feature : sites.plan.flat_features) draw_feature(runtime, models, view, *sites.features[feature]);
  layers({3, 4});
  const std::span<const BattlefieldDraw> draws = sites.plan.interleaved;
  const auto prefetch = [&](std::size_t i, bool deep) {  // other threads have just written these
    if (i < draws.size() && draws[i].kind != BattlefieldDraw::feature)
      prefetch_unit(models, sites.units[draws[i].index], deep);
  };
  for (std::size_t i = 0; i < draws.size(); ++i) {
    // Each unit is fetched in two stages: entry 12 lightly at turn 0 and deeply at turn 6, six
    // turns before it is drawn. Indices past the end are ignored by the check in prefetch.
    prefetch(i + 12, false);
    prefetch(i + 6, true);
    // Features and units share one order here, and the index refers to one list or the other
    // depending on the kind.
    draws[i].kind == BattlefieldDraw::feature ? draw_feature(runtime, models, view, *sites.features[draws[i].index])
                                              : draw_unit(runtime, models, view, sites.units[draws[i].index]);
  }
  layers({5, 6});
  draw_model_projectiles(runtime, models, view);
  draw_other_projectiles(runtime, models, view);
  draw_nano_lines(runtime, models, view);
  draw_flying_debris(runtime, models);
  draw_match_explosions(runtime, models, view);
  layers({7});
  // These units come after shots, debris and explosions and so cover them.
  for (const u32 unit : sites.plan.other_units) draw_unit(runtime, models, view, sites.units[unit]);
  if (!director_hides_interface(runtime.director.get())) draw_build_preview(runtime, models);
  layers({8, 9});
}

// All that stands and happens on the ground, for whoever is going to draw it.
void list_world(Runtime& runtime, MatchModels& models, Surface& world, SceneView& view,
                const present::model::KnownGround& ground) {
  world.width = view.on_scene.width;
  world.height = view.on_scene.height;
  // Three bytes for each pixel, so 640 by 480 takes 921600. The product is formed in size_t to
  // keep it from wrapping in 32 bits.
  world.pixels.resize(std::size_t{world.width} * world.height * 3);
  // The rectangle includes its last column and row, hence the minus one: a width of 640 ends at
  // 639.
  bridge_begin(models.bridge, {world.pixels.data(), world.width, world.height, world.width * 3},
               {0, 0, static_cast<i32>(world.width) - 1, static_cast<i32>(world.height) - 1}, view.on_scene.scale,
               models.palette, ground);
  // The colour is looked up in the bridge, which bridge_begin must have set up for this frame.
  // Index 0 stands for no highlight.
  view.highlight = view.highlight_tracked ? bridge_index(models.bridge, 255, 184, 26) : u8{0};
  clear_world_draws(models.draws);
  if (!view.metal) draw_match_debug_grid(runtime, models, view);
  fill_draw_list(runtime, models, view);
  // Planning has to wait for the complete list. It turns snapshot numbers into pointers, which
  // would dangle if the snapshots grew afterwards.
  if (!view.metal) plan_model_draws(models, draw_pool(runtime));
}

// The graphics card draws the list, and shows through wherever the picture keeps the key colour.
void leave_world_to_card(Runtime& runtime, MatchModels& models, Surface& world, SceneView& view) {
  // Replaces the player's choice with a factor of 1, and has to happen before listing, which
  // passes the view on to each draw.
  view.supersampling = present::model::unit_supersampling_from_factor(1);
  // No known ground is given, since the terrain picture isn't refreshed when the card draws.
  list_world(runtime, models, world, view, {});
  const std::array<u8, 3> key = full_overlay_key(runtime);
  const std::size_t row = std::size_t{world.width} * 3;
  // The first row gets the three key bytes repeated and is then copied to the others. This follows
  // list_world because that gives the buffer its size.
  for (std::size_t i = 0; i < row; ++i) world.pixels[i] = key[i % 3];
  for (std::size_t y = 1; y < world.height; ++y) std::copy_n(world.pixels.data(), row, &world.pixels[y * row]);
}

void draw_world(Runtime& runtime, MatchModels& models, Surface& world, SceneView& view, const WorldScaling& scaling) {
  const TerrainPicture& ground = match_pictures(runtime).terrain;
  list_world(runtime, models, world, view,
             ground.indices.empty() ? present::model::KnownGround{}
                                    : present::model::KnownGround{ground.surface.pixels.data(), ground.indices.data()});
  // Bands read the ground with the same row length as the world, so pictures of different sizes
  // can't be combined.
  if (ground.surface.pixels.size() != world.pixels.size()) return;  // no map is selected

  const i32 width = static_cast<i32>(world.width), height = static_cast<i32>(world.height);
  WorldFrameDraw frame;
  frame.pixels = world.pixels.data();
  frame.ground = ground.surface.pixels.data();
  frame.width = width;
  frame.height = height;
  frame.scene = {0, 0, width, height};
  frame.palette = &models.palette_bytes;
  frame.sprite_scale = view.on_scene.scale;
  frame.bridge = &models.bridge;
  frame.display = &models.display;
  frame.shadow_sprite = &models.shadow_sprite;
  // The limit is the visible part of the map and not the scene buffer; both edges are inclusive.
  frame.clip = {0, 0, view.visible_width - 1, view.visible_height - 1};
  if (scaling.kind == ScalingKind::reduced) {  // lines would fade with the reduction
    frame.line_width = present::world_renderer::scene_line_thickness(scaling.draw_scale, match_camera(runtime).zoom);
    frame.palette_line_width = present::world_renderer::scene_line_thickness(1, match_camera(runtime).zoom);
  } else if (view.on_scene.scale < 1) {  // a level or upright line would fall between the pixels that are kept
    // Rounded up so that at least one row of the line survives: at scale 0.4 a kept pixel stands
    // for 2.5, so the line becomes 3 wide.
    frame.palette_line_width = trunc_i32(std::ceil(1 / view.on_scene.scale));
  }
  // By now each model in the list has been planned, which the bands rely on as they draw in
  // parallel.
  draw_world_bands(models.draws, frame, models.renderer, models.bands, draw_pool(runtime));
}

// What lies over the battlefield, from its own bars and lines up to the player's panels.
void draw_interface(Runtime& runtime, MatchModels& models, const BattlefieldViewport& on_battlefield) {
  // Each part covers those before it, so the console lines lie over the whiteboard, and the side
  // panels come last.
  draw_battlefield_overlays(runtime, on_battlefield);
  mark_profile(runtime, sim::profile::Category::render_fog);
  draw_match_interface(runtime, models, on_battlefield);
  draw_megamap(runtime);
  draw_whiteboard(runtime, on_battlefield);
  draw_console_lines(runtime);
  draw_commander_placement(runtime);
  draw_frame_stats(runtime);
  // The span lasts until the end of the function, so anything added after it would be counted as
  // panel time.
  const ProfileSpan profiled{frame_clock(runtime).profile.hud};
  draw_match_hud(runtime);
}

}  // namespace

void render_match_surface(Runtime& runtime) {
  if (!runtime.match || runtime.options.windowless_control) return;
  MatchPictures& pictures = match_pictures(runtime);
  const MapSize battlefield = battlefield_size(runtime.layout);
  // With no room for the battlefield it returns before the counters, the camera or the models are
  // touched.
  if (battlefield.width <= 0 || battlefield.height <= 0) return;
  base::float_precision::restore_program_float_control();
  mark_profile(runtime, sim::profile::Category::misc);
  prepare_metal_frame(runtime);
  // Read once and kept, so that the whole frame follows one choice even if the painter changes on
  // the way. The check after the capture notices such a change.
  const FramePainter painter = frame_painter(runtime);
  const bool metal = painter == FramePainter::metal_view;
  const f32 zoom = match_camera(runtime).zoom;
  AcceleratedOutput& output = accelerated_output(runtime);
  // The scaling is stored for other readers and also kept locally, so that all steps of this frame
  // use the same values.
  const WorldScaling scaling = output.world_scaling = world_scaling(runtime);
  output.drawn_alpha = runtime.state.tick_alpha;
  ++pictures.generation;
  frame_clock(runtime).units_drawn = frame_clock(runtime).units_between_ticks = 0;

  MatchModels& models = match_models(runtime);
  // Observing comes before the tracking camera, which follows a unit, and before the shots are
  // posed.
  begin_presentation(runtime, models);
  place_tracking_camera(runtime);
  // From here on the camera is fixed. Terrain, models, fog and overlays all take this one value;
  // asking again could let them drift apart.
  const MapPoint camera = shaken_camera(runtime);
  present_shots(models);
  output.scene_phase = settle_view_offset(runtime, view_camera(runtime), metal || scaling.glides());
  refresh_metal_map_camera(runtime);  // which may follow a unit
  bind_match_view(runtime);
  track_match_drag(runtime);

  // The metal view takes the world at any scaling, the card only when the scene isn't rescaled,
  // because resampling needs real pixels in the scene buffer.
  const bool by_card = metal || (painter == FramePainter::card && !scaling.rescaled);
  note_full_canvas(runtime, by_card, camera.x, camera.y, scaling.draw_scale);
  // draw_world copies its ground from this picture, so it has to be up to date before then.
  if (!by_card) refresh_terrain_picture(runtime, camera, scaling);
  // A rescaled world goes to a buffer of its own, from which resample_scene works further down;
  // otherwise it is drawn straight onto the battlefield.
  Surface& world = scaling.rescaled ? pictures.scene : pictures.battlefield;
  mark_profile(runtime, sim::profile::Category::render_static);
  SceneView view = scene_view(runtime, painter, camera, scaling);
  prepare_renderer(runtime, models, camera, zoom);
  prepare_shadows(models, zoom);
  step_textures(models);
  by_card ? leave_world_to_card(runtime, models, world, view) : draw_world(runtime, models, world, view, scaling);
  capture_metal_scene(runtime);
  // The whole frame starts over with the painter that is now chosen. The tick is observed again
  // without changing its span, but the picture generation and the frame counter advance a second
  // time.
  if (metal && frame_painter(runtime) != painter) return render_match_surface(runtime);  // it has failed
  mark_profile(runtime, sim::profile::Category::render_stuff);
  // Fog uses the scene's coordinates, so it has to be laid on before the scene is resampled.
  if (!metal) apply_match_fog(runtime, world, view.on_scene);
  if (scaling.rescaled) resample_scene(runtime, scaling);
  // Films end here: the old panels are cleared so they can't show, and layered isn't set.
  if (director_hides_interface(runtime.director.get())) {
    pictures.hud = {};
    return;
  }

  // Declared outside the block so that the scope lasts through draw_interface. When the processor
  // has drawn the world it stays empty, and the interface is painted without a key.
  std::optional<present::KeyedPictureScope> over_card;
  if (by_card) {
    over_card.emplace(world.pixels.data(), std::bit_cast<Rgb>(full_overlay_key(runtime)),
                      [&runtime](const present::TextWorldRun& run) { paint_world_text(runtime, run); });
  }
  // The metal view gets no offset; the others shift the overlays by the same part of a pixel that
  // the scene was settled with.
  draw_interface(runtime, models, battlefield_viewport(runtime, camera, metal ? FinePoint{} : output.scene_phase));
  pictures.layered = true;
}

}  // namespace zq::app
