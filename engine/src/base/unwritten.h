// Unwritten: what an operation answers whose room is still empty.
#pragma once

#include <stdexcept>
#include <string>

namespace zq {

// `what` names the operation as its header does.
[[noreturn]] inline void unwritten(const char* what) {
  throw std::logic_error(std::string("not written yet: ") + what);
}

}  // namespace zq
