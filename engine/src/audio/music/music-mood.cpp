// The mood of a match: battle music once the local player fights enough, calm music once it has been quiet.
#include <numeric>
#include <optional>

#include "audio/music/music-session.h"

namespace zq::audio {
namespace {

constexpr u32 ticks_a_period = 30;
constexpr i32 least_updates = 10;         // before the mood is judged at all
constexpr i32 least_battle_updates = 60;  // before a battle can be over
constexpr u16 small_army = 30;            // with no more units there is no battle
constexpr std::size_t recent_periods = 5;

struct Activity {
  i32 total = 0;
  i32 recent = 0;  // without the period that is being filled
};

Activity activity_of(const MusicMood& mood) {
  const auto& ring = mood.activity;
  Activity activity{.total = std::accumulate(ring.begin(), ring.end(), 0)};
  for (std::size_t back = 1; back <= recent_periods; ++back) {
    activity.recent += ring[(mood.slot + ring.size() - back) % ring.size()];
  }
  return activity;
}

std::optional<i32> wanted_kind(const MusicMood& mood, i32 kind, i32 updates, u16 units) {
  const auto [total, recent] = activity_of(mood);
  if (kind == calm_music && units > small_army && (total >= 51 || recent >= 31)) return battle_music;
  if (kind == battle_music && updates >= least_battle_updates && total <= 9 && recent == 0) return calm_music;
  return std::nullopt;
}

}  // namespace

bool music_mood_update(MusicMood& mood, Mixer& mixer, const MusicGame& game, u32 tick) {
  const bool waits_for_others = (game.network_flags & 3) == 1;
  if (!game.in_match || waits_for_others || tick <= mood.last_tick + ticks_a_period) return false;
  const i32 updates = mood.updates++;
  if (updates >= least_updates) {
    const u16 units = game.local_player < game.unit_counts.size() ? game.unit_counts[game.local_player] : 0;
    const auto kind = wanted_kind(mood, cd_music_kind(mixer), updates, units);
    if (kind && *kind != mood.mood) {
      cd_set_music_kind(mixer, *kind);
      mood.updates = 0;
      mood.mood = *kind;
    }
  }
  mood.slot = (mood.slot + 1) % mood.activity.size();
  mood.activity[mood.slot] = 0;
  mood.last_tick = tick;
  return true;
}

i32 music_mood_add_activity(MusicMood& mood, i32 amount) { return mood.activity[mood.slot] += amount; }

}  // namespace zq::audio
