// Job pool: spreads the bands of one loop over a few threads that sleep in between.
#pragma once

#include <atomic>
#include <memory>
#include <type_traits>

#include "base/threads.h"

namespace zq::platform::job_pool {

// 1 on small machines; else one less than it has, at most 4.
u32 default_threads(u32 processors);

class Pool {
 public:
  using Function = void (*)(void* context, u32 band);

  // `threads` counts the caller's own. Those that can't be started are missing, no more.
  explicit Pool(u32 threads);
  ~Pool();
  Pool(const Pool&) = delete;
  Pool& operator=(const Pool&) = delete;

  u32 started() const { return started_; }  // threads beside the caller's

  // Calls `function` once for each band below `count`, on any thread and in any order, and waits for all. It must not
  // throw. Called from within a band, or while another thread's run goes on, it runs the loop right here.
  void run(u32 count, Function function, void* context) noexcept;

 private:
  struct Job {
    Function function;
    void* context;
    u32 count;
    std::atomic<u32> next = 0;
  };
  struct Worker {
    Pool* pool = nullptr;
    base::threads::Event wake;
  };

  static void serve(void* worker) noexcept;
  static void run_bands_of(Job& job) noexcept;

  std::unique_ptr<Worker[]> workers_;
  u32 started_ = 0;
  std::atomic<Job*> job_ = nullptr;
  std::atomic<i32> busy_ = 0;  // workers that may look at the job
  std::atomic<i32> live_ = 0;  // workers that have not returned
  std::atomic<bool> in_use_ = false;
  std::atomic<bool> stopping_ = false;
  base::threads::Event done_;
};

// Calls band(0) to band(count - 1); one after the other without a pool.
template <class Band>
void run_bands(Pool* pool, u32 count, Band&& band) {
  using Callable = std::remove_reference_t<Band>;
  if (!pool) {
    for (u32 i = 0; i < count; ++i) band(i);
    return;
  }
  pool->run(
      count, [](void* context, u32 i) { (*static_cast<Callable*>(context))(i); },
      const_cast<void*>(static_cast<const void*>(std::addressof(band))));
}

}  // namespace zq::platform::job_pool
