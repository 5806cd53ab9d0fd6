/*
 * Reads decimal numbers into a sign, a whole significand and a power of ten, and works on that
 * form without rounding until a double is asked for. Both ways of making a number move trailing
 * zeros from the significand to the exponent, so equal values get the same digits and exponent.
 * The integer test and the canonical text rely on this.
 */
#include "formats/documents/mod-number.h"

#include <algorithm>
#include <cstdlib>

#include "formats/documents/script-detail.h"

namespace zq::formats::zqmod {
namespace {

constexpr std::size_t max_decimal_digits = 15;
constexpr i64 smallest_magnitude = -299, largest_magnitude = 301;  // digits before the point, plus one

// Every power of ten that a double holds exactly.
constexpr f64 powers_of_ten[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
constexpr i32 largest_exact_power = static_cast<i32>(std::size(powers_of_ten)) - 1;

// When only digits are left, the search finds no end and the minimum turns that into the whole
// length. The result may be empty, which callers must check.
std::string_view take_digits(std::string_view& text) {
  const std::size_t end = std::min(text.find_first_not_of("0123456789"), text.size());
  const std::string_view digits = text.substr(0, end);
  text.remove_prefix(end);
  return digits;
}

bool take(std::string_view& text, std::string_view any_of) {
  if (text.empty() || any_of.find(text[0]) == any_of.npos) return false;
  text.remove_prefix(1);
  return true;
}

// Negates as unsigned, because the smallest i64 has no positive counterpart and negating it
// directly would overflow.
u64 magnitude_of(i64 value) { return value < 0 ? 0 - static_cast<u64>(value) : static_cast<u64>(value); }

}  // namespace

NumberProblem parse_number(std::string_view text, Number& number, bool allow_leading_zeros) {
  number = {};
  const bool negative = take(text, "-");
  const std::string_view whole = take_digits(text);
  // A lone 0 and 0.5 pass, while 007 needs allow_leading_zeros.
  if (whole.empty() || (!allow_leading_zeros && whole.size() > 1 && whole[0] == '0'))
    return NumberProblem::not_a_number;
  std::string digits{whole};
  i64 exponent = 0;
  const bool fraction = take(text, ".");
  if (fraction) {
    const std::string_view places = take_digits(text);
    if (places.empty()) return NumberProblem::not_a_number;
    digits += places;
    // 1.25 becomes the digits 125 with exponent -2.
    exponent = -static_cast<i64>(places.size());
  }
  const bool scaled = take(text, "eE");
  if (scaled) {
    // Looks at the sign before the next line consumes it.
    const bool down = text.starts_with('-');
    take(text, "+-");
    const std::string_view power = take_digits(text);
    if (power.empty()) return NumberProblem::not_a_number;
    i64 written = 0;
    for (const char c : power) {
      // Stops growing at a million, so a long row of exponent digits cannot overflow; later digits
      // are read but ignored.
      if (written < 1'000'000) written = written * 10 + (c - '0');
    }
    exponent += down ? -written : written;
  }
  if (!text.empty()) return NumberProblem::not_a_number;

  // Decided by the spelling, not the value: 1.0 and 1e3 are not integers here.
  number.is_integer = !fraction && !scaled;
  digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size()));
  // Every zero ends here with no sign and no exponent, so -0 equals 0 and 0e999 is not out of
  // range.
  if (digits.empty()) return NumberProblem::none;
  // 1200 becomes 12 with exponent 2, and the zeros of 1.500 do not count as significant digits.
  const std::size_t significant = digits.find_last_not_of('0') + 1;
  exponent += static_cast<i64>(digits.size() - significant);
  digits.resize(significant);

