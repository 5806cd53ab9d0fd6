// What the generated module asks of its surroundings. Each system's own header of this name fits only its own wasm2c.
#pragma once

#include <stdbool.h>
#include <stdint.h>
#include <string.h>

#define LIKELY(x) __builtin_expect(!!(x), 1)
#define UNLIKELY(x) __builtin_expect(!!(x), 0)
#define wasm_rt_memcpy memcpy
// The runtime has no global start step, so this test is a constant.
#define wasm_rt_is_initialized() true
#define wasm_rt_externref_null_value NULL
#define WASM_RT_MEMCHECK_SIGNAL_HANDLER 1  // no access needs a check: see the memory in runtime.cpp

#ifdef __cplusplus
extern "C" {
#endif

// wasm_rt_trap puts the number in its message, so the order matters: a failed indirect call reads
// "trap 6".
typedef enum {
  WASM_RT_TRAP_OOB = 1,
  WASM_RT_TRAP_INT_OVERFLOW,
  WASM_RT_TRAP_DIV_BY_ZERO,
  WASM_RT_TRAP_INVALID_CONVERSION,
  WASM_RT_TRAP_UNREACHABLE,
  WASM_RT_TRAP_CALL_INDIRECT,
} wasm_rt_trap_t;
__attribute__((noreturn)) void wasm_rt_trap(wasm_rt_trap_t);

// The size is in bytes and follows pages, at 64 KiB a page. Growing commits more of the same
// reservation, so data keeps its address. With 16384 pages the size is 1 << 30, which still fits
// 32 bits.
typedef struct {
  uint8_t* data;
  uint32_t pages, max_pages, size;
} wasm_rt_memory_t;
void wasm_rt_allocate_memory(wasm_rt_memory_t*, uint32_t pages, uint32_t max_pages);
// Returns the page count from before, or UINT32_MAX with the memory unchanged.
uint32_t wasm_rt_grow_memory(wasm_rt_memory_t*, uint32_t more);
void wasm_rt_free_memory(wasm_rt_memory_t*);

enum { WASM_RT_I32, WASM_RT_I64, WASM_RT_F32, WASM_RT_F64 };
uint32_t wasm_rt_register_func_type(uint32_t params, uint32_t results, ...);

typedef void (*wasm_rt_function_ptr_t)(void);
typedef struct {
  uint32_t func_type;
  wasm_rt_function_ptr_t func;
  void* module_instance;
} wasm_rt_funcref_t;
typedef struct {
  wasm_rt_funcref_t* data;
  uint32_t max_size, size;
} wasm_rt_funcref_table_t;
void wasm_rt_allocate_funcref_table(wasm_rt_funcref_table_t*, uint32_t size, uint32_t max_size);
void wasm_rt_free_funcref_table(wasm_rt_funcref_table_t*);

typedef void* wasm_rt_externref_t;
typedef struct {
  wasm_rt_externref_t* data;
  uint32_t size;
} wasm_rt_externref_table_t;

#ifdef __cplusplus
}
#endif
