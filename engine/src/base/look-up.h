// Look-ups by number: an entry of a list that may be shorter than the number asks for.
#pragma once

#include <cstddef>
#include <iterator>
#include <ranges>
#include <type_traits>

namespace zq::base {

// Keeps pointers and references from pointing into a list that ends with the statement; a `std::span` may.
template <class List>
concept LastingList = std::ranges::contiguous_range<List> && std::ranges::borrowed_range<List>;

// None past the end.
template <LastingList List>
constexpr auto* find_at(List&& list, std::size_t place) {
  return place < std::size(list) ? std::data(list) + place : nullptr;
}

template <std::ranges::contiguous_range List>
constexpr std::ranges::range_value_t<List> at_or(const List& list, std::size_t place,
                                                 std::type_identity_t<std::ranges::range_value_t<List>> otherwise) {
  return place < std::size(list) ? std::data(list)[place] : otherwise;
}

// For lists whose first entry stands for "none", such as the units of a match.
template <LastingList List>
constexpr auto& at_or_first(List&& list, std::size_t place) {
  return std::data(list)[place < std::size(list) ? place : 0];
}

}  // namespace zq::base
