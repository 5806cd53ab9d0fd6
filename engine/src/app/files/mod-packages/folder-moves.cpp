/*
 * Does the single renames that a change of a mod's folder is made of, and keeps the notes and the
 * folders to be deleted that they leave behind. Names are built from the mod's name and a prefix
 * for the folder's role. Every rename goes through one method, which waits and tries again while a
 * folder is busy.
 */
#include "app/files/mod-packages/folder-moves.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "app/files/mod-packages/mods-folder.h"
#include "platform/processes/threads.h"
#include "platform/storage/files.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

constexpr int most_visible_names = 99;

bool may_pass(std::error_code error) {
  return error == std::errc::device_or_resource_busy || error == std::errc::text_file_busy;
}

}  // namespace

fs::path FolderMoves::installed() const { return mods_folder / path_from_utf8(name); }
fs::path FolderMoves::role(std::string_view prefix) const {
  return mods_folder / path_from_utf8(std::string{prefix} + name);
}
// Lies inside the mod's folder, so it moves along whenever that is renamed.
fs::path FolderMoves::backup() const { return installed() / kept_folder_name; }

std::error_code FolderMoves::move(const fs::path& from, const fs::path& to) {
  u32 waited = 0, wait = options.first_wait;
  for (;;) {
    const std::error_code error = options.rename ? options.rename(from, to) : platform::rename_exclusively(from, to);
    // Only a busy folder is waited for; other errors are answered at once. By default the waits
    // are 100, 200, 400 and 800 ms, then 1000 each, with the last cut to 500 so that they add up
    // to 10,000. A first wait of 0 means a single try, as the sum would never grow.
    if (!error || !may_pass(error) || waited >= options.longest_wait || wait == 0) return error;
    wait = std::min(wait, options.longest_wait - waited);
    if (options.sleep) {
      options.sleep(wait);
    } else {
      platform::sleep_ms(wait);
    }
    waited += wait;
    wait = std::min(2 * wait, 10 * options.first_wait);
  }
}

fs::path FolderMoves::free_discard() const {
  for (u32 number = 1;; ++number) {
    fs::path free = role(discard_prefix);
    free += "-" + std::to_string(number);
    if (!is_there(free)) return free;
  }
}

bool FolderMoves::discard(const fs::path& folder, std::string_view trouble) {
  if (!is_there(folder)) return true;
  fs::path free = free_discard();
  // On failure the folder stays where it was and isn't listed, so nothing still in use gets
  // deleted later.
  if (const std::error_code error = move(folder, free)) {
    note(trouble.empty() ? "cannot move " + path_to_utf8(folder) + " aside to be deleted" : std::string{trouble},
         error);
    return false;
  }
  discards.push_back(std::move(free));
  return true;
}

fs::path FolderMoves::keep_visible(const fs::path& folder) {
  // Names already taken are passed over, but a failed rename ends the search. Then, or with all 99
  // taken, the old place is answered, so the caller can still tell where the files are.
  for (int number = 1; number <= most_visible_names; ++number) {
    fs::path visible = installed();
    visible += number == 1 ? "-left-over" : "-left-over-" + std::to_string(number);
    if (is_there(visible)) continue;
    if (const std::error_code error = move(folder, visible)) {
      note("cannot rename " + path_to_utf8(folder) + " to " + path_to_utf8(visible), error);
      return folder;
    }
    notes.push_back("kept " + path_to_utf8(folder) + " as " + path_to_utf8(visible));
    return visible;
  }
  return folder;
}

void FolderMoves::note(std::string_view what, std::error_code error) {
  notes.push_back(std::string{what} + ": " + error.message());
}

std::string joined_notes(const std::vector<std::string>& notes) {
  std::string text;
  for (const std::string& note : notes) text += (text.empty() ? "" : "; ") + note;
  return text;
}

}  // namespace zq::app::mod_install
