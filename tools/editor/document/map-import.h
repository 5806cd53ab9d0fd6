// Map import: the files that a document is made from. Only regular files are read, and those whole.
#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "formats/tnt.h"

namespace kry::editor {

std::vector<std::uint8_t> read(const std::filesystem::path& path, std::uintmax_t limit);
std::string read_text(const std::filesystem::path& path);

zq::formats::tnt::Map parse_terrain(std::span<const std::uint8_t> bytes);  // throws the reader's text

}  // namespace kry::editor
