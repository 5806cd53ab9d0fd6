// Content names: which names may become files, and what they are to the game. All are in UTF-8, with "/".
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace kry::content {

std::string path_text(const std::filesystem::path& path);
std::string path_generic(const std::filesystem::path& path);  // with "/" on every system
std::string extension_of(std::string_view path);              // with its dot, in small letters

// By the rules of the strictest system, so that a managed folder can be carried to any other.
bool safe_component(std::string_view name);
// It stays below its folder, and nothing on its way is hidden. Throws for a name that is not UTF-8.
bool safe_relative_path(std::string_view path);

bool archive_extension(std::string_view path);
bool resource_path(std::string_view path);  // in one of the game's folders, and no program
bool aiff_extension(std::string_view path);
// "music/2.wav" for the names that programs give to that track of the game's disc.
std::optional<std::string> music_target(std::string_view path);
bool music_kinds(std::string_view path);  // the list that tells which of them are calm, and which for battles

}  // namespace kry::content
