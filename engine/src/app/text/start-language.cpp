/*
 * Sets the interface language for as long as a StartLanguage lives, preferring the stored choice
 * over the system's locales.
 */
#include "app/text/start-language.h"

#include "app/game-folder/game-directory.h"
#include "app/options/options.h"
#include "app/text/interface-language.h"
#include "platform/locale.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {

namespace languages = data::languages;

StartLanguage::StartLanguage(const Options& options) {
  read_interface_catalogue(catalogue_);
  const auto preferences = platform::preferences::load(preference_file(options.preferences_file));
  const std::string choice = ui::engine_settings::stored_language(preferences, !options.preferences_file);
  const languages::Language& system = languages::preferred_language(platform::locale::preferred_locales());
  languages::set_interface_language(&catalogue_, languages::chosen_language(choice, system));
}

// The language setting holds a pointer to catalogue_, so it must be withdrawn before that member
// is destroyed.
StartLanguage::~StartLanguage() { languages::set_interface_language(nullptr, languages::english()); }

}  // namespace zq::app
