/*
 * Brings SDL up and gives the run a window, a renderer and a pointer. initialize_sdl starts SDL
 * unless both a window and a renderer were handed in, then opens a window if there is none. The
 * output mode, the pointer's place and the cursors follow in that order, since each needs the
 * renderer.
 */
#include "app/drawing/output/window/window-start.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/sdl-start.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/screens/settings/menu-item.h"
#include "base/float-precision.h"

namespace zq::app {
namespace {

void open_window(Runtime& runtime) {
  constexpr int width = 1920, height = 1080;
  SdlObjects& sdl = runtime.sdl;
  const SDL_WindowFlags full_screen = runtime.options.full_screen ? SDL_WINDOW_FULLSCREEN : 0;
  sdl.window = SDL_CreateWindow("Zaqmire", width, height, SDL_WINDOW_RESIZABLE | full_screen);
  require_sdl(sdl.window, "SDL_CreateWindow");
  sdl.renderer = SDL_CreateRenderer(sdl.window, nullptr);
  require_sdl(sdl.renderer, "SDL_CreateRenderer");
  output_layers(runtime).renderer_name = SDL_GetRendererName(sdl.renderer);
  base::float_precision::restore_program_float_control();  // drivers may have changed it
}

// A run that takes over the window of another finds the pointer where it was left.
void find_pointer(Runtime& runtime) {
  f32 x = 0, y = 0;
  SDL_GetMouseState(&x, &y);
  // The conversion goes by the renderer's present scaling and viewport, so it has to come after
  // apply_output_mode.
  SDL_RenderCoordinatesFromWindow(runtime.sdl.renderer, x, y, &runtime.state.pointer_x, &runtime.state.pointer_y);
}

}  // namespace

void initialize_sdl(Runtime& runtime) {
  const bool windowless = runtime.options.windowless_control;
  if (windowless || !runtime.sdl.window || !runtime.sdl.renderer) {
    start_sdl(runtime.options);
    runtime.sdl.initialized = true;
  }
  // Windowless runs get SDL but no menu item, gamepads, window or cursors.
  if (windowless) return;
  install_engine_settings_menu_item();
  start_gamepads();
  if (!runtime.sdl.window) open_window(runtime);
  apply_output_mode(runtime);
  find_pointer(runtime);
  load_game_cursors(runtime);
  // The system's cursor is hidden only when there are game cursors to take its place.
  if (game_cursors(runtime).available) SDL_HideCursor();
}

}  // namespace zq::app
