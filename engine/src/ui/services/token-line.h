// Token line: one line of a console or a script, taken apart into its words.
#pragma once

#include <array>
#include <string_view>

#include "base/numbers.h"

namespace zq::ui::services {

// At most 20 words, and so many letters as fit. There are no quotes; "#" begins a remark.
struct TokenLine {
  std::array<std::string_view, 20> tokens{};  // into `text`, or into the line that gave the arguments
  std::array<char, 128> text{};
  i32 count = 0;

  TokenLine() = default;
  TokenLine(const TokenLine&) = delete;  // its words point into it
  TokenLine& operator=(const TokenLine&) = delete;
};

void token_line_parse(TokenLine& line, std::string_view text);

std::string_view token_line_get(const TokenLine& line, i32 index, std::string_view fallback);
i32 token_line_get_int(const TokenLine& line, i32 index, i32 fallback);
f64 token_line_get_double(const TokenLine& line, i32 index, f64 fallback);
// Read as far as it is a number; 0 when nothing is.
i32 parse_int(std::string_view text);
f64 parse_double(std::string_view text);

// "%1" becomes the first argument, "%0" the command itself. What isn't there stays as it was written.
void token_line_expand_arguments(TokenLine& line, const TokenLine& arguments);

// Where a line begins, counted from 0. Line feeds and zero bytes end lines.
std::size_t text_line_offset(std::string_view text, i32 line);

}  // namespace zq::ui::services
