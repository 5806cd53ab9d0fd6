/*
 * Splits a line into words, reads numbers from them and puts a script's arguments in. Parsing
 * copies the words into the line's own buffer and keeps views of them there, so the source text
 * may go afterwards. Expanding swaps single views for those of another line, which then has to
 * outlive this one.
 */
#include "ui/services/token-line.h"

#include <algorithm>
#include <charconv>
#include <span>

#include "base/ascii.h"

namespace zq::ui::services {
namespace {

constexpr std::string_view white_space = " \t\n\v\f\r", word_ends = " \t\n\v\f\r#";
constexpr std::size_t most_text = 126;

std::string_view skip_white_space(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(white_space), text.size()));
}

// Without a sign; tells whether it was a minus.
bool take_sign(std::string_view& text) {
  const bool minus = text.starts_with('-');
  if (minus || text.starts_with('+')) text.remove_prefix(1);
  return minus;
}

}  // namespace

void token_line_parse(TokenLine& line, std::string_view text) {
  line.count = 0;
  std::size_t used = 0;
  while (used <= most_text + 1) {
    text = skip_white_space(text);
    if (text.empty() || text[0] == '#') return;
    const std::string_view word = text.substr(0, text.find_first_of(word_ends));
    // One place stays free after each word. With 120 places used, a word of eight letters keeps
    // six and ends the parse; with no room left, it becomes an empty token.
    const std::size_t length = std::min(word.size(), used < most_text ? most_text - used : 0);
    word.copy(line.text.data() + used, length);
    // Words after the twentieth get no token, yet still use up room in the buffer.
    if (static_cast<std::size_t>(line.count) < line.tokens.size()) {
      line.tokens[static_cast<std::size_t>(line.count++)] = {line.text.data() + used, length};
    }
    if (length < word.size()) return;
    used += length + 1;
    text.remove_prefix(word.size());
  }
}

std::string_view token_line_get(const TokenLine& line, i32 index, std::string_view fallback) {
  return index >= 0 && index < line.count ? line.tokens[static_cast<std::size_t>(index)] : fallback;
}
i32 token_line_get_int(const TokenLine& line, i32 index, i32 fallback) {
  return index >= 0 && index < line.count ? parse_int(line.tokens[static_cast<std::size_t>(index)]) : fallback;
}
f64 token_line_get_double(const TokenLine& line, i32 index, f64 fallback) {
  return index >= 0 && index < line.count ? parse_double(line.tokens[static_cast<std::size_t>(index)]) : fallback;
}

i32 parse_int(std::string_view text) {
  text = skip_white_space(text);
  const bool minus = take_sign(text);
  u32 value = 0;  // wraps when it gets too large
  for (; !text.empty() && base::is_digit(text[0]); text.remove_prefix(1))
    value = value * 10 + static_cast<u32>(text[0] - '0');
  // Unsigned arithmetic makes the wrap well defined: for "-5", 0 - 5 wraps and the cast gives -5.
  return static_cast<i32>(minus ? 0 - value : value);
}

f64 parse_double(std::string_view text) {
  text = skip_white_space(text);
  const bool minus = take_sign(text);
  // Looks past one leading point, so ".5" is read, while "." and "--5" give 0. from_chars takes
  // neither white space nor a plus, hence both are removed beforehand.
  const std::string_view digits = text.substr(text.starts_with('.'));
  if (digits.empty() || !base::is_digit(digits[0])) return 0;  // neither "inf" nor "nan" is meant
  f64 value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return minus ? -value : value;
}

void token_line_expand_arguments(TokenLine& line, const TokenLine& arguments) {
  for (std::string_view& word : std::span{line.tokens}.first(static_cast<std::size_t>(line.count))) {
    // "%2" takes the third token. "%" alone and "%x" parse as 0 and so give the command's word.
    // The new word isn't expanded again.
    if (word.starts_with('%')) word = token_line_get(arguments, parse_int(word.substr(1)), word);
  }
}

// Not called by the engine.
std::size_t text_line_offset(std::string_view text, i32 line) {
  std::size_t offset = 0;
  for (i32 ends = 0; ends != line && offset < text.size(); ++offset) ends += text[offset] == '\n' || !text[offset];
  return offset;
}

}  // namespace zq::ui::services
