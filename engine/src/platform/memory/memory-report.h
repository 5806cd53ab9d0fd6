// Memory report: what this process uses, as a few lines of text.
#pragma once

#include <cstddef>

#include "platform/memory/memory-samples.h"

namespace zq::platform {

// Belongs to whoever prints the report again and again.
struct MemoryStatusReport {
  MemorySample sample;
  u64 highest_mapped = 0;
  u64 highest_resident = 0;
  i32 calls_until_sample = 0;
};

using MemorySampler = bool (*)(void* context, MemorySample* sample);

// Asks the system at the first call and then at every tenth. Returns the length of the text; 0 when it does
// not fit, which leaves `text` empty.
std::size_t format_memory_status(MemoryStatusReport& report, MemorySampler sampler, void* context, char* text,
                                 std::size_t size);

// 1234567 as "1,234,567". Returns the length, or 0 with nothing written when it does not fit.
std::size_t format_grouped_decimal(u64 value, char* text, std::size_t size);

}  // namespace zq::platform
