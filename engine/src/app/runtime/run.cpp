// The run of the program: the modes that options ask for, else frames until the player quits.
#include <SDL3/SDL.h>

#include <span>

#include "app/checks/benchmark-scenes.h"
#include "app/checks/campaign/campaign-run.h"
#include "app/checks/campaign/headless-campaign.h"
#include "app/checks/director/director-checks.h"
#include "app/checks/frame-run.h"
#include "app/checks/headless-match.h"
#include "app/checks/headless-save-load.h"
#include "app/checks/interpolation-check.h"
#include "app/checks/motion/motion-check.h"
#include "app/checks/native-check.h"
#include "app/checks/navigation/navigation-check.h"
#include "app/checks/navigation/victory-check.h"
#include "app/checks/self-checks.h"
#include "app/checks/showcase/showcase.h"
#include "app/checks/unit-playout-check.h"
#include "app/control/local-control.h"
#include "app/director/runs.h"
#include "app/frontend/menu-sounds.h"
#include "app/frontend/preference-host.h"
#include "app/output/render.h"
#include "app/output/video-capture.h"
#include "app/runtime/play.h"
#include "app/runtime/runtime.h"
#include "app/services/game-code-services.h"
#include "app/sound/music-host.h"
#include "app/startup/host-window.h"
#include "app/touch/lifecycle.h"
#include "data/asset-files.h"
#include "data/definitions/files.h"

