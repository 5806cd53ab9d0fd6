/*
 * Gathers the signs of a failing renderer and replaces it when drawing allows. Events and failed
 * presents leave a reason and a strike in the RenderRun; rebuild_failed_renderer acts on them
 * later, or note_present_error does so at once when told to. A lost device sets device_lost_wait
 * instead, which holds back the waiting rebuild until the event for reset render targets clears
 * it.
 */
#include "app/drawing/output/window/renderer-faults.h"

#include <SDL3/SDL.h>

#include <stdexcept>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/host-window.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/screens/settings/apply-settings.h"
#include "view/messages.h"

namespace zq::app {
namespace {

using platform::render_probe::DeviceState;
using renderer_state::Strike;
using renderer_state::StrikeKind;

constexpr std::string_view device_resets_reason = "three device resets within 60 s";

void log_driver(const RenderRun& run, std::string_view what) {
  log_graphics(run.host->facts.renderer + std::string{what});
}

void ask_for_rebuild(RenderRun& run, std::string_view reason, const Strike& strike) {
  if (!run.rebuild_reason.empty()) return;  // the first reason tells most
  run.rebuild_reason = reason;
  run.strike = strike;
}

// The textures are let go even without a RenderRun. A single reset needs no new renderer; one is
// asked for only when the watch finds that resets come too often.
void take_device_reset(Runtime& runtime) {
  release_renderer_textures(runtime);
  RenderRun* run = runtime.render_run.get();
  if (!run) return;
  ++run->resets_handled;
  run->reset_screen = runtime.state.screen;
  log_driver(*run, " device reset; the textures are made again");
  if (note_device_reset(run->reset_watch, SDL_GetTicks()))
    ask_for_rebuild(*run, device_resets_reason, {StrikeKind::resets});
}

// Has to run after the rebuild, since it compares the new driver's name with the old one: the same
// name means a restart, another one a change of driver.
void tell_player(Runtime& runtime, const std::string& old_driver, std::string_view reason) {
  if (runtime.state.screen != Screen::match || !runtime.match) return;
  constexpr u8 quiet = '\n';
  const char* text = "A graphics driver failed, so the game now uses another one.";
  if (runtime.render_run.get()->host->facts.renderer == old_driver) {
    text = "The graphics driver was restarted after an error.";
  } else if (reason == device_lost_reason) {
    text = "The graphics device was lost, so the game changed driver.";
  }
  sim::messages::post_message(*runtime.view, text, sim::messages::news, 0, quiet, {});
}

void rebuild_renderer(Runtime& runtime) {
  RenderRun& run = *runtime.render_run.get();
  // Emptying the reason ends the request; while it is set, ask_for_rebuild ignores later faults.
  const std::string reason = std::exchange(run.rebuild_reason, {});
  const std::string old_driver = run.host->facts.renderer;
  // Gives up when a software renderer that was itself a replacement fails before its first frame.
  // After one presented frame it may be made again.
  if (old_driver == platform::render_probe::software_renderer && run.renderers_made_again && !run.frames_since_rebuild)
    throw std::runtime_error(reason);  // there is nothing left to fall back to
  run.device_lost_wait = false;
  // SDL frees a renderer's textures along with it, so ours are released while the old one still
  // exists. The pointer is cleared too, so that a rebuild that throws leaves no stale one behind.
  release_renderer_textures(runtime);
  runtime.sdl.renderer = nullptr;
  run.host->rebuild(reason, std::exchange(run.strike, {}));
  runtime.sdl.renderer = run.host->renderer.get();
  take_renderer_names(runtime, run.host);
  ++run.renderers_made_again;
  run.rebuild_screen = runtime.state.screen;
  run.frames_since_rebuild = 0;
  apply_output_mode(runtime);
  frame_clock(runtime).vertical_sync = false;  // as a new renderer has it
  apply_vertical_sync(runtime);
  keep_pointer_on_screen(runtime.sdl.window);
  tell_player(runtime, old_driver, reason);
}

bool changes_window(u32 type) {
  return type == SDL_EVENT_WINDOW_RESIZED || type == SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED ||
         type == SDL_EVENT_WINDOW_DISPLAY_CHANGED || type == SDL_EVENT_WINDOW_ENTER_FULLSCREEN ||
         type == SDL_EVENT_WINDOW_LEAVE_FULLSCREEN || type == SDL_EVENT_DISPLAY_CURRENT_MODE_CHANGED;
}

}  // namespace

RendererHost* renderer_host(const Runtime& runtime) {
  return runtime.render_run ? runtime.render_run.get()->host : nullptr;
}

bool render_device_lost(RenderRun* run) {
  if (!run) return false;
  // While it waits, the device isn't asked again and the loss is logged only once.
  if (run->device_lost_wait) return true;
  const DeviceState state = run->host->device_state();
  if (state != DeviceState::lost && state != DeviceState::not_reset) return false;
  run->device_lost_wait = true;
  log_driver(*run, " device lost; waiting for its reset");
  return true;
}

bool take_render_event(Runtime& runtime, const SDL_Event& event) {
  SDL_Window* window = runtime.sdl.window;
  RenderRun* run = runtime.render_run.get();
  constexpr u64 settling_ns = 2'000'000'000;
  // Each such event moves the end on, so a window being dragged to a new size counts as unsteady
  // until 2 s after the last change.
  if (run && changes_window(event.type)) run->clocks.unsteady_until = frame_pacing::steady_now_ns() + settling_ns;
  if (event.type == SDL_EVENT_WINDOW_FOCUS_LOST) {
    // SDL gives a null mode for a borderless full screen, so only one with its own display mode
    // counts here.
    const bool exclusive =
        window && (SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN) && SDL_GetWindowFullscreenMode(window);
    if (exclusive) render_device_lost(run);
    return false;
  }
  // Relies on SDL numbering its render events in a row, from targets reset over device reset to
  // device lost.
  if (event.type < SDL_EVENT_RENDER_TARGETS_RESET || event.type > SDL_EVENT_RENDER_DEVICE_LOST) return false;
  // An event for another window is used up here without any effect.
  if (!window || event.render.windowID != SDL_GetWindowID(window)) return true;
  if (event.type == SDL_EVENT_RENDER_DEVICE_RESET) {
    take_device_reset(runtime);
  } else if (run && event.type == SDL_EVENT_RENDER_DEVICE_LOST) {
    ask_for_rebuild(*run, device_lost_reason, {StrikeKind::lost});
  } else if (run && std::exchange(run->device_lost_wait, false)) {
    log_driver(*run, " device reset; drawing again");
  }
  return true;
}

void take_queued_render_events(Runtime& runtime) {
  SDL_Event event;
  while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_EVENT_RENDER_TARGETS_RESET, SDL_EVENT_RENDER_DEVICE_LOST) > 0)
    take_render_event(runtime, event);
}

