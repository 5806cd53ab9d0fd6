// The files of a unit visual pack: no link is followed, and none may change while it is read. All throw `PackRefusal`.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace kry::render::visual_files {

// A backslash counts as a slash. Does not throw.
bool safe_relative(std::string_view path);

// The canonical path of a regular file below the canonical `root`.
std::filesystem::path jailed(const std::filesystem::path& root, std::string_view relative);

std::string read_file(const std::filesystem::path& root, std::string_view relative, std::uint64_t limit);

}  // namespace kry::render::visual_files
