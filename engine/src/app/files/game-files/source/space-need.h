// Space need: whether there is room for what a plan has still to copy.
#pragma once

#include "app/files/game-files/source/import-plan.h"

namespace zq::app::game_files {

inline constexpr u64 space_margin = 200'000'000;  // bytes that an import leaves free

struct SpaceNeed {
  u64 copy_bytes = 0;    // without what an earlier copy has staged
  u64 needed_bytes = 0;  // with the margin
  std::optional<u64> free_bytes;
  bool enough = true;             // also when nobody knows
  std::vector<Part> short_parts;  // without any one of them it would be enough; the largest first
};
SpaceNeed space_need(const GameFilesHooks& hooks, const ImportPaths& paths, const ImportPlan& plan,
                     const Switches& switches);

// The file is staged completely, and its source hasn't changed since.
bool staged_matches(const std::filesystem::path& staged, const PlannedFile& file);

// At the nearest folder on the way up that exists.
std::optional<u64> free_space_at(const GameFilesHooks& hooks, std::filesystem::path path);

}  // namespace zq::app::game_files
