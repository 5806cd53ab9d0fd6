/*
 * Takes the lock by exchanging its word: finding 0 means it was free.
 */
#include "platform/processes/token-lock.h"

namespace zq::platform {

void token_lock_reset(TokenLock* lock) {
  lock->word = 0;
  lock->event.reset();
}

TokenLockHold token_lock_enter(TokenLock* lock, i32 token) {
  for (;;) {
    const i32 previous = lock->word.exchange(token);
    if (previous == 0) {
      lock->holder = token;
      return {0, token};
    }
    if (lock->holder == token) return {previous, token};
    lock->event.wait();
  }
}

void token_lock_leave(TokenLock* lock, const TokenLockHold* hold) {
  // Only the hold that found the lock free releases it, so holds nested under the same token must
  // end first.
  if (hold->previous != 0) return;
  lock->holder = 0;
  lock->word = 0;
  lock->event.signal();
}

}  // namespace zq::platform
