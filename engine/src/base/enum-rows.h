// Enum rows: tables that stand beside an enumeration. Each row has its value, and the compiler sees to their order.
#pragma once

#include <cstddef>
#include <optional>
#include <type_traits>

namespace zq::base {

// `static_assert(rows_in_order(rows, &Row::value));` keeps what is found by `rows[static_cast<std::size_t>(value)]`
// right.
template <class Row, std::size_t count, class Value>
consteval bool rows_in_order(const Row (&rows)[count], Value Row::*value) {
  for (std::size_t i = 0; i < count; ++i)
    if (static_cast<std::size_t>(rows[i].*value) != i) return false;
  return true;
}

// A row that says one thing of its value.
template <class Value, class Said>
struct EnumRow {
  Value value;
  Said said;
};

template <class Value, class Said, std::size_t count>
consteval bool rows_in_order(const EnumRow<Value, Said> (&rows)[count]) {
  return rows_in_order(rows, &EnumRow<Value, Said>::value);
}

template <class Said>
inline const Said nothing_said{};
template <>
inline constexpr const char* nothing_said<const char*> = "";

// An empty answer for a value without a row.
template <class Value, class Said, std::size_t count>
constexpr const Said& said_of(const EnumRow<Value, Said> (&rows)[count], Value value) {
  const auto place = static_cast<std::size_t>(value);
  return place < count ? rows[place].said : nothing_said<Said>;
}

// An answer of its own for a value without a row.
template <class Value, class Said, std::size_t count>
constexpr Said said_or(const EnumRow<Value, Said> (&rows)[count], Value value, std::type_identity_t<Said> otherwise) {
  return static_cast<std::size_t>(value) < count ? said_of(rows, value) : otherwise;
}

// The first value of which `said` is said.
template <class Value, class Said, std::size_t count>
constexpr std::optional<Value> value_of(const EnumRow<Value, Said> (&rows)[count],
                                        const std::type_identity_t<Said>& said) {
  static_assert(!std::is_pointer_v<Said>, "texts are compared as views");
  for (const auto& row : rows)
    if (row.said == said) return row.value;
  return {};
}

}  // namespace zq::base
