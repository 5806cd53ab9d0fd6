// Trials of a tier that has to give way: to a shared game, to a card that fails, to memory that runs short.
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/full-tier/full-presentation.h"
#include "app/match/view/match-pictures.h"
#include "checks/renderer-ladder/ladder.h"
#include "checks/renderer-ladder/trials.h"

namespace zq::app {
namespace {

using namespace render_policy;
using renderer_state::DriverRecords;
using renderer_state::StrikeKind;

std::size_t terrain_pages(const RendererLadder& l) { return full_state(l.runtime).terrain.pages.size(); }

// Draws the given number of frames before full is asked for, and forgets failures in between, so
// that a drop left by an earlier trial does not decide this one. With 0 the frame count adds
// nothing before the switch.
void start_in_full(RendererLadder& l, u32 frames_before) {
  l.fresh_skirmish();
  l.draw(frames_before);
  forget_render_failures(l.runtime);
  l.ask_for(HardwareAcceleration::full);
  l.expect(l.full(), "the full tier did not draw");
  l.full_frame();
}

// Walks the gate one way through a shared game. It starts open because full was drawing; basic
// applies at once and closes it; asking for full again is then held back with match_runs until
// end_render_tier_match. The order matters, since each expectation builds on the state the
// previous request left.
void shared_game(RendererLadder& l) {
  // A reference, so that every expectation below reads the gate as it stands at that moment.
  const SharedMatchGate& gate = l.host.tier_inputs.match_gate;
  begin_render_tier_match(l.runtime, MatchKind::shared);
  l.expect(gate.kind == MatchKind::shared && gate.full_open, "the shared game did not begin in full");
  l.draw();
  l.expect(l.full(), "full did not draw in the shared game");
  l.ask_for(HardwareAcceleration::basic);
  l.draw();
  l.expect(!l.full() && l.accelerated() && !gate.full_open, "basic did not apply at once in the shared game");
  l.ask_for(HardwareAcceleration::full);
  l.draw();
  l.expect(!l.full() && l.run.decision.full_blocker == FullBlocker::match_runs,
           "full did not wait for the shared game to end");
  l.expect_status(AccelerationState::full_waits_for_match, "the status did not say full waits for the game's end");
  end_render_tier_match(l.runtime);
  l.draw();
  l.expect(l.full(), "full did not return after the match");
}

// Unlike a shared game, a replay may make its pages while it runs. The pages are freed in the
// middle of it, and one full frame has to bring them back with the gate still open and no failure
// noted.
void replay_that_loses_its_pages(RendererLadder& l) {
  const TierInputs& inputs = l.host.tier_inputs;
  // Counted beforehand, so that records already there do not matter and only an added driver entry
  // fails the trial.
  const std::size_t entries = l.host.records.records.drivers.size();
  begin_render_tier_match(l.runtime, MatchKind::replay);
  free_full_presentation(l.runtime);
  l.expect(!terrain_pages(l), "the pages were not freed");
  l.full_frame();
  l.expect(terrain_pages(l) && inputs.match_gate.full_open && inputs.full_failure == FullDrop::none &&
               l.host.records.records.drivers.size() == entries,
           "the pages were not made again during the replay, or making them dropped or struck something");
  end_render_tier_match(l.runtime);
  update_render_tier(l.runtime);
  l.expect(l.full(), "full did not draw on after the replay");
}

// In a shared game the pages have to come from the loading screen, not from a frame. The
// preallocation must therefore leave pages and a zoom target behind, and the frame drawn next must
// leave the list of pages as it was.
void shared_game_that_loads_its_pages(RendererLadder& l) {
  const SharedMatchGate& gate = l.host.tier_inputs.match_gate;
  begin_render_tier_match(l.runtime, MatchKind::shared);
  free_full_presentation(l.runtime);
  preallocate_full_match_textures(l.runtime);
  // A copy on purpose: a reference would compare the list with itself after the frame, and a page
  // made late would go unnoticed.
  const std::vector pages = full_state(l.runtime).terrain.pages;
  l.expect(!pages.empty() && full_state(l.runtime).targets.zoom.handle && gate.full_open,
           "the loading screen did not make full's pages and targets");
  l.full_frame();
  l.expect(full_state(l.runtime).terrain.pages == pages && gate.full_open && l.full(),
           "a frame of the shared game made a terrain page");
  end_render_tier_match(l.runtime);
}

// Holds while the driver has a card strike with the expected detail but full is not yet marked
// unusable for it. A driver without a record gives false.
bool card_struck_once(const RendererLadder& l) {
  const DriverRecords* driver = find_driver(l.host.records.records, l.host.record_driver());
  return driver && driver->strike.kind == StrikeKind::card && driver->strike.detail == "the-card-refused-the-frame" &&
         !driver->full_unusable;
}

void card_failure(RendererLadder& l) {
  const FullDrop& drop = l.host.tier_inputs.full_failure;
  // fault_frame has to be at least 1, since the count is unsigned and 0 less 1 would wrap to a
  // huge number of frames.
  start_in_full(l, l.fault_frame - 1);
  l.expect(drop == FullDrop::none && l.run.decision.tier == RenderTier::full,
           "the tier was not full before the failure");
  l.provoke(RenderFaultPoint::card);
  l.expect(!l.full() && l.accelerated() && drop == FullDrop::stopped_for_run,
           "the card's failure did not drop full to basic");
  l.expect(card_struck_once(l), "the failing call was not struck against the driver, or was recorded at once");
  l.draw();
  l.expect(l.run.decision.tier == RenderTier::basic && l.run.decision.full_blocker == FullBlocker::failure,
           "the next frame was not basic with full dropped");
  l.expect_status(AccelerationState::full_stopped, "the status did not say full stopped for this run");
  l.expect_composed();

  // Switching off and on clears a drop that the card caused, which lets the same failure be
  // provoked a second time. A drop for memory behaves differently: the trials below expect it to
  // survive this.
  l.off_then_on();
  l.expect(l.full() && drop == FullDrop::none, "Off then On did not try full again");
  l.full_frame();
  l.provoke(RenderFaultPoint::card);
  // The second failure must leave the record where the first put it: a strike, with full_unusable
  // still false.
  l.expect(!l.full() && card_struck_once(l), "the same failure again in the run was recorded");
  // Leaves no failure of this trial behind for those that run after it.
  forget_render_failures(l.runtime);
}

// --- Memory ---

MemoryGuard& start_watched(RendererLadder& l) {
  l.fresh_skirmish();
  l.draw(l.fault_frame - 1);
  l.ask_for(HardwareAcceleration::basic);
  l.expect(l.accelerated(), "the accelerated tier did not draw");
  l.expect(l.run.watch.has_value(), "the accelerated tier has no watch");
  l.expect(l.run.watch->guard.total, "the memory guard knows no physical memory");
  // Points into the optional watch, so callers may use it only as long as that watch is not
  // replaced.
  return l.run.watch->guard;
}

// The next frame sees it.
void place_memory(RendererLadder& l, u64 available, u64 committed) {
  MemoryGuard& guard = l.run.watch->guard;
  // The total stays the guard's own and both readings are marked as known, so the trials differ
  // only in the available and committed figures.
  l.run.forced_memory = {.total_physical = guard.total,
                         .available_physical = available,
                         .process_committed = committed,
                         .physical_known = true,
                         .process_known = true};
  resume_memory_guard(guard);
}

// The whole accelerated tier has gone and the guard stays tripped, with the cause it found.
bool dropped_for_memory(const RendererLadder& l) {
  return !l.accelerated() && l.host.tier_inputs.running_failure == Drop::too_little_memory &&
         l.run.watch->guard.tripped != MemoryGuardCause::none;
}

// The first of two steps: full is gone and its pages are freed, but basic still draws and the
// guard is not tripped, so a later sample can still drop basic.
bool only_full_dropped_for_memory(const RendererLadder& l) {
  const TierInputs& inputs = l.host.tier_inputs;
  return !l.full() && l.accelerated() && inputs.full_failure == FullDrop::too_little_memory &&
         inputs.running_failure == Drop::none && !terrain_pages(l) &&
         l.run.watch->guard.tripped == MemoryGuardCause::none;
}

}  // namespace

void try_full_in_shared_game(RendererLadder& l) {
  l.attempt("full-shared", [&] {
    start_in_full(l, 0);
    shared_game(l);
    replay_that_loses_its_pages(l);
    shared_game_that_loads_its_pages(l);
    l.stop_asking();
  });
}

void try_card_failure(RendererLadder& l) {
  l.attempt("card", [&] {
    card_failure(l);
    l.stop_asking();
  });
}

void try_short_memory(RendererLadder& l) {
  l.show_main_menu();
  l.resize(1024, 768);
  const MemoryGuard& guard = start_watched(l);
  const AcceleratedOutput& output = accelerated_output(l.runtime);
  const MatchPictures& pictures = match_pictures(l.runtime);
  // One above the threshold, with nothing committed: too much for the guard to trip, yet too
  // little for it to grant the larger buffers.
  place_memory(l, guard.free_threshold + 1, 0);
  l.draw_at(2, 4);
  l.expect(l.accelerated(), "free memory not yet low dropped the tier");
  l.expect(
      output.ladder == l.run.watch->rung && !output.ladder.reach && output.ladder.card_filter == CardFilter::linear,
      "the tier did not stay on the rungs below the buffers refused");
  // Equal counts mean that no buffer is alive, whatever was made and destroyed on the way.
  l.expect(output.counts.made == output.counts.destroyed, "a buffer the memory guard refused was made");
  l.expect_status(AccelerationState::basic, "a buffer the memory guard refused was taken for slow frames");
  // Zooming out makes the scene larger than the battlefield, which gives the drop below some
  // buffers to free.
  l.draw_at(0.5f);
  l.expect(output.world_scaling.kind == ScalingKind::reduced && pictures.scene.width > pictures.battlefield.width,
           "zoom 0.5 did not draw a scene larger than the battlefield");

  // Kept from before the drop, to show that running short of memory is not counted as one more
  // step down the ladder.
  const u32 lowerings = l.run.watch->lowerings;
  // Free memory stays just above its own threshold, so the committed figure alone has to cause the
  // drop.
  place_memory(l, guard.free_threshold + 1, guard.committed_threshold + 1);
  l.draw();
  l.expect(dropped_for_memory(l), "committed memory past its threshold did not drop the tier");
  l.expect(output.counts.made == output.counts.destroyed && output.area_plan.column_taps.empty(),
           "a buffer of the accelerated tier outlived the drop");
  // Capacity is compared rather than size, because a vector that is merely cleared keeps its
  // storage.
  l.expect(!pictures.scene.pixels.capacity() &&
               pictures.terrain.surface.pixels.capacity() <= pictures.battlefield.pixels.capacity(),
           "the zoomed-out scene's buffers outlived the drop");
  l.expect_status(AccelerationState::memory_failed, "the status does not say there is too little memory");
  l.off_then_on();
  l.expect(dropped_for_memory(l), "Off then On lifted the memory guard's drop");
  l.expect(l.run.watch->lowerings == lowerings, "the drop was taken as a step");
  l.resize(1920, 1080);
  l.expect_composed();
  l.stop_asking();
}

void try_short_memory_in_full(RendererLadder& l) {
  const MemoryGuard& guard = start_watched(l);
  // Set before full is asked for, so that the first pages full wants are already refused.
  place_memory(l, guard.free_threshold + 1, 0);
  l.ask_for(HardwareAcceleration::full);
  l.expect(l.full(), "the full tier did not draw");
  l.draw_at(1, 4);
  // Asks for no driver records at all, not just for no new ones, so the trial has to begin with
  // none.
  l.expect(only_full_dropped_for_memory(l) && l.host.records.records.drivers.empty(),
           "a page the memory guard refused did not drop full alone, with nothing struck");
  l.expect_status(AccelerationState::full_needs_memory, "the status does not say there is too little memory for full");
  l.off_then_on();
  l.expect(only_full_dropped_for_memory(l), "Off then On lifted the memory guard's drop of full");

  // Cleared by hand, since Off then On has just been shown not to lift this drop.
  l.host.tier_inputs.full_failure = FullDrop::none;
  place_memory(l, guard.total / 2, 0);
  l.ask_for(HardwareAcceleration::full);
  l.full_frame();
  l.expect(terrain_pages(l), "full made no pages with memory to spare");
  // Half the memory is free, so only the committed figure is over. The first draw gives up full
  // and its pages, and the second, with the reading unchanged, gives up basic as well.
  place_memory(l, guard.total / 2, guard.committed_threshold + 1);
  l.draw();
  l.expect(only_full_dropped_for_memory(l),
           "committed memory past its threshold did not drop full first, freeing its pages");
  l.draw();
  l.expect(dropped_for_memory(l), "memory still short did not drop basic at the next sample");
  l.stop_asking();
}

}  // namespace zq::app
