// Mod number: exact decimal numbers as mod manifests write them.
#pragma once

#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::formats::zqmod {

// significand × 10^exponent. The significand never ends in a zero digit unless it is 0.
struct Number {
  bool negative = false;
  u64 significand = 0;
  i32 exponent = 0;
  bool is_integer = false;  // written without a fraction and an exponent
};

constexpr i64 largest_integer = i64{1} << 53;

enum class NumberProblem : u8 { none, not_a_number, integer_too_large, too_many_digits, out_of_range };
NumberProblem parse_number(std::string_view text, Number& number, bool allow_leading_zeros);

Number number_from_integer(i64 value);
int compare_numbers(const Number& a, const Number& b);  // by value: -1, 0 or 1
bool integer_value(const Number& number, i64& value);   // for whole numbers of at most 2^53, 2.0 among them
std::string canonical_number_text(const Number& number);
f64 number_to_double(const Number& number);

}  // namespace zq::formats::zqmod
