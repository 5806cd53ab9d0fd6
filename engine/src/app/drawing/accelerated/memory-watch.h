// Memory watch: the accelerated tiers do with less, and at last end, when the machine is short of memory.
#pragma once

#include <string_view>

#include "app/drawing/renderer/tiers/memory-guard.h"
#include "app/drawing/renderer/tiers/tier-ladder.h"

namespace zq::app {

class Runtime;
struct FrameClock;
struct RenderRun;

struct AcceleratedWatch {
  render_policy::MemoryGuard guard;
  render_policy::LadderState rung;
  bool lowered = false;  // `rung` holds for the rest of the run, or until the player asks for another try
  u32 lowerings = 0;
};

// The rung on which acceleration is switched on. Empty without a renderer host.
render_policy::LadderState render_tier_rung(const RenderRun*);

void begin_accelerated_watch(RenderRun&);
void watch_accelerated_memory(Runtime&);  // once a frame

// Asked before a large buffer is made. A refusal lowers the rung to one that does without it.
bool accelerated_buffer_allowed(Runtime&, render_policy::AcceleratedBuffer buffer, u64 bytes);
bool full_buffer_allowed(Runtime&, u64 bytes);  // the same of the full tier, which a refusal ends
bool accelerated_buffer_fits(const FrameClock&, RenderRun*, u64 bytes);  // lowers nothing
void lower_accelerated_rung(Runtime&, const render_policy::LadderState& rung, std::string_view reason);

}  // namespace zq::app
