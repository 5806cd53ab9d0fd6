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
    std::filesystem::path host_path;
    bool file = false;
    bool directory = false;
    bool link = false;
    bool ambiguous = false;  // several entries differ only in their case; this is the first
  };
  struct Folder {
    u64 entries = 0;
    std::unordered_map<std::string, Child> children;  // by normalized name
  };

  explicit LooseIndex(u64 limit) : entry_limit{limit} {}

  // Null when it is no folder, and when the index has just switched itself off. `mutex` is held.
  const Folder* listing(const std::string& key, const std::filesystem::path& host_folder);
  void reset();

  base::threads::Mutex mutex;
  u64 entry_limit;  // of all folders together; more switch the index off until it is reset
  u64 entries_held = 0;
  std::atomic<bool> enabled = true;
  std::unordered_map<std::string, Folder> folders;  // by root number, "|" and normalized path
};

}  // namespace zq
