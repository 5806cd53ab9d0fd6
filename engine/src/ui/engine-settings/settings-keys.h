// Settings keys: where each engine setting stands in the preferences file, and how it is written there.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "ui/engine-settings/settings.h"

namespace zq::ui::engine_settings {

using PreferenceMap = std::map<std::string, std::string>;

// What is missing or can't be read keeps its default. `switch_alt` is the game's own option.
EngineSettings read_settings(const PreferenceMap& preferences, const Inputs& inputs, bool switch_alt);

// Only what differs between `before` and `after`. `drop_defaults`: whatever equals its default leaves the file, so that
// it keeps following the machine.
void write_settings(PreferenceMap& preferences, const EngineSettings& before, const EngineSettings& after,
                    const EngineSettings& defaults, bool drop_defaults, std::string_view overrides_id);

std::string stored_language(const PreferenceMap& preferences, bool user_preferences);
// A mod folder that no list offers is remembered only as long as it is also the chosen one. Empty for none.
std::string remembered_picked_folder(const PreferenceMap& preferences);
std::string overrides_key(std::string_view id);

// After the game's own options changed the display mode: the size that the settings take over, if it is one of theirs.
std::optional<ScreenSize> commit_screen_size(PreferenceMap& preferences, ScreenSize before, ScreenSize after);

std::span<const ScreenSize> screen_sizes();  // that of the desktop first
std::string screen_size_text(ScreenSize size);
std::optional<ScreenSize> screen_size_from_text(std::string_view text);
std::string_view hardware_acceleration_text(HardwareAcceleration value);
std::optional<HardwareAcceleration> hardware_acceleration_from_text(std::string_view text);

inline constexpr std::string_view mod_directory_key = "zaqmire.mod-directory",
                                  picked_mod_directory_key = "zaqmire.picked-mod-directory",
                                  frame_stats_key = "zaqmire.frame-stats";

}  // namespace zq::ui::engine_settings
