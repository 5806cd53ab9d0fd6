/*
 * Tells milliseconds from a steady clock, counted from the start-up of this code, and hands
 * sleeping, threads and the processor count on to base::threads.
 */
#include "platform/processes/threads.h"

#include <chrono>

#include "base/threads.h"

namespace zq::platform {
namespace {

using Clock = std::chrono::steady_clock;
const Clock::time_point process_origin = Clock::now();

}  // namespace

u32 tick_ms() {
  // The cast keeps the low 32 bits, which makes the count wrap.
  return static_cast<u32>(std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - process_origin).count());
}

void sleep_ms(u32 milliseconds) { base::threads::sleep_ms(milliseconds); }

bool start_thread(void (*entry)(void*), std::size_t, void* argument) {
  return base::threads::start_detached_thread(entry, argument);
}

u32 processor_count() { return base::threads::processor_count(); }

}  // namespace zq::platform
