// Atomic write: a file that is replaced completely or not at all.
#pragma once

#include <cstddef>
#include <filesystem>

namespace zq::platform {

// True when the file now holds exactly these bytes. Otherwise it is as it was: there is no moment, not
// even in a crash, at which it holds a part. Folders and links are refused. `data` may be null for 0 bytes.
bool write_file_atomically(const std::filesystem::path& path, const void* data, std::size_t size);

}  // namespace zq::platform
