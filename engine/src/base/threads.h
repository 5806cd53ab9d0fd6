// Threads: locks, events and work beside the main thread.
#pragma once

#include <atomic>
#include <mutex>
#include <semaphore>
#include <thread>

#include "base/numbers.h"

namespace zq::base::threads {

using Mutex = std::mutex;

class ConditionVariable {
 public:
  void wait(Mutex& mutex);  // `mutex` is held before and after
  // Wakes up to `count` waiters and returns when each of them has left its wait.
  void wake(i32 count);
  void notify_one() { wake(1); }
  void notify_all() { wake(INT32_MAX); }

 private:
  Mutex guard_;
  std::counting_semaphore<> wake_semaphore_{0};
  std::counting_semaphore<> done_semaphore_{0};
  i32 waiting_ = 0;
  i32 releasing_ = 0;  // woken, but not yet out of their wait
};

// Lets one waiter through for each signal; a signal without a waiter stays for the next one.
class Event {
 public:
  void signal();
  void reset();
  void wait();

 private:
  std::atomic<bool> signalled_ = false;
};

// What it still runs when it goes away is left to run on its own.
struct Thread {
  std::thread handle;
  Thread() = default;
  Thread(Thread&&) = default;
  Thread& operator=(Thread&&) = delete;
  ~Thread();
};

using ThreadFunction = void (*)(void*);

// False when the system gives no thread.
bool start_thread(Thread& thread, ThreadFunction function, void* argument);
void join_thread(Thread& thread);
bool start_detached_thread(ThreadFunction function, void* argument);

u32 processor_count();  // at least 1
void sleep_ms(u32 milliseconds);

}  // namespace zq::base::threads
