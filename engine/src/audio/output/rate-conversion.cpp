/*
 * Reduces a pair of rates to a fraction, sizes a filter for it and computes that filter's taps for
 * a given place between two input frames. The taps are a sinc wave under a Kaiser window.
 * Configuring comes first, since the taps are worked out from the rates and sizes it stores;
 * starting a stream resets the counters and leaves those alone.
 */
#include "audio/output/rate-conversion.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace zq::audio {
namespace {

constexpr u32 least_rate = 1'000, greatest_rate = 768'000, most_channels = 8;

// The modified Bessel function of order 0.
double bessel(double x) {
  // Sums the power series, getting each term from the one before. For x = 2 the terms are 1, 1,
  // 1/4, 1/36 and so on. It stops once a term no longer changes the sum.
  const double square = x * x / 4;
  double sum = 1, term = 1;
  for (int i = 1; i < 64; ++i) {
    term *= square / (i * i);
    sum += term;
    if (term < 1e-17 * sum) break;
  }
  return sum;
}

// Below 1 when the rate is lowered: then the filter is wider and lets less pass.
double scale_of(const RateConversion& c) { return std::min(1.0, static_cast<double>(c.out_rate) / c.in_rate); }

}  // namespace

bool RateConversion::accepts(u32 from, u32 to, u32 channel_count) {
  for (const u32 rate : {from, to})
    if (rate < least_rate || rate > greatest_rate) return false;
  return channel_count >= 1 && channel_count <= most_channels;
}

bool RateConversion::configure(u32 from, u32 to, u32 channel_count, const FilterShape& shape) {
  *this = {};
  // The object was blanked above, so a refusal leaves `channels` at 0, which the callers take as
  // not configured.
  if (!accepts(from, to, channel_count)) return false;
  in_rate = from;
  out_rate = to;
  channels = channel_count;
  // 48,000 to 44,100 Hz has the common divisor 300, so `up` is 147 and `down` 160.
  const u32 common = std::gcd(from, to);
  up = to / common;
  down = from / common;
  if (from == to) return true;
  // Lowering the rate widens the filter: a half width of 16 from 48,000 to 44,100 Hz becomes 17.4,
  // rounded up to 18, so 36 taps.
  taps = 2 * static_cast<u32>(std::ceil(shape.half_width / scale_of(*this)));
  exact = up <= most_phases;
  phases = std::min(up, most_phases);
  return true;
}

void RateConversion::start() {
  position = first_frame = 0;
  phase = 0;
  frames_in = frames_out = 0;
}

std::vector<double> filter_row(const RateConversion& c, const FilterShape& shape, u32 row) {
  const double scale = scale_of(c), half = shape.half_width / scale, flat = bessel(shape.beta);
  // `row` may equal `phases`: that is the filter for a moment one whole frame on, which tables
  // hold as their last row.
  const double moment = static_cast<double>(row) / c.phases;
  std::vector<double> taps(c.taps);
  for (u32 k = 0; k < c.taps; ++k) {
    const double x = static_cast<double>(k) - static_cast<double>(c.lead()) - moment;
    // The window has ended here, so the tap stays 0. Further out, the square root below would get
    // a negative number.
    if (std::abs(x / half) >= 1) continue;
    const double angle = x * scale * shape.cutoff * std::numbers::pi;
    // The wave's limit at 0 is 1; dividing would give 0 / 0.
    const double wave = angle == 0 ? 1 : std::sin(angle) / angle;
    taps[k] = wave * bessel(shape.beta * std::sqrt(1 - x / half * (x / half))) / flat;
  }
  // Without this, the level of a constant input would change slightly from one phase to the next.
  const double sum = std::accumulate(taps.begin(), taps.end(), 0.0);
  for (double& tap : taps) tap /= sum;
  return taps;
}

}  // namespace zq::audio
