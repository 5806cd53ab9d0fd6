/*
 * Replaces the global operator new for the whole program, so that the largest size asked for is
 * known.
 */
#include "largest-allocation.h"

#include <algorithm>
#include <cstdlib>
#include <new>

std::size_t zq::test::largest_allocation = 0;

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  // Noted before the memory is sought, so requests that fail count too.
  zq::test::largest_allocation = std::max(zq::test::largest_allocation, size);
  return std::malloc(std::max<std::size_t>(size, 1));
}
void* operator new(std::size_t size) {
  if (void* memory = operator new(size, std::nothrow)) return memory;
  throw std::bad_alloc{};
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
