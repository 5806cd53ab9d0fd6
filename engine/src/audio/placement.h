// Placement: how a sound's place beside the listener is heard left and right.
#pragma once

#include "base/numbers.h"

namespace zq::audio {

struct VoicePosition {
  i32 x = 0, y = 0, z = 0;  // world units
};

struct Spatial {
  bool unplaced = true;     // full loudness on both sides
  f32 x = 0, y = 0, z = 0;  // from the listener
  f32 min_distance = 0;     // full loudness up to here
  f32 max_distance = 0;     // no quieter beyond
};

struct StereoGain {
  f32 left = 1, right = 1;
};

// Unplaced when `placed` is false or `position` is null.
Spatial voice_spatial(bool placed, f32 min_distance, f32 max_distance, const VoicePosition* position);
StereoGain spatial_stereo_gain(const Spatial& spatial);

}  // namespace zq::audio
