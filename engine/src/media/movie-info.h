// Movie info: what can be told of an opened movie, and how much of one is played at most.
#pragma once

#include "base/numbers.h"

namespace zq::media {

// So long before its picture each sound is handed out: a picture that is held up must not silence the movie.
inline constexpr u64 sound_ahead_ns = 1'000'000'000;

struct PlayerLimits {
  u64 max_frames = 100'000;
  u64 max_chunks = 4'000'000;       // pieces of picture and sound that are decoded
  u64 max_audio_bytes = 128 << 20;  // of decoded sound
  u64 max_pixels = 16'777'216;      // of one picture
};

struct MovieInfo {
  u32 width = 0, height = 0;  // as stored
  u64 frames = 0;
  double frame_rate = 0;  // per second; 0: none is given
  bool has_audio = false;
  u32 audio_rate = 0, audio_channels = 0;
};

}  // namespace zq::media
