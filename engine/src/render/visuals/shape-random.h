// The dice of procedural shapes: a thing looks the same in every frame, run and machine.
#pragma once

#include <cstdint>
#include <string_view>

namespace kry::render {

inline constexpr float full_turn = 6.2831855f;

// FNV-1a.
constexpr std::uint64_t name_seed(std::string_view name) {
  std::uint64_t hash = 0xCBF29CE484222325;
  for (const unsigned char byte : name) hash = (hash ^ byte) * 0x100000001B3;
  return hash;
}

// SplitMix64.
struct ShapeRandom {
  static constexpr std::uint64_t step = 0x9E3779B97F4A7C15;

  std::uint64_t state = 0;

  static constexpr std::uint64_t scramble(std::uint64_t z) {
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    return z ^ z >> 31;
  }
  static constexpr float fraction(std::uint64_t bits) { return static_cast<float>(bits >> 40) * 0x1p-24f; }

  constexpr std::uint64_t next() { return scramble(state += step); }
  constexpr float draw(float span = 1, float least = 0) { return fraction(next()) * span + least; }
  constexpr ShapeRandom branch() { return {next()}; }
};

}  // namespace kry::render
