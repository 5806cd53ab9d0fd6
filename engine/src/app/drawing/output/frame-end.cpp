/*
 * Copies the finished frame out of the renderer and then presents it. capture_render_target films
 * the frame and reads it into the capture target, and show_frame presents it, so the capture has
 * to come first, while the renderer still holds the picture. read_render_target does the reading
 * into a given Surface and can also be called between layers. Both capture functions do nothing
 * while a render run waits for a lost device.
 */
#include "app/drawing/output/frame-end.h"

#include <algorithm>

#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/video-capture.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/output/window/present-timing.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "base/float-precision.h"
#include "present/world/viewport.h"

namespace zq::app {
namespace {

using SurfaceHandle = std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)>;

SurfaceHandle read_pixels(SDL_Renderer* renderer, bool whole_window) {
  SurfaceHandle pixels{nullptr, SDL_DestroySurface};
  const auto read = [&] { pixels.reset(SDL_RenderReadPixels(renderer, nullptr)); };
  // A null rectangle reads the current viewport, so a whole-window read needs the window itself as
  // target and the logical size lifted. Queued drawing is flushed first, under the presentation it
  // was asked with.
  if (whole_window && (SDL_GetRenderTarget(renderer) || !SDL_FlushRenderer(renderer)))
    throw_present_error("native output readback state");
  whole_window ? without_logical_size(renderer, read) : read();
  return pixels;
}

// As some drivers do, and forget to undo.
void round_toward_zero() {
  // In the SSE control register these are the two rounding-control bits; both set means
  // truncation.
  constexpr u32 rounding_bits = 0x6000;
  base::float_precision::FloatControl control = base::float_precision::save_float_control();
  control.sse |= rounding_bits;
  base::float_precision::restore_float_control(control);
}

}  // namespace

void read_render_target(const OutputLayers& layers, const RenderRun* run, SDL_Renderer* renderer,
                        present::world_renderer::Surface* target) {
  if (!target || (run && run->device_lost_wait)) return;
  const SurfaceHandle pixels = read_pixels(renderer, layers.native_readback);
  const SurfaceHandle rgb{pixels ? SDL_ConvertSurface(pixels.get(), SDL_PIXELFORMAT_RGB24) : nullptr,
                          SDL_DestroySurface};
  if (!rgb) throw_present_error("SDL_RenderReadPixels");
  target->width = static_cast<u32>(rgb->w);
  target->height = static_cast<u32>(rgb->h);
  const std::size_t row_bytes = std::size_t{target->width} * 3;
  target->pixels.resize(row_bytes * target->height);
  for (std::size_t row = 0; row < target->height; ++row) {
    // Rows are copied one by one because SDL may pad them: at a width of 5 the picture needs 15
    // bytes a row while the pitch can be 16.
    const u8* from = static_cast<const u8*>(rgb->pixels) + row * static_cast<std::size_t>(rgb->pitch);
    std::copy(from, from + row_bytes, target->pixels.data() + row * row_bytes);
  }
}

void capture_render_target(Runtime& runtime) {
  if (runtime.render_run && runtime.render_run.get()->device_lost_wait) return;
  film_frame(runtime);
  read_render_target(output_layers(runtime), runtime.render_run.get(), runtime.sdl.renderer,
                     output_layers(runtime).capture_target);
}

void show_frame(Runtime& runtime, const char* call, u64 began_ns) {
  if (render_fault_due(runtime.render_run.get(), RenderFaultPoint::present))
    throw PresentError{"injected present error"};
  // Set before the present, so that the restore below has a changed mode to undo.
  if (render_fault_due(runtime.render_run.get(), RenderFaultPoint::floating)) round_toward_zero();
  if (!SDL_RenderPresent(runtime.sdl.renderer))
    note_present_refused(runtime.render_run.get(), runtime.sdl.renderer, call);
  base::float_precision::restore_program_float_control();  // drivers may have changed it
  note_frame_measure(frame_clock(runtime), frame_pacing::FrameMeasure::present, began_ns);
  note_present_time(runtime, frame_pacing::steady_now_ns() - began_ns);
}

}  // namespace zq::app
