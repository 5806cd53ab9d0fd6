// Demo release: what tells the installer of the game's 1997 demo from all other programs.
#pragma once

#include <string_view>

#include "assets/pe-resources.h"
#include "base/sha256.h"

namespace zq {

struct DemoRelease {
  u64 installer_size = 0;
  base::sha256::Digest installer_sha256{};
  formats::pe::ResourceKey resource;  // holds the archive
  u64 archive_size = 0;
  base::sha256::Digest archive_sha256{};
  std::string_view folder_name;  // below the program's data folder
  std::string_view archive_name;
};

const DemoRelease& demo_1997();

// Without its digest no file can pass for the installer, and nobody is offered to look for one.
inline bool known(const DemoRelease& release) { return release.installer_sha256 != base::sha256::Digest{}; }

}  // namespace zq
