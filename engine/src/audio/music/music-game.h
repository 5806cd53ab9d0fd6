// Music game: what the music needs to know of the player's settings and of the match.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::audio {

constexpr i32 match_application_mode = 6;

struct MusicGame {
  i32 music_volume = 0;  // 0 to 64
  u16 cd_options = 0;    // bit 0: CD music is on
  u8 play_mode = 0;      // a PlayMode
  u8 local_player = 0;
  bool in_match = false;
  i32 application_mode = 0;
  std::array<u16, 10> unit_counts{};  // of each player
  u16 network_flags = 0;              // bit 0: a network match has begun; bit 1: it is in play

  bool cd_music_on() const { return (cd_options & 1) != 0; }
  void switch_cd_music(bool on) { cd_options = static_cast<u16>((cd_options & ~1) | (on ? 1 : 0)); }
};

}  // namespace zq::audio
