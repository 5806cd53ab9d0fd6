// Clips: the game's sound files as a film's mix plays them, in mono and at its rate.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::audio::offline_mix {

constexpr u32 sample_rate = 48'000;

struct Clip {
  std::vector<i16> samples;
};

// False, with an empty clip and the reason in `error`.
bool decode_clip(std::span<const u8> file, Clip& clip, std::string& error);

}  // namespace zq::audio::offline_mix
