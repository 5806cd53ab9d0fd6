/*
 * Runs the drawing of one frame and keeps the renderer's coordinate system fitted to the screen
 * shown. `render` first sees to the renderer and the output mode, then has the picture rebuilt,
 * and last presents it as match layers or as the front end's picture. The mode functions set SDL's
 * logical presentation together with the layout or layer that belongs to it, since drawing and
 * pointer positions both rest on that pairing. A PresentError from a mode change or from
 * presenting is noted on the runtime and goes no further.
 */
#include "app/drawing/output/render.h"

#include "app/controls/input/second-presses.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/memory-watch.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/frontend-frame.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/output/window/present-timing.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/match/hud/side-column/side-column.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/campaign/kept-battlefield.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/settings/apply-settings.h"
#include "ui/hud/orders/side-pages.h"

namespace zq::app {
namespace {

constexpr i32 frame_width = 640, frame_height = 480;  // of the front end

void apply_frontend_mode(Runtime& runtime) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  runtime.layout = {};
  // The end screen may bring a battlefield size of its own; otherwise the picture is 640 by 480.
  const auto [width, height] =
      end_screen_battlefield_size(runtime.endgame.get(), runtime.state).value_or(MapSize{frame_width, frame_height});
  const bool fills_window = native_frontend_shown(runtime);
  const bool fitted = fills_window
                          ? SDL_SetRenderLogicalPresentation(renderer, width, height, SDL_LOGICAL_PRESENTATION_STRETCH)
                          : set_frame_presentation(renderer, menu_scaling(runtime.settings.get()), width, height);
  if (!fitted) throw_present_error("SDL logical presentation");

  OutputLayers& layers = output_layers(runtime);
  layers.frontend_layer.ensure(renderer, front_end_layer_format(runtime), width, height, render_texture_limit(runtime),
                               SDL_BLENDMODE_NONE);
  // Noted after everything above has worked. `render` compares `fills_window` with what is wanted,
  // so a change that failed still shows as a difference in the next frame.
  layers.frontend_width = width;
  layers.frontend_height = height;
  layers.fills_window = fills_window;
}

void apply_match_mode(Runtime& runtime) {
  SDL_Window* window = runtime.sdl.window;
  int width = frame_width, height = frame_height;
  const bool dense = native_density_window(window);
  // A dense window is laid out in window units, and SDL stretches that canvas over the pixels.
  // Otherwise the canvas is counted in pixels and needs no logical presentation. Without a window
  // the starting size stays.
  if (dense) {
    SDL_GetWindowSize(window, &width, &height);
  } else if (window) {
    SDL_GetWindowSizeInPixels(window, &width, &height);
  }
  // Has to be compared before `lay_out_match` overwrites the layout with the new size.
  const bool resized = runtime.layout.canvas_width != width || runtime.layout.canvas_height != height;
  lay_out_match(runtime, width, height);
  if (resized && runtime.camera) reset_edge_scroll(runtime);
  // The empty layer is also a sign for `render`: on a front-end screen it makes it apply the
  // output mode again.
  output_layers(runtime).frontend_layer.reset();  // a match comes in layers of its own
  if (!SDL_SetRenderLogicalPresentation(runtime.sdl.renderer, runtime.layout.canvas_width, runtime.layout.canvas_height,
                                        dense ? SDL_LOGICAL_PRESENTATION_STRETCH : SDL_LOGICAL_PRESENTATION_DISABLED))
    throw_present_error("SDL logical presentation");
}

void present_screen(Runtime& runtime) {
  const bool layers = runtime.state.screen == Screen::match && match_pictures(runtime).layered;
  try {
    layers ? present_match_layers(runtime) : present_front_end(runtime);
  } catch (const PresentError& error) {
    note_present_error(runtime, error.what(), true);
  }
}

}  // namespace

