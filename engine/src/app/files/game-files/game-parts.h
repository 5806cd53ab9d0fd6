// Game parts: what a file is to the game, told by its name. Names are relative, with "/" between their components.
#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/game-files/screen-model.h"

namespace zq::app::game_files {

using ui::game_files::LeftOutReason;

enum class Part : u8 { game_archives, update_31c, velmoran, sordane, extra, music, movies, mods, other, demo };
inline constexpr std::size_t part_count = 10;
constexpr std::size_t index_of(Part part) { return static_cast<std::size_t>(part); }
constexpr std::size_t index_of(ui::game_files::PartKind kind) { return static_cast<std::size_t>(kind); }
constexpr bool switchable(Part part) { return part >= Part::velmoran && part <= Part::mods; }
ui::game_files::PartKind part_kind(Part part);  // as the screen shows it

enum class SourceKind : u8 { game_folder, demo_installer, additions_folder, archives };

std::vector<std::string_view> components_of(std::string_view name);  // without empty ones
std::string_view last_component(std::string_view name);

// Of a file's own name.
bool is_archive_name(std::string_view file_name);
bool is_music_track(std::string_view file_name);
bool is_mod_profile(std::string_view file_name);

bool has_installer_size(u64 size);                      // that of the demo's installer
bool marks_game(std::string_view file_name, u64 size);  // a folder that holds it holds something to play
bool is_hidden(std::string_view component);             // made by a system for itself
std::string mod_key_of(std::string_view name);          // "mods/winter" for a file inside "Mods/Winter"; else empty

// `archives_at_top`: of the same source. `mod_keys`: of the mods found in it.
Part part_of(std::string_view name, u64 size, bool archives_at_top, std::span<const std::string> mod_keys);
std::optional<LeftOutReason> left_out(std::string_view name, u64 size, bool archives_at_top);

ui::game_files::PartsPresent parts_of(const std::vector<std::filesystem::path>& archives);

}  // namespace zq::app::game_files
