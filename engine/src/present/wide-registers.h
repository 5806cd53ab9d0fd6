// Wide registers: a function marked so is also compiled for newer processors, and the right one is chosen at the start.
// Both give the same results.
#pragma once

#if defined(__x86_64__) && defined(__linux__) && defined(__GNUC__) && !defined(__clang__) && \
    !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
#define ZQ_WIDE_REGISTERS __attribute__((target_clones("avx2", "default")))
#else
#define ZQ_WIDE_REGISTERS
#endif
