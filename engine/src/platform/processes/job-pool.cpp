/*
 * Runs the bands of a loop on the caller's thread and on workers that wait on their own events. A
 * run publishes a job that lives on its stack and wakes workers; all of them draw band numbers
 * from one shared counter. The run then withdraws the job and waits until no worker is busy, since
 * the job dies with the call.
 */
#include "platform/processes/job-pool.h"

#include <algorithm>

namespace zq::platform::job_pool {
namespace {

constexpr u32 most_threads = 32, most_default_threads = 4;

}  // namespace

// 2 processors give 1, 4 give 3, and 16 give 4.
u32 default_threads(u32 processors) { return processors < 3 ? 1 : std::min(processors - 1, most_default_threads); }

Pool::Pool(u32 threads) {
  const u32 wanted = std::clamp(threads, 1u, most_threads) - 1;
  workers_ = std::make_unique<Worker[]>(wanted);
  for (; started_ < wanted; ++started_) {
    workers_[started_].pool = this;
    ++live_;
    if (base::threads::start_detached_thread(serve, &workers_[started_])) continue;
    --live_;
    return;
  }
}

Pool::~Pool() {
  stopping_ = true;
  for (u32 i = 0; i < started_; ++i) workers_[i].wake.signal();
  while (live_ > 0) base::threads::sleep_ms(1);
}

void Pool::run(u32 count, Function function, void* context) noexcept {
  if (!count) return;
  if (count == 1 || !started_ || in_use_.exchange(true)) {
    // Nested runs must not wait for the pool, which cannot become free before their own band ends.
    for (u32 band = 0; band < count; ++band) function(context, band);
    return;
  }
  Job job{function, context, count};
  job_ = &job;
  // The caller takes bands too, so 3 bands wake at most 2 workers.
  for (u32 i = 0; i < std::min(count - 1, started_); ++i) workers_[i].wake.signal();
  run_bands_of(job);
  // A worker counts itself busy before it reads the job, so from here on none can find this one anew.
  job_ = nullptr;
  constexpr u32 most_looks = 4096;  // most loops are over sooner than a thread wakes
  // The count decides, not the event: a worker that woke late for an earlier job may have left a
  // signal behind.
  for (u32 looks = 0; busy_ != 0; ++looks)
    if (looks >= most_looks) done_.wait();
  in_use_ = false;
}

void Pool::run_bands_of(Job& job) noexcept {
  for (u32 band = job.next++; band < job.count; band = job.next++) job.function(job.context, band);
}

void Pool::serve(void* argument) noexcept {
  Worker& worker = *static_cast<Worker*>(argument);
  Pool& pool = *worker.pool;
  for (;;) {
    worker.wake.wait();
    if (pool.stopping_) {
      --pool.live_;
      return;
    }
    ++pool.busy_;
    if (Job* job = pool.job_) run_bands_of(*job);
    if (--pool.busy_ == 0) pool.done_.signal();
  }
}

}  // namespace zq::platform::job_pool
