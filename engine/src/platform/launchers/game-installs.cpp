/*
 * Finds the folders that hold the game's archive, by following what Steam and Heroic have written
 * down and by walking the `drive_c` folders of Lutris and Bottles prefixes. `find_candidates` runs
 * one `Search`, which resolves the media roots and then goes through the launchers in a fixed
 * order. Each folder found ends in `take`, which resolves it, drops repeats and marks those on
 * removable media. A folder known to several launchers therefore goes to the first of them, and
 * all share one limit of candidates. What cannot be read adds nothing and stops nothing.
 */
#include "platform/launchers/game-installs.h"

#include <algorithm>
#include <charconv>
#include <deque>
#include <optional>
#include <string>

#include "base/ascii.h"
#include "platform/launchers/launcher-files.h"
#include "platform/storage/files.h"
#include "platform/storage/what-is-there.h"

namespace zq::platform::game_installs {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view game_archive = "brunma1.hpi";
constexpr char steam_flatpak[] = "com.valvesoftware.Steam";
constexpr char heroic_flatpak[] = "com.heroicgameslauncher.hgl";
constexpr char bottles_flatpak[] = "com.usebottles.bottles";

// These limits bound the time and memory that a search can take, whatever the disk holds. One
// drive costs at most 2,048 folders of 4,096 entries each.
constexpr std::size_t most_candidates = 32;
constexpr int most_entries_a_folder = 4096;
constexpr int most_folders_a_drive = 2048;
constexpr int deepest_folder = 4;  // below "drive_c"
constexpr std::size_t most_steam_bytes = 1'048'576;
constexpr std::size_t most_heroic_bytes = 4'194'304;

struct FolderListing {
  bool opened = false;
  bool holds_archive = false;
  std::vector<fs::path> subfolders;  // sorted; links are left out
};

// Hands the first entries of a folder to `take`. False when the folder cannot be opened.
template <class Take>
bool for_each_entry(const fs::path& folder, Take take) {
  std::error_code error;
  fs::directory_iterator entry{folder, fs::directory_options::skip_permission_denied, error};
  if (error) return false;
  // An error on the way ends the listing, but the folder still counts as opened and the entries
  // already taken stay. The limit counts entries of every kind, before `take` looks at them.
  for (int seen = 0; seen < most_entries_a_folder && !error && entry != fs::directory_iterator{}; ++seen) {
    take(*entry);
    entry.increment(error);
  }
  return true;
}

FolderListing list_folder(const fs::path& folder, bool with_subfolders) {
  FolderListing listing;
  listing.opened = for_each_entry(folder, [&](const fs::directory_entry& entry) {
    std::error_code error;
    // A folder with the archive's name does not count, but a link to a regular file does, as
    // `is_regular_file` follows links.
    if (base::same_letters(entry.path().filename().string(), game_archive) && entry.is_regular_file(error)) {
      listing.holds_archive = true;
    }
    // The link test comes first because `is_directory` follows links, and a link could lead the
    // search out of the drive or round in a circle.
    if (with_subfolders && !entry.is_symlink(error) && entry.is_directory(error)) {
      listing.subfolders.push_back(entry.path());
    }
  });
  // The system lists entries in no fixed order; sorting makes the search find the same candidates
  // in the same order each time.
  std::sort(listing.subfolders.begin(), listing.subfolders.end());
  return listing;
}

// Resolves links, so that one folder reached by two paths compares equal. When that fails, for
// instance because the path does not exist, the path is made absolute and tidied by its text
// alone.
fs::path canonical_or_normal(const fs::path& path) {
  std::error_code error;
  fs::path result = fs::canonical(path, error);
  if (!error) return result;
  result = fs::absolute(path, error);
  return (error ? path : result).lexically_normal();
}

// A longer file is not refused: its first `limit` bytes are returned. Asking for a regular file
// first keeps a pipe, whose opening could block, from being opened.
std::optional<std::string> read_bounded(const fs::path& path, std::size_t limit) {
  std::error_code error;
  if (!fs::is_regular_file(path, error)) return std::nullopt;
  const std::uintmax_t size = fs::file_size(path, error);
  if (error) return std::nullopt;
  std::FILE* file = open_file(path, "rb");
  if (!file) return std::nullopt;
  // The smaller value is picked before the cast, so a huge file size cannot wrap round in a
  // narrower `size_t`.
  std::string text(static_cast<std::size_t>(std::min<std::uintmax_t>(limit, size)), '\0');
  // Keeps what was really read, which is less when the file has shrunk or reading failed.
  text.resize(std::fread(text.data(), 1, text.size(), file));
  std::fclose(file);
  return text;
}

// Good for one run, which moves the results out. It keeps a reference to the roots, so they must
// outlive it.
class Search {
 public:
  explicit Search(const SearchRoots& roots) : roots_(roots) {}

