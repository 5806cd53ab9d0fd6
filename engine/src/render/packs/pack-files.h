// The files of a pack, of which nothing is trusted: where they may lie, and reading them within a limit.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace kry::render {

// Is `path` strictly below `base`? Both are canonical.
bool contained(const std::filesystem::path& base, const std::filesystem::path& path);

// The canonical path of a regular file strictly below the canonical `root`.
std::optional<std::filesystem::path> contained_file(const std::filesystem::path& root,
                                                    const std::filesystem::path& path);

// 1 to 1,024 bytes without a control byte or a colon, whose parts between slashes are neither empty, "." nor "..".
bool descends_only(std::string_view path);

std::string with_slashes(std::string_view path);                        // in place of backslashes
bool has_extension(std::string_view path, std::string_view extension);  // in any case

// Nothing unless it is a regular file of 1 to `limit` bytes.
std::optional<std::uint64_t> bounded_size(const std::filesystem::path& path, std::uint64_t limit);

enum class FileRead : std::uint8_t { complete, unopened, other_size };
FileRead read_exactly(const std::filesystem::path& path, std::span<char> bytes);

// Nothing unless the file has 1 to `limit` bytes and keeps its size while it is read.
std::optional<std::string> read_bounded(const std::filesystem::path& path, std::uint64_t limit);

}  // namespace kry::render
