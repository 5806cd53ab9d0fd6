#include "app/core/window/sdl-start.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <stdexcept>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/end-signals.h"
#include "app/core/services/platform-hooks.h"

namespace zq::app {
namespace {

// Whatever the environment says: it may be meant for another game.
void require_hint(const char* name, const char* value, const char* refusal) {
  if (!SDL_SetHintWithPriority(name, value, SDL_HINT_OVERRIDE)) throw std::runtime_error(refusal);
}

}  // namespace

void require_sdl(bool done, const char* call) {
  if (!done) throw std::runtime_error(std::string{call} + ": " + SDL_GetError());
}

void start_sdl(const Options& options) {
  if (options.windowless_control) {
    require_sdl(SDL_Init(SDL_INIT_EVENTS), "SDL event initialization");
    return watch_end_signals();
  }
  require_hint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1", "SDL mouse focus click-through hint was rejected");
  require_hint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0", "SDL last-window quit hint was rejected");
  set_input_hints();
  require_sdl(SDL_Init(SDL_INIT_VIDEO), "SDL_Init");
  watch_end_signals();
  // Looking for sound devices takes time, also at the end. A film has a sound track, be it a silent one.
  const bool plays = !options.mute || !options.capture_video.empty();
  if (plays) SDL_InitSubSystem(SDL_INIT_AUDIO);  // without it the game is silent, and the first sound tells why
}

void start_gamepads() {
  if (SDL_WasInit(SDL_INIT_GAMEPAD) || SDL_InitSubSystem(SDL_INIT_GAMEPAD)) return;
  std::fprintf(stderr, "warning: gamepads are not available: %s\n", SDL_GetError());
}

}  // namespace zq::app
