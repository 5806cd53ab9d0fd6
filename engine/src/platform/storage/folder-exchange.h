// Folder exchange: a new folder takes the place of an old one, and one of them is whole whatever happens.
#pragma once

#include <filesystem>

namespace zq::platform {

// Returns when all files and folders in it are on the disk to stay. Throws std::filesystem::filesystem_error.
void flush_tree(const std::filesystem::path& folder);

// Each gets the other's name in one step. False where the file system cannot do that; nothing has changed then.
bool exchange_names(const std::filesystem::path& a, const std::filesystem::path& b);

}  // namespace zq::platform
