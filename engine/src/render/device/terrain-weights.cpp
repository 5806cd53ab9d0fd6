/*
 * Turns a place and its normal into three shares: rock in x, gravel in z and the rest in y. Slope,
 * relative height and four octaves of lattice noise decide between them. Nothing is kept between
 * calls, so equal input gives equal shares and a caller may store them.
 */
#include "render/device/terrain-weights.h"

namespace kry::render::d3d11 {
namespace {

// A NaN fails the comparison and becomes 0.
float saturate(float x) { return x > 0 ? std::min(x, 1.0f) : 0; }
float frac(float x) { return x - std::floor(x); }
float mix(float a, float b, float t) { return a + (b - a) * t; }
float eased(float t) { return t * t * (3 - 2 * t); }
float smoothstep(float low, float high, float x) { return eased(saturate((x - low) / (high - low))); }

float field_hash(Vec3 p) {
  Vec3 q{frac(p.x * 0.1031f), frac(p.y * 0.1031f), frac(p.z * 0.1031f)};
  const float shift = dot(q, Vec3{q.y + 33.33f, q.z + 33.33f, q.x + 33.33f});
  q += {shift, shift, shift};
  return frac((q.x + q.y) * q.z);
}

float field_noise(Vec3 p) {
  const Vec3 cell{std::floor(p.x), std::floor(p.y), std::floor(p.z)}, f = p - cell;
  const auto row = [&](float y, float z) {
    return mix(field_hash(cell + Vec3{0, y, z}), field_hash(cell + Vec3{1, y, z}), eased(f.x));
  };
  return mix(mix(row(0, 0), row(1, 0), eased(f.y)), mix(row(0, 1), row(1, 1), eased(f.y)), eased(f.z));
}

float field_fbm(Vec3 p) {
  // The four weights, each half the one before, add up to 0.5333333 * 1.875, about 1.
  float sum = 0, weight = 0.5333333f;
  for (int octave = 0; octave < 4; ++octave) {
    sum += weight * field_noise(p);
    p = p * 2.03f + Vec3{17.7f, 9.2f, 13.1f};
    weight *= 0.5f;
  }
  return sum;
}

}  // namespace

Vec3 terrain_layer_weights(Vec3 position, Vec3 unit_normal, const TerrainLayers& layers) {
  const float slope = 1 - saturate(std::abs(unit_normal.y));
  const float altitude =
      saturate((position.y - layers.min_height) / std::max(layers.max_height - layers.min_height, 1.0f));
  const float breakup = field_fbm(position * 0.035f);
  const float rock = smoothstep(0.12f, 0.55f, slope + altitude * 0.12f + (breakup - 0.5f) * 0.12f);
  // Flat ground at the lowest height with a breakup of 0.5 has rock 0, gravel about 0.175 and
  // about 0.825 for the rest.
  const float gravel = (1 - rock) * smoothstep(0.42f, 0.72f, breakup + slope * 0.35f);
  return {rock, std::max(1 - rock - gravel, 0.0f), gravel};
}

}  // namespace kry::render::d3d11
