/*
 * Exercises threads, a condition variable, an event and the guard of the floating-point control
 * state. Shared state lives on the stack of the test and is passed by pointer, so the threads have
 * to be joined before it goes out of scope.
 */
#include "base/threads.h"

#include <gtest/gtest.h>

#include <array>

#include "base/float-precision.h"

namespace zq::base::threads {
namespace {

struct Crew {
  Mutex mutex;
  ConditionVariable bell;
  int asleep = 0;
  int awake = 0;
  bool called = false;
};

void sleep_until_called(void* argument) {
  Crew& crew = *static_cast<Crew*>(argument);
  std::lock_guard hold{crew.mutex};
  // Counted under the mutex, which is given up only inside wait. Whoever then reads 3 under the
  // mutex knows that all three threads are waiting.
  ++crew.asleep;
  while (!crew.called) crew.bell.wait(crew.mutex);
  ++crew.awake;
}

}  // namespace

TEST(Threads, EveryWaiterWakes) {
  Crew crew;
  crew.bell.notify_one();  // nobody there: returns at once
  std::array<Thread, 3> threads;
  for (Thread& thread : threads) ASSERT_TRUE(start_thread(thread, sleep_until_called, &crew));
  for (bool all_asleep = false; !all_asleep; sleep_ms(1)) {
    std::lock_guard hold{crew.mutex};
    all_asleep = crew.asleep == 3;
  }
  {
    std::lock_guard hold{crew.mutex};
    // Set under the mutex, so that no thread can find it false and then miss the bell.
    crew.called = true;
  }
  crew.bell.notify_all();
  for (Thread& thread : threads) join_thread(thread);
  EXPECT_EQ(crew.awake, 3);
  join_thread(threads[0]);  // once more does nothing
}

TEST(Threads, ASignalWaitsForItsWaiterAndIsUsedUp) {
  Event ping, pong;
  struct Ends {
    Event &ping, &pong;
  } ends{ping, pong};
  Thread thread;
  // The thread does not run yet, so the signal has to be kept for its first wait.
  ping.signal();
  ping.signal();
  start_thread(
      thread,
      [](void* argument) {
        auto& [ping, pong] = *static_cast<Ends*>(argument);
        for (int i = 0; i < 1000; ++i) {
          ping.wait();
          pong.signal();
        }
      },
      &ends);
  // Starts at 1 because the first ping is already given: that one and 999 here serve the thread's
  // 1000 waits.
  for (int i = 1; i < 1000; ++i) {
    pong.wait();
    ping.signal();
  }
  pong.wait();
  join_thread(thread);
}

}  // namespace zq::base::threads

namespace zq::base::float_precision {

TEST(FloatPrecision, PutsBackWhatALibraryChanged) {
  int reports = 0;
  FloatControlGuard guard{save_float_control(), &reports,
                          [](void* data, const FloatControl& found, const FloatControl& expected) {
                            ++*static_cast<int*>(data);
                            EXPECT_NE(found.sse, expected.sse);
                          }};
  EXPECT_FALSE(restore_changed_float_control(guard));
  for (u32 change : {0x8000u, 0x6000u}) {  // the smallest numbers become zero; rounding towards zero
    restore_float_control({0, guard.expected.sse ^ change, 0});
    EXPECT_FALSE(float_control_matches(guard.expected));
    EXPECT_TRUE(restore_changed_float_control(guard));
    EXPECT_TRUE(float_control_matches(guard.expected));
  }
  // Both changes were put back, but only the first was reported.
  EXPECT_EQ(reports, 1);
  EXPECT_FALSE(restore_program_float_control());
}

}  // namespace zq::base::float_precision
