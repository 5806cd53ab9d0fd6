// Largest allocation: readers are told from greedy ones by the largest piece of memory that they ask for.
#pragma once

#include <cstddef>

namespace zq::test {

extern std::size_t largest_allocation;  // since it was last set to 0

}  // namespace zq::test
