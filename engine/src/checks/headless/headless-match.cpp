/*
 * Takes the program from the main menu into a skirmish and plays it without waiting for real time,
 * printing tick times and counts as it goes. Preparation presses the menu buttons, then adds
 * armies, stage lines, camera and reclaim check as the options ask. The run then steps the match,
 * rebuilds its surface and measures both, and ends with the reclaim result, a snapshot and the
 * memory status. Other headless runs use the same start, step and snapshot functions.
 */
#include "checks/headless/headless-match.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <stdexcept>

#include "app/controls/game-code-services.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/render.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/outside/stage/stage-direction.h"
#include "app/outside/stage/stage-lines.h"
#include "app/screens/campaign/mission-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/skirmish-view.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/effects/particles.h"

namespace zq::app {
namespace {

using Milliseconds = std::chrono::duration<f64, std::milli>;

constexpr u64 ticks_between_reports = 30;
constexpr f32 least_zoom = 0.5f;
constexpr i16 no_fragment = -1;

// Times since the last report. The average divides by count, so at least one time has to be added
// before a report; run_headless_match adds one in every turn before it may print.
struct TickTimes {
  u32 count = 0;
  f64 sum = 0, longest = 0;
  void add(f64 time) {
    ++count;
    sum += time;
    longest = std::max(longest, time);
  }
};

std::size_t particles(const sim::effect_particles::EffectWorld& effects) {
  return effects.trails.live + effects.nanos.live + effects.flames.live + effects.wakes.live + effects.smokes.live;
}

void report(const sim::match_runtime::Match& match, u64 tick, const TickTimes& times) {
  // A unit slot with type index 0 is not counted as a unit.
  const auto live = std::ranges::count_if(match.state.units, [](const Unit& unit) { return unit.type_index != 0; });
  const auto& effects = *match.scenery->effects;
  // An explosion counts as a fragment when its fragment field is anything but -1, so fragments are
  // a part of the explosions printed beside them.
  const auto fragments = std::count_if(effects.explosions, effects.explosions + effects.explosion_count,
                                       [](const auto& explosion) { return explosion.fragment != no_fragment; });
  std::printf(
      "tick %5zu: %.2f ms avg %.2f ms max | units %zu projectiles %zu wrecks %zu explosions %zu fragments %zu "
      "particles %zu\n",
      static_cast<std::size_t>(tick), times.sum / times.count, times.longest, static_cast<std::size_t>(live),
      static_cast<std::size_t>(std::max(match.world.projectile_count, 0)), match.scenery->wrecks.size(),
      static_cast<std::size_t>(effects.explosion_count), static_cast<std::size_t>(fragments), particles(effects));
  // Lets each line out at once, also when the output goes to a file or a pipe, where it would
  // otherwise wait in the buffer.
  std::fflush(stdout);
}

}  // namespace

void start_benchmark_skirmish(Runtime& runtime) {
  exercise_click(runtime, "SINGLE");
  exercise_click(runtime, "Skirmish");
  frontend_session(runtime).state.player_count = 2;
  // Asked before Start is pressed, so a map that is too small is named as the reason instead of a
  // start that failed.
  if (map_player_capacity(runtime, 2) < 2) throw std::runtime_error("benchmark map lacks two start positions");
  exercise_click(runtime, "Start");
  if (runtime.state.screen != Screen::match || !runtime.match)
    throw std::runtime_error("benchmark Start did not enter a match");
}

void set_match_zoom_from_options(Runtime& runtime) {
  MatchCamera& camera = match_camera(runtime);
  // Zoom and target are set together so that they agree from the start. An option of 0.2 becomes
  // 0.5, the least zoom.
  camera.zoom = camera.target_zoom = std::clamp(runtime.options.zoom, least_zoom, MatchCamera::greatest_zoom);
}

std::optional<ReclaimCheck> prepare_headless_match(Runtime& runtime) {
  const Options& options = runtime.options;
  start_skirmish_view(runtime);
  if (options.combat_units) spawn_combat_armies(runtime, options.combat_units);
  // The stage lines run after the armies are there and before the camera is set, so a camera
  // option has the last word on the view.
  if (!options.stage.empty()) apply_stage(runtime);
  if (options.camera) set_camera(runtime, {options.camera->x, options.camera->z});
  // Begun last, because it takes the selected unit as builder and looks for features in the match
  // as it stands after the steps above.
  return options.reclaim_check ? std::optional{begin_reclaim_check(runtime)} : std::nullopt;
}

void write_shown_match(Runtime& runtime, const std::filesystem::path& file) {
  if (!file.empty()) write_ppm(file, match_frame_to_keep(runtime));
}

void write_match_snapshot(Runtime& runtime) { write_shown_match(runtime, runtime.options.snapshot); }

// Catches only what derives from std::exception and passes its text to the report. The caller goes
// on with the next tick, so a failed tick still counts as one of the run.
void step_match_or_report(Runtime& runtime) {
  try {
    step_match_simulation(runtime);
  } catch (const std::exception& error) {
    report_match_tick_error(runtime, error.what());
  }
}

void require_match(Runtime& runtime) {
  // Without this, the next use of runtime.match in the loop would go through an empty pointer.
  if (runtime.match) return;
  throw std::runtime_error("a line of the stage file left the match before the run was over");
}

void run_headless_match(Runtime& runtime, u64 ticks) {
  std::optional<ReclaimCheck> reclaim = prepare_headless_match(runtime);
  TickTimes times;
  for (u64 tick = 1; tick <= ticks; ++tick) {
    const auto start = std::chrono::steady_clock::now();
    step_match_or_report(runtime);
    require_match(runtime);
    if (reclaim) tick_reclaim_check(runtime, *reclaim);
    rebuild_surface(runtime);
    // The time covers the tick, the reclaim check and the surface, but not the printing below.
    times.add(Milliseconds(std::chrono::steady_clock::now() - start).count());
    // A run of 70 ticks reports at 30, 60 and 70, the last line covering ten ticks. The times are
    // emptied after each report, so no average mixes two stretches.
    if (tick % ticks_between_reports && tick != ticks) continue;
    report(*runtime.match, tick, times);
    times = {};
  }
  // Throws when the check has failed, and then neither the snapshot nor the memory status follows.
  if (reclaim) finish_reclaim_check(runtime, *reclaim);
  write_match_snapshot(runtime);
  print_memory_status();
}

}  // namespace zq::app
