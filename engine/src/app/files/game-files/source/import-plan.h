// Import plan: which files of a source go into the game folder, and under which names.
//
// The game doesn't tell capital letters from small ones, so the game folder must never hold two names that differ
// only in them: each folder gets one spelling, and of such files the first is copied.
#pragma once

#include "app/files/game-files/source/installed-summary.h"

namespace zq::app::game_files {

enum class ImportMode : u8 {
  replace,  // the copy becomes the game folder
  add,
  mod,  // as `add`, of a source that is one mod
  remove
};

struct PlannedFile {
  std::string source;  // its name as listed
  std::string target;  // below the staging folder and the game folder
  u64 bytes = 0;
  bool size_known = true;
  i64 modified = 0;
  bool online_only = false;
  Part part = Part::other;
  std::optional<std::size_t> mod_index{};  // in the plan's mods
};

struct LeftOutFile {
  std::string name;
  u64 bytes = 0;
  LeftOutReason reason = LeftOutReason::other;
  std::string other{};  // the name that it clashes with
};

// What the player wants of a plan.
struct Switches {
  std::array<bool, part_count> parts{true, true, true, true, true, true, true, true, true, true};
  std::vector<bool> mods{};  // missing ones are on

  bool mod_on(std::size_t index) const { return index >= mods.size() || mods[index]; }
  bool operator==(const Switches&) const = default;
};
bool switched_on(const PlannedFile& file, const Switches& switches);

struct ImportPlan {
  SourceKind kind = SourceKind::game_folder;
  std::filesystem::path source;  // the folder, or the demo's installer
  std::string source_name;       // for the player
  bool move_files = false;       // its files need not stay where they are
  bool move_source = false;      // the folder itself becomes the game folder
  std::vector<PlannedFile> files;
  std::vector<LeftOutFile> left_out;
  std::vector<ModFound> mods;
  PartSummaries parts;
  std::vector<std::string> notes;              // on each clash of names
  std::vector<std::string> already_installed;  // as the game folder spells them
  u64 bytes = 0, online_bytes = 0;
  bool size_unknown = false;  // of some file
  bool archives_at_top = false;
  bool demo = false;
};

// `installed`: null unless the files are added to it. Reads nothing but the profiles of mods.
ImportPlan plan_import(SourceKind kind, const std::filesystem::path& source, std::string name,
                       std::vector<SourceEntry> entries, const InstalledSummary* installed);
ImportMode import_mode_of(const ImportPlan& plan);
std::filesystem::path source_path_of(const ImportPlan& plan, const PlannedFile& file);

}  // namespace zq::app::game_files
