// Resampler: music at another rate, for the ear; and the faster one for all that the mixer plays.
#pragma once

#include <span>

#include "audio/output/rate-conversion.h"

namespace zq::audio {

// Floats in, floats out. Ignores all calls until it is configured. Outputs are appended.
class Resampler {
 public:
  bool configure(u32 in_rate, u32 out_rate, u32 channels);
  void reset();                                                            // a new stream at the same rates
  void process(std::span<const float> input, std::vector<float>& output);  // whole frames
  void finish(std::vector<float>& output);                                 // what the end of the stream still owes
  // The filter at `phase` / up between two frames: a row of the table, or one that is worked out in `scratch`.
  std::span<const float> phase_taps(u32 phase, std::span<float> scratch) const;
  const RateConversion& conversion() const { return conversion_; }

 private:
  void prime();
  void produce(bool last, std::vector<float>& output);

  RateConversion conversion_;
  std::vector<float> coefficients_, scratch_, history_;
  bool primed_ = false;  // the stream's beginning is extended
};

// 16 bits in, 32 bits at the same scale out, not clamped.
class PcmResampler {
 public:
  bool configure(u32 in_rate, u32 out_rate, u32 channels);
  void reset();
  void process(std::span<const i16> input, std::vector<i32>& output);
  void finish(std::vector<i32>& output);
  u64 owed_frames() const;  // what `finish` would append
  const RateConversion& conversion() const { return conversion_; }

 private:
  void produce(bool last, std::vector<i32>& output);

  RateConversion conversion_;
  std::vector<i16> coefficients_, history_;
};

}  // namespace zq::audio
