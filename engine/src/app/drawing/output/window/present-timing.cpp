/*
 * Counts presented frames and looks for a driver that stalls. note_present_time adds up the time
 * between steady frames and hands it to the stall watch with the length of each present;
 * note_presented_screen records since when a screen has been up, which decides whether a match
 * still settles. All of it is kept in the RenderRun, and without one nothing is recorded.
 */
#include "app/drawing/output/window/present-timing.h"

#include <SDL3/SDL.h>

#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/renderer-host.h"
#include "base/measures.h"

namespace zq::app {
namespace {

constexpr u64 second = ns_in_second;

bool switches_full_screen(const FullScreenSwitch& full_screen) {
  constexpr u64 settling_ms = 2000;
  return full_screen.restore ? SDL_GetTicks() - full_screen.restore_since < settling_ms : full_screen.pending;
}

bool window_shown(const Runtime& runtime) {
  SDL_Window* window = runtime.sdl.window;
  return runtime.state.window_focused &&
         !(window && (SDL_GetWindowFlags(window) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)));
}

}  // namespace

bool render_fault_due(RenderRun* run, RenderFaultPoint point) {
  // The present under way isn't counted yet, hence the + 1: a fault for frame 3 comes due once 2
  // frames have been presented.
  if (!run || !run->fault || run->fault->point != point || run->frames_presented + 1 < run->fault->frame) return false;
  run->fault.reset();
  return true;
}

void note_presented_screen(RenderRun* run, RunState& state) {
  // Calls for the same screen change nothing, so screen_since stays the time of its first frame.
  if (!run || run->clocks.screen == state.screen) return;
  run->clocks.screen = state.screen;
  run->clocks.screen_since = frame_pacing::steady_now_ns();
}

// False where a slow frame says nothing about the driver: a window that rests, hides or changes, a match that begins.
static bool present_frame_steady(Runtime& runtime, u64 now_ns) {
  const PresentClocks& clocks = runtime.render_run.get()->clocks;
  return render_policy::steady_frame(
      {.idle_waiting = frame_clock(runtime).wait == frame_pacing::FrameWait::events,
       .shown = window_shown(runtime),
       .recently_interrupted =
           now_ns < clocks.unsteady_until || switches_full_screen(output_layers(runtime).full_screen),
       .settling = runtime.state.screen == Screen::match && now_ns - clocks.screen_since < 5 * second});
}

void note_present_time(Runtime& runtime, u64 took_ns) {
  RenderRun* run = runtime.render_run.get();
  if (!run) return;
  // Pretends that the present took 2.5 s, which is over the 2 s that the log speaks of.
  if (render_fault_due(run, RenderFaultPoint::stall)) took_ns = second * 5 / 2;
  ++run->frames_presented;
  ++run->frames_since_rebuild;
  // Exchanged before the early returns, so that the time after a skipped frame covers one frame
  // and not the whole pause.
  const u64 now = frame_pacing::steady_now_ns(), before = std::exchange(run->clocks.last_present, now);
  // Cleared even while the device is lost, or the next frame would inherit these marks.
  const u8 marks = std::exchange(run->drawn_marks, u8{0});
  if (run->device_lost_wait) return;
  run->host->note_presented_frame(marks);
  if (!present_frame_steady(runtime, now)) return;
  // The first present has none before it; without the test the clock's whole value would be added.
  run->clocks.steady += before ? now - before : 0;
  if (!note_present(run->stall_watch, run->clocks.steady, took_ns)) return;
  ++run->stall_logs;
  log_graphics("presenting took over 2 s three times in 10 s on " + run->host->facts.renderer + "; carrying on");
}

}  // namespace zq::app
