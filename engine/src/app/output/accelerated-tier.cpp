/*
 * Decides before a frame whether the graphics card enlarges what the processor has drawn, and does
 * that enlarging. update_render_tier feeds the state of renderer and match to the policy and
 * switches the tier on or off. The draw calls then pick a filter by scale and ladder, and may
 * first make room for a larger copy of the picture, the prescale target. Failures are thrown as
 * AccelerationError, which take_acceleration_error turns into a drop back to the processor. The on
 * flag, ladder, memory guard and targets live together in one AcceleratedOutput.
 */
#include "app/output/accelerated-tier.h"

#include <cstdio>

#include "app/output/layer-scaling.h"
#include "app/output/output-layers.h"
#include "app/output/renderer-faults.h"
#include "app/pacing/frame-pacer.h"
#include "app/renderer/renderer-host.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/settings/apply-settings.h"
#include "platform/memory-samples.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace render_policy;

AcceleratedOutput& accelerated(Runtime& runtime) { return runtime.accelerated.make(); }

RendererHost* host_of(Runtime& runtime) { return runtime.render_run ? runtime.render_run.get()->host : nullptr; }

// Needs a host, which its caller has checked. The targets go first, as they were sized under the
// earlier ladder.
void switch_acceleration(Runtime& runtime, bool on, const LadderState& ladder) {
  free_accelerated_textures(runtime);
  AcceleratedOutput& output = accelerated(runtime);
  output.on = on;
  output.ladder = ladder;
  // The guard is built while its total is still zero; later switches only resume it.
  if (!output.memory.total) output.memory = make_memory_guard(host_of(runtime)->tier_inputs.memory);
  resume_memory_guard(output.memory);
}

// A match keeps its tier to the end, and no file is written while it runs.
void follow_match(Runtime& runtime, RendererHost& host, bool accelerated_now) {
  SharedMatchGate& gate = host.tier_inputs.match_gate;
  const bool runs = runtime.match != nullptr;
  // Goes on only when a match has begun or ended since the last call, so the gate is given the
  // tier that was on at the match's start.
  if (runs == (gate.kind != MatchKind::none)) return;
  if (runs) {
    const bool shared = current_extension_state(runtime) & network_match;
    begin_match(gate, shared ? MatchKind::shared : MatchKind::local, accelerated_now, false);
  } else {
    end_match(gate);
  }
  host.records.set_match_running(runs);
}

// Moves the ladder to a state without this buffer. The old state is kept to tell whether anything
// changed; if not, nothing is printed.
void lower_rung(AcceleratedOutput& output, AcceleratedBuffer buffer) {
  const LadderState before = std::exchange(output.ladder, rung_without(output.ladder, buffer));
  if (before == output.ladder) return;
  const std::string_view step = describe_step(before, output.ladder);
  std::printf("zaqmire: graphics: too little memory for a new buffer: %.*s\n", static_cast<int>(step.size()),
              step.data());
}

// Keeps a target that holds the picture enlarged by as much as budget and memory allow.
void prepare_target(Runtime& runtime, PrescaleTarget& target, u32 width, u32 height, f64 scale) {
  AcceleratedOutput& output = accelerated(runtime);
  const u32 factor = prescale_factor(prescale_budget(output.ladder.card_filter), width, height, scale);
  // A factor of 1 would be a plain copy, and a target that already holds this size needs neither
  // the memory check nor the trial.
  if (factor < 2 || target.holds(width * factor, height * factor)) return;
  platform::SystemMemorySample sample;
  platform::sample_system_memory(&sample);
  // Four bytes a pixel, counted in 64 bits: 640 by 480 at factor 2 takes 4,915,200 bytes. On
  // refusal the frame goes on with the target as it stands, and the lowered ladder serves the next
  // ones.
  if (!memory_guard_allows(output.memory, sample, u64{4} * width * height * factor * factor)) {
    lower_rung(output, AcceleratedBuffer::prescale);
    return;
  }
  if (!host_of(runtime)->begin_path(renderer_state::AcceleratedPath::prescale)) {
    // Set before the throw, because drop_acceleration records its own reason only where none
    // stands yet.
    host_of(runtime)->tier_inputs.running_failure = Drop::trial_unwritable;
    throw AccelerationError{"the trial of the graphics card's first use cannot be written",
                            AccelerationFault::own_fault};
  }
  target.ensure(runtime.sdl.renderer, nullptr, width * factor, height * factor, render_texture_limit(runtime),
                output.counts);
}

void draw_parts(Runtime& runtime, PrescaleTarget& target, ScaleFilter filter, f64 scale, SDL_Texture* picture,
                u32 width, u32 height, std::span<const SharpPart> parts) {
  AcceleratedOutput& output = accelerated(runtime);
  if (filter == ScaleFilter::prescaled) prepare_target(runtime, target, width, height, scale);
  // Asked after prepare_target, which may have made the target or been refused the memory, so that
  // the scaling fits the target as it is now.
  const CardScale card = accelerated_card_scale(filter, scale, width, height, target);
  sharp_draw({runtime.sdl.renderer, nullptr, card, target, output.counts}, picture, width, height, parts,
             ++output.pictures);
}

}  // namespace

