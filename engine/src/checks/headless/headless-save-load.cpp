/*
 * Runs a match without a player so that saving and loading can be compared between runs. The match
 * comes from a saved game, a campaign mission or a fresh skirmish. It is then played for the ticks
 * asked for and, if wanted, saved once on the way. At the end the orders, units, features and a
 * digest of the world are printed, so a run that saved and one that loaded can be held against
 * each other.
 */
#include "checks/headless/headless-save-load.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <string>

#include "app/controls/game-code-services.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/render.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/outside/stage/stage-lines.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/settings/next-game.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/campaign/mission-orders.h"
#include "checks/headless/headless-match.h"
#include "checks/headless/save-load-scene.h"
#include "checks/headless/saved-state-listings.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

constexpr u32 feature_events_lead = 2;  // ticks before the save, which catches them on their way

// Fails with the status text when loading did not work. A load that succeeds without a match is
// accepted too: the game was then saved between missions, and the screen tells whether a briefing
// is shown.
void load_given_game(Runtime& runtime) {
  const bool loaded = load_saved_game(runtime, path_from_utf8(runtime.options.load_file));
  const std::string& status = runtime.state.status_text;
  if (!loaded) throw std::runtime_error("saved game did not load: " + status);
  if (runtime.match) {
    std::printf("saveload: %s; restore failures %u\n", status.c_str(), runtime.save_load.make().restore_failures);
  } else {
    std::printf("saveload: %s; %s mission %zu\n", status.c_str(),
                runtime.state.screen == Screen::briefing ? "briefing" : "no", campaign_state(runtime).selected_mission);
    // The caller returns right after this case and never reaches the flush in report.
    std::fflush(stdout);
  }
}

void start_skirmish_scene(Runtime& runtime) {
  const Options& options = runtime.options;
  start_benchmark_skirmish(runtime);
  if (options.combat_units) spawn_combat_armies(runtime, options.combat_units);
  if (options.give_orders) give_saveload_orders(runtime);
  if (!options.stage.empty()) apply_stage(runtime);
}

// True once the match has been saved.
bool save_when_due(Runtime& runtime) {
  const Options& options = runtime.options;
  const u32 tick = match_clock(runtime).timing.tick;
  // Asks for a tick at or past the wanted one, not for an exact match, so a loaded game that is
  // already beyond it is saved at once.
  if (!options.save_after || tick < *options.save_after) return false;
  // Without a name of its own the save goes to headless.sav in the saves folder.
  const auto file =
      options.save_file.empty() ? saves_folder(runtime) / "headless.sav" : path_from_utf8(options.save_file);
  if (!save_command_line_game(runtime, file)) {
    throw std::runtime_error("save failed: " + runtime.state.status_text);
  }
  std::printf("saveload: saved %s at tick %u; save failures %u\n", path_to_utf8(file).c_str(), tick,
              runtime.save_load.make().save_failures);
  return true;
}

void play(Runtime& runtime) {
  const Options& options = runtime.options;
  // A reference, so it follows the clock as the steps move it on. A copy would stay at the first
  // tick, and both the feature events and the messages would go wrong.
  const u32& tick = match_clock(runtime).timing.tick;
  // Both are settled before the first step: a save may be due already, and a loaded match may be
  // decided already. An outcome from before the run is not announced as new.
  bool saved = save_when_due(runtime), decided = runtime.match->contest->outcome != 0;
  for (u64 i = 0; i < options.match_ticks.value_or(0); ++i) {
    // With a save wanted at 100 this fires when the clock stands at 98. Two steps follow, and the
    // save is written after the second, with the events two ticks old.
    if (options.give_orders && options.save_after == tick + feature_events_lead) give_saveload_feature_events(runtime);
    step_match_or_report(runtime);
    require_match(runtime);
    // The short circuit keeps save_when_due from being called again after it has saved; it would
    // otherwise write the file on each later tick.
    saved = saved || save_when_due(runtime);
    const i32 outcome = runtime.match->contest->outcome;
    // Skips both the undecided ticks and those after the decision, so the outcome is printed once,
    // with its tick.
    if (decided || !outcome) continue;
    decided = true;
    std::printf("saveload: outcome %s at tick %u\n", outcome == 1 ? "victory" : "defeat", tick);
  }
  // A run of 50 ticks from tick 0 with a save asked for at 100 ends here as a failure, instead of
  // passing without the file.
  if (options.save_after && !saved)
    throw std::runtime_error("--save-after: the run ended at tick " + std::to_string(tick) + ", before its save");
}

void report(Runtime& runtime) {
  const sim::match_runtime::Match& match = *runtime.match;
  print_saved_orders(match);
  print_saved_units(match);
  print_saved_features(match);
  std::printf("saveload: units per player %u setting %u run-wide %u\n", match.world.units_per_player,
              restart_unit_limit(runtime), run_unit_limit(runtime));
  const auto units = std::ranges::count_if(match.state.units, [](const Unit& unit) { return unit.type_index != 0; });
  // The digest is printed as sixteen hex digits with leading zeros, so two outputs can be compared
  // as text.
  std::printf("saveload: tick %u units %zu digest %016llx\n", match_clock(runtime).timing.tick,
              static_cast<std::size_t>(units), static_cast<unsigned long long>(match_world_digest(runtime)));
  std::fflush(stdout);
}

}  // namespace

// A file to load goes before a mission, and a mission before a skirmish. Whichever way the match
// came about, layout, camera, play and report are the same, which keeps the outputs comparable.
void run_headless_saveload(Runtime& runtime) {
  const Options& options = runtime.options;
  if (!options.load_file.empty()) {
    load_given_game(runtime);
    if (!runtime.match) return;  // saved between two missions
  } else if (options.mission) {
    start_headless_campaign_mission(runtime);
    if (options.give_orders) give_mission_orders(runtime);
  } else {
    start_skirmish_scene(runtime);
  }
  lay_out_match(runtime, options.resolution_width, options.resolution_height);
  if (options.camera) set_camera(runtime, {options.camera->x, options.camera->z});
  play(runtime);
  report(runtime);
  write_match_snapshot(runtime);
  print_memory_status();
}

}  // namespace zq::app
