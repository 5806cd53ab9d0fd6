// Device patience: how long a sound device that is missing is left alone, since each look for it takes time.
#pragma once

#include <algorithm>

#include "base/numbers.h"

namespace zq::audio {

// In milliseconds. One may be plugged in at any time, or the system's sound service start late.
class DevicePatience {
 public:
  bool over(u64 now) const { return now >= next_look_; }
  void failed(u64 now) {
    next_look_ = now + pause_;
    pause_ = std::min(2 * pause_, longest_pause);
  }
  void found() { *this = {}; }

 private:
  static constexpr u64 first_pause = 4000, longest_pause = 8000;
  u64 next_look_ = 0, pause_ = first_pause;
};

}  // namespace zq::audio
