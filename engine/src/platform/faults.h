// Faults: three ways to bring the program down on purpose, so that its last words can be tried out.
#pragma once

namespace zq::platform {

[[noreturn]] void exhaust_heap(const char* tag);  // takes up to 2 GiB, then acts as if memory had run out
[[noreturn]] void raise_divide_fault();
void break_into_debugger();  // returns only under a debugger

}  // namespace zq::platform
