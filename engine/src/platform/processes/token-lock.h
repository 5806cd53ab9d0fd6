// Token lock: a lock that whoever shows the holder's token may pass, and an event that wakes a worker.
// For work that goes on in another thread under the same token; what stays in one thread takes a recursive mutex.
// Not called by the engine.
#pragma once

#include <atomic>

#include "base/threads.h"

namespace zq::platform {

struct TokenLock {
  std::atomic<i32> word = 0;    // not 0 while the lock is held
  std::atomic<i32> holder = 0;  // the holder's token, 0 when free
  base::threads::Event event;
};

struct TokenLockHold {
  i32 previous = 0;  // not 0 when the same token held the lock already
  i32 token = 0;
};

void token_lock_reset(TokenLock* lock);
TokenLockHold token_lock_enter(TokenLock* lock, i32 token);  // a token is never 0
void token_lock_leave(TokenLock* lock, const TokenLockHold* hold);

struct WakeEvent {
  base::threads::Event event;
};

inline void wake_event_signal(WakeEvent* wake) { wake->event.signal(); }
inline void wake_event_wait(WakeEvent* wake) { wake->event.wait(); }

}  // namespace zq::platform