// `width` and `height` are the canvas, which may be in pixels, while the window's own size is
// asked for separately; without a window the two are taken as equal. A placed layout gets its
// regions refreshed and leaves before the side column is narrowed.
void lay_out_match(Runtime& runtime, i32 width, i32 height) {
  int window_width = width, window_height = height;
  if (runtime.sdl.window) SDL_GetWindowSize(runtime.sdl.window, &window_width, &window_height);
  runtime.layout = make_window_match_layout(runtime, width, height, window_width, window_height,
                                            window_safe_insets(runtime.touch.get(), runtime.sdl.window));
  if (runtime.layout.placed) return refresh_placed_hud_regions(runtime);
  ui::hud::narrow_side_column(runtime.layout, side_column_page_rows(runtime));
}

// `host` is read at once and its pointer is kept in the render run, so it must not be null and
// must live as long as the run uses it.
void take_renderer_names(Runtime& runtime, RendererHost* host) {
  runtime.render_run.make().host = host;
  output_layers(runtime).renderer_name = host->facts.renderer;
  output_layers(runtime).adapter_name = stats_adapter_name(host->facts);
}

void apply_output_mode(Runtime& runtime) {
  if (!runtime.sdl.renderer) return;
  try {
    runtime.state.screen == Screen::match ? apply_match_mode(runtime) : apply_frontend_mode(runtime);
  } catch (const PresentError& error) {
    note_present_error(runtime, error.what(), false);
  }
}

// Keeps the pointer at the same spot in the window while the coordinates change. With 640x480
// stretched over a 1280x960 window, pointer 320,240 is window position 640,480; under a canvas of
// 1280x960 it becomes 640,480.
void switch_output_mode(Runtime& runtime) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  f32 x = 0, y = 0;
  // Must be asked before the mode changes, because SDL converts by the presentation in force at
  // the time of the call.
  const bool known =
      renderer && SDL_RenderCoordinatesToWindow(renderer, runtime.state.pointer_x, runtime.state.pointer_y, &x, &y);
  apply_output_mode(runtime);
  // If either conversion fails, the pointer keeps its old numbers.
  if (known && SDL_RenderCoordinatesFromWindow(renderer, x, y, &x, &y)) {
    runtime.state.pointer_x = x;
    runtime.state.pointer_y = y;
  }
}

void render(Runtime& runtime) {
  if (runtime.options.windowless_control) return;
  // Comes before the checks below, which read `runtime.sdl.renderer` as this call leaves it.
  rebuild_failed_renderer(runtime);
  const Screen screen = runtime.state.screen;
  // Covers the first front-end frame after a match and a layer that could not be made earlier.
  // When it succeeds it also sets `fills_window`, so the next check finds nothing left to switch.
  if (runtime.sdl.renderer && output_layers(runtime).frontend_layer.pieces.empty() && screen != Screen::loading &&
      screen != Screen::match) {
    apply_output_mode(runtime);
  }
  // The end of a mission first shows the battlefield in a frame, then pictures that fill the window.
  if (runtime.sdl.renderer && screen != Screen::loading && screen != Screen::match &&
      native_frontend_shown(runtime) != output_layers(runtime).fills_window) {
    switch_output_mode(runtime);
  }
  update_render_tier(runtime);
  watch_accelerated_memory(runtime);
  // Taken after the tier and memory work, so the draw measure covers the rebuilding of the picture
  // and not the presenting either.
  const u64 began = frame_pacing::steady_now_ns();
  {
    const ProfileSpan profiled{frame_clock(runtime).profile.render};
    rebuild_surface(runtime);
  }
  note_frame_measure(frame_clock(runtime), frame_pacing::FrameMeasure::draw, began);
  note_presented_screen(runtime.render_run.get(), runtime.state);
  if (screen == Screen::loading) return;  // its frames come by another way
  present_screen(runtime);
  // The screen is tested first, so the flag waits until a match is presented; the exchange then
  // clears it, and later frames do not report again.
  if (screen == Screen::match && std::exchange(runtime.state.match_unseen, false)) note_match_seen(runtime);
}

bool take_full_screen_event(Runtime& runtime, const SDL_Event& event) {
  return take_full_screen_event(runtime.sdl.window, output_layers(runtime).full_screen, event);
}

}  // namespace zq::app
