/*
 * Settles how many units a player may have in the next match, starts skirmishes, and sets how many
 * nodes path searches may spend. A limit of 0 means that none is settled yet, and each reader then
 * falls back on the next source, down to the player's setting. The path budget lives in the
 * running match, and path_credit_held records whether it has been fixed for a shared game.
 */
#include "app/screens/settings/next-game.h"

#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/setup/bootstrap.h"
#include "app/match/setup/seats/seating.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/settings-state.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

// Hands out the place where the limit is kept, not a copy, so keep_run_unit_limit can write
// through it. The world offered by an extension takes precedence over the state of this run.
u16& next_game_unit_limit(Runtime& runtime) {
  World* offered = call_hook_or_raise(runtime.extension, &Extension::frontend_game);
  return offered ? offered->units_per_player : engine_settings_state(runtime).unit_limit_of_run;
}

u16 run_unit_limit(Runtime& runtime) {
  const u16 settled = next_game_unit_limit(runtime);
  return settled ? settled : engine_settings_state(runtime).settings.unit_limit;
}

// A settled limit is written back unchanged, while a 0 is replaced by the setting: with a setting
// of 500, 0 becomes 500 and 250 stays 250.
void keep_run_unit_limit(Runtime& runtime) { next_game_unit_limit(runtime) = run_unit_limit(runtime); }

// The running match decides as long as its world has a limit, so a setting changed meanwhile
// doesn't alter the restart.
u16 restart_unit_limit(Runtime& runtime) {
  const u16 running = runtime.match ? runtime.match->world.units_per_player : u16{0};
  return running ? running : run_unit_limit(runtime);
}

void start_skirmish(Runtime& runtime, u16 unit_limit) {
  map_player_capacity(runtime, seats_to_last(frontend_session(runtime).skirmish));
  MatchBootstrap request;
  request.unit_limit = unit_limit;
  request.start_positions = request.local_plays = request.skirmish_roster = true;
  bootstrap_match(runtime, request);
}

void start_path_credit(Runtime& runtime, bool shared) {
  if (!runtime.match) return;
  EngineSettingsState& state = engine_settings_state(runtime);
  state.path_credit_held = shared;
  // A reference into the match: the present budget goes in as an argument and the result takes its
  // place.
  auto& budget = runtime.match->routes->search_jobs.jobs.budget;
  budget = static_cast<u32>(match_path_search_nodes(state.settings, shared, static_cast<i32>(budget)));
}

void hold_path_credit(Runtime& runtime) {
  if (!runtime.match || !(current_extension_state(runtime) & (network_match | replaying))) return;
  bool& held = engine_settings_state(runtime).path_credit_held;
  // The budget is fixed once per match. A match that start_path_credit began as shared has the
  // flag set already and keeps its budget here.
  if (held) return;
  held = true;
  // Taken from the match's own inputs, not from this player's settings.
  runtime.match->routes->search_jobs.jobs.budget = static_cast<u32>(runtime.match->inputs.limits.path_search_nodes);
}

}  // namespace zq::app
