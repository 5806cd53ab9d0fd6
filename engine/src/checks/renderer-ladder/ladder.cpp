/*
 * Steers the running game for the trials: it starts matches, draws frames, asks for a tier, and
 * forces failures. The methods are const, yet they change the program through the references that
 * the ladder holds to the runtime, the render run and the host. A failed expectation throws with
 * the name of the trial under way, which ends the whole check. A fault is armed for a coming
 * present and then drawn towards, so a trial has to have something on screen before it provokes
 * one.
 */
#include "checks/renderer-ladder/ladder.h"

#include <stdexcept>

#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/full-tier/full-presentation.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/render.h"
#include "checks/frames/presented-frames.h"
#include "checks/headless/headless-match.h"

namespace zq::app {

using namespace render_policy;

void RendererLadder::expect(bool holds, const std::string& failure) const {
  if (!holds) throw std::runtime_error("renderer ladder check: " + trial + ": " + failure);
}

void RendererLadder::expect_composed(const std::string& suffix) const {
  expect_presented_equals_composed(runtime, reports, "renderer-ladder-" + trial + suffix);
}

void RendererLadder::expect_status(AccelerationState state, const char* failure) const {
  expect(acceleration_status(runtime).state == state, failure);
}

// A new size can leave the pointer at another place in the match, so it is parked again; without a
// match there is nothing to park it for.
void RendererLadder::resize(i32 width, i32 height) const {
  if (!resize_check_window(runtime, width, height)) expect(false, std::string{"SDL_SetWindowSize: "} + SDL_GetError());
  if (runtime.match) park_pointer(runtime);
}

void RendererLadder::start_skirmish() const {
  start_benchmark_skirmish(runtime);
  park_pointer(runtime);
}

void RendererLadder::fresh_skirmish() const {
  show_main_menu();
  start_skirmish();
}

void RendererLadder::draw(u32 frames) const {
  for (; frames > 0; --frames) render(runtime);
}

void RendererLadder::draw_at(f32 zoom, u32 frames) const {
  set_check_zoom(runtime, zoom);
  draw(frames);
}

// Draws up to three frames until the count of full-tier frames moves, so a first frame that the
// card passes over is no failure.
void RendererLadder::full_frame() const {
  expect(full(), "the full tier has no presentation");
  const FullPresentationState& state = full_state(runtime);
  const u64 before = state.frames_drawn;
  for (u32 frame = 0; frame < 3 && state.frames_drawn == before; ++frame) draw_at(1);
  expect(state.frames_drawn != before && state.facts.terrain_tiles, "the card did not draw the terrain");
}

bool RendererLadder::full() const { return flat_painter(runtime) == FramePainter::card; }

// The tier is worked out last, after the forced rung and both options are in place.
void RendererLadder::ask_for(HardwareAcceleration tier) const {
  run.forced_rung = {.smoothing = 2, .reach = true, .interface = true, .card_filter = CardFilter::full_budget};
  runtime.options.hardware_acceleration = tier;
  runtime.options.force_capable = true;
  update_render_tier(runtime);
}

void RendererLadder::stop_asking() const {
  run.forced_rung.reset();
  run.forced_memory.reset();
  runtime.options.hardware_acceleration.reset();
  runtime.options.force_capable = false;
  update_render_tier(runtime);
}

void RendererLadder::off_then_on() const {
  forget_render_failures(runtime);
  update_render_tier(runtime);
}

// The frame is counted from those presented so far: with 40 presented and presents at 10, the
// fault is due at frame 50.
void RendererLadder::arm(RenderFaultPoint point, u32 presents) const {
  run.fault = {point, run.frames_presented + presents};
}

// The fault is taken to have come once run.fault is empty. The bound of 1000 frames turns a fault
// that is not met into a failed check instead of an endless loop.
void RendererLadder::provoke(RenderFaultPoint point, u32 presents) const {
  constexpr u32 patience = 1000;
  arm(point, presents);
  for (u32 frame = 0; run.fault && frame < patience; ++frame) draw();
  expect(!run.fault, "the forced failure never came");
}

SDL_Event RendererLadder::render_event(u32 type) const {
  SDL_Event event{};
  event.type = type;
  event.render.windowID = SDL_GetWindowID(runtime.sdl.window);
  return event;
}

void RendererLadder::push_render_event(u32 type) const {
  SDL_Event event = render_event(type);
  expect(SDL_PushEvent(&event), "SDL refused the event");
}

// Empties the whole queue, so events that were waiting before this one are dispatched too. The
// running flag is local, and a request to quit among them goes no further.
void RendererLadder::post_render_event(u32 type) const {
  push_render_event(type);
  bool running = true;
  for (SDL_Event event; SDL_PollEvent(&event);) dispatch_event(runtime, event, running);
}

}  // namespace zq::app