namespace zq::app {
namespace {

// Ties the watch to a scope, so that each way out of Runtime::run, an exception included, removes
// it. Copying is barred because a copy would remove it a second time.
struct LifecycleWatch {
  Runtime& runtime;
  explicit LifecycleWatch(Runtime& owner) : runtime(owner) { install_lifecycle_watch(runtime); }
  LifecycleWatch(const LifecycleWatch&) = delete;
  LifecycleWatch& operator=(const LifecycleWatch&) = delete;
  ~LifecycleWatch() { remove_lifecycle_watch(runtime); }
};

// What the program is to do instead of being played. The first whose option is given decides.
struct RunMode {
  bool (*wanted)(const Options& options);
  void (*run)(Runtime& runtime);
};

// These come before the extension's later phases and the match modes: when one of them runs,
// run_without_window skips all of those.
constexpr RunMode picture_modes[] = {
    {[](const Options& o) { return !o.generate_script.empty(); },
     [](Runtime& r) { r.state.exit_code = run_generate_script(r); }},
    {[](const Options& o) { return !o.render_script.empty(); },
     [](Runtime& r) { r.state.exit_code = run_render_script(r); }},
    {[](const Options& o) { return o.check_director_view; }, check_director_view},
    {[](const Options& o) { return o.check_director_render; }, check_director_render},
    {[](const Options& o) { return o.check_interpolation; }, check_interpolation},
    {[](const Options& o) { return o.check_unit_playout; }, check_unit_playout},
};

// Order matters, from the special to the general. With 300 ticks and a frame rate, the third entry
// runs the frames; placed after the fourth, which asks for ticks alone, it would never be reached.
// A mission stands before both because it uses the ticks itself. The last entry is always wanted,
// so this table always runs something.
constexpr RunMode match_modes[] = {
    {[](const Options& o) { return o.save_after || !o.load_file.empty(); }, run_headless_saveload},
    {[](const Options& o) { return o.mission.has_value(); },
     [](Runtime& r) {
       r.state.exit_code = run_headless_campaign(r, r.options.match_ticks.value_or(usual_campaign_ticks));
     }},
    {[](const Options& o) { return o.match_ticks && o.frame_rate; },
     [](Runtime& r) { run_headless_frames(r, *r.options.match_ticks, *r.options.frame_rate); }},
    {[](const Options& o) { return o.match_ticks.has_value(); },
     [](Runtime& r) { run_headless_match(r, *r.options.match_ticks); }},
    {[](const Options&) { return true; }, report_native_check},
};

constexpr RunMode windowed_modes[] = {
    {[](const Options& o) { return o.benchmark_frames.has_value(); },
     [](Runtime& r) { run_benchmark(r, *r.options.benchmark_frames); }},
};

// Only warns; the run goes on with the data it has.
void warn_of_other_data(const Runtime& runtime) {
  if (data::defs::revision_gpf_mismatch(data::defs::asset_files(runtime.assets))) {
    std::fputs(
        "warning: gamedata/version.tdf does not name Revision.GPF v3.0; the game data may not match this build\n",
        stderr);
  }
}

// False means that no option asked for any of these modes, and the caller goes on with its next
// choice.
bool run_mode(Runtime& runtime, std::span<const RunMode> modes) {
  for (const RunMode& mode : modes) {
    if (!mode.wanted(runtime.options)) continue;
    mode.run(runtime);
    return true;
  }
  return false;
}

// The exit code, when an extension has taken the run over.
std::optional<int> extension_run(Runtime& runtime, RunPhase phase) {
  // Means something only when the hook answers true; otherwise it is dropped and the caller
  // carries on.
  int exit_code = 0;
  const bool taken = call_hook_or_raise(runtime.extension, &Extension::run_mode, runtime, phase, exit_code);
  return taken ? std::optional{exit_code} : std::nullopt;
}

// The editor's playtest names a mission.
void start_first_scene(Runtime& runtime) {
  // The function is shared with the headless runs, but here the mission opens with a window and is
  // then played.
  if (runtime.options.mission) {
    start_headless_campaign_mission(runtime);
  } else {
    start_menu_music(runtime);
  }
}

int run_without_window(Runtime& runtime) {
  if (!run_mode(runtime, picture_modes)) {
    if (const auto exit_code = extension_run(runtime, RunPhase::after_director_checks)) return *exit_code;
    // Doesn't replace what follows: the terminal check or a match mode still runs after it.
    // check_terminal_session, by contrast, takes the place of the match modes.
    if (runtime.options.check_navigation) check_navigation(runtime);
    if (runtime.options.check_terminal_session) {
      check_terminal_session(runtime);
    } else {
      if (const auto exit_code = extension_run(runtime, RunPhase::after_terminal_session)) return *exit_code;
      run_mode(runtime, match_modes);
    }
  }
  flush_preferences(runtime);
  return runtime.state.exit_code;
}

}  // namespace

int Runtime::run() {
  // The extension is asked before SDL starts, so a run that it takes over here opens no window
  // through this function.
  if (const auto exit_code = extension_run(*this, RunPhase::before_all)) return *exit_code;
  // Leaves before initialize_sdl, so headless modes can't count on anything that is set up there.
  if (options.headless_check) return run_without_window(*this);
  initialize_sdl(*this);
  // Needs a name: an unnamed object would be destroyed at the end of this statement, and the watch
  // with it.
  const LifecycleWatch watch{*this};
  if (!options.continuous_motion_fixture.empty()) {
    check_continuous_motion(*this);  // its skirmish is not the player's, so the preferences are not written
    return 0;
  }
  // A self check that ran keeps the windowed modes from being tried. Either way the program ends
  // here with the exit code left in the state.
  if (run_self_check(*this) || run_mode(*this, windowed_modes)) {
    flush_preferences(*this);
    return state.exit_code;
  }
  warn_of_other_data(*this);
  // A hook that answers false leaves the first scene to the program: the mission if one is named,
  // otherwise the menu music.
  if (!call_hook_or_raise(extension, &Extension::start_scene, *this)) start_first_scene(*this);
  if (options.showcase != Showcase::none) run_showcase(*this);
  // Reads the option again instead of using `else`, so a showcase that sets it to none is followed
  // by ordinary play.
  if (options.showcase == Showcase::none) {
    start_local_control(*this);
    // The condition passed here never ends play.
    play_while(*this, [] { return true; });
  }
  // The capture is finished while the extension is still up. Preferences are written after its
  // shutdown, so changes made there are kept too.
  finish_video_capture(*this);
  call_hook_or_raise(extension, &Extension::shutdown, *this);
  flush_preferences(*this);
  release_pointer(sdl.window);
  return state.exit_code;
}

}  // namespace zq::app
