// Installed summary: what the game folder holds, part by part.
#pragma once

#include <array>

#include "app/files/game-files/game-parts.h"
#include "app/files/game-files/source/found-mods.h"
#include "app/files/game-files/staging/import-paths.h"

namespace zq::app::game_files {

struct PartSummary {
  u32 files = 0;
  u64 bytes = 0;
  bool sizes_known = true;
  std::vector<std::string> names;  // of the first few files
  u32 tracks = 0;                  // of music

  bool present() const { return files != 0; }
};
using PartSummaries = std::array<PartSummary, part_count>;
void add_to_part(PartSummaries& parts, Part part, const SourceEntry& file);

struct InstalledSummary {
  bool present = false;  // there is a game folder
  PartSummaries parts;
  std::vector<ModFound> mods;
  u64 bytes = 0;
  bool demo_only = false;
  u64 demo_bytes = 0;          // of the demo's unpacked data
  bool demo_leftover = false;  // which the full game doesn't need
  u64 old_bytes = 0;
  std::vector<std::filesystem::path> old_folders;  // game folders that were replaced
  std::vector<SourceEntry> entries;
};

// What can't be read isn't counted.
InstalledSummary summarize_installed(const GameFilesHooks& hooks, const ImportPaths& paths);

// The files of a part in the game folder, sorted. For mods, `mod` may name one: by its folder there, in small letters,
// or else by the name that its profile asks for.
std::vector<std::string> part_files(const GameFilesHooks& hooks, const ImportPaths& paths, Part part,
                                    std::string_view mod = {});

}  // namespace zq::app::game_files
