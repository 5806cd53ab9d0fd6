/*
 * Keeps the track kinds of up to twenty discs and carries them between the stored settings and the
 * mixer. The table is loaded and saved as one block of raw bytes. `cd_recall_disc` brings the
 * mixer's present disc to entry 0, and `cd_save_disc_cache` writes the mixer's kinds into that
 * same entry. A recall for the present disc must therefore come before a save, or the kinds land
 * under another disc.
 */
#include "audio/music/disc/disc-cache.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "audio/mixer/mixer.h"
#include "audio/music/disc/cd-music.h"

namespace zq::audio {
namespace {

constexpr char setting_name[] = "CDLISTS";

// Of a disc with 16 tracks of music behind one of data: the game's own.
constexpr std::array<u8, 16> data_disc_track_kinds{1, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0};

// The tracks whose kinds can be kept.
std::size_t kept_tracks(const CdState& cd) {
  return static_cast<std::size_t>(std::clamp<i32>(cd.track_count, 0, track_kind_count - 1));
}

auto find_disc(auto& entries, u32 disc_id) {
  return std::find_if(entries.begin(), entries.end(), [&](const DiscEntry& entry) { return entry.disc_id == disc_id; });
}

}  // namespace

void cd_load_disc_cache(DiscCache& cache, const AudioSettings& settings) {
  // Zeroed, so that a short read leaves the remaining entries empty.
  std::array<u8, sizeof(DiscCache)> bytes{};
  u32 length = sizeof(DiscCache);
  const bool read = settings.read && settings.read(settings.user, setting_name, bytes.data(), &length);
  cache = {};
  if (read) std::memcpy(&cache, bytes.data(), sizeof cache);
}

void cd_save_disc_cache(DiscCache& cache, const Mixer& mixer, const AudioSettings& settings) {
  std::copy_n(&mixer.cd.track_kinds[1], kept_tracks(mixer.cd), cache.entries[0].kinds.begin());
  if (!settings.write) return;
  std::array<u8, sizeof(DiscCache)> bytes;
  std::memcpy(bytes.data(), &cache, sizeof cache);
  settings.write(settings.user, setting_name, bytes.data(), sizeof cache);
}

bool cd_has_disc_cache(const DiscCache& cache, u32 disc_id) {
  // Unused entries have the id 0 and would match it.
  return disc_id != 0 && find_disc(cache.entries, disc_id) != cache.entries.end();
}

void cd_recall_disc(DiscCache& cache, Mixer& mixer) {
  if (mixer.cd.disc_id == 0) return;
  auto& entries = cache.entries;
  const auto known = find_disc(entries, mixer.cd.disc_id);
  if (known != entries.end()) {
    // Moves the disc to the front and the ones before it back by one: A, B, C, D with C known
    // becomes C, A, B, D.
    std::rotate(entries.begin(), known, known + 1);
    std::copy_n(entries[0].kinds.begin(), kept_tracks(mixer.cd), &mixer.cd.track_kinds[1]);
    return;
  }
  if (mixer.cd.track_count == static_cast<i32>(data_disc_track_kinds.size()) && cd_first_track_is_data(mixer)) {
    std::copy(data_disc_track_kinds.begin(), data_disc_track_kinds.end(), &mixer.cd.track_kinds[1]);
  }
  // Makes room at the front; the last entry drops out.
  std::move_backward(entries.begin(), entries.end() - 1, entries.end());
  entries[0] = {.disc_id = mixer.cd.disc_id};
  std::copy(data_disc_track_kinds.begin(), data_disc_track_kinds.end(), entries[0].kinds.begin());
  const auto songs = std::span{entries[0].kinds}.first(kept_tracks(mixer.cd));
  // With 5 tracks the list gives only 1s, so they become 0, 1, 0, 1, 0. From 8 tracks on it has a
  // calm one and stays.
  if (std::ranges::count(songs, calm_music)) return;
  // The game's own list would leave a player's few songs without any for quiet times. These take turns.
  for (std::size_t i = 0; i < songs.size(); ++i) songs[i] = i % 2 ? battle_music : calm_music;
}

}  // namespace zq::audio
