/*
 * Finds the rules of the mod in use, with default ones in their place.
 */
#include "app/settings/profile-layers.h"

#include "app/runtime/runtime.h"
#include "data/mods/mod-profile.h"

namespace zq::app {

const data::mod_profile::ModProfile* mod_profile(const Runtime& runtime) { return runtime.options.mod_profile.get(); }

const data::mod_profile::UiRules& ui_rules(const Runtime& runtime) {
  // Static, because a reference to it is returned.
  static const data::mod_profile::UiRules of_the_game;
  const auto* profile = mod_profile(runtime);
  return profile ? profile->ui : of_the_game;
}

}  // namespace zq::app
