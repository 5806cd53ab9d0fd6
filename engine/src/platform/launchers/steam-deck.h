// Steam Deck: which model this is, and whether the program runs in the handheld game mode.
#pragma once

#include <filesystem>
#include <string_view>

#include "base/numbers.h"

namespace zq::platform {

enum class SteamDeckModel : u8 { none, jupiter, galileo };

SteamDeckModel steam_deck_model(std::string_view system_vendor, std::string_view product_name);
// `folder` holds the machine's identity as Linux shows it: one text file for each fact.
SteamDeckModel steam_deck_model_in(const std::filesystem::path& folder);
SteamDeckModel running_steam_deck_model();
u32 steam_deck_refresh_hz(SteamDeckModel model);  // 0 for none

// Takes the values of the variables "SteamGamepadUI" and "XDG_CURRENT_DESKTOP".
bool steam_game_mode(std::string_view gamepad_ui, std::string_view current_desktop);
bool running_in_steam_game_mode();

}  // namespace zq::platform
