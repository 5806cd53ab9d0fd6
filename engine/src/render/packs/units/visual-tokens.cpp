// The words in which a unit visual pack is written.
#include "render/packs/units/visual-tokens.h"

#include <algorithm>

#include "render/packs/manifest-text.h"

namespace kry::render {
namespace {

constexpr std::size_t max_token_bytes = 1024, max_number_bytes = 128;
constexpr const char* too_long = "unit visual token exceeds its length limit";

// A comment mark ends a word even without a blank before it: "12#note" gives "12".
bool ends_token(char c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r' || c == '#'; }

}  // namespace

// Line ends count as blanks, so a record may span lines. A comment is dropped up to its line end,
// which the next round removes; without one, the rest of the text goes.
void Tokens::skip_blanks() {
  while (!rest_.empty() && ends_token(rest_.front()))
    rest_.remove_prefix(rest_.front() == '#' ? std::min(rest_.find('\n'), rest_.size()) : 1);
}

std::string_view Tokens::bare() {
  const std::string_view token{rest_.begin(), std::ranges::find_if(rest_, ends_token)};
  refuse_unless(token.size() <= max_token_bytes, too_long);
  rest_.remove_prefix(token.size());
  return token;
}

// Builds the name in the member buffer, which is why a token is valid only until the next call.
std::string_view Tokens::quoted() {
  unescaped_.clear();
  for (std::size_t at = 1; at < rest_.size(); ++at) {
    if (rest_[at] == '"') {
      rest_.remove_prefix(at + 1);
      refuse_unless(rest_.empty() || ends_token(rest_.front()), "unit visual quoted name has a trailing token");
      return unescaped_;
    }
    // Steps onto the escaped character, which is then added as it is. A backslash at the very end
    // leaves an empty piece to test and is refused.
    if (rest_[at] == '\\')
      refuse_unless(has_any(rest_.substr(++at, 1), "\\\""), "unit visual quoted name has an invalid escape");
    unescaped_ += rest_[at];
    refuse_unless(unescaped_.size() <= max_token_bytes, too_long);
  }
  throw PackRefusal("unit visual quoted name is not closed");
}

std::string_view Tokens::next() {
  skip_blanks();
  refuse_unless(!rest_.empty(), "unit visual record ended early");
  const std::string_view token = rest_.front() == '"' ? quoted() : bare();
  // Blanks were skipped before, so an empty token can only come from a pair of quotes with nothing
  // between.
  refuse_unless(!token.empty() && !has_control_byte(token), "unit visual token has an invalid name or control byte");
  return token;
}

void Tokens::expect(std::string_view keyword) {
  refuse_unless(next() == keyword, "unit visual record has an unexpected field");
}

std::uint32_t Tokens::integer(std::uint32_t limit) {
  const auto value = whole_number<std::uint32_t>(next());
  refuse_unless(value && *value <= limit, "unit visual integer is invalid or exceeds its limit");
  return *value;
}

float Tokens::number(double limit) {
  const std::string_view token = next();
  refuse_unless(token.size() <= max_number_bytes, "unit visual number exceeds its length limit");
  // The range is applied before the value is narrowed to float.
  return static_cast<float>(
      or_refuse(decimal_number(token, -limit, limit), "unit visual number is nonfinite or out of range"));
}

void Tokens::finish() {
  skip_blanks();
  refuse_unless(rest_.empty(), "unit visual record has trailing fields");
}

}  // namespace kry::render
