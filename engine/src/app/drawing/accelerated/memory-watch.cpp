/*
 * Watches memory in two ways: by a sample in the frame when the guard says one is due, and by a
 * question before a large buffer is made. A shortage found in the frame ends the full tier if the
 * card is painting, and otherwise the accelerated tier; a refused buffer lowers the ladder to a
 * rung without it. The watch in the render run carries the guard and the lowered rung from one
 * call to the next. Where no watch is running, buffers are allowed without a sample.
 */
#include "app/drawing/accelerated/memory-watch.h"

#include <string>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/renderer-host.h"

namespace zq::app {
namespace {

using namespace render_policy;

constexpr std::string_view no_room = "too little memory for a new buffer";

// Runs without the main loop draw the same whatever else the machine does, unless they place a sample themselves.
AcceleratedWatch* running_watch(const FrameClock& clock, RenderRun* run) {
  const bool watched = run && run->watch && (run->forced_memory || clock.loop_frame_begin);
  return watched ? &*run->watch : nullptr;
}

platform::SystemMemorySample take_sample(const RenderRun& run) {
  if (run.forced_memory) return *run.forced_memory;
  platform::SystemMemorySample sample;
  platform::sample_system_memory(&sample);
  return sample;
}

}  // namespace

// A rung lowered by the watch goes before a forced one, and a forced one before the host's own
// start, so switching acceleration off and on does not win back what was given up.
LadderState render_tier_rung(const RenderRun* run) {
  if (!run || !run->host) return {};
  return run->watch && run->watch->lowered ? run->watch->rung : run->forced_rung.value_or(run->host->start_rung());
}

void begin_accelerated_watch(RenderRun& run) {
  // A watch that exists keeps its guard and is merely resumed below. The first call needs the
  // host, whose memory inputs the guard is made from.
  if (!run.watch) run.watch.emplace().guard = make_memory_guard(run.host->tier_inputs.memory);
  run.watch->rung = render_tier_rung(&run);
  resume_memory_guard(run.watch->guard);
}

void watch_accelerated_memory(Runtime& runtime) {
  AcceleratedWatch* watch = running_watch(frame_clock(runtime), runtime.render_run.get());
  if (!watch || flat_painter(runtime) == FramePainter::processor) return;
  const u64 now = frame_pacing::steady_now_ns();
  // Asked before the sample is taken, so the system is not queried in frames where none is due.
  if (!memory_guard_sample_due(watch->guard, now)) return;
  if (!observe_memory(watch->guard, take_sample(*runtime.render_run.get()), now)) return;
  const std::string_view reason = memory_drop_reason(watch->guard.tripped);
  if (flat_painter(runtime) != FramePainter::card) return drop_acceleration(runtime, reason, Drop::too_little_memory);
  drop_full(runtime, reason, FullDrop::too_little_memory);
  retry_memory_guard(watch->guard);  // what that has freed may be enough
}

bool accelerated_buffer_fits(const FrameClock& clock, RenderRun* run, u64 bytes) {
  // A running watch implies a run, so the run can be dereferenced once the watch is known to be
  // there.
  const AcceleratedWatch* watch = running_watch(clock, run);
  return !watch || memory_guard_allows(watch->guard, take_sample(*run), bytes);
}

bool accelerated_buffer_allowed(Runtime& runtime, AcceleratedBuffer buffer, u64 bytes) {
  if (accelerated_buffer_fits(frame_clock(runtime), runtime.render_run.get(), bytes)) return true;
  // If the rung has nothing to give up for this buffer, it stays as it is and nothing is logged.
  // The answer is false either way, so the caller has to manage without the buffer even after the
  // rung was lowered.
  const LadderState before = accelerated_output(runtime).ladder, lowered = rung_without(before, buffer);
  if (lowered != before) lower_accelerated_rung(runtime, lowered, no_room);
  return false;
}

bool full_buffer_allowed(Runtime& runtime, u64 bytes) {
  if (accelerated_buffer_fits(frame_clock(runtime), runtime.render_run.get(), bytes)) return true;
  log_graphics(std::string{no_room} + ": the graphics card no longer draws the battlefield");
  drop_full(runtime, no_room, FullDrop::too_little_memory);
  return false;
}

void lower_accelerated_rung(Runtime& runtime, const LadderState& rung, std::string_view reason) {
  RenderRun* run = runtime.render_run.get();
  if (!run || !run->watch) return;
  run->watch->rung = rung;
  run->watch->lowered = true;
  ++run->watch->lowerings;

  AcceleratedOutput& output = accelerated_output(runtime);
  // The new rung is in place before anything is freed; the old one is kept to find out which
  // buffers have lost their use.
  const LadderState before = std::exchange(output.ladder, rung);
  const bool reach_lost = before.reach && !rung.reach, other_filter = before.card_filter != rung.card_filter;
  if (reach_lost) free_magnified_world(output);
  if (reach_lost || rung.smoothing < before.smoothing) free_accelerated_scene_buffers(runtime.pictures.get());
  // The pixel budget for prescaling follows the card filter, so targets sized under another filter
  // are dropped and not reused.
  if (other_filter) output.world_target.destroy();
  if (other_filter || (before.interface && !rung.interface)) {
    output.chrome_target.destroy();
    output.screen_target.destroy();
  }
  log_graphics(std::string{reason}.append(": ").append(describe_step(before, rung)));
}

}  // namespace zq::app
