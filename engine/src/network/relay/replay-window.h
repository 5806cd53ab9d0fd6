// Replay window: the reliable frames that the relay has not yet accepted, kept to be sent again on a new connection.
#pragma once

#include <deque>

#include "network/relay/frames.h"

namespace kry::network {

inline constexpr std::size_t max_pending_frames = 256;

struct PendingFrame {
  u64 sequence = 0;
  std::string text;
};

// Holds exactly the sequences above `acknowledged` and below `next_sequence`.
struct ReplayWindow {
  std::deque<PendingFrame> frames;
  std::size_t bytes = 0;
  u64 next_sequence = 1;
  u64 acknowledged = 0;

  bool push(std::string text);  // false when it is full
  bool accepted(u64 sequence);  // false for one that was never pushed
  bool resume(u64 sequence);    // false too when the relay has forgotten what it accepted before
  void clear();
};

}  // namespace kry::network
