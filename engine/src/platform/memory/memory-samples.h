// Memory samples: how much memory this process and this machine use right now.
#pragma once

#include <optional>
#include <string_view>

#include "base/numbers.h"

namespace zq::platform {

// Bytes; 0 where the system cannot tell.
struct MemorySample {
  u64 mapped_now = 0;
  u64 code_size = 0;
  u64 resident_now = 0;
  u64 resident_private = 0;
  u64 resident_shared = 0;
  u64 page_table_size = 0;
  u64 mapped_peak = 0;  // the system's own records
  u64 resident_peak = 0;
};

struct HostHeapUse {
  u64 bytes = 0;
};

struct SystemMemorySample {
  u64 total_physical = 0;
  u64 available_physical = 0;
  u64 process_committed = 0;
  u64 pressure_events = 0;  // ever since the machine started
  u8 pressure_level = 0;    // 0 when not reported
  bool physical_known = false;
  bool process_known = false;
  bool pressure_events_known = false;
};

// All answer false, with the record zeroed, when the system does not tell or the record is null.
bool sample_process_memory(void* ignored, MemorySample* sample);
bool sample_host_heap_use(HostHeapUse* use);
bool sample_system_memory(SystemMemorySample* sample);

// Bytes of one field of a Linux memory text, where a line is "NAME: 2048 kB".
std::optional<u64> proc_memory_field(std::string_view text, std::string_view name);
// What a process holds that no file backs, in memory or swapped out.
std::optional<u64> committed_from_proc_status(std::string_view text);

}  // namespace zq::platform
