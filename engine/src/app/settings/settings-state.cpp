/*
 * Reads the unit limit from the mod's profile, or from default limits without one, and starts
 * skirmishes by filling in a request for the match bootstrap, where all that isn't set keeps its
 * default.
 */
#include "app/settings/settings-state.h"

#include "app/match-setup/bootstrap.h"
#include "app/settings/profile-layers.h"
#include "data/limits.h"
#include "data/mods/mod-profile.h"

namespace zq::app {

u16 run_unit_limit(Runtime& runtime) {
  const auto* profile = mod_profile(runtime);
  return (profile ? profile->limits : data::limits::Limits{}).units_per_player.standard;
}

void start_skirmish(Runtime& runtime, u16 unit_limit) {
  MatchBootstrap request;
  request.unit_limit = unit_limit;
  request.start_positions = request.local_plays = request.skirmish_roster = true;
  bootstrap_match(runtime, request);
}

}  // namespace zq::app
