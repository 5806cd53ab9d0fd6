// Preferences: named values of a program, kept in a small text file.
#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "base/numbers.h"
#include "platform/storage/application-folders.h"

namespace zq::platform::preferences {

using Map = std::map<std::string, std::string>;  // any bytes, ordered by key

enum class SyncFolder : u8 {
  no,
  yes  // return only when the new file would also be found after a loss of power
};

// All throw an std::runtime_error that says what is wrong and names the file.
Map load(const std::filesystem::path& path);  // empty when there is no such file
void save(const std::filesystem::path& path, const Map& values, SyncFolder sync = SyncFolder::no);
// Writes into the existing file: quick, but a crash can leave half of it.
void overwrite(const std::filesystem::path& path, const Map& values);

struct MusicOptions {
  u32 volume = 0;
  u16 flags = 0;  // lowest bit: music is on
  u8 play_mode = 0;
};
void restore_music_defaults(MusicOptions& options);

}  // namespace zq::platform::preferences
