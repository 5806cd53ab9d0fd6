/*
 * Prints what the metal view has counted and measured to standard output, as lines of text grouped
 * by subject. The public function at the end takes the live state, makes the records of the combat
 * cameras and the wreckage if they do not exist yet, and passes them to one small reporter after
 * another. The figures come from the capture counters, from the statistics of the renderer and its
 * visuals, and from those records. Reporters whose subject is absent print nothing or a short line
 * instead. The order of the calls is the order of the output.
 */
#include "app/drawing/metal/statistics.h"

#include <SDL3/SDL.h>

#include <iomanip>
#include <iostream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/metal/wreckage/wreckage.h"
#include "base/enum-rows.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using std::cout, std::quoted;

// Nothing here waits for a slot, and the card's own clocks are not read.
void report_renderer(const render::RenderStatistics& s) {
  // The two words for memory and the two MSAA figures let a reader tell what was asked for from
  // what the device gave.
  cout << "native 3D: " << s.device_name << ", " << (s.shared_memory ? "shared" : "managed") << " memory, " << s.draws
       << " draws, " << s.triangles << " triangles including shadows, " << s.mesh_bytes_uploaded
       << " mesh bytes uploaded, " << s.encode_ms << " ms encode, " << s.gpu_ms << " ms GPU, MSAA "
       << s.requested_samples << " requested / " << s.active_samples << " active, " << s.upload_wait_ms
       << " ms upload-slot wait, 0 ms compositor-slot wait, " << s.state_bindings << " state bindings submitted, "
       << s.skipped_bindings << " identical bindings skipped\n";
}

// The first line appears only with a unit visual pack. The second always does, as pieces can come
// loose without one; it joins the capture's counters with the one that the fragments keep.
void report_models(const MetalState& state, const Fragments& fragments) {
  const CaptureCounters& c = state.counters;
  if (state.materials.unit_visual_pack)
    cout << "detailed unit presentation: " << c.bound_model_draws << " model submissions, " << c.visual_piece_instances
         << " surface submissions, " << c.bound_loose_objects
         << " detached-piece submissions; original simulation bindings retained\n";
  cout << "detached source routing: " << c.detached_sources << " previously unseen exact model identities, "
       << c.unbound_loose_objects << " original piece submissions, " << fragments.unfinished_sources
       << " original fragment finish bindings\n";
}

// Prints one line of totals, then one for each route. Accepted and rejected add up to the
// submissions, because the capture raises one of them with each submission.
void report_projectiles(const MetalState& state) {
  using render::ProjectilePart;
  constexpr base::EnumRow<ProjectilePart, const char*> parts[] = {
      {ProjectilePart::body, "body"}, {ProjectilePart::exhaust, "exhaust"}, {ProjectilePart::propeller, "propeller"}};
  // Rows that fail this check stop the build, so a mismatch cannot reach the output as a wrong
  // word.
  static_assert(base::rows_in_order(parts));
  const CaptureCounters& c = state.counters;
  const auto meshes = state.projectiles.statistics();
  cout << "projectile source routing: " << c.projectile_accepted << " authored submissions of "
       << c.projectile_submissions << ", " << c.projectile_rejected << " rejected, " << meshes.meshes_built
       << " meshes built, " << meshes.retained_bytes << " retained bytes of " << render::ProjectileVisuals::max_bytes
       << '\n';
  // A route is the model's name, its render type, the part and the outcome, so one weapon can fill
  // several lines: its body and its exhaust, or the same part with two outcomes.
  for (const auto& [route, count] : c.projectile_routes) {
    const auto& [name, render_type, part, diagnostic] = route;
    // The key holds the part as a plain number, which is turned back into the enum to find its
    // word.
    cout << "projectile route: " << quoted(name) << " render " << render_type << ' '
         << base::said_of(parts, static_cast<ProjectilePart>(part)) << ", " << diagnostic << ", " << count
         << " submissions\n";
  }
}

void report_replacements(const MetalState& state) {
  // The cache belongs to the pack and is asked through it, so without a pack there is nothing to
  // report.
  if (!state.materials.unit_visual_pack) return;
  const render::UnitVisualCacheStats cache = state.materials.unit_visual_pack->cache_stats();
  // Sets three counts side by side: the types loaded, those of them that are declared, and the
  // distinct types bound in this match. The bytes retained are set against the budget, the live
  // bytes stand alone.
  cout << "unit replacement coverage: " << state.counters.declared_loaded_types << " of " << state.counters.loaded_types
       << " catalog types declared, " << state.visuals.announced_units.size()
       << " distinct types bound during this match; " << cache.retained_bytes << " retained geometry bytes of "
       << cache.budget_bytes << ", " << cache.live_bytes << " live geometry bytes\n";
}

void report_battlefield(const MetalState& state) {
  const render::Scene& scene = state.scene;
  // Without an atmosphere the line is left out altogether, even if effects or scenery were
  // counted.
  if (!scene.atmosphere) return;
  // Layers count only when the terrain has a material and that material has them; either one
  // missing gives the original surface.
  const bool layered = scene.terrain_material && scene.terrain_material->terrain_layers;
  cout << "modern battlefield: " << (scene.photographic_environment ? "photographic HDR sky" : "procedural sky") << ", "
       << (layered ? "layered photographic terrain" : "original biome surface") << ", "
       << state.counters.effect_instances << " continuous effect submissions, " << state.scenery.statistics().instances
       << " shaded scenery submissions\n";
}

