/*
 * Starts the card's drawing of the battlefield, proves that it works and takes it down when it
 * fails. Opening the executor is followed by a test picture, and only a card that passes is used.
 * Failures come together in drop_full, which puts the basic tier in place, frees what the card
 * holds and keeps the first reason given. Freeing goes in three depths: the match's textures,
 * those with the match's own state, or those with the executor itself.
 */
#include "app/drawing/full-tier/full-presentation.h"

#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/card/card-test-picture.h"
#include "app/drawing/full-tier/pages-and-targets.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/renderer-host.h"
#include "base/float-precision.h"

namespace zq::app {

using render_policy::FullDrop, render_policy::RenderTier;
using renderer_state::AcceleratedPath;

// Creates the state when there is none; code that must not bring it about asks
// runtime.full_presentation.get() instead.
FullPresentationState& full_state(Runtime& runtime) { return runtime.full_presentation.make(); }

u32 full_supersample(const Runtime& runtime) {
  const FullPresentationState* full = runtime.full_presentation.get();
  return full && flat_painter(runtime) == FramePainter::card ? full->targets.factor : 0;
}

// Switching on makes nothing on the card, as the loading or the first frame does that. Switching
// off frees at once, but only when the full tier was the one in use.
void set_full_presentation(Runtime& runtime, bool on) {
  AcceleratedOutput& output = accelerated_output(runtime);
  if (!output.on()) return;
  const RenderTier before = std::exchange(output.tier, on ? RenderTier::full : RenderTier::basic);
  if (before == RenderTier::full && !on) free_full_presentation(runtime);
}

void ensure_full_executor(Runtime& runtime) {
  FullPresentationState& full = full_state(runtime);
  // The test runs once for each opening: closing the executor clears the flag, so a reopened card
  // has to pass again.
  if (full.executor.is_open() && full.tested) return;
  if (!full.executor.is_open() && !full.executor.open(runtime.sdl.renderer, render_texture_limit(runtime)))
    throw full::CardError{"the card could not be opened: " + full.executor.error()};

  const RendererHost* host = renderer_host(runtime);
  const bool software = host && host->facts.renderer == platform::render_probe::software_renderer;
  const std::string message = run_full_function_test(full.executor, runtime.sdl.renderer, software);
  base::float_precision::restore_program_float_control();
  full.tested = message.empty();
  if (full.tested) return;
  const std::string reason = "the Full function test failed: " + message;
  // The drop comes before the throw so that its reason is the one kept. When the catcher calls
  // take_full_failure, full_failure is already set, so a missing feature is not also noted as a
  // running failure.
  drop_full(runtime, reason, FullDrop::lacks_feature);
  throw full::CardError{reason};
}

bool begin_full_path(Runtime& runtime) {
  RendererHost* host = renderer_host(runtime);
  if (!host || host->begin_path(AcceleratedPath::full)) return true;
  drop_full(runtime, "the trial of the graphics card's first use cannot be written", FullDrop::trial_unwritable);
  return false;
}

void drop_full(Runtime& runtime, std::string_view reason, FullDrop drop) {
  AcceleratedOutput& output = accelerated_output(runtime);
  // A second drop finds the tier already basic and logs nothing, but the freeing below still takes
  // place.
  if (output.tier == RenderTier::full) {
    output.tier = RenderTier::basic;
    log_graphics("the full tier stopped (" + std::string{reason} +
                 "); the basic tier draws the battlefield from now on");
  }
  free_full_presentation(runtime);
  RendererHost* host = renderer_host(runtime);
  if (!host) return;
  render_policy::TierInputs& inputs = host->tier_inputs;
  if (inputs.full_failure == FullDrop::none) inputs.full_failure = drop;
  note_match_frame(inputs.match_gate, render_policy::RenderTier::basic, false);
  // Only a stage begun for the full path is ended here; one of another kind or path is left as it
  // is.
  if (host->life.stage == renderer_state::SentinelStage::path && host->life.path == AcceleratedPath::full)
    host->end_path_stage();
}

void take_full_failure(Runtime& runtime, std::string_view message) {
  RendererHost* host = renderer_host(runtime);
  // Must come before drop_full, which sets full_failure and would make this test fail every time.
  if (host && host->tier_inputs.full_failure == FullDrop::none)
    host->note_running_failure({renderer_state::StrikeKind::card, {}, failing_call_name(message)});
  drop_full(runtime, message, FullDrop::stopped_for_run);
}

void free_full_presentation(Runtime& runtime) {
  FullPresentationState* full = runtime.full_presentation.get();
  if (!full) return;
  // Every handle belongs to the executor, so the textures go while it is still open.
  free_full_match_textures(full);
  full->executor.close();
  full->tested = false;
}

// Keeps the executor, the sprite pages, the fog and the noted canvas, so the match can go on and
// the next frame makes the textures again.
void free_full_match_textures(FullPresentationState* full) {
  if (!full) return;
  free_terrain_pages(*full);
  free_targets(*full);
  full->canvas.layer.reset();
  full->sprite_card_pages.destroy(full->executor);
  full->model_stage.close(full->executor);
  full->frame = {};
  full->facts = {};
}

void free_full_match_state(FullPresentationState* full) {
  if (!full) return;
  free_full_match_textures(full);
  full->sprite_pages.clear();  // they know sprites by their address
  full->canvas.on = false;
  full->fog = {};
  full->world_quads.clear();
}

}  // namespace zq::app
