/*
 * Compares the strings of a mod's profile with default-built ones, and hands out a pointer for
 * each that differs and null for the rest.
 */
#include "app/match/view/profile-texts.h"

#include "data/mods/mod-profile.h"

namespace zq::app::view_rules {

ProfileTexts profile_texts(const data::mod_profile::ModProfile* profile) {
  if (!profile) return {};
  static const data::mod_profile::Strings usual;
  // This has to stay a reference: the pointers handed out lead into these strings, and those of a
  // local copy would dangle after the return.
  const auto& own = profile->strings;
  const auto replaced = [](const std::string& text, const std::string& of_game) {
    return text == of_game ? nullptr : text.c_str();
  };
  ProfileTexts texts{replaced(own.status.nanolathing, usual.status.nanolathing),
                     replaced(own.status.paralyzed, usual.status.paralyzed),
                     replaced(own.message.exit_confirm, usual.message.exit_confirm),
                     replaced(own.message.kill_lead, usual.message.kill_lead)};
  for (std::size_t i = 0; i < std::size(texts.elimination); ++i)
    texts.elimination[i] = replaced(own.message.elimination[i], usual.message.elimination[i]);
  return texts;
}

}  // namespace zq::app::view_rules
