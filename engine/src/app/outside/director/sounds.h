// The director's sounds: all that a match lets be heard goes to a film instead of the speakers.
#pragma once

#include <array>

#include "app/core/services/offline-services.h"
#include "audio/placement.h"
#include "sim/match-runtime/match-listeners.h"

namespace zq::app {

// Good only while the hook runs.
struct DirectorSound {
  static constexpr i32 usual_volume = -585;

  const char* resource = nullptr;
  i32 volume = usual_volume;  // hundredths of a decibel
  bool placed = false;
  audio::VoicePosition position;  // from the middle of the view
  f32 near_distance = 0, far_distance = 0;
  u16 unit = 0;  // that speaks
  u32 tick = 0;
};

struct DirectorSoundHooks {
  void* user = nullptr;
  void (*play)(void* user, const DirectorSound&) = nullptr;
};

struct DirectorSoundCounts {
  u64 point_sounds = 0, registry_sounds = 0;
  u64 announcements_asked = 0, announcements_queued = 0, announcements_played = 0;
  u32 players = 0;  // a bit for each whose units have asked
};

struct DirectorSounds {
  DirectorSoundHooks hooks;
  DirectorSoundCounts counts;
  std::array<audio::game_audio::AnnouncementQueue, player_count> queues;
  u32 random = 1;  // chooses among phrases only

  // Whom they went to before.
  sim::match_runtime::SoundHook saved_point_sounds;
  sim::match_runtime::ScenarioHooks saved_named_sounds;
  NativeOfflineServices::ViewTest saved_view_test;
  NativeOfflineServices::Observer saved_observer;
};

// For entering and leaving the mode.
void take_match_sounds(Runtime&, DirectorSounds& sounds, const DirectorSoundHooks& hooks, bool announcements);
void give_back_match_sounds(sim::match_runtime::Match*, MatchServices&, const DirectorSounds& sounds);

void present_director_announcements(Runtime&);  // after each tick: at most one for each player

}  // namespace zq::app
