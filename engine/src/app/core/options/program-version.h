// The program's own version.
#pragma once

namespace zq::app {

inline constexpr const char* program_version = "0.7.1";

}  // namespace zq::app