void note_present_error(Runtime& runtime, std::string_view error, bool rebuild_now) {
  RenderRun* run = runtime.render_run.get();
  if (!run) throw std::runtime_error(std::string{error});
  if (render_device_lost(run)) return;  // that explains it
  // The strike's call name is taken from the error's text, so that text matters beyond the log.
  ask_for_rebuild(*run, error, {StrikeKind::present, {}, failing_call_name(error)});
  // Callers in the middle of drawing pass false, as show_in_window does, because the renderer is
  // still in use there.
  if (rebuild_now) rebuild_renderer(runtime);
}

void note_present_refused(RenderRun* run, SDL_Renderer* renderer, const char* call) {
  if (!run) throw std::runtime_error(std::string{call} + ": " + SDL_GetError());
  // Copied before the next SDL call, which may replace the error. Setting the target to null then
  // points drawing back at the window.
  const std::string reason = SDL_GetError();
  SDL_SetRenderTarget(renderer, nullptr);
  if (!std::exchange(run->refusal_logged, true)) log_graphics("SDL refused to present a frame: " + reason);
}

void rebuild_failed_renderer(Runtime& runtime) {
  const RenderRun* run = runtime.render_run.get();
  if (run && !run->rebuild_reason.empty() && !run->device_lost_wait) rebuild_renderer(runtime);
}

}  // namespace zq::app
