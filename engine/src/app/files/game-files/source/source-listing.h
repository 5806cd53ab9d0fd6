// Source listing: all that a folder holds, as a flat list. Links are listed, but never followed.
#pragma once

#include <atomic>
#include <filesystem>
#include <span>

#include "app/files/game-files/hooks.h"

namespace zq::app {

struct SourceEntry {
  std::string name{};  // below the listed folder, with "/"
  u64 size = 0;
  bool size_known = true;
  i64 modified = 0;  // seconds since 1970
  bool folder = false, link = false;
  bool online_only = false;  // it is downloaded when it is read

  bool is_file() const { return !folder && !link; }
};

namespace game_files {

inline constexpr u32 any_depth = 0xFFFF'FFFF;

struct ListingWatch {
  const std::atomic<bool>* cancel = nullptr;
  std::function<void(u32 files, u64 bytes)> progress{};  // after each file
};

struct Listing {
  std::vector<SourceEntry> entries;  // in the system's order; up to the failure, if there was one
  bool complete = false;
  std::string error;  // empty after a cancel
};

// Depth 0: only the folder's own entries.
Listing list_source(const GameFilesHooks& hooks, const std::filesystem::path& folder, u32 depth_limit,
                    const ListingWatch& watch = {});

// Fills in what the file system knows. False, without an error, for what is neither file, folder nor link.
bool describe_entry(const std::filesystem::directory_entry& found, SourceEntry& entry, std::error_code& error);

bool holds_archives_at_top(std::span<const SourceEntry> entries);
u64 folder_bytes(const std::filesystem::path& folder);  // of all files below it that can be reached without links

}  // namespace game_files
}  // namespace zq::app
