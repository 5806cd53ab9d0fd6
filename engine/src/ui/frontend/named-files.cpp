/*
 * Finds the player's files of one ending across several folders, and builds the path for a new
 * one. Listing goes through the saves folder first and the extra folders after it, gathers names
 * already seen, and sorts by time at the end.
 */
#include "ui/frontend/named-files.h"

#include <algorithm>
#include <set>

#include "base/ascii.h"
#include "base/text-paths.h"

namespace zq::ui::frontend {
namespace {

namespace fs = std::filesystem;

struct DatedFile {
  NamedFile file;
  fs::file_time_type time;
};

void add_files(const fs::path& folder, const std::string& ending, std::set<std::string>& seen,
               std::vector<DatedFile>& files) {
  std::error_code error;
  // Kept apart from `seen` until the folder is done; otherwise the second of "Hill.sav" and
  // "HILL.SAV" in one folder would be dropped.
  std::set<std::string> names;  // those of one folder may differ in case alone
  // A folder that can't be opened adds nothing, and an error on the way ends the loop with the
  // files found so far.
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    const fs::path& path = entry->path();
    std::error_code ignored;
    const std::string name = base::path_to_utf8(path.filename());
    if (name.starts_with('.') || !base::same_letters(base::path_to_utf8(path.extension()), ending)) continue;
    if (!entry->is_regular_file(ignored) || seen.contains(base::lower(name))) continue;
    names.insert(base::lower(name));
    // If the time can't be read, the library gives the earliest one, so the file goes to the end
    // of the list.
    files.push_back({{path, base::path_to_utf8(path.stem())}, entry->last_write_time(ignored)});
  }
  seen.merge(names);
}

}  // namespace

std::vector<NamedFile> list_named_files(const SaveRoots& roots, std::string_view ending) {
  std::set<std::string> seen;
  std::vector<DatedFile> dated;
  const std::string dot_ending = "." + std::string{ending};
  add_files(roots.saves, dot_ending, seen, dated);
  for (const fs::path& folder : roots.extra) add_files(folder, dot_ending, seen, dated);
  // Stable, so files with equal times keep the order of their folders.
  std::ranges::stable_sort(dated, std::greater{}, &DatedFile::time);
  std::vector<NamedFile> files;
  for (DatedFile& entry : dated) files.push_back(std::move(entry.file));
  return files;
}

// A title must be a single name: both kinds of slash are refused on every platform, and so are the
// two names that stand for folders.
bool savegame_title_allowed(std::string_view title) {
  return !title.empty() && title != "." && title != ".." && title.find_first_of("/\\") == title.npos;
}

fs::path named_file_path(const SaveRoots& roots, std::string_view title, std::string_view ending) {
  if (!savegame_title_allowed(title)) return {};
  // Everything from the last dot on is replaced: "Hill.old" with "SAV" gives "Hill.SAV", and a
  // title without a dot is kept whole.
  const std::string name = std::string{title.substr(0, title.rfind('.'))} + "." + std::string{ending};
  // `add_files` skips such names, so the file would never show up in the list. A title of ".x"
  // becomes "_.SAV".
  const char* seen = name.starts_with('.') ? "_" : "";  // files that begin with a dot are hidden
  return savegame_host_path(roots, "SAVEGAME\\" + (seen + name), SavePathUse::writing);
}

}  // namespace zq::ui::frontend
