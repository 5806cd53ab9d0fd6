// The file in which a player's keyboard profile is kept.
#pragma once

#include <filesystem>

#include "ui/controls/keyboard-profile.h"

namespace kry::controls {

inline constexpr const char* profile_file_name = "keyboard-controls.prefs";

// No file is no error. After an error `profile` has the defaults.
bool load_profile(const std::filesystem::path& path, Profile& profile, std::string& error);
bool save_profile(const std::filesystem::path& path, const Profile& profile, std::string& error);

}  // namespace kry::controls
