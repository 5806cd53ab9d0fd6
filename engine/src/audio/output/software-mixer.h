// Software mixer: adds up all open streams of an output in blocks of 44,100 Hz stereo.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "audio/output/sound-output.h"

namespace zq::audio {

class MixerStream;

// The output's lock. One thread may take it again while it holds it. Without functions there is no locking.
struct MixerLock {
  void* context = nullptr;
  void (*lock)(void* context) = nullptr;
  void (*unlock)(void* context) = nullptr;
};

// Outlives its streams.
class SoftwareMixer {
 public:
  explicit SoftwareMixer(const MixerLock& lock) : lock_(lock) {}
  SoftwareMixer(const SoftwareMixer&) = delete;
  SoftwareMixer& operator=(const SoftwareMixer&) = delete;

  // Null with the reason in `error`.
  std::unique_ptr<OutputStream> open_stream(const StreamFormat& format, RefillFunction refill, void* context,
                                            std::string& error);
  void mix(i16* out, u32 frames);  // left and right in turn
  std::size_t stream_count();

  void lock() const {
    if (lock_.lock) lock_.lock(lock_.context);
  }
  void unlock() const {
    if (lock_.unlock) lock_.unlock(lock_.context);
  }

 private:
  friend MixerStream;

  MixerLock lock_;
  std::vector<MixerStream*> streams_, mixed_;  // in the order of opening; those of the block at hand
  std::vector<i32> accumulator_;               // 8 bits of fraction
};

}  // namespace zq::audio
