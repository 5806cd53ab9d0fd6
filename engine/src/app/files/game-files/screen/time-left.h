// Time left: how long a copy will still take, at the speed of its last seconds.
#pragma once

#include <deque>
#include <optional>

#include "base/numbers.h"

namespace zq::app::game_files {

// Times are nanoseconds of a steady clock.
class TimeLeft {
 public:
  explicit TimeLeft(u64 started = 0) : started_(started) {}

  // Seconds; nothing at first, and while nothing moves.
  std::optional<u32> update(u64 now, u64 copied_bytes, u64 total_bytes);

 private:
  struct Sample {
    u64 time, bytes;
  };
  u64 started_;
  std::deque<Sample> samples_;
};

}  // namespace zq::app::game_files
