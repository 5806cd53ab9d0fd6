/*
 * Moves the chooser's built-in browser from folder to folder and tries folders as the game's own.
 * browse_to tidies the path, refills places and entries, judges the folder and lays out to find
 * the first focus; pick either finishes the screen with a playable directory or shows why it
 * can't. Labels go to the model and paths to place_paths_ and entry_paths_ in step, because act
 * finds the path by the row's index.
 */
#include "app/files/game-folder/chooser/folder-browsing.h"

#include <algorithm>
#include <utility>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/game-parts.h"
#include "app/files/game-folder/chooser/chooser-state.h"
#include "app/files/game-folder/game-folder-search.h"
#include "base/ascii.h"
#include "platform/storage/what-is-there.h"
#include "ui/game-files/texts.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::is_folder;
using ui::folder_chooser::TargetKind;
using ui::game_files::tr;

// Limits on the work for one folder: names looked at, folders listed, and listed folders searched
// for game archives.
constexpr std::size_t most_entries = 8192, most_folders = 1000, most_searched = 256;

fs::path plain(const fs::path& path) {
  std::error_code error;
  const fs::path absolute = fs::absolute(path, error);
  if (error) return path;
  // A trailing separator leaves an empty file name: "/games/brunmark/" becomes "/games/brunmark"
  // here. Otherwise parent_path() would merely drop the separator and going up would stay in the
  // same folder. A root such as "/" has no relative part and is kept whole.
  const fs::path normal = absolute.lexically_normal();
  return normal.has_filename() || !normal.has_relative_path() ? normal : normal.parent_path();
}

// Folders that the player can see, by name. Names that begin with a full stop are hidden ones.
std::vector<std::pair<std::string, fs::path>> visible_folders(const fs::path& folder) {
  std::vector<std::pair<std::string, fs::path>> found;
  std::error_code error;
  std::size_t looked_at = 0;
  // An error ends the listing quietly with what was found so far, so a folder that can't be read
  // shows as empty. Files and hidden names count towards most_entries too.
  for (fs::directory_iterator entry{folder, fs::directory_options::skip_permission_denied, error}, end;
       !error && entry != end && looked_at < most_entries && found.size() < most_folders;
       entry.increment(error), ++looked_at) {
    std::string name = path_to_utf8(entry->path().filename());
    if (!name.empty() && name[0] != '.' && is_folder(entry->path())) found.emplace_back(std::move(name), entry->path());
  }
  // Sorts without regard to case, and by exact bytes where only case differs, so the order is
  // fixed: "apps", "Games", "games".
  std::sort(found.begin(), found.end(), [](const auto& a, const auto& b) {
    const std::string first = base::lower(a.first), second = base::lower(b.first);
    return first != second ? first < second : a.first < b.first;
  });
  return found;
}

}  // namespace

std::string verdict_of(const GameDirectory& directory) {
  return ui::game_files::ready_text(game_files::parts_of(directory.archives),
                                    directory.demo.outcome == DemoSetup::Outcome::ready);
}

void ChooserScreen::browse_to(const fs::path& target) {
  current_folder_ = plain(target);
  // Only the step from the start list into the browser keeps the notice. Later moves would
  // overwrite it with the browser's own.
  if (!std::exchange(model.browsing, true)) kept_notice_ = model.notice;
  model.notice.clear();
  model.folder = path_to_utf8(current_folder_);
  // A root has no relative part, so it offers no way up, while "/home" still leads to "/".
  model.has_parent = current_folder_.has_relative_path() && current_folder_.parent_path() != current_folder_;
  fill_places();
  fill_entries();
  judge_folder();

  ui.pressed = -1;
  ui.scroll = 0;
  // focus_order describes the former folder until this runs. The focus then goes to the first
  // subfolder, or to the first target when there is none.
  lay_out_now();
  const auto entry = std::ranges::find(layout.focus_order, TargetKind::entry, &ui::folder_chooser::Target::kind);
  ui.focus = entry == layout.focus_order.end() ? 0 : static_cast<i32>(entry - layout.focus_order.begin());
  change();
}

void ChooserScreen::fill_places() {
  model.places.clear();
  place_paths_.clear();
  const auto add = [this](std::string label, const fs::path& folder) {
    model.places.push_back(std::move(label));
    place_paths_.push_back(folder);
  };
  if (!home_.empty() && is_folder(home_)) {
    add(tr("HOME"), home_);
    if (is_folder(home_ / "Downloads")) add(tr("DOWNLOADS"), home_ / "Downloads");
  }
  for (const fs::path& drive : platform::game_installs::drive_folders()) {
    // A drive at "/media/card" is labelled "card". One without a file name, such as a root, shows
    // its whole path.
    add(path_to_utf8(drive.has_filename() ? drive.filename() : drive), drive);
  }
}

void ChooserScreen::fill_entries() {
  model.entries.clear();
  entry_paths_.clear();
  for (auto& [name, path] : visible_folders(current_folder_)) {
    // Rows past the first 256 carry no mark of a game archive, but they can still be opened and
    // judged.
    const bool searched = model.entries.size() < most_searched;
    model.entries.push_back({std::move(name), searched && platform::game_installs::holds_game_archive(path)});
    entry_paths_.push_back(std::move(path));
  }
}

void ChooserScreen::judge_folder() {
  // On failure the verdict is the problem that take_chosen_folder wrote; on success the words of
  // verdict_of replace it.
  const auto directory = take_chosen_folder(options_, current_folder_, model.folder_verdict);
  model.folder_playable = directory.has_value();
  if (directory) model.folder_verdict = verdict_of(*directory);
}

// Falls back from the home folder to the working directory, and to "/" when even that can't be
// told.
fs::path ChooserScreen::start_folder() const {
  if (!home_.empty() && is_folder(home_)) return home_;
  std::error_code error;
  const fs::path current = fs::current_path(error);
  return error ? fs::path{"/"} : current;
}

void ChooserScreen::pick(const fs::path& folder, std::optional<u16> install_row) {
  std::string problem;
  if (auto directory = take_chosen_folder(options_, folder, problem)) return finish(std::move(directory));
  model.notice = tr("This folder cannot be played:") + "\n" + path_to_utf8(folder) + "\n" + problem;
  // A failed install keeps its row but can't be used any more, and its notice is kept for the
  // return to the start list.
  if (install_row && *install_row < model.installs.size()) {
    model.installs[*install_row].usable = false;
    model.installs[*install_row].detail = problem;
    kept_notice_ = model.notice;
  }
  // The folder may have changed since judge_folder passed it, so the browser's verdict is brought
  // up to date. problem is moved only here, after its last other use.
  if (model.browsing) {
    model.folder_playable = false;
    model.folder_verdict = std::move(problem);
  }
  change();
}

}  // namespace zq::app
