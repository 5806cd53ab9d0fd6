// Finishes changes of the Mods folder that were cut short.
#include <map>

#include "app/core/options/names.h"
#include "app/core/text/text-paths.h"
#include "app/files/mod-packages/folder-change.h"
#include "app/files/mod-packages/mods-folder.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

// The folders that were found for one mod.
struct Left {
  // One flag for each prefix that find_left looks for. Several can be set at once, when a change
  // stopped between two moves.
  bool staging = false, old = false, replaced = false, restore = false;
};

// Brings the folders of one mod at a time back to a settled state. Set moves.name before each mod,
// because the paths follow from it; notes and discards pile up over all of them.
struct Settling {
  FolderMoves moves;

  bool move(const fs::path& from, const fs::path& to) {
    if (const auto error = moves.move(from, to)) {
      moves.note("cannot move " + path_to_utf8(from) + " to " + path_to_utf8(to), error);
      return false;
    }
    moves.notes.push_back("moved " + path_to_utf8(from) + " to " + path_to_utf8(to));
    return true;
  }
  // Only a folder that was really moved is listed for deletion. After a failed move it keeps its
  // name, so a later recovery can find it again.
  void move_aside(const fs::path& folder) {
    fs::path free = moves.free_discard();
    if (move(folder, free)) moves.discards.push_back(std::move(free));
  }
  bool installed() const { return is_there(moves.installed()); }
  bool keeps_a_version() const { return kept_folder(moves.installed()).has_value(); }
  // Makes the folder the mod's kept version, but only if the mod has none yet. Otherwise, or if
  // the move fails, keep_visible gets it.
  void keep(const fs::path& folder) {
    if (keeps_a_version() || !move(folder, moves.backup())) moves.keep_visible(folder);
  }

  // Without an installed mod the replaced folder goes back whole. Otherwise it is set aside, but
  // first its kept version is rescued if the installed mod has none. If that rescue fails the
  // folder must not be discarded, as the kept version is still in it.
  void settle_replaced(const fs::path& replaced) {
    if (!installed()) {
      move(replaced, moves.installed());
      return;
    }
    const auto kept = keeps_a_version() ? std::nullopt : kept_folder(replaced);
    if (kept && !move(*kept, moves.backup())) {
      moves.keep_visible(replaced);
    } else {
      move_aside(replaced);
    }
  }
  void settle_old(const fs::path& old) {
    if (!installed()) {
      move(old, moves.installed());
      return;
    }
    // The old folder is about to become the kept version itself, so the one inside it goes first.
    if (const auto kept = kept_folder(old)) move_aside(*kept);
    keep(old);
  }
  void settle_restore(const fs::path& restore) {
    if (installed()) {
      keep(restore);
    } else {
      move(restore, moves.installed());
    }
  }

  // The order decides who fills an empty place: the first folder moved in makes installed() true
  // for the next. With replaced and restore left and nothing installed, replaced becomes the mod
  // and restore its kept version. Staging is never installed, since its files may be incomplete.
  void settle(const Left& left) {
    if (left.replaced) settle_replaced(moves.role(replaced_prefix));
    if (left.old) settle_old(moves.role(old_prefix));
    if (left.restore) settle_restore(moves.role(restore_prefix));
    if (left.staging) move_aside(moves.role(staging_prefix));
  }
};

// Groups the leftovers by mod name, which is what follows the prefix; a bare prefix is skipped.
// The scan ends before anything is moved, so the moves can't disturb it.
std::map<std::string, Left> find_left(const fs::path& mods_folder, std::vector<fs::path>& discards) {
  static constexpr std::pair<std::string_view, bool Left::*> roles[] = {{staging_prefix, &Left::staging},
                                                                        {old_prefix, &Left::old},
                                                                        {replaced_prefix, &Left::replaced},
                                                                        {restore_prefix, &Left::restore}};
  std::map<std::string, Left> mods;
  std::error_code error;
  for (fs::directory_iterator entry{mods_folder, error}; !error && entry != fs::directory_iterator{};
       entry.increment(error)) {
    const std::string name = path_to_utf8(entry->path().filename());
    if (name.starts_with(discard_prefix)) discards.push_back(entry->path());
    for (const auto& [prefix, found] : roles) {
      if (name.size() > prefix.size() && name.starts_with(prefix) && is_real_folder(entry->path())) {
        mods[name.substr(prefix.size())].*found = true;
      }
    }
  }
  return mods;
}

}  // namespace

Recovery recover_changes(const fs::path& mods_folder, const MoveOptions& options) {
  Recovery recovery;
  std::error_code error;
  if (!fs::is_directory(mods_folder, error)) return recovery;
  const ModsFolderHold hold = hold_mods_folder(mods_folder, error);
  if (!hold) {
    // No hold and no error means that another copy has the folder.
    recovery.held_elsewhere = !error;
    recovery.notes = {error
                          ? path_to_utf8(mods_folder) + " cannot be written, so nothing is settled: " + error.message()
                          : "another copy of the game holds " + path_to_utf8(mods_folder) + "; nothing is settled"};
    return recovery;
  }
  Settling settling{{options, mods_folder}};
  for (const auto& [name, left] : find_left(mods_folder, recovery.discards)) {
    settling.moves.name = name;
    settling.settle(left);
  }
  FolderMoves& moves = settling.moves;
  recovery.discards.insert(recovery.discards.end(), moves.discards.begin(), moves.discards.end());
  recovery.notes = std::move(moves.notes);
  for (const std::string& note : recovery.notes) log_line(note);
  return recovery;
}

}  // namespace zq::app::mod_install
