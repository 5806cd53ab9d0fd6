#include "platform/memory/large-pages.h"

#include <cstdint>
#include <cstdlib>

#if defined(__GLIBC__) && !defined(__SANITIZE_ADDRESS__)
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>
#endif

namespace zq::platform {

#if defined(__GLIBC__) && !defined(__SANITIZE_ADDRESS__)
// The heap gets its room at once and is marked before anybody touches it. What nobody touches takes no memory.
void use_large_pages() {
  constexpr int room = 256 << 20, largest_block = 32 << 20, large_page = 2 << 20;
  mallopt(M_MMAP_THRESHOLD, largest_block);  // larger ones get pages of their own
  mallopt(M_TRIM_THRESHOLD, 2 * room);
  const auto before = reinterpret_cast<std::uintptr_t>(sbrk(0));
  mallopt(M_TOP_PAD, room);
  void* volatile block = std::malloc(large_page);  // volatile, or the compiler leaves both calls out
  std::free(block);
  mallopt(M_TOP_PAD, large_page);
  const auto after = reinterpret_cast<std::uintptr_t>(sbrk(0));
  const std::uintptr_t start = (before + large_page - 1) / large_page * large_page;
  if (after > start) madvise(reinterpret_cast<void*>(start), after - start, MADV_HUGEPAGE);
}
#else
void use_large_pages() {}
#endif

}  // namespace zq::platform