void report_planning(const CombatCameras& combat) {
  // No frames means an early return, because the mean below divides by their number. For example,
  // 30 ms over 120 frames gives 0.25 ms.
  if (!combat.combat_camera_frames) {
    cout << "close-view planning: 0 frames; observers inactive\n";
    return;
  }
  cout << "close-view planning: " << combat.feature_subjects << " visible scenery bounds across "
       << combat.combat_camera_frames << " frames, " << combat.combat_camera_ms << " ms total / "
       << combat.combat_camera_ms / static_cast<f64>(combat.combat_camera_frames)
       << " ms mean; original action identities and terrain-safe horizontal paths retained\n";
}

// Silent when nothing was submitted. Recognized and fallbacks add up to the submissions. The
// invalid, hidden and dropped counts are taken from recognized effects, so they must not be added
// to that sum.
void report_effects(const CaptureCounters& c) {
  if (!c.effect_submissions) return;
  cout << "effect source routing: " << c.effect_accepted << " recognized of " << c.effect_submissions << ", "
       << c.effect_fallbacks << " original sprite fallbacks, " << c.effect_invalid << " invalid, " << c.effect_hidden
       << " hidden, " << c.effect_budget_drops << " budget drops\n";
}

// Needs a panel: it is used here without a check, which the caller makes.
void report_panel(const MetalState& state, const CombatCameras& combat) {
  // One set of statistics serves the whole report, so its figures belong together.
  const render::CinematicStatistics s = combat.panel->statistics();
  cout << "close-up segment inertia: " << state.counters.pose_override_frames
       << " display frames; gameplay dynamics unchanged\n";
  // The reason for a stop ends the line, and appears only if the panel has recorded a failure.
  cout << "combat cameras: display GPU " << s.display_device << ", render GPU " << s.render_device << ", "
       << (s.separate_device ? "secondary" : "single-GPU fallback") << ", " << s.completed_batches
       << " paired live frames, GPU " << s.gpu_ms << " ms, queued readback " << s.queued_readback_ms << " ms, "
       << s.major_strike_batches << " major-strike frames, " << s.presented_batches << " painted pairs, "
       << s.discarded_batches << " discarded, pair encode " << s.encode_ms << " ms, transfer " << s.transfer_ms
       << " ms, conversion " << s.convert_ms << " ms, queued frame latency " << s.frame_latency_ms
       << " ms; recent painted cadence " << s.displayed_fps << " updates/s, " << s.frame_interval_ms << " ms interval, "
       << s.maximum_frame_interval_ms << " ms maximum interval, observed " << combat.observed_impacts << " of "
       << combat.damage_events << " damage events, " << combat.visible_health_removed
       << " visible combat health removed" << (s.failure.empty() ? "" : ", stopped: ") << s.failure << '\n';
}

// This backend has no display clock, so of all that such a clock would count there is nothing.
void report_display(const Runtime& runtime, const CaptureCounters& c) {
  // Zeros to begin with, so the line has defined numbers even if SDL cannot tell the output size,
  // whose result is not checked.
  int width = 0, height = 0;
  SDL_GetRenderOutputSize(runtime.sdl.renderer, &width, &height);
  // All of this line is fixed text, with no counter behind it.
  cout << "native presentation diagnostics: 0 attempts, 0 registered, 0 callbacks, 0 missing encoders, 0 missing "
          "drawables, 0 nonpositive timestamps, 0 nonfinite timestamps; 0 native visibility observations, 0 occluded "
          "attempts; last window flags 0, last submitted tick 0\n";
  // Measured values begin with the changed frames; the rates and gaps before them are fixed text.
  // The layout is the canvas of the program and the output is what SDL renders to, so the two
  // sizes may differ. Fullscreen prints as 1 or 0.
  cout << "native display probe: 0 displayed drawables, 0 updates/s; gap p99 0 ms, longest 0 ms; " << c.changed_frames
       << " of " << c.digest_frames << " frames changed visible unit transforms, " << c.interpolated_frames
       << " interpolated; layout " << runtime.layout.canvas_width << 'x' << runtime.layout.canvas_height << ", output "
       << width << 'x' << height << ", fullscreen "
       << ((SDL_GetWindowFlags(runtime.sdl.window) & SDL_WINDOW_FULLSCREEN) != 0) << '\n';
}

}  // namespace

// Reports only if the metal view paints this frame. A state that exists while another painter
// draws gives no output.
void report_metal_statistics(Runtime& runtime) {
  MetalState* live = live_metal_state(runtime);
  if (!live) return;
  MetalState& state = *live;
  // Both records are made on first use, so the reporters below can take references even if no
  // close-up or wreck has occurred in the match.
  CombatCameras& combat = state.combat.make();
  const Wreckage& wreckage = state.wreckage.make();
  report_renderer(state.renderer->statistics());
  report_models(state, wreckage.fragments);
  report_projectiles(state);
  report_replacements(state);
  report_battlefield(state);
  report_scenery(state, wreckage.scenery);
  report_planning(combat);
  report_fragments(wreckage);
  report_effects(state.counters);
  report_sprite_fallbacks(wreckage.scenery);
  // The panel can be missing although its record exists. The snapshot is exported only after the
  // panel's line has been written.
  if (combat.panel) {
    report_panel(state, combat);
    export_panel_snapshot(combat);
  }
  // The display lines are limited to showcase runs; the rest is printed in any run.
  if (runtime.options.showcase != Showcase::none) report_display(runtime, state.counters);
  // Pushes the whole report out at once, so it does not wait in the buffer for later output.
  cout.flush();
}

}  // namespace zq::app
