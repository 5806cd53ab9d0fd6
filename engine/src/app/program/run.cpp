// The run of the program: the modes that options ask for, else frames until the player quits.
#include <SDL3/SDL.h>

#include "app/controls/touch/lifecycle.h"
#include "app/core/options/options.h"
#include "app/core/runtime/run-modes.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/host-window.h"
#include "app/drawing/output/captures/video-capture.h"
#include "app/drawing/output/window/window-start.h"
#include "app/outside/control/local-control.h"
#include "app/program/play.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/widgets/menu-sounds.h"
#include "app/sound/music-host.h"
#include "data/asset-files.h"
#include "data/definitions/files.h"

namespace zq::app {
namespace {

// Ties the lifecycle watch to a scope, so that an early return or an exception in `run` removes it
// too. Copying is deleted because each copy's destructor would remove the watch again.
struct LifecycleWatch {
  Runtime& runtime;
  explicit LifecycleWatch(Runtime& owner) : runtime(owner) { install_lifecycle_watch(runtime); }
  LifecycleWatch(const LifecycleWatch&) = delete;
  LifecycleWatch& operator=(const LifecycleWatch&) = delete;
  ~LifecycleWatch() { remove_lifecycle_watch(runtime); }
};

// Only warns: a mismatch doesn't stop the run.
void warn_of_other_data(const Runtime& runtime) {
  if (data::defs::revision_gpf_mismatch(data::defs::asset_files(runtime.assets))) {
    std::fputs(
        "warning: gamedata/version.tdf does not name Revision.GPF v3.0; the game data may not match this build\n",
        stderr);
  }
}

// The editor's playtest names a mission.
void start_first_scene(Runtime& runtime) {
  if (runtime.options.mission) {
    run_modes().start_named_mission(runtime);
  } else {
    start_menu_music(runtime);
  }
}

}  // namespace

int Runtime::run() {
  // The hook comes before SDL is started. When it returns true the whole run is over, with the
  // exit code that it left in `exit_code`.
  if (int exit_code = 0; call_hook_or_raise(extension, &Extension::run_mode, *this, RunPhase::before_all, exit_code))
    return exit_code;
  if (options.headless_check) return run_modes().run_without_window(*this);
  initialize_sdl(*this);
  const LifecycleWatch watch{*this};
  // An empty result means that no such mode was asked for and the normal run goes on. A filled
  // one, even 0, ends the run here, without the steps at the end of this method.
  if (const auto exit_code = run_modes().run_in_window(*this)) return *exit_code;
  warn_of_other_data(*this);
  // An extension that answers true has set its own first scene, and the usual one is left out.
  if (!call_hook_or_raise(extension, &Extension::start_scene, *this)) start_first_scene(*this);
  if (options.showcase != Showcase::none) run_modes().run_showcase(*this);
  if (options.showcase == Showcase::none) {
    start_local_control(*this);
    // The condition always agrees, so the loop returns only when the program is to end and its
    // result needs no look.
    play_while(*this, [] { return true; });
  }
  call_hook_or_raise(extension, &Extension::shutdown, *this);
  flush_preferences(*this);
  release_pointer(sdl.window);
  finish_video_capture(*this);  // it may fail, and nothing else is lost then
  return state.exit_code;
}

}  // namespace zq::app
