// Plain values: words and whole numbers as they stand in settings files.
#pragma once

#include <algorithm>
#include <string_view>

#include "base/numbers.h"

namespace zq::ui::engine_settings {

inline std::string_view trimmed(std::string_view text) {
  constexpr std::string_view blanks = " \t\r";
  const std::size_t first = text.find_first_not_of(blanks);
  return first == text.npos ? std::string_view{} : text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

// A number that begins a text: a sign, then digits up to another character. Stays within a thousand millions.
struct LeadingNumber {
  i32 value = 0;
  std::size_t digits = 0;
  bool whole_text = false;
};
inline LeadingNumber leading_number(std::string_view text) {
  constexpr i64 limit = 1'000'000'000;
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  i64 value = 0;
  std::size_t digits = 0;
  while (digits < text.size() && text[digits] >= '0' && text[digits] <= '9')
    value = std::min(value * 10 + (text[digits++] - '0'), limit);
  return {static_cast<i32>(negative ? -value : value), digits, digits == text.size()};
}

}  // namespace zq::ui::engine_settings
