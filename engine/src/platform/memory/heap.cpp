/*
 * Puts a small header with size and tag in front of each block from malloc and hands out the
 * address behind it. Such a block must therefore go back through heap_free, not through free.
 * Allocating and freeing keep shared atomic counters, from which the statistics are read.
 */
#include "platform/memory/heap.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <new>

namespace zq::platform {
namespace {

// The data starts right behind the header, so a size of 16 keeps the 16-byte alignment of the
// memory underneath.
struct alignas(16) Header {
  u64 size;
  const char* tag;
};
static_assert(sizeof(Header) == 16);

std::atomic<u64> live_blocks, live_bytes, peak_bytes, total_allocations;

Header* header_of(const void* data) { return static_cast<Header*>(const_cast<void*>(data)) - 1; }

void count(u64 size) {
  ++live_blocks;
  ++total_allocations;
  const u64 now = live_bytes += size;
  u64 peak = peak_bytes;
  // A failed exchange loads the current peak into the local one. The loop therefore ends as soon
  // as another thread has stored a peak that is at least as high.
  while (now > peak && !peak_bytes.compare_exchange_weak(peak, now)) {
  }
}

}  // namespace

void* heap_alloc(std::size_t size, const char* tag) {
  // Checked before the header's size is added, so that the sum cannot overflow.
  if (size > largest_heap_block) return nullptr;
  void* memory = std::malloc(sizeof(Header) + size);
  if (!memory) return nullptr;
  auto* header = new (memory) Header{size, tag};
  count(size);
  return header + 1;
}

// Not called by the engine.
void* heap_alloc_zeroed(std::size_t count, std::size_t item_size) {
  // Dividing the limit avoids a product that could wrap around to a small size.
  if (item_size != 0 && count > largest_heap_block / item_size) return nullptr;
  void* data = heap_alloc(count * item_size, nullptr);
  if (data) std::memset(data, 0, count * item_size);
  return data;
}

// Not called by the engine.
void* heap_resize(void* data, std::size_t size) {
  if (!data) return heap_alloc(size, nullptr);
  // The old block is given up only after the copy, so for a moment both count as live, which can
  // raise the peak.
  void* moved = heap_alloc(size, heap_block_tag(data));
  if (!moved) return nullptr;
  std::memcpy(moved, data, std::min(size, heap_block_size(data)));
  heap_free(data);
  return moved;
}

// Not called by the engine.
char* heap_duplicate_string(const char* text) {
  if (!text) return nullptr;
  const std::size_t size = std::strlen(text) + 1;
  void* data = heap_alloc(size, nullptr);
  if (data) std::memcpy(data, text, size);
  return static_cast<char*>(data);
}

void heap_free(void* data) {
  if (!data) return;
  Header* header = header_of(data);
  --live_blocks;
  // The size is in the header, so it must be read before the memory is freed.
  live_bytes -= header->size;
  std::free(header);
}

std::size_t heap_block_size(const void* data) { return data ? header_of(data)->size : 0; }
const char* heap_block_tag(const void* data) { return data ? header_of(data)->tag : nullptr; }

// Not called by the engine.
HeapStats heap_stats() { return {live_blocks, live_bytes, peak_bytes, total_allocations}; }

}  // namespace zq::platform
