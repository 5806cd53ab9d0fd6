/*
 * Moves saved games and recordings from the folders of an earlier release into the player's folder
 * and notes the outcome in the preferences. A MovedKind says where one kind of file lies, where it
 * goes and which files count. move_earlier runs a FolderMove for the game's root and for each mod
 * folder that has such a source, and all of them add to one FilesMove. record_move stores the
 * counts and may mark a notice as due, moves_to_tell reads them back, and record_saves_notice_told
 * closes the notice.
 */
#include "app/files/user-folder/earlier-files.h"

#include <algorithm>
#include <charconv>

#include "app/core/text/text-paths.h"
#include "app/files/user-folder/user-paths.h"
#include "base/ascii.h"
#include "platform/storage/what-is-there.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::is_file, platform::is_folder, platform::is_there;
using platform::preferences::Map;

constexpr const char* mods_folder = "mods";

// One kind of files, and how the log speaks of it.
struct MovedKind {
  const char* earlier_folder;
  fs::path (*target)(const fs::path& user_folder, std::string_view mod);
  // Decides only the bookkeeping: a file that doesn't count is moved all the same, but adds to
  // others_moved and isn't reported as left.
  bool (*counts)(const fs::path& file);
  const char* what;
  // Ends the log line about a whole folder that stays, while it_stays ends the one about a single
  // file.
  const char* they_stay;
  const char* it_stays;
};

const MovedKind saved_games{
    "SAVEGAME",
    saves_folder,
    [](const fs::path& file) { return base::same_letters(path_to_utf8(file.extension()), ".sav"); },
    "the saved games",
    ", and the game lists them where they are",
    ", and the game lists it where it is"};
const MovedKind recordings{"demos", recordings_folder, [](const fs::path&) { return true; }, "the recordings", "", ""};

// The full list is made before anything is moved, so no iterator runs over a folder that is
// changing. Sorting fixes which of two files with clashing names keeps its own. An unreadable
// folder gives an empty list, and a listing that breaks off gives what was found until then.
std::vector<fs::path> sorted_entries(const fs::path& folder, bool (*wanted)(const fs::path&)) {
  std::vector<fs::path> found;
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    if (wanted(entry->path())) found.push_back(entry->path());
  }
  std::sort(found.begin(), found.end());
  return found;
}

// The names in the target folder, in one form for all ways to write them.
struct TakenNames {
  // Both lists go in step: one index means the same file in each. Names are compared in upper, and
  // names keeps the spelling for the log.
  std::vector<std::string> names, upper;

  void add(std::string name) {
    upper.push_back(upper_name(name));
    names.push_back(std::move(name));
  }
  // The list may be out of date, so the disk is asked too. A candidate found there joins the list,
  // so that free_file_name sees it as taken in the next round.
  std::string free_one(const fs::path& folder, const std::string& name) {
    for (;;) {
      std::string candidate = free_file_name(name, upper);
      if (!is_there(folder / path_from_utf8(candidate))) return candidate;
      add(std::move(candidate));  // it came meanwhile
    }
  }
  // Gives the spelling that the target folder has for this name, or the name itself when the list
  // lacks it.
  std::string same_as(const std::string& name) const {
    const auto found = std::find(upper.begin(), upper.end(), upper_name(name));
    return found == upper.end() ? name : names[static_cast<std::size_t>(found - upper.begin())];
  }
};

// Moves the files of one folder into another.
struct FolderMove {
  // All members are references, and callers pass a temporary as target, so a FolderMove must not
  // outlive the statement that makes it.
  const fs::path& source;
  const fs::path& target;
  const FileMoveHooks& hooks;
  const MovedKind& kind;
  FilesMove& result;

