// Script files: what the director's runs read and write in one piece. Faults throw std::runtime_error.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

// By the extension. `use` begins the refusal of one that is neither a script's nor a bundle's.
bool names_bundle(const std::filesystem::path& path, const std::string& use);

std::vector<u8> read_bounded(const std::filesystem::path& path, u64 limit, const std::string& what);
void write_whole_file(const std::filesystem::path& path, std::span<const u8> bytes);  // or leaves it as it was

}  // namespace zq::app
