// Renderer faults: what the program does when its renderer loses its textures, its device, or fails for good.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "app/frontend/screen.h"
#include "app/renderer/renderer-notices.h"
#include "app/renderer/renderer-records.h"
#include "base/numbers.h"

union SDL_Event;

namespace zq::app {

class Runtime;
struct RendererHost;

// Resets of the device in the last minute.
struct ResetWatch {
  std::array<u64, 3> times{};  // milliseconds
  u32 count = 0;
};
bool note_device_reset(ResetWatch& watch, u64 now_ms);  // true at the third, and the count starts again

// Frames that took more than two seconds to show, in the last ten.
struct StallWatch {
  std::array<u64, 3> times{};  // nanoseconds
  u32 count = 0;
  bool told = false;
};
bool note_slow_present(StallWatch& watch, u64 now_ns, u64 took_ns);  // true at the third, once in a run

struct RenderRun {
  RendererHost* host = nullptr;  // the start's own

  std::string rebuild_reason;     // a rebuild waits for the next frame; empty: none does
  renderer_state::Strike strike;  // what the rebuild holds against the driver
  bool device_lost_wait = false;
  ResetWatch resets;
  StallWatch stalls;
  bool refusal_logged = false;

  u32 notice_wait = 0;                                         // frames of the main menu
  std::vector<renderer_state::PendingNotice> notices_waiting;  // not shown in this run

  u64 frames_since_rebuild = 0;
  u32 renderers_made_again = 0, resets_handled = 0;
};

// True when the event is about the renderer alone.
bool take_render_event(Runtime&, const SDL_Event& event);

// A failed drawing. Without a renderer host to make another one the error ends the run.
void note_present_error(Runtime&, std::string_view error, bool rebuild_now);
void note_present_refused(Runtime&, const char* call);
void rebuild_failed_renderer(Runtime&);  // when one waits to be
void note_frame_presented(Runtime&, u64 took_ns);

}  // namespace zq::app
