/*
 * Converts float streams with a long filter whose rows are computed once, in `configure`. Input
 * gathers in a history until enough frames surround an output's moment; then each channel is
 * summed under the taps for that phase. Both ends of a stream are extended by mirrored frames, so
 * the sound doesn't start or stop against silence. `finish` makes the outputs still waiting for
 * frames to follow, and `reset` must precede the next stream.
 */
#include "audio/output/resampler.h"

#include <algorithm>

namespace zq::audio {
namespace {

// Configuring and building the rows must use the same shape, because the number of taps follows
// from it.
constexpr FilterShape music{16, 9, 0.97};

}  // namespace

bool Resampler::configure(u32 in_rate, u32 out_rate, u32 channels) {
  coefficients_.clear();
  reset();
  if (!conversion_.configure(in_rate, out_rate, channels, music)) return false;
  const RateConversion& c = conversion_;
  scratch_.assign(c.taps, 0);
  if (!c.taps) return true;
  // Exact phases stay below `phases` and are read directly. Otherwise the last phase blends
  // towards row `phases`, which must exist.
  const u32 rows = c.exact ? c.phases : c.phases + 1;  // one more to interpolate towards
  for (u32 row = 0; row < rows; ++row)
    for (const double tap : filter_row(c, music, row)) coefficients_.push_back(static_cast<float>(tap));
  return true;
}

void Resampler::reset() {
  conversion_.start();
  history_.clear();
  primed_ = false;
}

std::span<const float> Resampler::phase_taps(u32 phase, std::span<float> scratch) const {
  const RateConversion& c = conversion_;
  if (c.exact) return std::span(coefficients_).subspan(std::size_t{phase} * c.taps, c.taps);
  // With `up` 4,000 and 1,024 rows, phase 1,001 lies at 256.256: row 256 plus 0.256 of the way to
  // row 257.
  const double place = static_cast<double>(c.phases) * phase / c.up;
  const u32 row = static_cast<u32>(place);
  const float between = static_cast<float>(place - row);
  const float *before = &coefficients_[std::size_t{row} * c.taps], *after = before + c.taps;
  for (u32 k = 0; k < c.taps; ++k) scratch[k] = before[k] + (after[k] - before[k]) * between;
  return scratch.first(c.taps);
}

void Resampler::process(std::span<const float> input, std::vector<float>& output) {
  const RateConversion& c = conversion_;
  if (!hold_input(conversion_, input, history_, output)) return;
  // The mirror needs `lead` frames after the first one, which makes taps / 2 in all. Priming
  // sooner would leave silence in it for good.
  if (!primed_ && history_.size() / c.channels < c.taps / 2) return;
  prime();
  produce(false, output);
}

// Before the first frame stands the mirror image of those behind it.
void Resampler::prime() {
  if (primed_) return;
  primed_ = true;
  RateConversion& c = conversion_;
  const std::size_t lead = static_cast<std::size_t>(c.lead()), held = history_.size() / c.channels;
  std::vector<float> mirror(lead * c.channels);
  // Frames a, b, c become c, b, a, b, c: the first frame isn't doubled. A stream shorter than the
  // mirror leaves zeros at the far end.
  for (std::size_t p = 1; p <= lead && p < held; ++p)
    std::copy_n(&history_[p * c.channels], c.channels, &mirror[(lead - p) * c.channels]);
  history_.insert(history_.begin(), mirror.begin(), mirror.end());
  // The added frames come before frame 0, so the numbering starts below it; otherwise outputs
  // would be read from the wrong place.
  c.first_frame = -c.lead();
}

void Resampler::produce(bool last, std::vector<float>& output) {
  const RateConversion& c = conversion_;
  convert_held(conversion_, history_, last, [&](const float* frames) {
    // `c` refers to the live conversion, which advances after this function returns, so the phase
    // is that of the output at hand.
    const auto taps = phase_taps(c.phase, scratch_);
    for (u32 channel = 0; channel < c.channels; ++channel) {
      float sum = 0;
      for (u32 k = 0; k < c.taps; ++k) sum += taps[k] * frames[std::size_t{k} * c.channels + channel];
      output.push_back(sum);
    }
  });
}

void Resampler::finish(std::vector<float>& output) {
  RateConversion& c = conversion_;
  if (!c.channels || !c.taps || !c.frames_in) return;
  // A short stream may end before `process` had enough frames to prime it.
  prime();
  // Behind the last frame stands the mirror image too, which begins with that frame again.
  const std::size_t held = history_.size() / c.channels;
  for (std::size_t i = 1; i <= c.taps / 2; ++i) {
    // `held` also counts the mirror in front. Comparing with `frames_in` keeps that from being
    // mirrored again: three input frames give three mirrored ones, then zeros.
    const bool there = i <= held && i <= c.frames_in;
    for (u32 channel = 0; channel < c.channels; ++channel)
      history_.push_back(there ? history_[(held - i) * c.channels + channel] : 0);
  }
  produce(true, output);
}

}  // namespace zq::audio
