/*
 * Carries a stream's bytes from `put` to the mixer's sum. They wait in `pending_`, are decoded and
 * resampled into `converted_`, and `add_to` scales them for both sides. The mixer's demand drives
 * this: when too little is converted, more is decoded or the refill function is asked. That
 * function runs with the lock held, so the lock must let the same thread in again when it calls
 * `put`.
 */
#include "audio/output/mixer-stream.h"

#include <algorithm>
#include <mutex>

#include "audio/output/sample-conversion.h"

namespace zq::audio {
namespace {

using Guard = std::lock_guard<const SoftwareMixer>;

// A gain of 0.5 becomes 32768. The cap of 16 keeps the result at 2^20, well inside an i32.
i32 fixed(float gain) {
  if (!(gain > 0)) return 0;  // no number either
  return static_cast<i32>(std::min(gain, 16.0f) * 65'536.0f + 0.5f);
}

}  // namespace

MixerStream::MixerStream(SoftwareMixer& mixer, const StreamFormat& format, RefillFunction refill, void* context)
    : mixer_(mixer),
      format_(format),
      refill_(refill),
      refill_context_(context),
      frame_bytes_(frame_bytes(format)),
      output_channels_(std::min<u32>(format.channels, 2)) {
  resampler_.configure(format.rate, mixer_rate, output_channels_);
}

// Leaves the mixer's list under the lock, so no mix can meet a stream that is half destroyed.
MixerStream::~MixerStream() {
  const Guard guard{mixer_};
  std::erase(mixer_.streams_, this);
}

void MixerStream::add_to(i32* accumulator, u32 frames) {
  if (paused_) return;
  convert_until(frames);
  const u32 count = std::min(available_frames(), frames);
  if (!count) return;
  const i32* sample = &converted_[converted_read_];
  // For mono this is 0, and both sides take the same sample.
  const u32 second = output_channels_ - 1;
  for (u32 i = 0; i < count; ++i, sample += output_channels_, accumulator += 2) {
    // The factor has 16 bits of fraction and 8 are shifted out, so the sum keeps 8: at gain 1 a
    // sample of 1000 adds 256000.
    accumulator[0] += static_cast<i32>(i64{sample[0]} * left_factor_ >> 8);
    accumulator[1] += static_cast<i32>(i64{sample[second]} * right_factor_ >> 8);
  }
  constexpr std::size_t most_read = 32'768;  // samples kept in front before the rest is moved up
  converted_read_ += std::size_t{count} * output_channels_;
  // Samples already mixed stay in front until all are used or they pass the limit, which saves
  // moving the rest up after each mix.
  if (converted_read_ != converted_.size() && converted_read_ <= most_read) return;
  converted_.erase(converted_.begin(), converted_.begin() + static_cast<std::ptrdiff_t>(converted_read_));
  converted_read_ = 0;
}

// Uses up whole pending frames first, then asks for more, and after a flush takes what the
// resampler held back. It may return with fewer frames than wanted; the stream is then silent for
// the remainder.
void MixerStream::convert_until(u32 frames) {
  for (int refills = 0; available_frames() < frames;) {
    if (pending_bytes() >= frame_bytes_) {
      decode_some();
      continue;
    }
    // The try is counted before its result is known, so refills that bring less than a frame
    // cannot keep the mixer here for ever.
    if (refill_ && refills < 4 && (++refills, refill(frames - available_frames()))) continue;
    if (!flushed_ || finished_) return;
    resampler_.finish(converted_);
    finished_ = true;
  }
}

bool MixerStream::refill(u32 missing_frames) {
  const std::size_t before = pending_bytes();
  // Rounds up to source frames: at half the mixer's rate, 100 missing frames ask for 50, and 12
  // more are added below.
  u64 frames = (u64{missing_frames} * format_.rate + mixer_rate - 1) / mixer_rate;
  if (format_.rate != mixer_rate) frames += 12;  // which the resampler holds back
  refill_(refill_context_, this, static_cast<i32>(std::min<u64>(frames * frame_bytes_, INT32_MAX)));
  return pending_bytes() > before;
}

void MixerStream::decode_some() {
  constexpr std::size_t most_frames = 1'024;
  // Takes whole frames, so a frame cut in two by `put` waits in `pending_` for its other bytes.
  const std::size_t bytes = std::min(pending_bytes() / frame_bytes_, most_frames) * frame_bytes_;
  decode_frames(format_, std::span(pending_).subspan(consumed_, bytes), decoded_);
  consumed_ += bytes;
  if (consumed_ == pending_.size()) {
    pending_.clear();
    consumed_ = 0;
  }
  resampler_.process(decoded_, converted_);
}

bool MixerStream::put(const void* bytes, i32 count) {
  if (count < 0) return false;
  const Guard guard{mixer_};
  // Once the rest was played out, new bytes begin a new sound. A flush not yet carried out is just
  // cancelled, and the sound runs on unbroken.
  if (finished_) resampler_.reset();
  flushed_ = finished_ = false;
  // A movie is always ahead of what is heard, so what was played has to go from the front.
  if (consumed_ > pending_.size() / 2) {
    // Waiting until more than half is used means that fewer bytes are moved than dropped.
    pending_.erase(pending_.begin(), pending_.begin() + static_cast<std::ptrdiff_t>(consumed_));
    consumed_ = 0;
  }
  const u8* from = static_cast<const u8*>(bytes);
  pending_.insert(pending_.end(), from, from + count);
  return true;
}

bool MixerStream::flush() {
  const Guard guard{mixer_};
  flushed_ = true;
  return true;
}

i32 MixerStream::queued_bytes() const {
  const Guard guard{mixer_};
  return static_cast<i32>(pending_bytes());
}

// Converted sound not yet mixed, counted in bytes of the source format and rounded up. After a
// flush it includes what the resampler still owes; bytes not yet decoded are left to
// `queued_bytes`.
i32 MixerStream::available_bytes() const {
  const Guard guard{mixer_};
  const u64 owed = flushed_ && !finished_ ? resampler_.owed_frames() : 0;
  return static_cast<i32>(frame_bytes_ * (((available_frames() + owed) * format_.rate + mixer_rate - 1) / mixer_rate));
}

// Gains and the paused state outlast this.
void MixerStream::clear() {
  const Guard guard{mixer_};
  pending_.clear();
  converted_.clear();
  consumed_ = converted_read_ = 0;
  resampler_.reset();
  flushed_ = finished_ = false;
}

bool MixerStream::set_gain(float gain) {
  const Guard guard{mixer_};
  gain_ = gain;
  update_factors();
  return true;
}

bool MixerStream::set_side_gains(float left, float right) {
  const Guard guard{mixer_};
  left_gain_ = left;
  right_gain_ = right;
  update_factors();
  return true;
}

void MixerStream::update_factors() {
  left_factor_ = fixed(gain_ * left_gain_);
  right_factor_ = fixed(gain_ * right_gain_);
}

// While paused, nothing is converted or refilled, so `resume` goes on at the same sample.
bool MixerStream::pause() {
  const Guard guard{mixer_};
  paused_ = true;
  return true;
}

bool MixerStream::resume() {
  const Guard guard{mixer_};
  paused_ = false;
  return true;
}

}  // namespace zq::audio
