// Archive file: an archive on disk as a source of bytes.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "assets/archive/archive-source.h"

namespace zq {

// Null when it can't be opened; `error` then says why.
std::unique_ptr<ArchiveSource> open_archive_file(const std::filesystem::path& path, std::string& error);

}  // namespace zq
