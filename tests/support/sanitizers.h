// Whether the program runs with sanitizers, which have a heap and signals of their own. Tests are compiled without
// them.
#pragma once

extern "C" [[gnu::weak]] void __asan_init();

namespace zq::test {

inline bool with_sanitizers() { return __asan_init != nullptr; }

}  // namespace zq::test
