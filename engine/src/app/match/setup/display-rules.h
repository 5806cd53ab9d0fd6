// Display rules: what a mod's interface rules change in the voices and the smoke of a match.
#pragma once

#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match-inputs.h"

namespace zq::app {

sim::match_runtime::OfflineInputs::DisplayRules match_display_rules(const data::mod_profile::UiRules& rules);
void refresh_match_display_rules(sim::match_runtime::Match*,
                                 const data::mod_profile::UiRules& rules);  // of a match that is running

}  // namespace zq::app
