// Brings a stream of samples to the rate of the device.
#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "audio/output/resampler.h"

namespace zq::audio {
namespace {

constexpr FilterShape effects{6, 7.85726, 1};
// At 14 bits a tap of 1 is 16,384 and fits an i16. A full-scale sample times 1 is 2^29, which
// leaves a factor of four in the i32 sums for taps of both signs.
constexpr i32 fraction_bits = 14, one = 1 << fraction_bits;

// Rounded taps that still add up to one.
std::vector<i16> rounded(const std::vector<double>& taps) {
  std::vector<i16> row;
  for (const double tap : taps) row.push_back(static_cast<i16>(std::lround(tap * one)));
  // Three taps of 1/3 would each round to 5,461 and add up to 16,383. The first largest tap takes
  // the missing 1, where it matters least, so a constant input keeps its level.
  const i32 sum = std::accumulate(row.begin(), row.end(), 0);
  i16& largest = *std::max_element(row.begin(), row.end());
  largest = static_cast<i16>(largest + one - sum);
  return row;
}

// With the number of channels known, the compiler keeps the sums in registers.
template <u32 known_channels>
void convert_all(RateConversion& c, std::vector<i16>& history, std::span<const i16> coefficients, bool last,
                 std::vector<i32>& output) {
  const u32 channels = known_channels ? known_channels : c.channels, taps = c.taps;
  convert_held(c, history, last, [&](const i16* frames) {
    // With `up` 4,000 and 1,024 phases, phase 3,999 gives 8,193,952 / 8,000 = row 1,024, one past
    // the last phase. The table therefore has phases + 1 rows.
    const u64 row = c.exact ? c.phase : (u64{2} * c.phase * c.phases + c.up) / (u64{2} * c.up);  // the nearest
    const i16* tap = &coefficients[row * taps];
    std::array<i32, known_channels ? known_channels : 8> sums;
    // Starting at half a unit makes the final shift round to the nearest instead of down.
    sums.fill(one / 2);
    for (u32 k = 0; k < taps; ++k)
      for (u32 channel = 0; channel < channels; ++channel) sums[channel] += tap[k] * *frames++;
    const std::size_t end = output.size();
    output.resize(end + channels);
    for (u32 channel = 0; channel < channels; ++channel) output[end + channel] = sums[channel] >> fraction_bits;
  });
}

}  // namespace

bool PcmResampler::configure(u32 in_rate, u32 out_rate, u32 channels) {
  coefficients_.clear();
  const bool sound = conversion_.configure(in_rate, out_rate, channels, effects);
  const RateConversion& c = conversion_;
  // Equal rates have no taps and need no table. After a refusal the conversion is blank, so the
  // table stays empty as well.
  if (c.taps)
    for (u32 row = 0; row <= c.phases; ++row) {
      const std::vector<i16> taps = rounded(filter_row(c, effects, row));
      coefficients_.insert(coefficients_.end(), taps.begin(), taps.end());
    }
  // Comes last because the silence in front depends on the new number of taps and channels.
  reset();
  return sound;
}

// Before the first frame there is silence.
void PcmResampler::reset() {
  conversion_.start();
  // With 12 taps, 5 silent frames numbered -5 to -1 go in front, so the first output can be
  // centred on frame 0. It still waits for frames 0 to 6.
  const i64 lead = conversion_.taps ? conversion_.lead() : 0;
  history_.assign(static_cast<std::size_t>(lead) * conversion_.channels, 0);
  conversion_.first_frame = -lead;
}

void PcmResampler::process(std::span<const i16> input, std::vector<i32>& output) {
  if (hold_input(conversion_, input, history_, output)) produce(false, output);
}

void PcmResampler::produce(bool last, std::vector<i32>& output) {
  const u32 channels = conversion_.channels;
  // Mono and stereo get loops of fixed size; 0 makes the loop read the channel count at run time.
  const auto convert = channels == 1 ? convert_all<1> : channels == 2 ? convert_all<2> : convert_all<0>;
  convert(conversion_, history_, coefficients_, last, output);
}

void PcmResampler::finish(std::vector<i32>& output) {
  const RateConversion& c = conversion_;
  if (!c.channels || !c.taps || !c.frames_in) return;
  // Half a filter of silence lets the last outputs be made. It isn't added to `frames_in`, so the
  // number of frames due stays that of the real input. The padding remains in the history: call
  // `reset` before another stream.
  history_.resize(history_.size() + std::size_t{c.taps / 2} * c.channels);
  produce(true, output);
}

u64 PcmResampler::owed_frames() const {
  const RateConversion& c = conversion_;
  // Must come first: an unconfigured conversion has `down` 0, by which `frames_due` would divide.
  // Example: 100 frames from 22,050 to 44,100 Hz are worth 200, `process` makes 188 of them, and
  // 12 are owed.
  if (!c.channels || !c.taps) return 0;
  return c.frames_due() > c.frames_out ? c.frames_due() - c.frames_out : 0;
}

}  // namespace zq::audio
