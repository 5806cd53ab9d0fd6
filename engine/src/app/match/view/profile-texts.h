// Profile texts: the words of a match that a mod has replaced.
#pragma once

namespace zq::data::mod_profile {
struct ModProfile;
}

namespace zq::app::view_rules {

// Null where the mod keeps the game's own words, which can then be translated. Good as long as the profile.
struct ProfileTexts {
  const char *nanolathing = nullptr, *paralyzed = nullptr;
  const char *exit_confirm = nullptr, *kill_lead = nullptr;
  const char* elimination[3] = {};
};
ProfileTexts profile_texts(const data::mod_profile::ModProfile* profile);  // null: the game itself

}  // namespace zq::app::view_rules
