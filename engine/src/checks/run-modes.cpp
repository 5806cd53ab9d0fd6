/*
 * Picks what a run does in place of play, and offers the entry points for it in one table. Lists
 * pair a test of the options with a function, and run_mode starts the first whose test holds.
 * Without a window the picture modes come first, then an extension's turns around the navigation
 * and terminal checks, then the match modes, whose last entry takes whatever is left. In a window,
 * a run that nothing asked for yields nullopt, so the caller can go on. Results mostly travel in
 * runtime.state.exit_code.
 */
#include "checks/run-modes.h"

#include <span>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/outside/director/runs.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "checks/benchmark/benchmark-scenes.h"
#include "checks/between-ticks/frame-run.h"
#include "checks/between-ticks/interpolation-check.h"
#include "checks/between-ticks/unit-playout-check.h"
#include "checks/campaign/campaign-run.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/director/director-checks.h"
#include "checks/game-files/game-files-check.h"
#include "checks/headless/headless-match.h"
#include "checks/headless/headless-save-load.h"
#include "checks/motion/motion-check.h"
#include "checks/native-check.h"
#include "checks/navigation/navigation-check.h"
#include "checks/navigation/victory-check.h"
#include "checks/network/console-network-checks.h"
#include "checks/network/host-not-found-check.h"
#include "checks/network/loopback-check.h"
#include "checks/network/multiplayer-menu-check.h"
#include "checks/network/recording-hook-check.h"
#include "checks/self-checks.h"
#include "checks/showcase/showcase.h"
#include "checks/sound/audio-routing-check.h"

namespace zq::app {
namespace {

// What the program is to do instead of being played. The first whose option is given decides.
struct RunMode {
  bool (*wanted)(const Options& options);
  // Returns nothing: a mode with a result of its own writes it to state.exit_code, which the
  // callers below hand on.
  void (*run)(Runtime& runtime);
};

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

// The order decides between options given together. A mission with match_ticks plays the campaign
// for that many ticks; match_ticks with frame_rate runs frames, and only match_ticks alone reaches
// the plain match. The last entry accepts anything, so it has to stay last.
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

// Runs at most one mode and tells whether one ran. Signal handling is set up only once a mode is
// chosen, so a list without a match changes nothing.
bool run_mode(Runtime& runtime, std::span<const RunMode> modes) {
  for (const RunMode& mode : modes) {
    if (!mode.wanted(runtime.options)) continue;
    end_at_signals();
    mode.run(runtime);
    return true;
  }
  return false;
}

// The exit code, when an extension has taken the run over.
std::optional<int> extension_run(Runtime& runtime, RunPhase phase) {
  int exit_code = 0;
  const bool taken = call_hook_or_raise(runtime.extension, &Extension::run_mode, runtime, phase, exit_code);
  // An exit code of 0 still counts as taken over, since the optional then holds a value; only a
  // hook that returns false lets the run go on.
  return taken ? std::optional{exit_code} : std::nullopt;
}

int run_without_window(Runtime& runtime) {
  if (!run_mode(runtime, picture_modes)) {
    // An extension that takes over returns from here directly, past the flushing of the
    // preferences and the exit code in the state.
    if (const auto exit_code = extension_run(runtime, RunPhase::after_director_checks)) return *exit_code;
    // Does not replace what follows: after it the match modes still get their turn, whereas the
    // terminal session check takes their place.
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

std::optional<int> run_in_window(Runtime& runtime) {
  if (!runtime.options.continuous_motion_fixture.empty()) {
    end_at_signals();
    check_continuous_motion(runtime);  // its skirmish is not the player's, so the preferences are not written
    return 0;
  }
  // The self-check goes first, and if it ran, the windowed modes are not even looked at.
  if (run_self_check(runtime) || run_mode(runtime, windowed_modes)) {
    flush_preferences(runtime);
    return runtime.state.exit_code;
  }
  return std::nullopt;
}

}  // namespace

const RunModes& built_in_run_modes() {
  // Static, so that the reference returned stays valid for the whole run of the program.
  static constexpr RunModes modes{
      .run_without_window = run_without_window,
      .run_in_window = run_in_window,
      .run_showcase = run_showcase,
      .start_named_mission = [](Runtime& runtime) { start_headless_campaign_mission(runtime); },
      .prepare_headless_match = [](Runtime& runtime) { prepare_headless_match(runtime); },
      .before_any_sound = prepare_audio_routing_check,
      .game_files = {install_game_files_check, game_files_check_hooks, run_game_files_manage_check,
                     finish_game_files_check},
      .host_not_found = {begin_host_not_found_check, step_host_not_found_check, host_wait_began,
                         tell_host_not_found_exit},
      .network = {run_net_loopback_check, check_recording_hook, check_console_network_commands,
                  check_multiplayer_screens}};
  return modes;
}

}  // namespace zq::app
