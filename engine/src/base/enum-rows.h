// Enum rows: tables that stand beside an enumeration. Each row has its value, and the compiler sees to their order.
#pragma once

#include <cstddef>

namespace zq::base {

// `static_assert(rows_in_order(rows, &Row::value));` keeps what is found by `rows[static_cast<std::size_t>(value)]`
// right.
template <class Row, std::size_t count, class Value>
consteval bool rows_in_order(const Row (&rows)[count], Value Row::*value) {
  for (std::size_t i = 0; i < count; ++i)
    if (static_cast<std::size_t>(rows[i].*value) != i) return false;
  return true;
}

}  // namespace zq::base
