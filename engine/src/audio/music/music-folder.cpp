/*
 * Finds the music folder and makes a disc out of the files in it. Three scans differ in how they
 * give files their track numbers, but each fills a list indexed by that number and passes it to
 * one common step. This cuts the list at the first gap, leaves the place of track 1 empty and
 * derives the disc's identity from the last number and the file sizes. Folders or entries that
 * cannot be read count as absent, so the outcome is then a shorter or empty disc.
 */
#include "audio/music/music-folder.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "base/ascii.h"

namespace zq::audio {
namespace {

namespace fs = std::filesystem;
using Paths = std::vector<fs::path>;

constexpr i32 last_number = 99;
constexpr std::string_view mp3 = ".mp3";
constexpr std::string_view track_extensions[] = {mp3, ".ogg", ".wav", ".flac"};

std::string extension_of(const fs::path& file) { return base::lower(file.extension().string()); }

template <class Take>
void for_each_entry(const fs::path& folder, Take take) {
  std::error_code error;
  // With the error code a missing folder gives no entries instead of throwing, and an error on the
  // way ends the walk with what has been seen. The order of entries is unspecified.
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) take(*entry);
}

Paths files_in(const fs::path& folder) {
  Paths files;
  for_each_entry(folder, [&](const fs::directory_entry& entry) {
    std::error_code error;
    if (entry.is_regular_file(error)) files.push_back(entry.path());
  });
  return files;
}

Paths mp3_files(const fs::path& folder) {
  Paths files = files_in(folder);
  std::erase_if(files, [](const fs::path& file) { return extension_of(file) != mp3; });
  return files;
}

// 0 when the name is no number of one or two digits.
i32 track_number(const fs::path& file) {
  const std::string extension = extension_of(file), stem = file.stem().string();
  if (std::find(std::begin(track_extensions), std::end(track_extensions), extension) == std::end(track_extensions)) {
    return 0;
  }
  // "07.ogg" gives 7 and "100.mp3" gives 0, so a result never exceeds 99 and fits the lists of 100
  // places.
  if (stem.size() > 2 || stem.find_first_not_of("0123456789") != stem.npos) return 0;
  i32 number = 0;
  for (const char digit : stem) number = number * 10 + (digit - '0');
  return number;
}

class Fnv1a {
 public:
  void add(u64 value) {
    // Takes all eight bytes, lowest first, so the result does not depend on the machine's byte
    // order.
    for (int byte = 0; byte < 8; ++byte, value >>= 8) hash_ = (hash_ ^ static_cast<u8>(value)) * 16'777'619u;
  }
  u32 value() const { return hash_; }

 private:
  u32 hash_ = 2'166'136'261u;
};

// Names and contents do not enter, so renaming files without changing their order keeps the
// identity. A size that cannot be read counts as 0.
void identify_disc(MusicDisc& disc) {
  Fnv1a hash;
  hash.add(static_cast<u64>(disc.last_track));
  for (i32 track = 2; track <= disc.last_track; ++track) {
    std::error_code error;
    const auto size = fs::file_size(disc.tracks[static_cast<std::size_t>(track)], error);
    hash.add(error ? 0 : size);
  }
  // An identity of 0 is never given to a disc with tracks.
  disc.disc_id = std::max(hash.value(), 1u);
}

// `tracks` has a place for every number; the disc ends where one from `first` on is empty.
MusicDisc disc_of(const fs::path& folder, Paths tracks, std::size_t first) {
  // From 2 on, files numbered 2, 3 and 5 are cut at 4: the list keeps four places, `last_track` is
  // 3 and file 5 is dropped.
  MusicDisc disc{.folder = folder, .tracks = {}};
  const auto end = std::find_if(tracks.begin() + static_cast<std::ptrdiff_t>(first), tracks.end(),
                                [](const fs::path& track) { return track.empty(); });
  tracks.erase(end, tracks.end());
  if (tracks.size() <= 2) return disc;
  // When `first` is 1, track 1 must exist for the disc to go on, yet its path is not kept.
  tracks[1].clear();
  disc.last_track = static_cast<i32>(tracks.size()) - 1;
  disc.tracks = std::move(tracks);
  identify_disc(disc);
  return disc;
}

// Without regard to case; names that differ in nothing else are ordered by it.
bool before(const fs::path& a, const fs::path& b) {
  const auto upper = [](std::string name) {
    for (char& c : name) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c;
    return name;
  };
  const std::string name_a = a.filename().string(), name_b = b.filename().string();
  const int order = upper(name_a).compare(upper(name_b));
  // Upper case decides where signs between the cases fall: "abc" comes before "a_b", as B is 66
  // and the underscore 95.
  return order != 0 ? order < 0 : name_a < name_b;
}

}  // namespace

fs::path music_disc_directory(const fs::path& root) {
  fs::path found;
  for_each_entry(root, [&](const fs::directory_entry& entry) {
    std::error_code error;
    const bool named = base::same_letters(entry.path().filename().string(), "music");
    if (found.empty() && named && entry.is_directory(error)) found = entry.path();
  });
  // The fallback need not exist; scanning it then gives a disc without tracks.
  return found.empty() ? root / "music" : found;
}

MusicDisc music_disc_scan(const fs::path& folder) {
  Paths tracks(last_number + 1);
  for (const fs::path& file : files_in(folder)) {
    const i32 number = track_number(file);
    if (number < 2) continue;
    fs::path& track = tracks[static_cast<std::size_t>(number)];
    // An MP3 replaces another format of the same number, whichever is met first.
    if (track.empty() || extension_of(file) == mp3) track = file;
  }
  return disc_of(folder, std::move(tracks), 2);
}

MusicDisc music_disc_scan_numbered(const fs::path& folder) {
  Paths tracks(last_number + 1);
  for (const fs::path& file : mp3_files(folder)) {
    const i32 number = track_number(file);
    // The name must be the plain number: "7.mp3" is taken, "07.mp3" is not.
    if (number > 0 && file.stem() == std::to_string(number)) tracks[static_cast<std::size_t>(number)] = file;
  }
  return disc_of(folder, std::move(tracks), 1);
}

MusicDisc music_disc_scan_folder(const fs::path& folder) {
  Paths files = mp3_files(folder);
  std::sort(files.begin(), files.end(), before);
  // Cut after sorting, so the last names are the ones dropped. The 98 files that remain become
  // tracks 2 to 99.
  files.resize(std::min<std::size_t>(files.size(), last_number - 1));
  Paths tracks(2);
  tracks.insert(tracks.end(), files.begin(), files.end());
  return disc_of(folder, std::move(tracks), 2);
}

}  // namespace zq::audio
