/*
 * Hashes copies of frames on worker threads and reports the digests in order on the caller's
 * thread. add() queues a frame, a worker fills in its digest, and retire() reports from the front
 * of `pending_` and keeps the buffers for reuse. Destruction reports nothing, so drain() must come
 * first.
 */
#include "director/film/frame-hashing.h"

#include <algorithm>
#include <stdexcept>
#include <system_error>

#include "base/threads.h"

namespace zq::app {

FrameHashing::FrameHashing(Hashed hashed) : hashed_(std::move(hashed)) {
  constexpr u32 processors_each = 3, most_workers = 8;
  // 16 processors give 5 workers, 2 give 1.
  const u32 workers = std::clamp(base::threads::processor_count() / processors_each, 1u, most_workers);
  threads_.reserve(workers);
  try {
    while (threads_.size() < workers) threads_.emplace_back([this] { work(); });
  } catch (const std::system_error&) {
    // The destructor does not run when a constructor throws, and destroying a running thread ends
    // the program, so those already started are joined here.
    stop();
    throw std::runtime_error("cannot start the threads that hash a render's frames");
  }
}

void FrameHashing::stop() {
  {
    const std::lock_guard lock{mutex_};
    stopping_ = true;
  }
  work_ready_.notify_all();
  for (std::thread& thread : threads_) thread.join();
}

void FrameHashing::work() {
  std::unique_lock lock{mutex_};
  for (;;) {
    work_ready_.wait(lock, [this] { return stopping_ || !queue_.empty(); });
    // Empty here means stopping; queued frames are hashed first.
    if (queue_.empty()) return;
    Frame& frame = *queue_.front();
    queue_.pop_front();
    lock.unlock();
    // Hashed without the lock, so that workers run side by side.
    frame.digest = base::sha256::digest_of(frame.rgb);
    lock.lock();
    frame.hashed = true;
    frame_hashed_.notify_all();
  }
}

void FrameHashing::retire(std::size_t may_stay) {
  while (!pending_.empty()) {
    const Frame& first = *pending_.front();
    {
      std::unique_lock lock{mutex_};
      if (!first.hashed && pending_.size() <= may_stay) return;
      frame_hashed_.wait(lock, [&first] { return first.hashed; });
    }
    hashed_(first.index, first.tick, first.digest);
    spare_.push_back(std::move(pending_.front()));
    pending_.pop_front();
  }
}

void FrameHashing::add(u64 index, u32 tick, std::span<const u8> rgb) {
  // With 5 workers, at most 6 frames stay, 7 with the new one.
  retire(threads_.size() + 1);
  if (spare_.empty()) spare_.push_back(std::make_unique<Frame>());
  Frame& frame = *pending_.emplace_back(std::move(spare_.back()));
  spare_.pop_back();
  frame.index = index;
  frame.tick = tick;
  frame.rgb.assign(rgb.begin(), rgb.end());
  frame.hashed = false;
  {
    const std::lock_guard lock{mutex_};
    queue_.push_back(&frame);
  }
  work_ready_.notify_one();
}

}  // namespace zq::app
