// Script detail: what the readers and the writer of script documents share.
#pragma once

#include "base/utf8.h"
#include "formats/documents/script-document.h"

namespace zq::formats::zqscript::detail {

constexpr u32 max_depth = 32;
constexpr u32 max_values = 1u << 20;

using base::append_utf8;
using base::find_invalid_utf8;
std::size_t byte_order_mark_length(std::string_view text);
int hex_digit_value(char c);  // -1 for what is none

// Lines are counted from `start`.
TextPosition position_at(std::string_view text, std::size_t start, std::size_t offset);

// Compares a × 10^exponent_a with b × 10^exponent_b; neither a nor b is 0.
int compare_magnitudes(u64 a, i64 exponent_a, u64 b, i64 exponent_b);

struct NumberParts {
  bool negative = false;
  std::string_view integer_digits, fraction_digits;
  bool exponent_negative = false;
  std::string_view exponent_digits;
};
ReadStatus assemble_decimal(const NumberParts& parts, Decimal& value);

// Sets the kind and the value of an unquoted YAML scalar.
ReadStatus resolve_plain_scalar(std::string_view text, Node& node);

// `start` is where reading begins, after a byte order mark. The text is well-formed UTF-8.
bool read_json(std::string_view text, std::size_t start, Node& document, ReadError& error, u64 longest_string);
bool read_yaml(std::string_view text, std::size_t start, Node& document, ReadError& error);

bool yaml_plain_safe(std::string_view text);
void append_quoted(std::string_view text, std::string& out);
void append_scalar(const Node& node, bool yaml, std::string& out);  // nothing for a mapping or a sequence

}  // namespace zq::formats::zqscript::detail
