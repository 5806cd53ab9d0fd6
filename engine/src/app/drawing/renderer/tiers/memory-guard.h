// Memory guard: ends the acceleration when the machine stays short of memory.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::platform {
struct SystemMemorySample;
}

namespace zq::app::render_policy {

enum class MemoryGuardCause : u8 { none, committed, free_low, pressure, page_faults };
std::string_view memory_drop_reason(MemoryGuardCause cause);

struct MemoryGuard {
  u64 total = 0;                                    // bytes of the machine
  u64 committed_threshold = 0, free_threshold = 0;  // more than the one, or less than the other, is short
  u64 last_sample_ns = 0, low_since_ns = 0;
  u64 last_faults = 0, last_faults_ns = 0;
  MemoryGuardCause cause = MemoryGuardCause::none;    // of the present spell
  MemoryGuardCause tripped = MemoryGuardCause::none;  // of the one that lasted
  bool sampled = false, faults_valid = false, faults_high = false;
};

MemoryGuard make_memory_guard(u64 total_bytes);
bool memory_guard_sample_due(const MemoryGuard& guard, u64 now_ns);                               // once a second
bool observe_memory(MemoryGuard& guard, const platform::SystemMemorySample& sample, u64 now_ns);  // true: tripped
bool memory_guard_allows(const MemoryGuard& guard, const platform::SystemMemorySample& sample, u64 bytes);

void resume_memory_guard(MemoryGuard& guard);  // what tripped it stays
void retry_memory_guard(MemoryGuard& guard);

}  // namespace zq::app::render_policy
