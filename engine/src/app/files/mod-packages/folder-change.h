// Folder change: puts an unpacked mod in its place, or brings the version back that was kept.
#pragma once

#include "app/files/mod-packages/folder-moves.h"
#include "app/files/mod-packages/installed-mod.h"
#include "app/files/mod-packages/refusal.h"

namespace zq::app::mod_install {

enum class Change : u8 {
  install,
  update,     // the version there is kept, and what it had kept is dropped
  reinstall,  // the version there is dropped, and what it had kept stays
  roll_back   // the version there and the one that it keeps change places
};

struct ChangeResult {
  bool done = false;
  bool kept = false;             // a version can be brought back now
  std::filesystem::path left{};  // where files of the player are that should be elsewhere
  Refusal refusal = Refusal::none;
  std::string text{};  // for the log
  std::vector<std::filesystem::path> discards{};

  Problem problem() const;  // of a refusal
};

// Nothing happens when the folder holds something else than `expected`.
ChangeResult commit_change(const std::filesystem::path& mods_folder, const std::string& name, Change change,
                           const InstalledMod& expected, const MoveOptions& options);

// Changes that a crash or a quit cut short are finished, or undone where the new files weren't in place yet.
struct Recovery {
  std::vector<std::string> notes;
  std::vector<std::filesystem::path> discards;
  bool held_elsewhere = false;  // by another running copy; nothing was done
};
Recovery recover_changes(const std::filesystem::path& mods_folder, const MoveOptions& options);

}  // namespace zq::app::mod_install
