// The numbers and plain words of a document.
#include <algorithm>

#include "base/ascii.h"
#include "formats/documents/script-detail.h"

namespace zq::formats::zqscript {
namespace {

// Eighteen digits always fit an i64, whose largest value has nineteen, so assemble_decimal can
// build the units without an overflow check.
constexpr u32 max_significant_digits = 18;

std::size_t digits_at(std::string_view text, std::size_t at) {
  std::size_t count = 0;
  while (at + count < text.size() && base::is_digit(text[at + count])) ++count;
  return count;
}

bool one_of(std::string_view text, std::initializer_list<std::string_view> words) {
  return std::find(words.begin(), words.end(), text) != words.end();
}

// Finds number forms that would otherwise become strings, so that resolve_plain_scalar can report
// them. Only whole matches count: 0x1F is refused, while 0x, 0xZZ and -0x1F stay strings.
bool refused_number_form(std::string_view text) {
  if (text.size() >= 3 && text.starts_with("0x")) {
    return std::all_of(text.begin() + 2, text.end(), [](char c) { return detail::hex_digit_value(c) >= 0; });
  }
  if (text.size() >= 3 && text.starts_with("0o")) {
    return std::all_of(text.begin() + 2, text.end(), [](char c) { return c >= '0' && c <= '7'; });
  }
  if (one_of(text, {".nan", ".NaN", ".NAN"})) return true;
  if (text.starts_with('+') || text.starts_with('-')) text.remove_prefix(1);
  return one_of(text, {".inf", ".Inf", ".INF"});
}

// Leading zeros, ".5" and "5." are numbers too.
bool split_plain_number(std::string_view text, detail::NumberParts& parts) {
  std::size_t at = 0;
  if (text.starts_with('+') || text.starts_with('-')) parts.negative = text[at++] == '-';
  parts.integer_digits = text.substr(at, digits_at(text, at));
  at += parts.integer_digits.size();
  if (at < text.size() && text[at] == '.') {
    parts.fraction_digits = text.substr(at + 1, digits_at(text, at + 1));
    at += 1 + parts.fraction_digits.size();
  }
  if (parts.integer_digits.empty() && parts.fraction_digits.empty()) return false;
  if (at < text.size() && (text[at] == 'e' || text[at] == 'E')) {
    ++at;
    if (at < text.size() && (text[at] == '+' || text[at] == '-')) parts.exponent_negative = text[at++] == '-';
    parts.exponent_digits = text.substr(at, digits_at(text, at));
    if (parts.exponent_digits.empty()) return false;
    at += parts.exponent_digits.size();
  }
  // The whole text has to be used up: 1.2.3 stops before the second point and so becomes a string.
  return at == text.size();
}

}  // namespace

std::string decimal_text(Decimal value) {
  // Negating as u64 also holds for the smallest i64, which has no positive counterpart.
  const u64 magnitude = value.units < 0 ? 0 - static_cast<u64>(value.units) : static_cast<u64>(value.units);
  std::string digits = magnitude ? std::to_string(magnitude) : "";
  // Pads until one digit stands before the point: 5 with two places becomes 005 and then 0.05.
  // Zero starts with no digits at all and gets 0 or 0.00 by the same rule.
  if (digits.size() <= value.places) digits.insert(0, value.places - digits.size() + 1, '0');
  if (value.places) digits.insert(digits.size() - value.places, ".");
  return value.units < 0 ? "-" + digits : digits;
}

// Differing signs settle the order. Zero is handled here because compare_magnitudes does not take
// it, and the sign turns the result round for two negative values.
int compare_decimals(Decimal a, Decimal b) {
  const auto sign = [](i64 units) { return units > 0 ? 1 : units < 0 ? -1 : 0; };
  if (sign(a.units) != sign(b.units)) return sign(a.units) < sign(b.units) ? -1 : 1;
  if (!a.units) return 0;
  const auto magnitude = [](i64 units) { return units < 0 ? 0 - static_cast<u64>(units) : static_cast<u64>(units); };
  return sign(a.units) *
         detail::compare_magnitudes(magnitude(a.units), -i64{a.places}, magnitude(b.units), -i64{b.places});
}

namespace detail {

int hex_digit_value(char c) {
  if (base::is_digit(c)) return c - '0';
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  return -1;
}

// Works on digit texts and never scales a value, so a large exponent costs nothing. The count of
// digits before the point decides first, then the digits with the shorter text padded. 150 × 10^-2
// and 15 × 10^-1 both have one such digit, and 15 padded to 150 makes them equal.
int compare_magnitudes(u64 a, i64 exponent_a, u64 b, i64 exponent_b) {
  std::string x = std::to_string(a), y = std::to_string(b);
  const i64 digits_x = static_cast<i64>(x.size()) + exponent_a, digits_y = static_cast<i64>(y.size()) + exponent_b;
  if (digits_x != digits_y) return digits_x < digits_y ? -1 : 1;
  const std::size_t longest = std::max(x.size(), y.size());
  x.resize(longest, '0');
  y.resize(longest, '0');
  const int order = x.compare(y);
  return order < 0 ? -1 : order > 0 ? 1 : 0;
}

ReadStatus assemble_decimal(const NumberParts& parts, Decimal& value) {
  value = {};
  std::string digits{parts.integer_digits};
  digits += parts.fraction_digits;
  digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size()));

  i64 exponent = 0;
  // The cap keeps a long exponent from overflowing and is still far beyond what the digit limits
  // accept.
  for (const char c : parts.exponent_digits) exponent = std::min<i64>(exponent * 10 + (c - '0'), 1'000'000'000);
  if (parts.exponent_negative) exponent = -exponent;
  // 1.50e1 has two fraction digits less an exponent of 1, thus one place and the units 150, which
  // is 15.0. For 2e3 this is -3, and three zeros are appended to give 2000.
  const i64 places = static_cast<i64>(parts.fraction_digits.size()) - exponent;
  if (places > max_significant_digits) return ReadStatus::too_many_digits;
  value.places = static_cast<u32>(std::max<i64>(places, 0));
  // Zero keeps its places but loses its sign, and 0e99 is a plain 0 however large the exponent.
  if (digits.empty()) return ReadStatus::ok;

  if (static_cast<i64>(digits.size()) + std::max<i64>(-places, 0) > max_significant_digits) {
    value = {};
    return ReadStatus::too_many_digits;
  }
  if (places < 0) digits.append(static_cast<std::size_t>(-places), '0');
  for (const char c : digits) value.units = value.units * 10 + (c - '0');
  if (parts.negative) value.units = -value.units;
  return ReadStatus::ok;
}

// The order matters: words and refused forms come before numbers, and what is left over is a
// string. A text in number form with too many digits is an error and does not fall back to a
// string.
ReadStatus resolve_plain_scalar(std::string_view text, Node& node) {
  if (one_of(text, {"", "~", "null", "Null", "NULL"})) {
    node.kind = NodeKind::null;
    return ReadStatus::ok;
  }
  node.boolean = one_of(text, {"true", "True", "TRUE"});
  if (node.boolean || one_of(text, {"false", "False", "FALSE"})) {
    node.kind = NodeKind::boolean;
    return ReadStatus::ok;
  }
  if (refused_number_form(text)) return ReadStatus::number_form;
  if (NumberParts parts; split_plain_number(text, parts)) {
    node.kind = NodeKind::number;
    return assemble_decimal(parts, node.number);
  }
  if (text.size() > max_string_bytes) return ReadStatus::string_too_long;
  node.kind = NodeKind::string;
  node.text = text;
  return ReadStatus::ok;
}

}  // namespace detail
}  // namespace zq::formats::zqscript