  std::vector<Candidate> run() {
    // Must come first: `take` compares each folder with `media_` and would otherwise mark none as
    // lying on media.
    find_media();
    search_steam();
    search_heroic();
    search_prefixes(Source::lutris);
    search_prefixes(Source::bottles);
    return std::move(found_);
  }

 private:
  bool full() const { return found_.size() >= most_candidates; }

  void take(const fs::path& path, Source source);
  void offer(const fs::path& path, Source source) {
    // The cheap tests come first, so a full list costs no more disk reads. `search_drive` has
    // listed its folder already and calls `take` directly.
    if (!full() && !path.empty() && list_folder(path, false).holds_archive) take(path, source);
  }

  void find_media();
  void search_steam();
  void search_steam_library(const fs::path& library);
  void search_heroic();
  void search_prefixes(Source source);
  void search_drive(const fs::path& drive, Source source);

  const SearchRoots& roots_;
  std::vector<fs::path> media_;
  std::vector<fs::path> libraries_;  // those visited
  std::vector<fs::path> seen_;
  std::vector<Candidate> found_;
};

// True the first time that `path` comes.
bool add_new(std::vector<fs::path>& paths, const fs::path& path) {
  if (std::find(paths.begin(), paths.end(), path) != paths.end()) return false;
  paths.push_back(path);
  return true;
}

// Works on the text of the paths, so both must be resolved beforehand. "/run/media/a/game" seen
// from "/run/media" is "a/game" and lies below; "/home/a" starts with ".." and does not. The
// folder itself gives "." and counts as below.
bool lies_below(const fs::path& path, const fs::path& folder) {
  const fs::path relative = path.lexically_relative(folder);
  return !relative.empty() && *relative.begin() != "..";
}

void Search::take(const fs::path& path, Source source) {
  if (full()) return;
  const fs::path folder = canonical_or_normal(path);
  // The resolved path is compared, so a folder reached through a link is not listed twice.
  if (!add_new(seen_, folder)) return;
  const bool on_media =
      std::any_of(media_.begin(), media_.end(), [&](const fs::path& media) { return lies_below(folder, media); });
  found_.push_back({folder, source, on_media});
}

void Search::find_media() {
  for (const auto& root : roots_.media_roots) {
    if (is_folder(root)) media_.push_back(canonical_or_normal(root));
  }
}

void Search::search_steam() {
  for (const auto& root : roots_.steam_roots) {
    if (!is_folder(root)) continue;
    // The root is a library itself and is searched even when neither list can be read.
    std::vector<fs::path> libraries{root};
    for (const char* folder : {"steamapps", "config"}) {
      if (const auto text = read_bounded(root / folder / "libraryfolders.vdf", most_steam_bytes)) {
        for (auto& library : library_folders(*text)) libraries.push_back(std::move(library));
      }
    }
    for (const auto& library : libraries) {
      if (full()) return;
      // `add_new` stands last so that only folders that exist are noted as visited. It is needed
      // because both lists can name the same library and one Steam root can be a link to another.
      if (library.is_absolute() && is_folder(library) && add_new(libraries_, canonical_or_normal(library))) {
        search_steam_library(library);
      }
    }
  }
}

// The whole middle part must be a number that fits: "appmanifest_400.acf" gives 400, while
// "appmanifest_.acf", "appmanifest_40x.acf" and numbers beyond 32 bits give nothing.
std::optional<u32> manifest_app(std::string_view name) {
  constexpr std::string_view beginning = "appmanifest_", ending = ".acf";
  if (!name.starts_with(beginning) || !name.ends_with(ending)) return std::nullopt;
  const char* end = name.data() + name.size() - ending.size();
  u32 app = 0;
  const auto read = std::from_chars(name.data() + beginning.size(), end, app);
  if (read.ec != std::errc{} || read.ptr != end) return std::nullopt;
  return app;
}

// The game's number in the store is not known here, so every manifest is asked for its folder.
void Search::search_steam_library(const fs::path& library) {
  const fs::path apps = library / "steamapps";
  std::vector<std::pair<u32, fs::path>> manifests;
  for_each_entry(apps, [&](const fs::directory_entry& entry) {
    if (const auto app = manifest_app(entry.path().filename().string())) manifests.emplace_back(*app, entry.path());
  });
  // By number, so that the order of the candidates does not hang on the order of the directory.
  std::sort(manifests.begin(), manifests.end());
  for (const auto& [app, path] : manifests) {
    const auto text = read_bounded(path, most_steam_bytes);
    const auto folder = text ? manifest_install_dir(*text, app) : std::nullopt;
    // The name must be a single folder below "common". Appending an absolute path would replace
    // everything before it, and ".." or a separator could lead elsewhere.
    if (!folder || *folder == "." || *folder == ".." || folder->find_first_of("/\\:") != folder->npos) continue;
    offer(apps / "common" / *folder, Source::steam);
  }
}

void Search::search_heroic() {
  for (const auto& config : roots_.heroic_configs) {
    const auto text = read_bounded(config / "gog_store" / "installed.json", most_heroic_bytes);
    if (!text) continue;
    for (const auto& path : heroic_install_paths(*text)) {
      // A relative path would be looked up from the current folder, which has nothing to do with
      // Heroic.
      if (path.is_absolute()) offer(path, Source::heroic);
    }
  }
}

void Search::search_prefixes(Source source) {
  for (std::size_t i = 0; i < roots_.prefix_roots.size(); ++i) {
    // `prefix_sources` runs parallel to `prefix_roots`, and roots beyond its end count as Lutris.
    // With three roots and one source, the second and third are Lutris prefixes.
    if ((i < roots_.prefix_sources.size() ? roots_.prefix_sources[i] : Source::lutris) != source) continue;
    // The loop binds to a member of the returned listing, which keeps that temporary alive until
    // the loop ends.
    for (const auto& prefix : list_folder(roots_.prefix_roots[i], true).subfolders) {
      if (full()) return;
      if (is_folder(prefix / "drive_c")) search_drive(prefix / "drive_c", source);
    }
  }
}

// Nearest folders first.
void Search::search_drive(const fs::path& drive, Source source) {
  // New folders join at the back and are taken from the front, so a whole level is searched before
  // the next one begins.
  std::deque<std::pair<fs::path, int>> queue{{drive, 0}};
  for (int folders = 0; !queue.empty() && !full() && folders < most_folders_a_drive; ++folders) {
    // Moved into a pair of its own, since `pop_front` destroys the element; a reference to it
    // would dangle.
    const auto [folder, depth] = std::move(queue.front());
    queue.pop_front();
    // Folders at depth 4 are still checked for the archive, but their subfolders are not gathered.
    const auto listing = list_folder(folder, depth < deepest_folder);
    if (listing.holds_archive) {
      take(folder, source);
      // Nothing below a found game is searched, so copies inside its folder do not become
      // candidates.
      continue;
    }
    for (const auto& subfolder : listing.subfolders) {
      const std::string name = subfolder.filename().string();
      const bool of_system = base::same_letters(name, "windows") || base::same_letters(name, "users");
      // The system folders are left out only directly below "drive_c"; a "windows" folder deeper
      // down is searched like the rest.
      if (depth > 0 || !of_system) queue.emplace_back(subfolder, depth + 1);
    }
  }
}

}  // namespace

