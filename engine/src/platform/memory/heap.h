// Heap: blocks that know their size and what they are for, and how much of them is in use.
#pragma once

#include <cstddef>

#include "base/numbers.h"

namespace zq::platform {

inline constexpr u64 largest_heap_block = u64{2} << 30;

struct HeapStats {
  u64 live_blocks = 0;
  u64 live_bytes = 0;
  u64 peak_bytes = 0;         // the most that `live_bytes` ever was
  u64 total_allocations = 0;  // blocks ever handed out, resizes included
};

// All of these answer null where a block would be larger than 2 GiB or memory is short.
// A tag is kept as it is, not copied: it must outlive the block.
void* heap_alloc(std::size_t size, const char* tag);
void* heap_alloc_zeroed(std::size_t count, std::size_t item_size);
void* heap_resize(void* data, std::size_t size);  // on failure the old block stays as it was
char* heap_duplicate_string(const char* text);
void heap_free(void* data);

std::size_t heap_block_size(const void* data);
const char* heap_block_tag(const void* data);
HeapStats heap_stats();

}  // namespace zq::platform
