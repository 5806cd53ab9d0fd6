/*
 * Enters one lock twice with token 7 while a thread with token 8 waits, and checks that the thread
 * gets in after the outer hold is given back, not after the inner one.
 */
#include "platform/processes/token-lock.h"

#include <gtest/gtest.h>

namespace zq::platform {

TEST(TokenLock, LetsItsHolderInAgainAndKeepsOthersOut) {
  struct Room {
    TokenLock lock;
    int visitors = 0;
  } room;
  const TokenLockHold outer = token_lock_enter(&room.lock, 7);
  const TokenLockHold inner = token_lock_enter(&room.lock, 7);
  EXPECT_EQ(outer.previous, 0);
  EXPECT_NE(inner.previous, 0);

  base::threads::Thread thread;
  base::threads::start_thread(
      thread,
      [](void* argument) {
        Room& room = *static_cast<Room*>(argument);
        const TokenLockHold hold = token_lock_enter(&room.lock, 8);
        ++room.visitors;
        token_lock_leave(&room.lock, &hold);
      },
      &room);
  base::threads::sleep_ms(10);
  token_lock_leave(&room.lock, &inner);
  base::threads::sleep_ms(10);
  // Had the inner leave freed the lock, the pause would have let the visitor in.
  EXPECT_EQ(room.visitors, 0);
  token_lock_leave(&room.lock, &outer);
  base::threads::join_thread(thread);
  EXPECT_EQ(room.visitors, 1);
}

}  // namespace zq::platform
