/*
 * Turns a folder into a flat list of entries, either through the app's list_folder hook or by
 * walking the file system. Both ways hand each entry to Lister::take, which counts files and
 * reports progress, so callers see no difference. The walk and folder_bytes share describe_entry,
 * which stops at a link before asking what it points to. A cancel ends as an incomplete listing
 * without an error, which is how callers tell it from a failure.
 */
#include "app/files/game-files/source/source-listing.h"

#include <algorithm>

#include "app/core/text/text-paths.h"
#include "app/files/game-files/game-parts.h"
#include "app/files/game-files/staging/import-paths.h"

namespace zq::app::game_files {
namespace {

namespace fs = std::filesystem;

struct PendingFolder {
  fs::path path;
  std::string name;  // empty for the listed folder itself
  u32 depth = 0;
};

// Holds `watch` by reference, so it must not outlive the call to list_source.
struct Lister {
  u32 depth_limit;
  const ListingWatch& watch;
  Listing listing{};
  u32 files = 0;
  u64 bytes = 0;
  std::vector<PendingFolder> pending{};

  bool cancelled() const { return watch.cancel && *watch.cancel; }

  // The hook's callback gives nothing back that could stop the hook, so entries that still arrive
  // after a cancel are dropped here.
  void take(const SourceEntry& entry) {
    if (cancelled()) return;
    listing.entries.push_back(entry);
    if (!entry.is_file()) return;
    ++files;
    if (entry.size_known) bytes += entry.size;
    if (watch.progress) watch.progress(files, bytes);
  }

  bool fail(std::string text) {
    listing.error = std::move(text);
    return false;
  }

  bool list_entries(const PendingFolder& folder) {
    std::error_code error;
    // A failed step sets `error` and ends the loop just as the last entry does, so the two are
    // told apart after it.
    for (fs::directory_iterator found{folder.path, error}, end; !error && found != end; found.increment(error)) {
      if (cancelled()) return false;
      SourceEntry entry{(folder.name.empty() ? "" : folder.name + "/") + path_to_utf8(found->path().filename())};
      if (!describe_entry(*found, entry, error)) {
        if (error) return fail(entry.name + ": " + error.message());
        continue;
      }
      // With a limit of 1, a folder at the top (depth 0) is queued with depth 1, and folders
      // inside it are listed but not entered.
      if (entry.folder && folder.depth < depth_limit) pending.push_back({found->path(), entry.name, folder.depth + 1});
      take(entry);
    }
    if (!error) return true;
    return fail((folder.name.empty() ? path_to_utf8(folder.path.filename()) : folder.name) + ": " + error.message());
  }

  // fs::status follows links, so a link chosen as the top is walked, though links below it aren't.
  bool walk(const fs::path& top) {
    std::error_code error;
    const fs::file_status status = fs::status(top, error);
    if (error) return fail(error.message());
    if (!fs::is_directory(status)) return fail("it is not a folder");
    pending.push_back({top, ""});
    while (!pending.empty()) {
      // Moved out before the pop, because list_entries adds to `pending`, and a reference into it
      // could dangle.
      const PendingFolder folder = std::move(pending.back());
      pending.pop_back();
      if (!list_entries(folder)) return false;
    }
    return true;
  }

  bool ask_device(const GameFilesHooks& hooks, const fs::path& top) {
    std::string error;
    const auto take_entry = [this](const SourceEntry& entry) { take(entry); };
    if (hooks.list_folder(path_to_utf8(top), depth_limit, take_entry, error)) return true;
    return fail(error.empty() ? "the folder could not be listed" : error);
  }
};

}  // namespace

// The test for a link must come first: the other questions follow links and would describe the
// target. Links and folders keep size 0 and no time.
bool describe_entry(const fs::directory_entry& found, SourceEntry& entry, std::error_code& error) {
  entry.link = found.is_symlink(error);
  if (error || entry.link) return !error;
  entry.folder = found.is_directory(error);
  if (error || entry.folder) return !error;
  if (!found.is_regular_file(error)) return false;
  entry.size = found.file_size(error);
  if (error) return false;
  const fs::file_time_type time = found.last_write_time(error);
  if (error) return false;
  entry.modified = seconds_since_1970(time);
  return true;
}

Listing list_source(const GameFilesHooks& hooks, const fs::path& folder, u32 depth_limit, const ListingWatch& watch) {
  Lister lister{depth_limit, watch};
  lister.listing.complete = hooks.list_folder ? lister.ask_device(hooks, folder) : lister.walk(folder);
  // A cancel wins even if the listing had just finished or failed.
  if (lister.cancelled()) {
    lister.listing.complete = false;
    lister.listing.error.clear();
  }
  return std::move(lister.listing);
}

bool holds_archives_at_top(std::span<const SourceEntry> entries) {
  return std::ranges::any_of(entries, [](const SourceEntry& entry) {
    return entry.is_file() && entry.name.find('/') == std::string::npos && is_archive_name(entry.name);
  });
}

// An entry that can't be described has its own error code, so it is left out and the sum goes on.
// If the iteration itself fails, the bytes counted so far are returned.
u64 folder_bytes(const fs::path& folder) {
  u64 bytes = 0;
  std::error_code error;
  for (fs::recursive_directory_iterator found{folder, fs::directory_options::skip_permission_denied, error}, end;
       !error && found != end; found.increment(error)) {
    SourceEntry entry;
    std::error_code unknown;
    if (describe_entry(*found, entry, unknown)) bytes += entry.size;
  }
  return bytes;
}

}  // namespace zq::app::game_files
