// Resource file: one of the game's files, loose or archived, open to be read piece by piece.
#pragma once

#include <fstream>

#include "assets/store/asset-store.h"

namespace zq {

struct ResourceFile {
  std::string name;  // as asked for
  LookupObserver observer;
  bool reported = false;  // `observer` hears of a file once

  // Loose files.
  std::ifstream stream;
  std::filesystem::path host_path;
  u32 length = 0;

  // Archived files.
  const AssetStore::Mount* mount = nullptr;
  u32 node = 0;
  u32 position = 0;
  std::vector<u8> window;  // the decoded 64 KiB around `position`, or empty
};

[[noreturn]] void fail_entry_read(const base::bytes::DecodeError& error, const AssetStore::Mount& mount, u32 node);

}  // namespace zq
