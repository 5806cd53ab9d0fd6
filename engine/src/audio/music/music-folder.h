// Music folder: a folder of music files, read as the numbered tracks of a disc.
#pragma once

#include <filesystem>
#include <vector>

#include "base/numbers.h"

namespace zq::audio {

struct MusicDisc {
  std::filesystem::path folder;
  // By track number. The first two are empty: track 1 is never music. No entries when there is no music.
  std::vector<std::filesystem::path> tracks;
  i32 last_track = 0;  // 2 to 99, or 0
  u32 disc_id = 0;     // tells discs apart by the sizes of their files; 0 when there is no music
};

// The folder "music" of a root, in whatever case.
std::filesystem::path music_disc_directory(const std::filesystem::path& root);

// Files named by their track, as "02.mp3" or "2.flac", up to the first number that is missing.
MusicDisc music_disc_scan(const std::filesystem::path& folder);
// "1.mp3" and so on. The first is there for its number only.
MusicDisc music_disc_scan_numbered(const std::filesystem::path& folder);
// Every MP3 file, by name.
MusicDisc music_disc_scan_folder(const std::filesystem::path& folder);

}  // namespace zq::audio
