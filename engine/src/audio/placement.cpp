/*
 * Turns a sound's place into a left and a right gain: voice_spatial packs the position and the two
 * distances, and spatial_stereo_gain takes loudness from the distance and balance from the
 * sideways share, x / distance.
 */
#include "audio/placement.h"

#include <algorithm>
#include <cmath>

namespace zq::audio {

Spatial voice_spatial(bool placed, f32 min_distance, f32 max_distance, const VoicePosition* position) {
  if (!placed || !position) return {};
  const auto coordinate = [](i32 value) { return static_cast<f32>(value); };
  return {.unplaced = false,
          .x = coordinate(position->x),
          .y = coordinate(position->y),
          .z = coordinate(position->z),
          .min_distance = min_distance,
          .max_distance = max_distance};
}

StereoGain spatial_stereo_gain(const Spatial& spatial) {
  if (spatial.unplaced) return {};
  const f32 squared = spatial.x * spatial.x + spatial.y * spatial.y + spatial.z * spatial.z;
  const f32 distance = std::sqrt(squared);
  // From (3, 0, 4) with distances 1 and 10: distance 5, gain 0.2, pan 0.6, so left is 0.08 and
  // right 0.2.
  const f32 counted = std::min(spatial.max_distance, distance);
  const bool far = spatial.min_distance > 0 && spatial.min_distance < counted;
  const f32 gain = far ? spatial.min_distance / counted : 1;
  const f32 pan = squared > 0 ? spatial.x / distance : 0;
  return {(pan > 0 ? 1 - pan : 1) * gain, (pan < 0 ? 1 + pan : 1) * gain};
}

}  // namespace zq::audio
