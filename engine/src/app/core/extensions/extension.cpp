/*
 * Records and prints failures of extension hooks without letting an error in the reporting itself
 * escape. Repetitions are counted in the runtime's state, and a different line starts the count
 * again.
 */
#include "app/core/extensions/extension.h"

#include <bit>
#include <cstdio>

#include "app/core/runtime/run-state.h"
#include "app/core/runtime/runtime.h"

namespace zq::app {

void keep_hook_error(HookError& error, const char* message) noexcept {
  error.set = true;
  // Copying the text may run out of memory, and an exception leaving a noexcept function would end
  // the program; the failure stays marked without its text.
  try {
    error.message = message ? message : "";
  } catch (...) {
    error.message.clear();
  }
}

void report_hook_error(Runtime& runtime, const char* hook, const char* message) {
  try {
    std::string line = std::string(hook) + ": " + message;
    RepeatedError& last = runtime.state.hook_error;
    last.count = line == last.text ? last.count + 1 : 1;
    last.text = line;
    if (!std::has_single_bit(last.count)) return;
    if (last.count > 1) line += " (x" + std::to_string(last.count) + ")";
    std::fprintf(stderr, "zaqmire: extension hook %s\n", line.c_str());
  } catch (...) {
    // Prints from the original pointers, so this path needs no string to be built.
    std::fprintf(stderr, "zaqmire: extension hook %s: %s\n", hook, message);
  }
}

}  // namespace zq::app
