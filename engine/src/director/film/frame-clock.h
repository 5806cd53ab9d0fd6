// Frame clock: where each frame of a film lies among the match's ticks, the sound's samples and the chunks.
//
// All of it is exact, in whole numbers. What does not fit becomes the largest number of its type.
#pragma once

#include "formats/documents/director-script.h"

namespace zq::media::director {

using formats::zqscript::ChunkMode;
using formats::zqscript::Decimal;

// A numerator below 0 counts as 0, a denominator below 1 as 1.
struct Rational {
  i64 num = 0, den = 1;
};
Rational rational_of(Decimal value);

struct FrameClock {
  u32 first_tick = 0;  // of frame 0
  Rational tickrate{30, 1}, framerate{60, 1};
};

struct ChunkRule {
  ChunkMode mode = ChunkMode::seconds;
  Rational length{60, 1};
};

struct FramePlace {
  static constexpr u32 on_tick = 65536;
  u32 tick = 0;         // that the match must have reached
  u32 alpha = on_tick;  // of the way to it from the tick before
  bool operator==(const FramePlace&) const = default;
};

struct SampleRange {
  u64 first = 0, end = 0;
};

u32 frame_tick(const FrameClock&, u64 frame);  // the last one at or before it
FramePlace frame_place(const FrameClock&, u64 frame);
u64 first_frame_of_tick(const FrameClock&, u32 tick);  // at or after it
SampleRange frame_samples(const FrameClock&, u64 frame);
u64 frames_of_seconds(const FrameClock&, Decimal seconds);  // to the nearest

u64 chunk_first_frame(const FrameClock&, const ChunkRule&, u32 chunk);
u32 chunk_of_frame(const FrameClock&, const ChunkRule&, u64 frame);
u32 chunk_count(const FrameClock&, const ChunkRule&, u64 frames);

}  // namespace zq::media::director
