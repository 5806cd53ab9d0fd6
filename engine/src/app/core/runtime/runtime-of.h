// For functions that get the program as their `user`.
#pragma once

namespace zq::app {

class Runtime;

inline Runtime& runtime_of(void* user) { return *static_cast<Runtime*>(user); }

}  // namespace zq::app
