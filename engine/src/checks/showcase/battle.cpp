// The showcase of a battle: a load that stays the same for as long as it runs, and a report on it.
#include <iostream>

#include "app/controls/game-code-services.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/statistics.h"
#include "app/match/view/camera/match-camera.h"
#include "app/outside/stage/stage-direction.h"
#include "base/json-line.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/headless/headless-match.h"
#include "checks/showcase/showcase.h"
#include "platform/environment.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using base::JsonLine;

// The match must be started first, as each later step works on it. The cohort is filled by the
// spawning and then renewed once, with true for this first time; run_battle_showcase passes false
// from then on.
void set_scene(Runtime& runtime, BenchmarkCombatCohort& cohort) {
  constexpr u64 usual_army = 24;
  const Options& options = runtime.options;
  start_benchmark_skirmish(runtime);
  runtime.match->world.commander_rule = commander_death::game_goes_on;  // the player's stands between the armies
  set_match_zoom_from_options(runtime);
  // Zero units counts as not given and becomes 24.
  spawn_combat_armies(runtime, options.combat_units ? options.combat_units : usual_army, &cohort);
  renew_benchmark_combat(runtime, cohort, true);
  options.stage.empty() ? begin_stage_state(runtime) : apply_stage(runtime);
  // Comes last, so that nothing in the setup moves the camera away from the place that the options
  // give.
  if (options.camera) set_camera(runtime, {options.camera->x, options.camera->z});
}

void report_workload(const BenchmarkCombatCohort& cohort) {
  std::vector<JsonLine> census;
  // emplace_back returns the new line, so each chain of fields fills the entry just added.
  for (const BenchmarkCombatCohort::Census& count : cohort.census)
    census.emplace_back()
        .add("tick", count.tick)
        .add("live_cohort", count.live_cohort)
        .add("live_total", count.live_total)
        .add("replacements", count.replacements);
  JsonLine report;
  report.add("members", cohort.members.size())
      .add("observed_frames", cohort.observed_frames)
      .add("replacement_attempts", cohort.replacement_attempts)
      .add("replacements", cohort.replacements)
      .add("replacement_failures", cohort.replacement_failures)
      .add("occupied_reuse_observations", cohort.occupied_reuse_observations)
      .add("normal_attack_orders", cohort.normal_attack_orders)
      .add("minimum_live_cohort", cohort.minimum_live_cohort)
      .add("maximum_live_cohort", cohort.maximum_live_cohort)
      .add("minimum_live_total", cohort.minimum_live_total)
      .add("maximum_live_total", cohort.maximum_live_total)
      .add("census", census);
  // One line of JSON behind a fixed prefix, flushed at once.
  std::cout << "showcase workload: " << report.text() << std::endl;
}

}  // namespace

// The cohort lives here and the callback holds it by reference, which is sound because
// play_showcase returns before it goes.
void run_battle_showcase(Runtime& runtime) {
  BenchmarkCombatCohort cohort;
  set_scene(runtime, cohort);
  // An unset variable and an empty one both mean no measurement.
  const bool measured = !platform::environment_value("KRY_DISPLAY_MEASUREMENT").value_or("").empty();
  u64 frames = 0;
  play_showcase(runtime, [&] {
    // Neither the measurement nor the renewal starts before the second call; after that both are
    // called in each frame in which the match is on screen.
    if (frames++ == 0) return;  // the view comes to life in the first
    if (measured) begin_metal_display_measurement(runtime, runtime.options.showcase_seconds);
    renew_benchmark_combat(runtime, cohort, false);
  });
  // The showcase also ends when the match is left, and then there is nothing to take a snapshot
  // of. The reports follow in either case.
  if (runtime.match) write_match_snapshot(runtime);
  report_workload(cohort);
  print_memory_status();
  report_metal_statistics(runtime);
  finish_destruction_observation(runtime);
}

}  // namespace zq::app
