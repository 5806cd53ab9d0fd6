// CD state: what the mixer remembers of the music disc, and what it wants to hear.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::audio {

constexpr std::size_t track_kind_count = 100;

// Kinds of tracks and of wanted music.
constexpr i32 calm_music = 0;
constexpr i32 battle_music = 1;
constexpr i32 menu_music = 4;  // only wanted: nothing plays by kind. Kinds 2 and 3 come only by command

// What comes after a track. From 5 on nothing does.
enum class PlayMode : u32 { stop, in_order, random, repeat_one, by_kind };
enum class CdPlayState : i32 { stopped, playing, paused };

using DiscChangeCallback = void (*)(void* argument);

// Tracks are numbered from 1 and leave out a data track.
struct CdState {
  bool open = false;
  PlayMode play_mode = PlayMode::stop;
  i32 track_count = 0;
  i32 playlist_track = 0;  // that of `repeat_one`
  i32 track = 0;           // 0: none
  CdPlayState state = CdPlayState::stopped;
  u32 disc_id = 0;
  std::array<u8, track_kind_count> track_kinds{};  // by track; the first is not used
  i32 music_kind = 0;                              // wanted
  bool enabled = false;
  i32 first_track_offset = 0;  // 1 when the device's first track is data
  DiscChangeCallback disc_change = nullptr;
  void* disc_change_argument = nullptr;
  u32 foreign_player = 0;
  i32 fade_delta = 0;  // below 0 while the music fades out
  i32 fade_level = 0;
  i32 fade_timer = -1;
  i32 fade_end_timer = -1;  // of the silence before calm music
};

}  // namespace zq::audio
