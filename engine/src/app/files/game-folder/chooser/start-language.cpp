/*
 * Gives the interface a language before the game itself is loaded: the stored choice if it names
 * one, otherwise the system's. The catalogue belongs to StartLanguage and is passed by address, so
 * the destructor sets a null catalogue and English before it goes.
 */
#include "app/files/game-folder/chooser/start-language.h"

#include <cstdio>

#include "app/core/text/interface-language.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/game-directory.h"
#include "platform/locale.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {

namespace languages = data::languages;

std::optional<platform::preferences::Map> load_preferences(const std::optional<std::filesystem::path>& named) {
  // Declared outside the try block so that the message can name the file. It's still empty there
  // if finding the file was what failed.
  std::filesystem::path file;
  try {
    file = preference_file(named);
    return platform::preferences::load(file);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the preferences %s were not read: %s\n", path_to_utf8(file).c_str(), error.what());
    return {};
  }
}

StartLanguage::StartLanguage(const std::optional<std::filesystem::path>& preferences_file)
    : system_(languages::preferred_language(platform::locale::preferred_locales())) {
  read_interface_catalogue(catalogue_);
  // Preferences that can't be read count as empty, so they don't keep the screen from opening.
  const auto preferences = load_preferences(preferences_file).value_or(platform::preferences::Map{});
  use(ui::engine_settings::stored_language(preferences, !preferences_file));
}

StartLanguage::~StartLanguage() { languages::set_interface_language(nullptr, languages::english()); }

void StartLanguage::use(std::string_view choice) {
  languages::set_interface_language(&catalogue_, languages::chosen_language(choice, system_));
}

}  // namespace zq::app
