/*
 * Changes a mod's folder by a few renames while the Mods folder is held. A run first checks that
 * the folder still is what was expected and that no earlier change's folder is in the way, then
 * carries out the one change asked for. Until the wanted files are in place, a failed rename
 * refuses the change and earlier renames are put back where possible. After that the change counts
 * as done, and later trouble only becomes notes and a folder named in the result. Folders to be
 * deleted are just renamed and listed for the caller.
 */
#include "app/files/mod-packages/folder-change.h"

#include "app/core/options/names.h"
#include "app/core/text/text-paths.h"
#include "app/files/mod-packages/mods-folder.h"
#include "platform/storage/files.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

// Lives for one run only: its moves refer to the caller's options, and the run empties its lists
// into the result.
struct ChangeRun {
  Change change;
  FolderMoves moves;
  ChangeResult result{};
  std::string detail{};  // of a refusal

  fs::path installed() const { return moves.installed(); }

  bool refuse(Refusal refusal, std::string text) {
    result.refusal = refusal;
    detail = std::move(text);
    return false;
  }
  bool refuse_move(std::string_view what, std::error_code error) {
    return refuse(refusal_to_write(error), std::string{what} + ": " + error.message());
  }
  // Puts a folder back; when even that fails, the player is told where it is.
  void put_back(const fs::path& from, const fs::path& to) {
    const std::error_code error = moves.move(from, to);
    if (!error) return;
    moves.note("cannot put " + path_to_utf8(from) + " back", error);
    result.left = from;
  }
  // Names where the folder really is afterwards, which is its old place when the renaming fails as
  // well.
  void keep_elsewhere(std::string_view what, std::error_code error, const fs::path& folder) {
    moves.note(what, error);
    result.left = moves.keep_visible(folder);
  }

  // Checked before the first rename, because moves never replace anything: a leftover under one of
  // these names would stop the change halfway.
  bool nothing_in_the_way() {
    for (const std::string_view prefix : {old_prefix, replaced_prefix, restore_prefix}) {
      if (const fs::path folder = moves.role(prefix); is_there(folder)) {
        return refuse(Refusal::not_put_in_place, "an earlier change's folder is in the way: " + path_to_utf8(folder));
      }
    }
    return true;
  }

  // Moves the version there aside and the new files in.
  bool replace(const fs::path& aside) {
    if (const auto error = moves.move(installed(), aside)) {
      return refuse_move("cannot move the version installed aside", error);
    }
    // Between the two renames no version is in place, so when this one fails the old version goes
    // back at once.
    if (const auto error = moves.move(moves.role(staging_prefix), installed())) {
      put_back(aside, installed());
      return refuse_move("cannot put the new files in place", error);
    }
    return result.done = true;
  }

  bool install() {
    if (const auto error = moves.move(moves.role(staging_prefix), installed())) {
      return refuse_move("cannot put the files in place", error);
    }
    return result.done = true;
  }

  void keep_version(const fs::path& folder, std::string_view trouble) {
    if (const auto error = moves.move(folder, moves.backup())) {
      keep_elsewhere(trouble, error, folder);
    } else {
      result.kept = true;
    }
  }

  bool update() {
    // When 3 is installed over 2, which keeps 1: 2 moves aside with 1 inside it, 3 goes in, 1 is
    // set aside for deletion, and 2 becomes what 3 keeps.
    const fs::path old = moves.role(old_prefix);
    if (!replace(old)) return false;
    // The earlier version has to leave first, or kept versions would nest. If it can't, the whole
    // replaced folder gets a visible name and the change is still done, with nothing kept.
    if (const auto kept = kept_folder(old); kept && !moves.discard(*kept, "cannot drop the earlier kept version")) {
      result.left = moves.keep_visible(old);
      return true;
    }
    keep_version(old, "cannot keep the replaced version");
    return true;
  }

