// Disc cache: the music discs seen last, with the kinds that the player gave their tracks.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::audio {

struct Mixer;

struct DiscEntry {
  std::array<u8, 32> reserved{};
  u32 disc_id = 0;             // 0: no disc
  std::array<u8, 99> kinds{};  // of tracks 1 to 99
  u8 end = 0;
};

// Stored as it lies in memory, little-endian.
struct DiscCache {
  std::array<DiscEntry, 20> entries{};  // the disc seen last comes first
};
static_assert(sizeof(DiscCache) == 2720);

// Where settings are kept. `length` is what is wanted, and then what was read.
struct AudioSettings {
  void* user = nullptr;
  bool (*read)(void* user, const char* name, u8* bytes, u32* length) = nullptr;
  void (*write)(void* user, const char* name, const u8* bytes, u32 length) = nullptr;
};

void cd_load_disc_cache(DiscCache& cache, const AudioSettings& settings);  // empty when it can't be read
// With the mixer's present kinds for the disc that came last.
void cd_save_disc_cache(DiscCache& cache, const Mixer& mixer, const AudioSettings& settings);
bool cd_has_disc_cache(const DiscCache& cache, u32 disc_id);

// Gives the mixer the kinds of its disc's tracks, and puts the disc first in the cache.
void cd_recall_disc(DiscCache& cache, Mixer& mixer);

}  // namespace zq::audio
