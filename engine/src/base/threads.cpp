/*
 * Builds waiting and waking from semaphores and an atomic flag, and starts threads that set their
 * float precision before they run the given function. A waiter counts itself before it lets go of
 * the caller's mutex, so a wake made under that mutex can't miss it. wake then collects one done
 * signal for each waiter it released.
 */
#include "base/threads.h"

#include <algorithm>
#include <chrono>
#include <system_error>

#include "base/float-precision.h"

namespace zq::base::threads {

void ConditionVariable::wait(Mutex& mutex) {
  {
    std::lock_guard hold{guard_};
    ++waiting_;
  }
  mutex.unlock();
  wake_semaphore_.acquire();
  {
    std::lock_guard hold{guard_};
    --releasing_;
    --waiting_;
    done_semaphore_.release();
  }
  mutex.lock();
}

void ConditionVariable::wake(i32 count) {
  {
    std::lock_guard hold{guard_};
    // Leaves out waiters that an earlier wake has already released: with 3 waiting and 1
    // releasing, notify_all releases 2.
    count = std::min(waiting_ - releasing_, count);
    if (count <= 0) return;
    releasing_ += count;
    wake_semaphore_.release(count);
  }
  for (; count > 0; --count) done_semaphore_.acquire();
  std::lock_guard last{guard_};  // the last of them has left the guard, too, so all this may be destroyed
}

void Event::signal() {
  signalled_.store(true);
  signalled_.notify_one();
}

void Event::reset() { signalled_.store(false); }

void Event::wait() {
  while (!signalled_.exchange(false)) signalled_.wait(false);
}

Thread::~Thread() {
  if (handle.joinable()) handle.detach();
}

bool start_thread(Thread& thread, ThreadFunction function, void* argument) {
  try {
    std::thread started{[=] {
      float_precision::use_double_precision();
      function(argument);
    }};
    // Assigning to a handle that is still joinable would end the program.
    if (thread.handle.joinable()) thread.handle.detach();
    thread.handle = std::move(started);
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

void join_thread(Thread& thread) {
  if (thread.handle.joinable()) thread.handle.join();
}

bool start_detached_thread(ThreadFunction function, void* argument) {
  Thread thread;
  return start_thread(thread, function, argument);
}

u32 processor_count() { return std::max(1u, std::thread::hardware_concurrency()); }

void sleep_ms(u32 milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds{milliseconds}); }

}  // namespace zq::base::threads
