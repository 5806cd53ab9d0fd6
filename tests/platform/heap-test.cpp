/*
 * Checks what heap blocks report about themselves and how the heap's counters move. The counters
 * are shared by the whole process, so each check on them compares with a snapshot taken at the
 * start of the test.
 */
#include "platform/memory/heap.h"

#include <gtest/gtest.h>

#include <cstring>

using namespace zq::platform;

TEST(Heap, BlocksKnowThemselves) {
  const HeapStats before = heap_stats();
  const char tag[] = "tag";
  auto* block = static_cast<char*>(heap_alloc(100, tag));
  ASSERT_TRUE(block);
  EXPECT_EQ(heap_block_size(block), 100u);
  EXPECT_EQ(heap_block_tag(block), tag) << "the same text, not a copy";
  std::memcpy(block, "contents", 9);

  auto* smaller = static_cast<char*>(heap_resize(block, 40));
  ASSERT_TRUE(smaller);
  EXPECT_STREQ(smaller, "contents");
  EXPECT_EQ(heap_block_tag(smaller), tag);
  const HeapStats after = heap_stats();
  EXPECT_EQ(after.live_blocks, before.live_blocks + 1);
  EXPECT_EQ(after.live_bytes, before.live_bytes + 40);
  // Resizing counts as an allocation of its own: one for the 100 bytes and one for the 40.
  EXPECT_EQ(after.total_allocations, before.total_allocations + 2);
  EXPECT_GE(after.peak_bytes, before.live_bytes + 140) << "both blocks live while one is copied";

  heap_free(smaller);
  heap_free(nullptr);
  EXPECT_EQ(heap_stats().live_blocks, before.live_blocks);
  EXPECT_EQ(heap_stats().live_bytes, before.live_bytes);
}

TEST(Heap, RefusesBlocksOverTheLimit) {
  const HeapStats before = heap_stats();
  constexpr std::size_t gib = std::size_t{1} << 30;
  EXPECT_FALSE(heap_alloc(2 * gib + 1, nullptr));
  EXPECT_FALSE(heap_alloc(SIZE_MAX, nullptr));
  // Each factor is within the limit, but the product is 3 GiB.
  EXPECT_FALSE(heap_alloc_zeroed(3, gib));
  EXPECT_FALSE(heap_alloc_zeroed(SIZE_MAX / 2 + 2, 2)) << "the product wraps to 2";
  void* block = heap_alloc(8, nullptr);
  EXPECT_FALSE(heap_resize(block, 2 * gib + 1));
  EXPECT_EQ(heap_block_size(block), 8u) << "the old block stays";
  heap_free(block);
  // Just the 8-byte block was counted; refused requests leave the total alone.
  EXPECT_EQ(heap_stats().total_allocations, before.total_allocations + 1);
}

TEST(Heap, ZeroedAndCopiedBlocks) {
  auto* zeros = static_cast<char*>(heap_alloc_zeroed(3, 5));
  ASSERT_TRUE(zeros);
  EXPECT_EQ(std::string(zeros, 15), std::string(15, '\0'));
  // A request for zero bytes still gives a block, which has to be freed like the others.
  void* nothing = heap_alloc_zeroed(0, 5);
  EXPECT_TRUE(nothing);
  char* copy = heap_duplicate_string("");
  // The one byte is the terminating zero.
  EXPECT_EQ(heap_block_size(copy), 1u);
  EXPECT_STREQ(copy, "");
  EXPECT_FALSE(heap_duplicate_string(nullptr));
  for (void* block : {static_cast<void*>(zeros), nothing, static_cast<void*>(copy)}) heap_free(block);
}
