/*
 * Turns levels and placements into integer gains with 15 bits of fraction, where 32768 is full.
 * `centibel_gain` multiplies entries of two tables built at compile time, and `voice_gains` scales
 * the result for the left and right side.
 */
#include "audio/offline/gains.h"

#include <array>

namespace zq::audio::offline_mix {
namespace {

constexpr int table_bits = 30;

// Entry n is the gain of n steps down. The compiler works it out, so no library's rounding has a say.
template <std::size_t Size>
consteval std::array<u64, Size> gain_table(f64 decibels_a_step) {
  constexpr f64 log_of_ten = 2.302585092994045684;
  constexpr int terms = 40;
  std::array<u64, Size> table{};
  for (std::size_t n = 0; n < Size; ++n) {
    const f64 exponent = static_cast<f64>(n) * decibels_a_step / 20 * log_of_ten;
    f64 power = 1;
    // Sums the series of e to the power of `exponent` from its last term inwards. The exponent is
    // positive and the gain is the inverse, so no terms cancel.
    for (int term = terms; term > 0; --term) power = 1 + power * exponent / term;
    table[n] = static_cast<u64>((1 << table_bits) / power + 0.5);
  }
  return table;
}

constexpr auto decibel_table = gain_table<20>(1);
constexpr auto hundredth_table = gain_table<100>(0.01);

i32 gain_of(f32 factor) { return factor >= 1 ? full_gain : factor > 0 ? static_cast<i32>(factor * full_gain) : 0; }

}  // namespace

i32 centibel_gain(i32 level) {
  if (level >= 0) return full_gain;
  // Widened before the sign is turned, since the lowest i32 has no positive counterpart.
  const u64 down = static_cast<u64>(-i64{level}), decibels = down / 100;
  // Level -2350 is 23.5 decibels down: entry 50 of the hundredths, entry 3 of the decibels, and
  // one division by 10 for the other 20.
  u64 gain = hundredth_table[down % 100] * decibel_table[decibels % 20] >> table_bits;
  for (u64 tenths = decibels / 20; tenths > 0 && gain > 0; --tenths) gain /= 10;
  return static_cast<i32>(gain >> (table_bits - gain_bits));
}

VoiceGains voice_gains(i32 level, const Spatial& spatial) {
  const i32 gain = centibel_gain(level);
  const StereoGain sides = spatial_stereo_gain(spatial);
  return {gain * gain_of(sides.left) >> gain_bits, gain * gain_of(sides.right) >> gain_bits};
}

}  // namespace zq::audio::offline_mix