  void run() {
    if (!is_folder(source)) return;
    const std::vector<fs::path> files = sorted_entries(source, is_file);
    std::error_code ignored;
    if (files.empty()) {
      fs::remove(source, ignored);  // only when nothing else is in it
      return;
    }
    TakenNames taken;
    if (const std::string problem = prepare_target(taken); !problem.empty()) {
      result.left += static_cast<u64>(std::count_if(files.begin(), files.end(), kind.counts));
      result.lines.push_back(std::string{"cannot move "} + kind.what + " in " + path_to_utf8(source) + " to " +
                             path_to_utf8(target) + ": " + problem + "; they stay there" + kind.they_stay);
      return;
    }
    // result is shared by all folders of one kind, so the number for this folder is the
    // difference.
    const u64 before = result.moved + result.others_moved;
    for (const fs::path& file : files) move_file(file, taken);
    const u64 moved = result.moved + result.others_moved - before;
    if (moved > 0) {
      result.lines.push_back("moved " + std::to_string(moved) + (moved == 1 ? " file" : " files") + " from " +
                             path_to_utf8(source) + " to " + path_to_utf8(target));
    }
    // Fails, and is meant to be ignored, while anything is left in the folder: files that could
    // not be moved, or subfolders.
    fs::remove(source, ignored);
  }

  // Makes the target folder and lists everything in it as taken. Answers an empty string on
  // success. A listing that breaks off is a failure too, since names missing from it could be
  // given out again.
  std::string prepare_target(TakenNames& taken) const {
    std::error_code error;
    fs::create_directories(target, error);
    if (error) return error.message();
    if (!fs::is_directory(target, error)) return error ? error.message() : "it is not a folder";
    for (fs::directory_iterator entry{target, error}, end; !error && entry != end; entry.increment(error)) {
      taken.add(path_to_utf8(entry->path().filename()));
    }
    return error ? error.message() : "";
  }

  void move_file(const fs::path& file, TakenNames& taken) {
    const std::string name = path_to_utf8(file.filename());
    const std::string free = taken.free_one(target, name);
    const fs::path place = target / path_from_utf8(free);
    const bool counted = kind.counts(file);
    std::error_code error;
    // A rename can't cross volumes, so when it fails the file is copied instead. Only when both
    // fail does it stay and, if it counts, add to left.
    hooks.rename ? hooks.rename(file, place, error) : fs::rename(file, place, error);
    if (error) {
      if (const std::error_code copy_error = copy_file(file, place)) {
        if (counted) ++result.left;
        result.lines.push_back("cannot move " + path_to_utf8(file) + " to " + path_to_utf8(place) + ": " +
                               error.message() + "; nor copy it: " + copy_error.message() + "; it stays there" +
                               kind.it_stays);
        return;
      }
    }
    ++(counted ? result.moved : result.others_moved);
    if (free != name) {
      if (counted) ++result.kept_as;
      result.lines.push_back("kept " + path_to_utf8(file) + " as " + path_to_utf8(place) + ", since " +
                             path_to_utf8(target / path_from_utf8(taken.same_as(name))) + " was there already");
    }
    taken.add(free);
  }

  // To another volume. The file gets its name only when it is whole.
  std::error_code copy_file(const fs::path& file, const fs::path& place) {
    // The copy lies beside its final place, so the last rename stays within one folder. A remnant
    // of an earlier try is overwritten.
    fs::path copy = place;
    copy += ".moving";
    std::error_code error, ignored;
    hooks.copy ? hooks.copy(file, copy, error)
               : void(fs::copy_file(file, copy, fs::copy_options::overwrite_existing, error));
    // A copy of another size counts as failed. If neither size can be read, both calls give the
    // same value and would seem equal; ignored catches that.
    if (!error && (fs::file_size(file, error) != fs::file_size(copy, ignored) || ignored)) {
      error = std::make_error_code(std::errc::io_error);
    }
    // Copying takes time, and fs::rename would replace a file that got this name meanwhile.
    if (!error && is_there(place)) error = std::make_error_code(std::errc::file_exists);
    if (!error) {
      const fs::file_time_type written = fs::last_write_time(file, ignored);  // by which saved games are listed
      if (!ignored) fs::last_write_time(copy, written, ignored);
      fs::rename(copy, place, error);
    }
    if (error) {
      fs::remove(copy, ignored);
      return error;
    }
    // The original goes last, when the copy is in place. If it can't be removed, the file still
    // counts as moved and the log tells of it.
    fs::remove(file, error);
    if (error) {
      result.lines.push_back("copied " + path_to_utf8(file) + " to " + path_to_utf8(place) +
                             ", but cannot remove it: " + error.message());
    }
    return {};
  }
};

