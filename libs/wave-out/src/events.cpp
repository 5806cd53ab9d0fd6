// Events that one thread sets and another waits for, and the urgency of the thread that waits.
#include <sys/resource.h>
#include <unistd.h>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <new>

#include "wave-out-calls.h"

// An event is a flag with a condition variable: SetEvent raises the flag under the lock and wakes
// the waiters, and WaitForSingleObject sleeps until it finds the flag up or its time is over. A
// set that comes before the wait is kept in the flag.
struct WaveOutEvent {
  bool manual_reset;
  bool signalled;
  std::mutex lock{};
  std::condition_variable changed{};
};

HANDLE CreateEventW(void*, bool manual_reset, bool signalled, const wchar_t*) {
  return new (std::nothrow) WaveOutEvent{manual_reset, signalled};
}

bool SetEvent(HANDLE event) {
  if (!event) return false;
  const std::lock_guard guard{event->lock};
  event->signalled = true;
  event->changed.notify_all();
  return true;
}

DWORD WaitForSingleObject(HANDLE event, DWORD milliseconds) {
  std::unique_lock guard{event->lock};
  if (!event->changed.wait_for(guard, std::chrono::milliseconds{milliseconds}, [&] { return event->signalled; })) {
    return WAIT_TIMEOUT;
  }
  // Without manual reset the flag drops here, still under the lock, so one raising lets one waiter
  // through.
  event->signalled = event->manual_reset;
  return WAIT_OBJECT_0;
}

bool CloseHandle(HANDLE event) {
  delete event;
  return event != nullptr;
}

bool SetThreadPriority(CurrentThread, int priority) {
  constexpr int niceness_a_step = -5;
  // Priority 2 becomes niceness -10, for the calling thread alone, as gettid names it.
  return setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), priority * niceness_a_step) == 0;
}
