// The Steam client's key-values text: quoted or bare strings, in pairs, or a name and a block in braces.
#include <charconv>

#include "base/ascii.h"
#include "platform/launchers/launcher-files.h"

namespace zq::platform::game_installs {
namespace {

// Nesting is merely counted here, not recursed into. A block opened at depth 64 is not entered but
// ends the reading.
constexpr int deepest_block = 64;
constexpr std::size_t most_folders = 256;

enum class TokenKind : u8 { end, string, open, close, error };

struct Token {
  TokenKind kind;
  std::string text;
};

// Cuts one token after another off the front of a view, so the text must outlive the reader. After
// an error the text is not advanced, and asking again would give the same error.
class KeyValuesReader {
 public:
  explicit KeyValuesReader(std::string_view text) : text_(text) {}
  Token next();

 private:
  bool skip_to_token();  // false at the end of the text
  Token quoted();

  std::string_view text_;
};

bool KeyValuesReader::skip_to_token() {
  // Loops because blanks and comments can follow one another. A comment is recognized only where a
  // token could begin: the slashes in a bare a//b belong to the word.
  for (;;) {
    const auto begin = text_.find_first_not_of(" \t\n\r");
    if (begin == text_.npos) return false;
    text_.remove_prefix(begin);
    if (!text_.starts_with("//")) return true;
    const auto line_end = text_.find('\n');
    if (line_end == text_.npos) return false;
    text_.remove_prefix(line_end + 1);
  }
}

Token KeyValuesReader::quoted() {
  std::string value;
  // Starts at 1 because the opening quote is still at position 0.
  for (std::size_t i = 1; i < text_.size(); ++i) {
    if (text_[i] == '"') {
      text_.remove_prefix(i + 1);
      return {TokenKind::string, std::move(value)};
    }
    if (text_[i] == '\\') {
      if (++i == text_.size()) break;
      switch (text_[i]) {
        case 'n':
          value += '\n';
          continue;
        case 't':
          value += '\t';
          continue;
        case '"':
        case '\\':
          break;
        default:
          value += '\\';
      }
    }
    value += text_[i];
  }
  return {TokenKind::error, {}};
}

Token KeyValuesReader::next() {
  if (!skip_to_token()) return {TokenKind::end, {}};
  const char first = text_[0];
  if (first == '"') return quoted();
  if (first == '{' || first == '}') {
    text_.remove_prefix(1);
    return {first == '{' ? TokenKind::open : TokenKind::close, {}};
  }
  // A bare word ends before a blank, a quote or a brace. The first character is none of these
  // here, so the size is at least 1 and the reader moves on.
  const auto size = std::min(text_.find_first_of(" \t\n\r\"{}"), text_.size());
  Token bare{TokenKind::string, std::string(text_.substr(0, size))};
  text_.remove_prefix(size);
  return bare;
}

// Hands every pair to `take` (depth, key, value), which answers false when it has seen enough.
template <class Take>
void for_each_pair(std::string_view text, Take take) {
  KeyValuesReader reader{text};
  int depth = 0;
  for (;;) {
    // A string followed by another string is a pair; a string followed by an opening brace names a
    // block and raises the depth. In "a" { "0" { "path" "/g" } } the pair is handed over with
    // depth 2. A closing brace at depth 0 ends the reading, as do the end of the text and an
    // error.
    const Token key = reader.next();
    if (key.kind == TokenKind::close && depth > 0) {
      --depth;
      continue;
    }
    if (key.kind != TokenKind::string) return;
    const Token value = reader.next();
    if (value.kind == TokenKind::open && depth < deepest_block) {
      ++depth;
      continue;
    }
    if (value.kind != TokenKind::string || !take(depth, key.text, value.text)) return;
  }
}

bool all_digits(std::string_view text) { return !text.empty() && text.find_first_not_of("0123456789") == text.npos; }

// Answers 0 for whatever is no u32. The digits are checked first because from_chars would take
// "12x" as 12; 4294967296 is out of range and gives 0 as well.
u32 app_number(std::string_view text) {
  u32 number = 0;
  if (!all_digits(text)) return 0;
  return std::from_chars(text.data(), text.data() + text.size(), number).ec == std::errc{} ? number : 0;
}

}  // namespace

std::vector<std::filesystem::path> library_folders(std::string_view text) {
  std::vector<std::filesystem::path> folders;
  for_each_pair(text, [&](int depth, const std::string& key, const std::string& value) {
    // Two layouts are understood: a "path" at any depth, and a number directly in the outer block
    // whose value is the folder itself, as in "1" "/g". Where the number names a block, it is no
    // pair and does not arrive here. Numbers at other depths are not taken for folders.
    const bool names_library = base::same_letters(key, "path") || (depth == 1 && all_digits(key));
    if (names_library && !value.empty()) folders.emplace_back(value);
    return folders.size() < most_folders;
  });
  return folders;
}

std::optional<std::string> manifest_install_dir(std::string_view text, u32 app) {
  std::optional<u32> found_app;
  std::optional<std::string> folder;
  for_each_pair(text, [&](int depth, const std::string& key, const std::string& value) {
    // Pairs in nested blocks are passed over, so that a like name further in cannot stand for the
    // manifest's own. Of repeated keys the first counts, and the reading stops once both are
    // found.
    if (depth != 1) return true;
    if (!found_app && base::same_letters(key, "appid")) found_app = app_number(value);
    if (!folder && base::same_letters(key, "installdir")) folder = value;
    return !found_app || !folder;
  });
  // An empty optional equals no number, so a manifest without an "appid" is refused for each app.
  if (found_app != app || !folder || folder->empty()) return std::nullopt;
  return folder;
}

}  // namespace zq::platform::game_installs
