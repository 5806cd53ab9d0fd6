// Mod settings: values that a mod's parameters may follow, from the game's settings file and from the preferences.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/mods/mod-resolver.h"
#include "platform/storage/preferences.h"

namespace zq::app {

std::vector<data::mod_profile::SettingValue> read_ini_settings(std::string_view text);  // named "section/key"

// What stands before the names of a mod's own preferences; empty where they are the game's.
std::string registry_key_prefix(const data::mod_profile::ModProfile& profile);

// `preferences` may be null.
data::mod_profile::Settings mod_settings_from(const data::mod_profile::ModProfile& profile,
                                              std::optional<std::string_view> settings_file,
                                              const platform::preferences::Map* preferences);
// With the settings file of the first folder that has one.
data::mod_profile::Settings mod_settings_of(const data::mod_profile::ModProfile& profile,
                                            const std::vector<std::filesystem::path>& folders,
                                            const platform::preferences::Map* preferences);

}  // namespace zq::app
