/*
 * Deletes queued folders bit by bit: each step takes the hold on the Mods folder and removes
 * entries until its time or count runs out. A stack of folders keeps the place between steps, so
 * the next one goes on at the same depth. What can't be deleted is remembered and passed over, so
 * the queue empties even then.
 */
#include "app/files/mod-packages/discarder.h"

#include <algorithm>
#include <chrono>

#include "app/core/options/names.h"
#include "app/core/text/text-paths.h"
#include "app/files/mod-packages/mods-folder.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

constexpr std::chrono::milliseconds longest_removal{4};
constexpr int most_removals = 64;

bool contains(const std::vector<fs::path>& list, const fs::path& path) {
  return std::find(list.begin(), list.end(), path) != list.end();
}

}  // namespace

void Discarder::add(std::span<const fs::path> folders) {
  for (const fs::path& folder : folders) {
    if (!contains(pending_, folder)) pending_.push_back(folder);
  }
}

std::error_code Discarder::remove(const fs::path& entry) {
  std::error_code error;
  // An entry that is gone counts as removed, whoever deleted it.
  if (fs::remove(entry, error) || !is_there(entry)) return {};
  undeletable_.push_back(entry);
  log_line("cannot delete " + path_to_utf8(entry) + ": " + error.message());
  return error;
}

// What was copied from a medium that can't be written to is often read-only itself.
void Discarder::enter(const fs::path& folder) {
  std::error_code not_ours;
  if (is_real_folder(folder)) fs::permissions(folder, fs::perms::owner_write, fs::perm_options::add, not_ours);
  stack_.push_back(folder);
}

// The deepest folder that was reached loses one entry, or goes itself.
void Discarder::remove_next() {
  if (stack_.empty()) enter(pending_.front());
  const fs::path folder = stack_.back();
  if (is_real_folder(folder)) {
    std::error_code error;
    // The listing starts afresh on each call, since a call removes one entry or goes one folder
    // down. Entries that failed before must be skipped here, or the same one would be tried
    // forever.
    for (fs::directory_iterator entry{folder, error}; !error && entry != fs::directory_iterator{};
         entry.increment(error)) {
      if (contains(undeletable_, entry->path())) continue;
      if (is_real_folder(entry->path())) {
        enter(entry->path());
      } else if (remove(entry->path()) == std::errc::permission_denied) {
        break;  // nor can the others be deleted
      }
      return;
    }
  }
  // With undeletable entries inside, this fails too and the folder joins that list, so its parent
  // passes over it.
  remove(folder);
  stack_.pop_back();
  if (stack_.empty()) pending_.erase(pending_.begin());
}

void Discarder::step() {
  if (!busy()) return;
  std::error_code error;
  const ModsFolderHold hold = hold_mods_folder(pending_.front().parent_path(), error);
  // Without the hold nothing is lost: the queue stays and a later step tries again.
  if (!hold) return;
  const auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < most_removals && busy() && std::chrono::steady_clock::now() - start < longest_removal; ++i) {
    remove_next();
  }
}

}  // namespace zq::app::mod_install
