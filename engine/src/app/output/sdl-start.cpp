// The start of SDL, for runs that were given no window.
#include <SDL3/SDL.h>

#include <stdexcept>
#include <string>

#include "app/output/output-layers.h"
#include "app/output/render.h"
#include "app/runtime/runtime.h"
#include "app/view/game-cursors.h"
#include "base/float-precision.h"

namespace zq::app {
namespace {

constexpr int first_width = 1920, first_height = 1080;

// SDL_GetError holds the latest failure, so it is read at once, before another SDL call can
// replace it. Pointers work too: null counts as failure.
void require(bool done, const char* call) {
  if (!done) throw std::runtime_error(std::string{call} + ": " + SDL_GetError());
}

void require_hint(const char* name, const char* value, const char* refusal) {
  if (!SDL_SetHint(name, value)) throw std::runtime_error(refusal);
}

void open_window(Runtime& runtime) {
  // With this hint the click that gives the window focus also reaches the game. Both hints are set
  // before SDL_Init.
  require_hint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1", "SDL mouse focus click-through hint was rejected");
  // Closing the last window then sends no quit event by itself.
  require_hint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0", "SDL last-window quit hint was rejected");
  require(SDL_Init(SDL_INIT_AUDIO | SDL_INIT_VIDEO), "SDL_Init");
  // Set right after SDL_Init, so that the flag is already true if the window or the renderer fails
  // below.
  runtime.sdl.initialized = true;
  const SDL_WindowFlags full_screen = runtime.options.full_screen ? SDL_WINDOW_FULLSCREEN : 0;
  runtime.sdl.window = SDL_CreateWindow("Zaqmire", first_width, first_height, SDL_WINDOW_RESIZABLE | full_screen);
  require(runtime.sdl.window, "SDL_CreateWindow");
  runtime.sdl.renderer = SDL_CreateRenderer(runtime.sdl.window, nullptr);
  require(runtime.sdl.renderer, "SDL_CreateRenderer");
  output_layers(runtime).renderer_name = SDL_GetRendererName(runtime.sdl.renderer);
  base::float_precision::restore_program_float_control();  // drivers may have changed it
}

}  // namespace

void initialize_sdl(Runtime& runtime) {
  // Windowless runs need events only; they get no window, output mode or cursors.
  if (runtime.options.windowless_control) {
    require(SDL_Init(SDL_INIT_EVENTS), "SDL event initialization");
    runtime.sdl.initialized = true;
    return;
  }
  if (!runtime.sdl.window || !runtime.sdl.renderer) open_window(runtime);
  // Needs the renderer, so it comes after open_window.
  apply_output_mode(runtime);
  load_game_cursors(runtime);
  // The system pointer is hidden only when the game's cursors can take its place; otherwise the
  // player would have none.
  if (game_cursors(runtime).available) SDL_HideCursor();
}

}  // namespace zq::app
