// Renderer faults: what the program does when its renderer loses its textures, its device, or fails for good.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "app/drawing/accelerated/memory-watch.h"
#include "app/drawing/renderer/records/fault-watches.h"
#include "app/drawing/renderer/records/renderer-records.h"
#include "app/drawing/renderer/renderer-notices.h"
#include "app/drawing/renderer/tiers/tier-policy.h"
#include "platform/memory/memory-samples.h"
#include "ui/screens/screen.h"

union SDL_Event;

struct SDL_Renderer;

namespace zq::app {

class Runtime;
struct RendererHost;
enum class RenderFaultPoint : u8;

// A failure that a check asks for. It comes once, with the present of that number or the first one after it.
struct ArmedFault {
  RenderFaultPoint point{};
  u64 frame = 0;
};

// Times are nanoseconds of the steady clock.
struct PresentClocks {
  u64 last_present = 0;
  u64 steady = 0;          // the sum of the times between steady frames
  u64 unsteady_until = 0;  // after a change of the window
  std::optional<Screen> screen;
  u64 screen_since = 0;
};

struct RenderRun {
  RendererHost* host = nullptr;           // the start's own
  render_policy::TierDecision decision;   // for the last frame
  std::optional<AcceleratedWatch> watch;  // from the first accelerated frame on
  u8 drawn_marks = 0;                     // the card's paths that this frame has taken
  bool trial_unwritten = false;           // which is why the error on its way was thrown

  std::string rebuild_reason;     // a rebuild waits for the next frame; empty: none does
  renderer_state::Strike strike;  // what the rebuild holds against the driver
  bool device_lost_wait = false;
  render_policy::ResetWatch reset_watch;
  render_policy::StallWatch stall_watch;
  PresentClocks clocks;
  bool refusal_logged = false;

  u32 notice_wait = 0;                                         // frames of the main menu
  std::vector<renderer_state::PendingNotice> pending_notices;  // not shown in this run

  u64 frames_presented = 0, frames_since_rebuild = 0;
  u32 renderers_made_again = 0, resets_handled = 0, stall_logs = 0;
  std::optional<Screen> rebuild_screen, reset_screen;  // where the last of each came

  // What checks put in place of the real thing.
  std::optional<ArmedFault> fault;
  std::optional<render_policy::LadderState> forced_rung;
  std::optional<platform::SystemMemorySample> forced_memory;
};

RendererHost* renderer_host(const Runtime&);  // null in runs that were given none

// True when the event is about the renderer alone.
bool take_render_event(Runtime&, const SDL_Event& event);
void take_queued_render_events(Runtime&);  // and leaves all others in the queue

// A failed drawing. Without a renderer host to make another one the error ends the run.
void note_present_error(Runtime&, std::string_view error, bool rebuild_now);
void note_present_refused(RenderRun*, SDL_Renderer*, const char* call);
void rebuild_failed_renderer(Runtime&);  // when one waits to be
bool render_device_lost(RenderRun*);     // asks the device, and waits for it when it is

}  // namespace zq::app