// Only puts paths together; whether they exist is found out by the search. The last list must keep
// the order and length of `prefix_roots`, as the two are matched by index.
SearchRoots search_roots_under(const fs::path& home) {
  const fs::path flatpaks = home / ".var" / "app";
  return {.home = home,
          .steam_roots = {home / ".local" / "share" / "Steam", home / ".steam" / "steam",
                          flatpaks / steam_flatpak / ".local" / "share" / "Steam"},
          .heroic_configs = {home / ".config" / "heroic", flatpaks / heroic_flatpak / "config" / "heroic"},
          .prefix_roots = {home / "Games", home / ".local" / "share" / "bottles" / "bottles",
                           flatpaks / bottles_flatpak / "data" / "bottles" / "bottles"},
          .media_roots = {"/run/media"},
          .prefix_sources = {Source::lutris, Source::bottles, Source::bottles}};
}

std::vector<Candidate> find_candidates(const SearchRoots& roots) { return Search{roots}.run(); }

bool holds_game_archive(const fs::path& folder) { return list_folder(folder, false).holds_archive; }

// Only Steam's wording tells whether the game is on the card; the other launchers read the same
// either way.
std::string_view source_words(Source source, bool on_sd_card) {
  switch (source) {
    case Source::steam:
      return on_sd_card ? "your Steam library on the SD card" : "your Steam library";
    case Source::heroic:
      return "Heroic";
    case Source::lutris:
      return "Lutris";
    case Source::bottles:
      return "Bottles";
  }
  return "";
}

}  // namespace zq::platform::game_installs
