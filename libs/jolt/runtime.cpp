// What the generated module needs of its surroundings: memory, tables of functions and traps. wabt's own runtime
// would catch SIGSEGV for the whole process and jump out of C++ frames.
#include <sys/mman.h>

#include <cstdlib>
#include <new>
#include <stdexcept>
#include <string>

#include "wasm-rt.h"

namespace {

// An address and an offset of 32 bits each can't leave it.
constexpr std::size_t span = std::size_t{8} << 30;
constexpr uint32_t page_shift = 16, most_pages = 16384;  // 1 GiB

bool commit(void* start, std::size_t bytes) { return mprotect(start, bytes, PROT_READ | PROT_WRITE) == 0; }

}  // namespace

extern "C" {

void wasm_rt_trap(wasm_rt_trap_t trap) {
  throw std::runtime_error("Rigid-body backend trap " + std::to_string(static_cast<int>(trap)));
}

uint32_t wasm_rt_register_func_type(uint32_t, uint32_t, ...) {
  static uint32_t last = 0;
  return ++last;  // the module lists each type once
}

void wasm_rt_allocate_memory(wasm_rt_memory_t* memory, uint32_t pages, uint32_t) {
  void* start = mmap(nullptr, span, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (start == MAP_FAILED) throw std::bad_alloc();
  if (!commit(start, std::size_t{pages} << page_shift)) {
    munmap(start, span);
    throw std::bad_alloc();
  }
  memory->data = static_cast<uint8_t*>(start);
  memory->pages = pages;
  memory->max_pages = most_pages;
  memory->size = pages << page_shift;
}

uint32_t wasm_rt_grow_memory(wasm_rt_memory_t* memory, uint32_t more) {
  const uint32_t before = memory->pages;
  if (more > memory->max_pages - before || !commit(memory->data + memory->size, std::size_t{more} << page_shift)) {
    return UINT32_MAX;
  }
  memory->pages += more;
  memory->size = memory->pages << page_shift;
  return before;
}

void wasm_rt_free_memory(wasm_rt_memory_t* memory) {
  if (memory->data) munmap(memory->data, span);
  memory->data = nullptr;
}

void wasm_rt_allocate_funcref_table(wasm_rt_funcref_table_t* table, uint32_t size, uint32_t most) {
  table->data = static_cast<wasm_rt_funcref_t*>(std::calloc(size, sizeof(wasm_rt_funcref_t)));
  if (!table->data) throw std::bad_alloc();
  table->size = size;
  table->max_size = most;
}

void wasm_rt_free_funcref_table(wasm_rt_funcref_table_t* table) { std::free(table->data); }

}  // extern "C"