  const i64 magnitude = static_cast<i64>(significant) + exponent;
  // Also bounds the loop below: at most 16 digits reach it, which a u64 holds. For decimals the
  // magnitude of 1e300 is 1 + 300 = 301, the last one accepted.
  if (number.is_integer && magnitude > 16) return NumberProblem::integer_too_large;
  if (!number.is_integer && significant > max_decimal_digits) return NumberProblem::too_many_digits;
  if (!number.is_integer && (magnitude < smallest_magnitude || magnitude > largest_magnitude)) {
    return NumberProblem::out_of_range;
  }
  number.negative = negative;
  number.exponent = static_cast<i32>(exponent);
  for (const char c : digits) number.significand = number.significand * 10 + static_cast<u64>(c - '0');
  i64 value = 0;
  // A 16-digit integer can still be too large, so its exact value is checked last.
  return number.is_integer && !integer_value(number, value) ? NumberProblem::integer_too_large : NumberProblem::none;
}

Number number_from_integer(i64 value) {
  Number number{value < 0, magnitude_of(value), 0, true};
  // The test for zero ends the loop; 0 % 10 is 0 and would keep it running forever.
  for (; number.significand && number.significand % 10 == 0; ++number.exponent) number.significand /= 10;
  return number;
}

int compare_numbers(const Number& a, const Number& b) {
  const auto sign = [](const Number& number) { return !number.significand ? 0 : number.negative ? -1 : 1; };
  if (sign(a) != sign(b)) return sign(a) < sign(b) ? -1 : 1;
  if (!a.significand) return 0;
  // Between two negative numbers the larger magnitude is the smaller value, so the sign flips the
  // result.
  return sign(a) * zqscript::detail::compare_magnitudes(a.significand, a.exponent, b.significand, b.exponent);
}

bool integer_value(const Number& number, i64& value) {
  value = 0;
  if (!number.significand) return true;
  // Without trailing zeros in the significand, a negative exponent means a real fraction: 1.5 is
  // 15 with exponent -1, while 1.0 is 1 with exponent 0 and passes.
  if (number.exponent < 0 || number.exponent > 16) return false;
  u64 magnitude = number.significand;
  // Stops once the limit is passed, before further factors could overflow.
  for (i32 i = 0; i < number.exponent && magnitude <= static_cast<u64>(largest_integer); ++i) magnitude *= 10;
  if (magnitude > static_cast<u64>(largest_integer)) return false;
  value = number.negative ? -static_cast<i64>(magnitude) : static_cast<i64>(magnitude);
  return true;
}

// Plain digits serve for a point from -5 to 21, otherwise an exponent: 12 with exponent 2 gives
// 1200, 5 with -2 gives 0.05, 1 with 21 gives 1e+21 and 5 with -7 gives 5e-7.
std::string canonical_number_text(const Number& number) {
  if (!number.significand) return "0";
  const std::string digits = std::to_string(number.significand);
  const i64 count = static_cast<i64>(digits.size());
  const i64 point = count + number.exponent;  // digits before the decimal point
  std::string text = number.negative ? "-" : "";
  if (number.exponent >= 0 && point <= 21) {
    return text + digits + std::string(static_cast<std::size_t>(number.exponent), '0');
  }
  if (point >= 1 && point <= 21) {
    const auto split = static_cast<std::size_t>(point);
    return text + digits.substr(0, split) + "." + digits.substr(split);
  }
  if (point >= -5 && point <= 0) return text + "0." + std::string(static_cast<std::size_t>(-point), '0') + digits;
  text += digits[0];
  if (count > 1) text += "." + digits.substr(1);
  return text + (point >= 1 ? "e+" : "e-") + std::to_string(magnitude_of(point - 1));
}

f64 number_to_double(const Number& number) {
  if (!number.significand) return 0;
  f64 value = 0;
  const i32 power = std::abs(number.exponent);
  // Both operands are exact doubles here, so the one operation rounds only once. Negative powers
  // divide, since 0.1 has no exact double.
  if (number.significand <= static_cast<u64>(largest_integer) && power <= largest_exact_power) {
    const f64 significand = static_cast<f64>(number.significand);
    value = number.exponent < 0 ? significand / powers_of_ten[power] : significand * powers_of_ten[power];
  } else {
    // The text has no decimal point, so the locale's choice of one does not matter to strtod.
    value = std::strtod((std::to_string(number.significand) + "e" + std::to_string(number.exponent)).c_str(), nullptr);
  }
  return number.negative ? -value : value;
}

}  // namespace zq::formats::zqmod
