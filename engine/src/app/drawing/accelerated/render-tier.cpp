/*
 * Decides which tier draws and carries the decision out. An update refreshes the inputs held by
 * the renderer host, lets the tier policy judge them, and switches the accelerated and the full
 * presentation to match. The start and end of a match change the gate within those same inputs,
 * and forgetting failures clears them for another try. Without a renderer host these functions
 * change no tier.
 */
#include "app/drawing/accelerated/render-tier.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/accelerated/memory-watch.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/outside/director/mode.h"
#include "app/screens/settings/apply-settings.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {
namespace {

using namespace render_policy;

void refresh_tier_inputs(Runtime& runtime, RendererHost& host) {
  TierInputs& inputs = host.tier_inputs;
  // Ready means that the renderer in use is the very one the host owns; another renderer in its
  // place does not count.
  inputs.renderer_ready = runtime.sdl.renderer && runtime.sdl.renderer == host.renderer.get();
  inputs.director_mode = director_mode(runtime);
  inputs.device_wait = runtime.render_run.get()->device_lost_wait;
  // Before the settings exist, the setting already in the inputs is passed back, so the request
  // does not alter it.
  host.take_request({.option = runtime.options.hardware_acceleration,
                     .force_capable = runtime.options.force_capable,
                     .records_on_disk = inputs.records_on_disk,
                     .setting = runtime.settings ? engine_settings(runtime).hardware_acceleration : inputs.setting});
}

// The rung comes from the run, so one lowered for lack of memory still holds when acceleration is
// switched on again.
void start_acceleration(Runtime& runtime, RenderTier tier) {
  begin_accelerated_watch(*runtime.render_run.get());
  switch_accelerated_presentation(runtime, tier, render_tier_rung(runtime.render_run.get()));
}

}  // namespace

void update_render_tier(Runtime& runtime) {
  RendererHost* host = renderer_host(runtime);
  AcceleratedOutput& output = accelerated_output(runtime);
  // A switch would free the textures of the match, so the tier stays put while the output is
  // suspended.
  if (!host || output.suspended) return;
  refresh_tier_inputs(runtime, *host);
  // The test is passed as a function, so it runs only if the policy calls for it.
  const TierStep step = step_tier(host->tier_inputs, output.on(), [host] { return host->test_function(); });
  if (step.action == TierAction::switch_off) {
    switch_accelerated_presentation(runtime, RenderTier::standard, render_tier_rung(runtime.render_run.get()));
    host->end_path_stage();
  } else if (step.action == TierAction::switch_on) {
    start_acceleration(runtime, step.tier);
    host->note_first_accelerated_frame();
  }
  // Set on each update and not just on a switch, so the full tier can come or go while
  // acceleration stays on.
  set_full_presentation(runtime, step.tier == RenderTier::full);
  runtime.render_run.get()->decision = step;
}

void begin_render_tier_match(Runtime& runtime, MatchKind kind) {
  RendererHost* host = renderer_host(runtime);
  if (!host) return;
  const AcceleratedOutput& output = accelerated_output(runtime);
  begin_match(host->tier_inputs.match_gate, kind, output.on(), output.tier == RenderTier::full);
  host->records.set_match_running(true);
}

void end_render_tier_match(Runtime& runtime) {
  RendererHost* host = renderer_host(runtime);
  if (!host) return;
  end_match(host->tier_inputs.match_gate);
  host->records.set_match_running(false);
}

void forget_render_failures(Runtime& runtime) {
  RendererHost* host = renderer_host(runtime);
  if (!host) return;
  forget_failures(host->tier_inputs);
  std::optional<AcceleratedWatch>& watch = runtime.render_run.get()->watch;
  // The mark has to be cleared before the restart, which would otherwise read the lowered rung
  // again. If nothing was lowered, the running presentation is left as it is.
  if (!watch || !std::exchange(watch->lowered, false)) return;
  const AcceleratedOutput& output = accelerated_output(runtime);
  if (output.on()) start_acceleration(runtime, output.tier);
}

AccelerationStatus acceleration_status(Runtime& runtime) {
  const RendererHost* host = renderer_host(runtime);
  if (!host) return {};
  const AcceleratedOutput& output = accelerated_output(runtime);
  AccelerationStatus status =
      report_acceleration(host->tier_inputs, output.on() ? output.ladder : render_tier_rung(runtime.render_run.get()),
                          output.tier, host->record_facts());
  // Adds to what the report already says, so a reason found there is not wiped out.
  status.vsync_unavailable |= platform::render_probe::vertical_sync_resets_device(host->facts.renderer);
  return status;
}

}  // namespace zq::app
