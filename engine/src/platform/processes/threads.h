// Threads: the program's own clock of milliseconds, and work beside the main thread.
#pragma once

#include <cstddef>

#include "base/numbers.h"

namespace zq::platform {

u32 tick_ms();  // since the program started; wraps after 49.7 days
void sleep_ms(u32 milliseconds);
bool start_thread(void (*entry)(void*), std::size_t stack_size, void* argument);  // detached; the size is ignored
u32 processor_count();                                                            // at least 1

}  // namespace zq::platform
