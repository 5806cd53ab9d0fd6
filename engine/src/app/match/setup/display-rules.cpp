/*
 * Copies the voice and smoke settings of a mod into the form that a match reads, either as a fresh
 * value or straight into a match that is running.
 */
#include "app/match/setup/display-rules.h"

#include "app/core/runtime/runtime.h"
#include "audio/unit-sounds.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/effects/particles.h"

namespace zq::app {

using sim::match_runtime::OfflineInputs;

OfflineInputs::DisplayRules match_display_rules(const data::mod_profile::UiRules& rules) {
  OfflineInputs::DisplayRules result;
  // A group that is switched off is not copied, so its fields keep the defaults of `DisplayRules`.
  if (rules.unit_voice_fixes.on) {
    result.reclaim_voice_once = rules.unit_voice_fixes.reclaim_voice_once;
    result.vtol_reclaim_voice_at_start = rules.unit_voice_fixes.vtol_reclaim_voice_at_start;
    const auto said = static_cast<u32>(rules.unit_voice_fixes.landing_fail_voice);
    result.landing_fail_voice =
        audio::game_audio::unit_announcement_category(said).value_or(data::UnitAnnouncementCategory::none);
  }
  if (rules.effects_tweaks.on) {
    result.endsmoke_explosion = rules.effects_tweaks.endsmoke_explosion;
    result.explosion_smoke_puff = rules.effects_tweaks.explosion_smoke_puff;
  }
  return result;
}

void refresh_match_display_rules(sim::match_runtime::Match* state, const data::mod_profile::UiRules& rules) {
  if (!state) return;
  auto& match = *state;
  match.inputs.display_rules = match_display_rules(rules);
  // The effects hold a smoke switch of their own. Without this line, a running match would have
  // new inputs but effects that still follow the old setting.
  match.scenery->effects->explosion_smoke = match.inputs.display_rules.explosion_smoke_puff != 0;
}

}  // namespace zq::app
