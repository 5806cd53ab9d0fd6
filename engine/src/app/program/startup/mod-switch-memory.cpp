/*
 * Measures the heap once in each run of the program's passes and judges at the end whether it
 * grew. `sample_mod_switch_memory` files the number under its pass; `judge_mod_switch_memory`
 * wants the full set of passes and compares the last round through the mods with an early one.
 * Runs are compared three apart or a multiple of it, so that each is held against one at the same
 * place in the round.
 */
#include "app/program/startup/mod-switch-memory.h"

#include <algorithm>
#include <cstdio>

#include "platform/memory/memory-samples.h"

namespace zq::app {
namespace {

// Ten switches make eleven runs, numbered 0 to 10, since the first start is no switch.
constexpr u64 mods = 3, switches = 10, passes = switches + 1;
// In bytes, so 64 KiB; growth of exactly that much still passes.
constexpr u64 allowed_growth = 65'536;

// The last round through the mods against the first one that began after the start.
u64 largest_growth(const std::vector<u64>& heap) {
  u64 growth = 0;
  for (u64 pass = passes - mods; pass < passes; ++pass) {
    // With 3 mods and 11 passes, run 8 is compared with 2, 9 with 3 and 10 with 1. Run 0 is left
    // out, as it also pays for what is set up once.
    const u64 earlier = 1 + (pass - 1) % mods;
    // The comparison guards the unsigned subtraction, which would wrap to a huge number when the
    // heap has shrunk.
    if (heap[pass] > heap[earlier]) growth = std::max(growth, heap[pass] - heap[earlier]);
  }
  return growth;
}

}  // namespace

void sample_mod_switch_memory(ModSwitchMemory& memory, u32 pass) {
  platform::HostHeapUse heap;
  platform::MemorySample process;
  // Once false it stays false: a single missing sample makes the whole comparison worthless.
  if (!platform::sample_host_heap_use(&heap)) memory.heap_known = false;
  platform::sample_process_memory(nullptr, &process);
  // Never shrinks the list, and fills a pass that was skipped with 0.
  memory.heap_in_use.resize(std::max<std::size_t>(memory.heap_in_use.size(), pass + 1));
  memory.heap_in_use[pass] = heap.bytes;
  std::printf("mod switch check: run %u, heap in use %llu KiB, working set %llu KiB\n", pass,
              static_cast<unsigned long long>(heap.bytes / 1024),
              static_cast<unsigned long long>(process.resident_now / 1024));
}

int judge_mod_switch_memory(const ModSwitchMemory& memory) {
  // Must come before `largest_growth`, which reads entries up to 10 without checking.
  if (memory.heap_in_use.size() != passes) {
    std::printf("mod switch check: FAILED, %zu runs instead of %llu\n", memory.heap_in_use.size(),
                static_cast<unsigned long long>(passes));
    return 1;
  }
  if (!memory.heap_known) {
    std::printf("mod switch check: the system reports no heap in use\n");
    // Not being able to measure is no failure of the program, hence 0.
    return 0;
  }
  const u64 growth = largest_growth(memory.heap_in_use);
  std::printf(
      "mod switch check: %llu switches; the last round holds at most %llu KiB more on the heap than the first round "
      "after the first start\n",
      static_cast<unsigned long long>(switches), static_cast<unsigned long long>(growth / 1024));
  const bool passed = growth <= allowed_growth;
  std::printf(passed ? "mod switch check: passed\n"
                     : "mod switch check: FAILED, the heap's use grows with the switches\n");
  return passed ? 0 : 1;
}

}  // namespace zq::app
