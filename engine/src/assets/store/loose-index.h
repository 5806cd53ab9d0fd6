// Loose index: remembers what the folders of a game hold, so that not every look-up has to list them again.
#pragma once

#include <atomic>
#include <filesystem>
#include <string>
#include <string_view>
#include <unordered_map>

#include "assets/store/asset-store.h"
#include "base/threads.h"

namespace zq {

struct AssetStore::LooseIndex {
  struct Child {
    std::vector<std::filesystem::path> files, folders;  // several differ only in their case
    bool link = false;                                  // one of them is
  };
  struct Folder {
    u64 entries = 0;
    std::unordered_map<std::string, Child> children;  // by normalized name
  };

  explicit LooseIndex(u64 limit) : entry_limit{limit} {}

  // What folders of one name hold together. Null when none is a folder, and when the index has just switched itself
  // off. `mutex` is held.
  const Folder* listing(const std::string& key, std::span<const std::filesystem::path> host_folders);
  void reset();

  base::threads::Mutex mutex;
  u64 entry_limit;  // of all folders together; more switch the index off until it is reset
  u64 entries_held = 0;
  std::atomic<bool> enabled = true;
  std::unordered_map<std::string, Folder> folders;  // by root number, "|" and normalized path
};

}  // namespace zq
