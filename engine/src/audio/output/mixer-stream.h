// Mixer stream: what was put into it, on its way to the mixer's rate and loudness.
#pragma once

#include "audio/output/resampler.h"
#include "audio/output/software-mixer.h"

namespace zq::audio {

class MixerStream final : public OutputStream {
 public:
  MixerStream(SoftwareMixer& mixer, const StreamFormat& format, RefillFunction refill, void* context);
  ~MixerStream() override;

  bool can_resample() const { return resampler_.conversion().channels != 0; }
  void add_to(i32* accumulator, u32 frames);  // with the lock held

  bool put(const void* bytes, i32 count) override;
  bool flush() override;
  i32 queued_bytes() const override;
  i32 available_bytes() const override;
  void clear() override;
  bool set_gain(float gain) override;
  bool set_side_gains(float left, float right) override;
  bool pause() override;
  bool resume() override;
  void lock() override { mixer_.lock(); }
  void unlock() override { mixer_.unlock(); }

 private:
  u32 available_frames() const { return static_cast<u32>((converted_.size() - converted_read_) / output_channels_); }
  std::size_t pending_bytes() const { return pending_.size() - consumed_; }
  void convert_until(u32 frames);
  bool refill(u32 missing_frames);  // whether it brought anything
  void decode_some();
  void update_factors();

  SoftwareMixer& mixer_;
  StreamFormat format_;
  RefillFunction refill_;
  void* refill_context_;
  u32 frame_bytes_, output_channels_;
  PcmResampler resampler_;
  std::vector<u8> pending_;
  std::size_t consumed_ = 0;  // bytes at the front of `pending_` that are decoded
  std::vector<i16> decoded_;
  std::vector<i32> converted_;
  std::size_t converted_read_ = 0;  // samples at the front of `converted_` that are mixed
  float gain_ = 1, left_gain_ = 1, right_gain_ = 1;
  i32 left_factor_ = 1 << 16, right_factor_ = 1 << 16;  // 16 bits of fraction
  bool paused_ = true;
  bool flushed_ = false;   // no more bytes follow for now
  bool finished_ = false;  // and the resampler's rest is played too
};

}  // namespace zq::audio