  bool reinstall() {
    const fs::path replaced = moves.role(replaced_prefix);
    if (!replace(replaced)) return false;
    // The kept version lies inside the replaced folder, so it must be moved out before that folder
    // is discarded. When that fails, the replaced folder is kept visible instead of being
    // discarded, for the kept version is still in it.
    if (const auto kept = kept_folder(replaced)) {
      if (const auto error = moves.move(*kept, moves.backup())) {
        keep_elsewhere("cannot keep the earlier version", error, replaced);
        return true;
      }
      result.kept = true;
    }
    moves.discard(replaced);
    return true;
  }

  bool roll_back() {
    const auto kept = kept_folder(installed());
    if (!kept) return refuse(Refusal::folder_changed, "the folder keeps no earlier version");
    if (!is_real_folder(*kept)) return refuse(Refusal::folder_changed, "the kept version is a link");
    // When 2 is installed and keeps 1: 1 moves out of the folder, 2 moves aside, 1 takes its
    // place, and 2 becomes what 1 keeps. The kept one goes first, since otherwise it would move
    // aside along with the folder around it.
    const fs::path restore = moves.role(restore_prefix), old = moves.role(old_prefix);
    if (const auto error = moves.move(*kept, restore)) {
      return refuse_move("cannot move the kept version aside", error);
    }
    if (const auto error = moves.move(installed(), old)) {
      put_back(restore, *kept);
      return refuse_move("cannot move the version installed aside", error);
    }
    if (const auto error = moves.move(restore, installed())) {
      put_back(old, installed());
      // The kept version can only go back inside once the installed one is in place again. If that
      // failed, the result already names the installed version's folder, and the kept one stays
      // under its restore name.
      if (result.left.empty()) put_back(restore, moves.backup());
      return refuse_move("cannot bring the kept version back", error);
    }
    result.done = true;
    keep_version(old, "cannot keep the version rolled back from");
    return true;
  }

  bool carry_out() {
    switch (change) {
      case Change::install:
        return install();
      case Change::update:
        return update();
      case Change::reinstall:
        return reinstall();
      case Change::roll_back:
        return roll_back();
    }
    return false;
  }

  ChangeResult run(const InstalledMod& expected) {
    const bool as_planned = read_installed_mod(installed()).same(expected);
    if (!as_planned) refuse(Refusal::folder_changed, "the folder changed since the install was planned");
    const bool done = as_planned && nothing_in_the_way() && carry_out();
    // A refused change gives up its unpacked files. A roll-back unpacked none, so it leaves a
    // staging folder alone.
    if (!done && change != Change::roll_back) moves.discard(moves.role(staging_prefix));
    // The reason for the refusal comes first, so that the joined text begins with it and notes of
    // failed repairs follow.
    if (!detail.empty()) moves.notes.insert(moves.notes.begin(), std::move(detail));
    result.text = joined_notes(moves.notes);
    const std::string place = path_to_utf8(installed()) + ": ";
    if (done) {
      for (const std::string& note : moves.notes) log_line(place + note);
      platform::flush_names(moves.mods_folder);
    } else {
      log_line(place + result.text);
    }
    // Taken last, because discarding the staging folder above may still add to the list.
    result.discards = std::move(moves.discards);
    return std::move(result);
  }
};

}  // namespace

Problem ChangeResult::problem() const {
  Problem problem{.kind = refusal, .detail = text};
  if (!left.empty()) problem.lines = {path_to_utf8(left)};
  return problem;
}

ChangeResult commit_change(const fs::path& mods_folder, const std::string& name, Change change,
                           const InstalledMod& expected, const MoveOptions& options) {
  std::error_code error;
  const ModsFolderHold hold = hold_mods_folder(mods_folder, error);
  // A failure to lock is told apart from a hold that another copy has, so the error is looked at
  // first.
  if (error) return {.refusal = refusal_to_write(error), .text = "cannot lock the Mods folder: " + error.message()};
  if (!hold) {
    return {.refusal = Refusal::folder_busy, .text = "another copy of the game holds the Mods folder"};
  }
  return ChangeRun{change, {options, mods_folder, name}}.run(expected);
}

}  // namespace zq::app::mod_install
