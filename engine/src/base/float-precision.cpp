/*
 * Records the calling thread's SSE control state and puts it back once it differs. The state first
 * recorded by `program_float_control` is what later checks compare with.
 */
#include "base/float-precision.h"

#include <xmmintrin.h>

namespace zq::base::float_precision {
namespace {

// The exception flags, which ordinary arithmetic sets; comparing them would show changes where no
// setting changed.
constexpr u32 status_bits = 0x3F;

// Made before `main` runs, so that nothing has touched the control state yet.
[[maybe_unused]] const FloatControlGuard& recorded_at_start = program_float_control();

}  // namespace

FloatControl save_float_control() { return {0, _mm_getcsr() & ~status_bits, 0}; }

bool float_control_matches(const FloatControl& control) {
  return control.x87 == 0 && control.sse == save_float_control().sse && control.extra == 0;
}

void restore_float_control(const FloatControl& control) {
  // Keeps the flags raised so far.
  _mm_setcsr((control.sse & ~status_bits) | (_mm_getcsr() & status_bits));
}

bool restore_changed_float_control(FloatControlGuard& guard) {
  if (float_control_matches(guard.expected)) return false;
  const FloatControl found = save_float_control();
  restore_float_control(guard.expected);
  if (!guard.reported) {
    // Set before the call, so that a check made inside the callback does not report again.
    guard.reported = true;
    if (guard.on_change) guard.on_change(guard.user_data, found, guard.expected);
  }
  return true;
}

FloatControlGuard& program_float_control() {
  static FloatControlGuard guard{save_float_control()};
  return guard;
}

bool restore_program_float_control() { return restore_changed_float_control(program_float_control()); }

}  // namespace zq::base::float_precision
