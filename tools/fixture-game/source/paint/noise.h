// Noise: chance that is the same in every run.
#pragma once

#include <cmath>
#include <cstdint>

namespace fixture {

struct Dice {
  std::uint32_t state;
  explicit Dice(std::uint32_t seed) : state(seed * 2654435761u + 12345u) {}
  std::uint32_t next() {
    state ^= state << 13, state ^= state >> 17, state ^= state << 5;
    if (state == 0) state = 0x9E3779B9u;
    return state;
  }
  float unit() { return static_cast<float>(next() >> 8) / 16777216.0f; }
  float between(float low, float high) { return low + (high - low) * unit(); }
  int below(int count) { return static_cast<int>(next() % static_cast<std::uint32_t>(count)); }
};

inline float hash(int x, int y, std::uint32_t seed) {
  std::uint32_t h =
      static_cast<std::uint32_t>(x) * 0x8DA6B343u ^ static_cast<std::uint32_t>(y) * 0xD8163841u ^ seed * 0xCB1AB31Fu;
  h ^= h >> 13, h *= 0x5BD1E995u, h ^= h >> 15, h *= 0x27D4EB2Fu, h ^= h >> 15;
  return static_cast<float>(h >> 8) / 16777216.0f;
}

// Smooth noise of 0 to 1 with one bump a unit; `period` above 0 makes it repeat after so many units.
inline float noise(float x, float y, std::uint32_t seed, int period = 0) {
  const float fx = std::floor(x), fy = std::floor(y);
  const int x0 = static_cast<int>(fx), y0 = static_cast<int>(fy);
  auto corner = [&](int i, int j) {
    int cx = x0 + i, cy = y0 + j;
    if (period > 0) cx = ((cx % period) + period) % period, cy = ((cy % period) + period) % period;
    return hash(cx, cy, seed);
  };
  auto ease = [](float t) { return t * t * (3.0f - 2.0f * t); };
  const float u = ease(x - fx), v = ease(y - fy);
  const float top = corner(0, 0) + (corner(1, 0) - corner(0, 0)) * u;
  const float bottom = corner(0, 1) + (corner(1, 1) - corner(0, 1)) * u;
  return top + (bottom - top) * v;
}

// Several octaves of it, still 0 to 1.
inline float clouds(float x, float y, int octaves, std::uint32_t seed, int period = 0) {
  float sum = 0, weight = 0.5f, total = 0;
  for (int i = 0; i < octaves; ++i) {
    sum += weight * noise(x, y, seed + static_cast<std::uint32_t>(i) * 101u, period);
    total += weight;
    x *= 2, y *= 2, period *= 2, weight *= 0.5f;
  }
  return sum / total;
}

// The same bent by a wider noise, so that nothing in it runs along the axes.
inline float drifts(float x, float y, int octaves, std::uint32_t seed) {
  return clouds(x + 1.6f * clouds(x * 1.3f, y * 1.3f, 2, seed + 7),
                y + 1.6f * clouds(x * 1.3f + 9, y * 1.3f, 2, seed + 8), octaves, seed);
}

}  // namespace fixture
