// Changes of the mod that is being played: made after its run has ended, and told in the next one.
//
// Kept for the whole process. Used by the thread of the program's start and of the game.
#pragma once

#include "app/files/mod-packages/folder-change.h"
#include "app/files/mod-packages/mods-folder.h"

namespace zq::app::mod_install {

struct PendingChange {
  std::filesystem::path mods_folder;
  std::string name;  // of the mod's folder
  Change change = Change::install;
  Incoming incoming;
  InstalledMod installed;    // when it was planned
  std::string shown_name{};  // of the package; a roll back has none
  ModsFolderHold hold{};     // no other copy changes the folder until then
};
void set_pending_change(PendingChange change);
void drop_pending_change();
bool pending_change_waiting();

struct ChangeOutcome {
  PendingChange change;
  ChangeResult result;
};
void finish_pending_change(const MoveOptions& options);  // between two runs
std::optional<ChangeOutcome> take_change_outcome();

// Folders that are still to be deleted.
void keep_discards(std::vector<std::filesystem::path> folders);
std::vector<std::filesystem::path> take_discards();

}  // namespace zq::app::mod_install
