// Errors of the renderer: those that need another renderer, and those that only end its acceleration.
#pragma once

#include <stdexcept>
#include <string>

#include "base/numbers.h"

namespace zq::app {

struct PresentError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

enum class AccelerationFault : u8 {
  driver_fault,  // a call of SDL failed
  own_fault      // a limit of ours was met
};
struct AccelerationError : std::runtime_error {
  AccelerationFault fault;

  AccelerationError(const std::string& text, AccelerationFault what) : std::runtime_error(text), fault(what) {}
};

// Both add what SDL has to say.
[[noreturn]] void throw_present_error(const char* what);
[[noreturn]] void throw_acceleration_error(const char* what);

}  // namespace zq::app
