// Frame hashing: the digests of a film's frames, made on other threads while the next ones are drawn.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "base/sha256.h"

namespace zq::app {

// All calls come from one thread, and so does `hashed`, with the frames in the order in which they were added.
class FrameHashing {
 public:
  using Hashed = std::function<void(u64 frame, u32 tick, const base::sha256::Digest&)>;

  explicit FrameHashing(Hashed hashed);
  ~FrameHashing() { stop(); }

  void add(u64 frame, u32 tick, std::span<const u8> rgb);  // copies; waits while too many are on their way
  void drain() { retire(0); }

 private:
  struct Frame {
    u64 index = 0;
    u32 tick = 0;
    std::vector<u8> rgb;
    base::sha256::Digest digest{};
    bool hashed = false;  // under the mutex
  };

  void retire(std::size_t may_stay);
  void work();
  void stop();

  Hashed hashed_;
  std::deque<std::unique_ptr<Frame>> pending_;  // in order
  std::vector<std::unique_ptr<Frame>> spare_;

  std::mutex mutex_;
  std::condition_variable work_ready_, frame_hashed_;
  std::deque<Frame*> queue_;  // those of `pending_` that no worker has taken
  bool stopping_ = false;
  std::vector<std::thread> threads_;
};

}  // namespace zq::app
