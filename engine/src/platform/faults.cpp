/*
 * Ends or interrupts the program on purpose, by using up memory or raising a signal.
 */
#include "platform/faults.h"

#include <csignal>
#include <cstdlib>

#include "platform/memory/heap.h"

namespace zq::platform {

void exhaust_heap(const char* tag) {
  constexpr std::size_t block_bytes = 33'554'432;
  constexpr int most_blocks = 64;
  for (int blocks = 0; blocks < most_blocks && heap_alloc(block_bytes, tag); ++blocks) {
  }
  // As a failing `new` would, this calls the installed handler; abort follows if it returns.
  if (const auto handler = std::get_new_handler()) handler();
  std::abort();
}

void raise_divide_fault() {
  std::raise(SIGFPE);
  // Reached when a handler for the signal returns.
  std::abort();
}

void break_into_debugger() { std::raise(SIGTRAP); }

}  // namespace zq::platform