// The game's own folder, and those of its mods.
FilesMove move_earlier(const fs::path& root, const fs::path& user_folder, const FileMoveHooks& hooks,
                       const MovedKind& kind) {
  FilesMove result;
  const auto move = [&](const fs::path& folder, const std::string& mod) {
    const auto source = entry_without_case(folder, kind.earlier_folder);
    if (source) FolderMove{*source, kind.target(user_folder, mod), hooks, kind, result}.run();
  };
  move(root, "");
  const auto mods = entry_without_case(root, mods_folder);
  if (!mods) return result;
  for (const fs::path& mod : sorted_entries(*mods, is_folder)) move(mod, path_to_utf8(mod.filename()));
  return result;
}

// keys.notice must not be null here, for it is looked up as a key; the callers pass only the two
// pairs for saved games.
bool notice_due(const Map& preferences, const MoveKeys& keys) {
  const auto value = preferences.find(keys.notice);
  return value != preferences.end() && value->second == "due";
}

}  // namespace

FilesMove move_earlier_saves(const fs::path& earlier_root, const fs::path& user_folder, const FileMoveHooks& hooks) {
  return move_earlier(earlier_root, user_folder, hooks, saved_games);
}

FilesMove move_earlier_recordings(const fs::path& earlier_root, const fs::path& user_folder,
                                  const FileMoveHooks& hooks) {
  return move_earlier(earlier_root, user_folder, hooks, recordings);
}

FilesMove move_loose_saves(const fs::path& user_folder, const FileMoveHooks& hooks) {
  FilesMove result;
  const fs::path loose = user_folder / "Saves";
  if (holds_a_file(loose)) FolderMove{loose, saves_folder(user_folder, ""), hooks, saved_games, result}.run();
  return result;
}

// Writes moved and left with one space between: 12 and 3 become "12 3". When only other files were
// moved the record is "0 0" and no notice is due.
void record_move(Map& preferences, const MoveKeys& keys, const FilesMove& move) {
  preferences[keys.counts] = std::to_string(move.moved) + " " + std::to_string(move.left);
  if (keys.notice && (move.moved || move.left)) preferences[keys.notice] = "due";
}

// Takes just the form that record_move writes. "12 3" gives 12 and 3, while "12", "12 " and "12
// 3x" give nothing, since the second number must end where the text ends.
std::optional<MoveCounts> recorded_move(const Map& preferences, const MoveKeys& keys) {
  const auto value = preferences.find(keys.counts);
  if (value == preferences.end()) return {};
  const char* const end = value->second.data() + value->second.size();
  MoveCounts counts;
  const auto first = std::from_chars(value->second.data(), end, counts.moved);
  if (first.ec != std::errc{} || first.ptr == end || *first.ptr != ' ') return {};
  const auto second = std::from_chars(first.ptr + 1, end, counts.left);
  if (second.ec != std::errc{} || second.ptr != end) return {};
  return counts;
}

bool saves_notice_due_in(const Map& preferences) {
  return notice_due(preferences, saves_keys) || notice_due(preferences, loose_saves_keys);
}

// A move whose notice is due but whose counts can't be read stays empty, just like one with no
// notice due.
MovesTold moves_to_tell(const Map& preferences) {
  MovesTold moves;
  if (notice_due(preferences, saves_keys)) moves.saves = recorded_move(preferences, saves_keys);
  if (notice_due(preferences, loose_saves_keys)) moves.loose_saves = recorded_move(preferences, loose_saves_keys);
  return moves;
}

void record_saves_notice_told(Map& preferences) {
  for (const MoveKeys& keys : {saves_keys, loose_saves_keys}) {
    // Only a due notice becomes told, so a move that never had one gets no key.
    if (notice_due(preferences, keys)) preferences[keys.notice] = "told";
  }
}

}  // namespace zq::app