bool accelerated_presentation(const Runtime& runtime) {
  const AcceleratedOutput* output = runtime.accelerated.get();
  return output && output->on && runtime.sdl.renderer && !runtime.options.headless_check;
}

void update_render_tier(Runtime& runtime) {
  RendererHost* host = host_of(runtime);
  if (!host) return;
  TierInputs& inputs = host->tier_inputs;
  // A renderer other than the host's own does not count as ready.
  inputs.renderer_ready = runtime.sdl.renderer && runtime.sdl.renderer == host->renderer.get();
  inputs.device_wait = runtime.render_run.get()->device_lost_wait;
  const bool on = runtime.accelerated && runtime.accelerated.get()->on;
  // Comes before the step, so that the policy sees a match that began or ended since the last
  // frame.
  follow_match(runtime, *host, on);
  const TierStep step = step_tier(inputs, on, [host] { return host->test_function(); });
  if (step.action == TierAction::nothing) return;
  switch_acceleration(runtime, step.action == TierAction::switch_on, host->start_rung());
  if (step.action == TierAction::switch_on) host->step_sentinel(renderer_state::LifeEvent::first_accelerated_frame);
}

void watch_accelerated_memory(Runtime& runtime) {
  if (!accelerated_presentation(runtime)) return;
  MemoryGuard& guard = accelerated(runtime).memory;
  const u64 now = frame_pacing::steady_now_ns();
  // Keeps the system from being asked for its memory on every frame.
  if (!memory_guard_sample_due(guard, now)) return;
  platform::SystemMemorySample sample;
  platform::sample_system_memory(&sample);
  if (observe_memory(guard, sample, now))
    drop_acceleration(runtime, memory_drop_reason(guard.tripped), Drop::too_little_memory);
}

// May be called again after a drop: the line is printed only if the tier was on, and the first
// failure recorded stays.
void drop_acceleration(Runtime& runtime, std::string_view reason, Drop drop) {
  AcceleratedOutput& output = accelerated(runtime);
  if (output.on) {
    std::printf("zaqmire: graphics: the accelerated tier stopped (%.*s); the processor draws everything from now on\n",
                static_cast<int>(reason.size()), reason.data());
  }
  free_accelerated_textures(runtime);
  output.on = false;
  RendererHost* host = host_of(runtime);
  if (host && host->tier_inputs.running_failure == Drop::none) host->tier_inputs.running_failure = drop;
}

void take_acceleration_error(Runtime& runtime, const AccelerationError& error) {
  const bool own = error.fault == AccelerationFault::own_fault;
  RendererHost* host = host_of(runtime);
  // A fault of the program itself is not noted as a strike; it only ends the acceleration.
  if (host && !own) host->note_failure({renderer_state::StrikeKind::call, {}, failing_call_name(error.what())});
  drop_acceleration(runtime, error.what(), own ? Drop::error_stopped : Drop::driver_failed);
}

void free_accelerated_textures(Runtime& runtime) {
  // Looks without making, so that freeing creates no state for a tier that was never used.
  AcceleratedOutput* output = runtime.accelerated.get();
  if (!output) return;
  output->chrome_target.destroy();
  output->screen_target.destroy();
}

void draw_accelerated_screen(Runtime& runtime, SDL_Texture* picture, u32 width, u32 height) {
  SDL_FRect area{};
  // A width of zero would make the scale below zero too. An area 1920 wide for a picture of 640
  // gives 3.
  if (!SDL_GetRenderLogicalPresentationRect(runtime.sdl.renderer, &area) || area.w <= 0) {
    throw AccelerationError{std::string{"SDL_GetRenderLogicalPresentationRect: "} + SDL_GetError(),
                            AccelerationFault::own_fault};
  }
  AcceleratedOutput& output = accelerated(runtime);
  const f64 scale = static_cast<f64>(area.w) / width;
  const ScaleFilter filter = frame_filter(menu_scaling(runtime), &output.ladder, ScaleFilter::nearest, scale);
  const SDL_FRect whole{0, 0, static_cast<f32>(width), static_cast<f32>(height)};
  const SharpPart part{whole, whole};  // the logical size is the picture's own
  draw_parts(runtime, output.screen_target, filter, scale, picture, width, height, {&part, 1});
}

void draw_accelerated_hud(Runtime& runtime, SDL_Texture* picture, u32 width, u32 height,
                          std::span<const SharpPart> parts) {
  AcceleratedOutput& output = accelerated(runtime);
  const f64 scale = runtime.layout.scale * match_display_density(runtime);
  output.screen_target.destroy();  // menus are not seen now
  draw_parts(runtime, output.chrome_target, chrome_filter(output.ladder, scale), scale, picture, width, height, parts);
}

}  // namespace zq::app
