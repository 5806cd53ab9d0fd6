// The run of the program: the modes that options ask for, else frames until the player quits.
#include <SDL3/SDL.h>

#include "app/checks/headless-match.h"
#include "app/checks/headless-save-load.h"
#include "app/checks/self-checks.h"
#include "app/control/local-control.h"
#include "app/frontend/menu-sounds.h"
#include "app/frontend/preference-host.h"
#include "app/mods/running-installs.h"
#include "app/output/render.h"
#include "app/pacing/frame-pacing.h"
#include "app/runtime/frame.h"
#include "app/runtime/runtime.h"
#include "app/services/game-code-services.h"
#include "app/sound/music-host.h"
#include "app/touch/lifecycle.h"

namespace zq::app {
namespace {

struct LifecycleWatch {
  Runtime& runtime;
  explicit LifecycleWatch(Runtime& owner) : runtime(owner) { install_lifecycle_watch(runtime); }
  LifecycleWatch(const LifecycleWatch&) = delete;
  LifecycleWatch& operator=(const LifecycleWatch&) = delete;
  ~LifecycleWatch() { remove_lifecycle_watch(runtime); }
};

bool active(Runtime& runtime) {
  if (runtime.options.frames || keeps_running_inactive(runtime)) return true;
  return runtime.sdl.window && (SDL_GetWindowFlags(runtime.sdl.window) & SDL_WINDOW_INPUT_FOCUS) != 0;
}

void play(Runtime& runtime) {
  bool running = true;
  u64 frames = 0;
  while (running && !runtime.state.quit && (!runtime.options.frames || frames < *runtime.options.frames)) {
    poll_local_control(runtime);
    park_music_while_inactive(runtime);
    if (active(runtime)) {
      run_frame(runtime, running);
      pace_next_frame(runtime, running);
      ++frames;
    } else {
      SDL_Event event{};
      if (SDL_WaitEvent(&event)) dispatch_event(runtime, event, running);
    }
  }
}

}  // namespace

int Runtime::run() {
  int exit_code = 0;
  if (call_hook_or_raise(extension, &Extension::run_mode, *this, RunPhase::before_all, exit_code)) return exit_code;

  const bool saves = options.save_after || !options.load_file.empty();
  if (options.headless_check && (saves || options.match_ticks)) {
    saves ? run_headless_saveload(*this) : run_headless_match(*this, *options.match_ticks);
    flush_preferences(*this);
    return 0;
  }
  initialize_sdl(*this);
  const LifecycleWatch watch{*this};
  if (run_self_check(*this)) {
    flush_preferences(*this);
    return 0;
  }
  if (!call_hook_or_raise(extension, &Extension::start_scene, *this)) start_menu_music(*this);
  start_local_control(*this);
  play(*this);
  call_hook_or_raise(extension, &Extension::shutdown, *this);
  flush_preferences(*this);
  return state.exit_code;
}

}  // namespace zq::app
