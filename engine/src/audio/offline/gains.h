// Gains of a film's mix: whole numbers, so that every machine mixes the same sound.
#pragma once

#include "audio/placement.h"

namespace zq::audio::offline_mix {

constexpr i32 gain_bits = 15, full_gain = 1 << gain_bits;

struct VoiceGains {
  i32 left = 0, right = 0;
};

i32 centibel_gain(i32 level);  // hundredths of a decibel; nothing is louder than 0
VoiceGains voice_gains(i32 level, const Spatial& spatial);

}  // namespace zq::audio::offline_mix
