// Float precision: keeps the processor's rounding as the program found it, whatever drivers do to it.
#pragma once

#include "base/numbers.h"

namespace zq::base::float_precision {

struct FloatControl {
  u32 x87 = 0;  // not used by this kind of processor
  u32 sse = 0;  // rounding, masks and treatment of the smallest numbers, without the status bits
  u64 extra = 0;
};

struct FloatControlGuard {
  FloatControl expected;
  void* user_data = nullptr;
  void (*on_change)(void* user_data, const FloatControl& found, const FloatControl& expected) = nullptr;
  bool reported = false;  // `on_change` is called once only
};

// Every thread begins with it. SSE arithmetic rounds to double without being told.
inline void use_double_precision() {}
inline bool rounds_to_double() { return true; }

// All of these speak of the calling thread.
FloatControl save_float_control();
bool float_control_matches(const FloatControl& control);
void restore_float_control(const FloatControl& control);
bool restore_changed_float_control(FloatControlGuard& guard);  // true when something had changed

FloatControlGuard& program_float_control();  // what held when the program started
bool restore_program_float_control();

}  // namespace zq::base::float_precision
