// Rate conversion: the filter that brings sound to another rate, and how far a stream has come through it.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::audio {

struct FilterShape {
  double half_width;  // input frames to each side when the rate is raised
  double beta;        // of the Kaiser window
  double cutoff;      // part of the lower of the two greatest frequencies that passes
};

// Output frame n stands for the input's moment n x in_rate / out_rate: nothing is delayed, nothing drifts.
struct RateConversion {
  static constexpr u32 most_phases = 1'024;

  u32 in_rate = 0, out_rate = 0;
  u32 channels = 0;      // 0: not configured
  u32 up = 0, down = 0;  // the rates in lowest terms
  u32 taps = 0;          // frames under the filter, even; 0: equal rates, samples pass through
  u32 phases = 0;        // positions between two frames for which the filter is known
  bool exact = false;    // every output moment has a phase of its own
  i64 position = 0;      // frame before the next output's moment
  u32 phase = 0;         // how far behind it, in units of 1 / up
  i64 first_frame = 0;   // number of the first frame that is still held
  u64 frames_in = 0, frames_out = 0;

  static bool accepts(u32 from, u32 to, u32 channel_count);  // 1,000 to 768,000 Hz, 1 to 8 channels
  bool configure(u32 from, u32 to, u32 channel_count, const FilterShape& shape);
  void start();  // a new stream

  i64 lead() const { return i64{taps} / 2 - 1; }  // frames that the filter needs before the output's moment
  u64 frames_due() const { return (up * frames_in + down - 1) / down; }  // what the input so far is worth
  void advance() {
    position += (phase + down) / up;
    phase = (phase + down) % up;
    ++frames_out;
  }
};

// The filter for one position between two frames, `row` / phases; its taps add up to 1.
std::vector<double> filter_row(const RateConversion& conversion, const FilterShape& shape, u32 row);

// Takes the whole frames of `input` into `history`, or straight to `output` where the rates are equal.
// True when there is something to convert.
template <class Sample, class Out>
bool hold_input(RateConversion& c, std::span<const Sample> input, std::vector<Sample>& history,
                std::vector<Out>& output) {
  if (!c.channels) return false;
  const std::size_t frames = input.size() / c.channels;
  input = input.first(frames * c.channels);
  c.frames_in += frames;
  if (c.taps) {
    history.insert(history.end(), input.begin(), input.end());
    return true;
  }
  output.insert(output.end(), input.begin(), input.end());
  c.frames_out += frames;
  return false;
}

// Calls `convert` with the frames under the filter for each output that can be made, then drops what no later one
// needs.
template <class Sample, class Convert>
void convert_held(RateConversion& c, std::vector<Sample>& history, bool last, const Convert& convert) {
  const i64 end = c.first_frame + static_cast<i64>(history.size() / c.channels);
  const u64 due = c.frames_due();
  while (c.position + c.taps / 2 < end && !(last && c.frames_out >= due)) {
    convert(&history[static_cast<std::size_t>(c.position - c.lead() - c.first_frame) * c.channels]);
    c.advance();
  }
  const i64 needed = end < c.position - c.lead() ? end : c.position - c.lead();
  history.erase(history.begin(), history.begin() + (needed - c.first_frame) * c.channels);
  c.first_frame = needed;
}

}  // namespace zq::audio
