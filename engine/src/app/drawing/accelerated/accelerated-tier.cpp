/*
 * Holds the accelerated output's tier and rung, switches them, and frees what belongs to them. A
 * thrown error is sorted into a kind of drop, and the drop then frees the presentation, sets the
 * tier back to standard and leaves its reason with the renderer host. A new use of the card is
 * announced to the host first, and an announcement that fails is raised as an error of the same
 * type. The freeing functions are nested from the whole presentation down to the magnified world,
 * so a caller can give up just the part that no longer fits.
 */
#include "app/drawing/accelerated/accelerated-tier.h"

#include <algorithm>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/memory-watch.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/match/view/match-pictures.h"

namespace zq::app {

using namespace render_policy;
using renderer_state::AcceleratedPath;

AcceleratedOutput& accelerated_output(Runtime& runtime) { return runtime.accelerated.make(); }

void switch_accelerated_presentation(Runtime& runtime, RenderTier tier, const LadderState& ladder) {
  // Freed while the old tier still stands: the scene buffers go only if the output is on, so
  // setting the tier first could leave them behind or free them needlessly.
  free_accelerated_presentation(runtime);
  AcceleratedOutput& output = accelerated_output(runtime);
  output.tier = tier;
  output.ladder = ladder;
}

void drop_acceleration(Runtime& runtime, std::string_view reason, Drop drop) {
  AcceleratedOutput& output = accelerated_output(runtime);
  if (output.on()) {
    log_graphics("the accelerated tier stopped (" + std::string{reason} +
                 "); the processor draws everything from now on");
  }
  free_accelerated_presentation(runtime);
  output.tier = RenderTier::standard;
  RendererHost* host = renderer_host(runtime);
  if (!host) return;
  // The first failure is the one that stays; a later drop does not replace its reason.
  if (host->tier_inputs.running_failure == Drop::none) host->tier_inputs.running_failure = drop;
  host->end_path_stage();
}

void take_acceleration_error(Runtime& runtime, const AccelerationError& error) {
  RendererHost* host = renderer_host(runtime);
  Drop drop = Drop::driver_failed;
  // Tested before the kind of fault, because an unwritten trial is thrown as a driver fault and
  // would otherwise be noted as a failing call. The exchange clears the mark, so it explains one
  // error and not the next.
  if (host && std::exchange(runtime.render_run.get()->trial_unwritten, false)) {
    drop = Drop::trial_unwritable;
  } else if (error.fault == AccelerationFault::own_fault) {
    drop = Drop::error_stopped;
  } else if (host) {
    host->note_running_failure({renderer_state::StrikeKind::call, {}, failing_call_name(error.what())});
  }
  drop_acceleration(runtime, error.what(), drop);
}

void begin_accelerated_path(Runtime& runtime, AcceleratedPath path) {
  RendererHost* host = renderer_host(runtime);
  if (!host || host->begin_path(path)) return;
  // Set before the throw, since the handler of the error tells this case from a real driver fault
  // by this mark alone.
  runtime.render_run.get()->trial_unwritten = true;
  throw AccelerationError{"the trial of the graphics card's first use cannot be written",
                          AccelerationFault::driver_fault};
}

void note_path_drawn(RenderRun* run, AcceleratedPath path) {
  if (run) run->drawn_marks |= renderer_state::path_mark(path);
}

void note_card_scale_drawn(RenderRun* run, const CardScale& scale) {
  if (scale.prescales()) note_path_drawn(run, AcceleratedPath::prescale);
}

void make_prescale_target(Runtime& runtime, PrescaleTarget& target, u32 width, u32 height) {
  // Four bytes a pixel, counted in 64 bits from the first factor on: 32768 by 32768 comes to
  // 4294967296, which would wrap to 0 in 32 bits. A refusal returns before the path is begun, so
  // no trial is started for a buffer that is not made.
  if (!accelerated_buffer_allowed(runtime, AcceleratedBuffer::prescale, u64{4} * width * height)) return;
  begin_accelerated_path(runtime, AcceleratedPath::prescale);
  target.ensure(runtime.sdl.renderer, nullptr, width, height, render_texture_limit(runtime),
                accelerated_output(runtime).counts);
}

u32 accelerated_prescale_factor(const AcceleratedOutput& output, f64 scale, u32 width, u32 height, u64 pixels_used) {
  const u64 budget = prescale_budget(output.ladder.card_filter);
  // Clamped because the numbers are unsigned: with a budget of 100 and 130 pixels used, the result
  // is 0 and not a huge remainder.
  return prescale_factor(budget - std::min(pixels_used, budget), width, height, scale);
}

void free_accelerated_presentation(Runtime& runtime) {
  // Read without making it, so freeing an output that was never used creates nothing.
  AcceleratedOutput* output = runtime.accelerated.get();
  if (!output) return;
  free_full_presentation(runtime);
  free_accelerated_match_textures(runtime);
  if (output->on()) free_accelerated_scene_buffers(runtime.pictures.get());
  output->screen_target.destroy();
  output->world_scaling = {};
  output->overlay_active = false;
}

void free_accelerated_match_textures(Runtime& runtime) {
  AcceleratedOutput* output = runtime.accelerated.get();
  if (!output) return;
  free_full_match_textures(runtime.full_presentation.get());
  free_accelerated_layout_textures(accelerated_output(runtime));
  // A fresh vector lets go of the memory, where clearing would keep the capacity.
  output->world_reference = std::vector<u8>{};
  output->area_plan = {};
  output->layout_key = {};
}

void free_accelerated_layout_textures(AcceleratedOutput& output) {
  free_magnified_world(output);
  output.chrome_target.destroy();
}

// Leaves the interface's target alone, so a rung that loses only its reach need not make that one
// again.
void free_magnified_world(AcceleratedOutput& output) {
  output.scene_texture.reset();
  output.overlay.reset();
  output.world_target.destroy();
}

void free_accelerated_scene_buffers(MatchPictures* pictures) {
  if (!pictures) return;
  pictures->scene = {};
  pictures->terrain = {};
}

}  // namespace zq::app
