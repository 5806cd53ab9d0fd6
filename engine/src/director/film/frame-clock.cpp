/*
 * Converts between frames, ticks, samples and chunks by exact ratios of whole numbers. Each
 * conversion builds a Ratio and rounds it down to find what a frame lies in, or up to find the
 * first frame of something. The two directions must keep these roundings, or a chunk's first frame
 * could fall into the chunk before.
 */
#include "director/film/frame-clock.h"

#include <algorithm>

#include "audio/offline/clips.h"
#include "base/exact/wide.h"

namespace zq::media::director {
namespace {

using base::game_math::U128;

u64 num(Rational r) { return static_cast<u64>(std::max<i64>(r.num, 0)); }
u64 den(Rational r) { return static_cast<u64>(std::max<i64>(r.den, 1)); }
u64 held(U128 value) { return value > UINT64_MAX ? UINT64_MAX : static_cast<u64>(value); }
u32 held_32(U128 value) { return value > UINT32_MAX ? UINT32_MAX : static_cast<u32>(value); }

// `a` divided by `b`: so much of the one for each of the other.
struct Ratio {
  // 30 ticks over 60 frames gives 30/60. Frame 5 then has 150/60: 2 rounded down, 3 rounded up,
  // rest 30. `by` is 0 when the divisor is 0, and counts then become the largest number. Products
  // are taken in 128 bits so that they do not wrap.
  u64 times, by;
  Ratio(Rational a, Rational b) : times(held(U128{num(a)} * den(b))), by(held(U128{den(a)} * num(b))) {}

  u64 floor_of(u64 count) const { return by ? held(U128{count} * times / by) : UINT64_MAX; }
  u64 ceiling_of(u64 count) const { return by ? held((U128{count} * times + by - 1) / by) : UINT64_MAX; }
  u64 rest_of(u64 count) const { return by ? static_cast<u64>(U128{count} * times % by) : 0; }
};

Rational inverse(Rational r) { return {static_cast<i64>(den(r)), static_cast<i64>(num(r))}; }
u64 chunk_ticks(const ChunkRule& rule) { return std::max<u64>(num(rule.length) / den(rule.length), 1); }

// Frames in so many seconds.
Ratio frames_in(const FrameClock& clock, Rational seconds) {
  Ratio frames{seconds, inverse(clock.framerate)};
  // The inverse of a rate of 0 has the denominator 0, which counts as 1, so without this line a
  // film without a framerate would still get frames.
  if (!num(clock.framerate)) frames.times = 0;
  return frames;
}

}  // namespace

Rational rational_of(Decimal value) {
  // 10 to the 18th is the largest power of ten that an i64 holds.
  constexpr u32 most_places = 18;
  i64 power = 1;
  for (u32 place = std::min(value.places, most_places); place > 0; --place) power *= 10;
  return {value.units, power};
}

u32 frame_tick(const FrameClock& clock, u64 frame) {
  return held_32(U128{clock.first_tick} + Ratio{clock.tickrate, clock.framerate}.floor_of(frame));
}

// At 30 ticks and 60 frames a second from tick 0, frame 5 lies at tick 2.5: it needs tick 3, with
// alpha 30 * 65536 / 60 = 32768. A frame right on a tick keeps the full alpha. The test for the
// largest tick keeps `tick + 1` from wrapping.
FramePlace frame_place(const FrameClock& clock, u64 frame) {
  const Ratio ticks{clock.tickrate, clock.framerate};
  const u32 tick = frame_tick(clock, frame);
  const u64 rest = ticks.rest_of(frame);
  if (rest == 0 || tick == UINT32_MAX) return {tick};
  return {tick + 1, static_cast<u32>(U128{rest} * FramePlace::on_tick / ticks.by)};
}

u64 first_frame_of_tick(const FrameClock& clock, u32 tick) {
  return tick <= clock.first_tick ? 0 : Ratio{clock.framerate, clock.tickrate}.ceiling_of(tick - clock.first_tick);
}

SampleRange frame_samples(const FrameClock& clock, u64 frame) {
  const Ratio samples{{audio::offline_mix::sample_rate, 1}, clock.framerate};
  // One frame's end is the next one's first sample, so the sound has no gaps or overlaps even
  // where the rates do not divide evenly.
  return {samples.floor_of(frame), samples.floor_of(held(U128{frame} + 1))};
}

u64 frames_of_seconds(const FrameClock& clock, Decimal seconds) {
  const Rational length = rational_of(seconds);
  const Ratio each = frames_in(clock, {1, length.den});
  // Halves go up: 0.125 seconds at 60 frames a second is 7.5 frames and gives 8.
  const bool up = U128{each.rest_of(num(length))} * 2 >= each.by;
  return held(U128{each.floor_of(num(length))} + up);
}

u64 chunk_first_frame(const FrameClock& clock, const ChunkRule& rule, u32 chunk) {
  if (rule.mode == ChunkMode::seconds) return frames_in(clock, rule.length).ceiling_of(chunk);
  const U128 tick = U128{chunk} * chunk_ticks(rule) + clock.first_tick;
  return first_frame_of_tick(clock, std::min<u32>(held_32(tick), INT32_MAX));
}

u32 chunk_of_frame(const FrameClock& clock, const ChunkRule& rule, u64 frame) {
  if (rule.mode == ChunkMode::ticks) return held_32((frame_tick(clock, frame) - clock.first_tick) / chunk_ticks(rule));
  Ratio chunks = frames_in(clock, rule.length);
  // Turns frames for each chunk into chunks for each frame. With 60 seconds at 60 frames a second,
  // frame 3599 is in chunk 0 and frame 3600 in chunk 1.
  std::swap(chunks.times, chunks.by);
  return held_32(chunks.floor_of(frame));
}

// Counts up to the last frame's chunk: 3601 frames of the example above make 2 chunks. No frames
// is a case of its own, since `frames - 1` would wrap.
u32 chunk_count(const FrameClock& clock, const ChunkRule& rule, u64 frames) {
  return frames ? held_32(U128{chunk_of_frame(clock, rule, frames - 1)} + 1) : 0;
}

}  // namespace zq::media::director
