// Reads a document that is JSON.
#include <unordered_set>

#include "base/ascii.h"
#include "formats/documents/script-detail.h"

namespace zq::formats::zqscript::detail {
namespace {

// Recursive descent over one text in a single pass. Each read function starts at at_ and leaves it
// behind what it took; false means that error_ is set and the caller must return at once. line_
// and line_start_ change only in skip_space, which is enough because a raw line break inside a
// string is refused.
class JsonReader {
 public:
  JsonReader(std::string_view text, std::size_t start, ReadError& error, u64 longest_string)
      : text_(text), at_(start), line_start_(start), error_(error), longest_string_(longest_string) {}

  bool read_text(Node& document) {
    skip_space();
    if (at_end() || text_[at_] != '{') return fail(ReadStatus::not_a_mapping);
    if (!read_value(document, 1)) return false;
    skip_space();
    return at_end() || fail(ReadStatus::text_after);
  }

 private:
  bool at_end() const { return at_ >= text_.size(); }
  TextPosition here() const { return {line_, static_cast<u32>(at_ - line_start_ + 1)}; }

  // Returns false so that a caller can record the error and give up in one statement.
  bool fail(ReadStatus status, TextPosition position) {
    error_ = {status, position};
    return false;
  }
  bool fail(ReadStatus status) { return fail(status, here()); }
  // Of a place where something else was due.
  bool fail_here() { return fail(at_end() ? ReadStatus::ends_inside : ReadStatus::character); }

  void skip_space() {
    for (; !at_end(); ++at_) {
      const char c = text_[at_];
      if (c == '\n') {
        ++line_;
        line_start_ = at_ + 1;
      } else if (c != ' ' && c != '\t' && c != '\r') {
        return;
      }
    }
  }

  bool take(char c) {
    if (at_end() || text_[at_] != c) return false;
    ++at_;
    return true;
  }

  bool read_value(Node& node, u32 depth) {
    if (at_end()) return fail(ReadStatus::ends_inside);
    node.position = here();
    // Counts every value, the top mapping and nested collections included, so wide documents are
    // bounded as max_depth bounds deep ones.
    if (values_ == max_values) return fail(ReadStatus::too_many_values);
    ++values_;
    const char c = text_[at_];
    if (c == '{' || c == '[') return read_collection(node, depth);
    if (c == '"') {
      node.kind = NodeKind::string;
      return read_string(node.text, longest_string_);
    }
    if (c == '-' || base::is_digit(c)) return read_number(node);
    node.boolean = c == 't';
    if (c == 't' || c == 'f') {
      node.kind = NodeKind::boolean;
      return read_word(c == 't' ? "true" : "false");
    }
    return c == 'n' ? read_word("null") : fail(ReadStatus::character);
  }

  // Tells a cut-off word from a wrong one: a text that ends in tru gives ends_inside at its end,
  // while trux gives character at the t. For truex the word is taken, and the caller then fails on
  // the x.
  bool read_word(std::string_view word) {
    const std::string_view found = text_.substr(at_, word.size());
    if (found == word) {
      at_ += word.size();
      return true;
    }
    if (!word.starts_with(found)) return fail(ReadStatus::character);
    at_ = text_.size();
    return fail(ReadStatus::ends_inside);
  }

  bool read_collection(Node& node, u32 depth) {
    // The top mapping has depth 1, so 32 nested collections are read and the 33rd is refused
    // before the recursion goes further.
    if (depth > max_depth) return fail(ReadStatus::too_deep);
    const bool mapping = text_[at_++] == '{';
    const char closing = mapping ? '}' : ']';
    node.kind = mapping ? NodeKind::mapping : NodeKind::sequence;
    skip_space();
    if (take(closing)) return true;
    std::unordered_set<std::string> keys;
    for (;;) {
      Node item;
      if (mapping && !read_key(item, keys)) return false;
      if (!read_value(item, depth + 1)) return false;
      node.items.push_back(std::move(item));
      skip_space();
      if (take(closing)) return true;
      if (!take(',')) return fail_here();
      // Another item is due after a comma, so a closing bracket fails here as a wrong character
      // and a trailing comma is not accepted.
      skip_space();
    }
  }

  bool read_key(Node& item, std::unordered_set<std::string>& keys) {
    if (at_end() || text_[at_] != '"') return fail_here();
    item.key_position = here();
    // A key keeps the fixed limit of 4096 bytes even when the caller allows longer strings.
    if (!read_string(item.key, zqscript::max_string_bytes)) return false;
    if (!keys.insert(item.key).second) return fail(ReadStatus::repeated_key, item.key_position);
    skip_space();
    if (!take(':')) return fail_here();
    skip_space();
    return true;
  }

  // at_ must be on the opening quote, which is skipped without a look. The limit counts decoded
  // bytes and is checked after each character, so an overlong string stops early.
  bool read_string(std::string& out, u64 longest) {
    const TextPosition opening = here();
    ++at_;
    for (; !take('"');) {
      if (at_end()) return fail(ReadStatus::ends_inside);
      if (static_cast<u8>(text_[at_]) < 0x20) return fail(ReadStatus::character);
      if (text_[at_] == '\\') {
        if (!read_escape(out)) return false;
      } else {
        out += text_[at_++];
      }
      if (out.size() > longest) return fail(ReadStatus::string_too_long, opening);
    }
    return true;
  }

  bool read_escape(std::string& out) {
    const TextPosition backslash = here();
    ++at_;
    if (at_end()) return fail(ReadStatus::ends_inside);
    constexpr std::string_view letters = "\"/\\bfnrt", values = "\"/\\\b\f\n\r\t";
    const char letter = text_[at_++];
    // The two lists run in parallel: n has index 5 in `letters`, and `values` holds the line feed
    // there.
    if (const std::size_t i = letters.find(letter); i != letters.npos) {
      out += values[i];
      return true;
    }
    u32 character = 0;
    if (letter != 'u') return fail(ReadStatus::bad_escape, backslash);
    if (!read_code_unit(character, backslash)) return false;
    if (character >= 0xD800 && character <= 0xDBFF) {
      u32 low = 0;
      if (at_end()) return fail(ReadStatus::ends_inside);
      if (text_.substr(at_, 2) != "\\u") return fail(ReadStatus::bad_escape, backslash);
      at_ += 2;
      if (!read_code_unit(low, backslash)) return false;
      if (low < 0xDC00 || low > 0xDFFF) return fail(ReadStatus::bad_escape, backslash);
      // A surrogate pair makes one character: D83D and DE00 give 0x10000 + 0xF400 + 0x200 =
      // 0x1F600. A half that stands alone is refused, since UTF-8 has no form for it.
      character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
    } else if (character >= 0xDC00 && character <= 0xDFFF) {
      return fail(ReadStatus::bad_escape, backslash);
    }
    append_utf8(out, character);
    return true;
  }

  // Shifts four digits into `unit`, which must be 0 on entry.
  bool read_code_unit(u32& unit, TextPosition backslash) {
    for (int i = 0; i < 4; ++i) {
      if (at_end()) return fail(ReadStatus::ends_inside);
      const int digit = hex_digit_value(text_[at_]);
      if (digit < 0) return fail(ReadStatus::bad_escape, backslash);
      unit = unit << 4 | static_cast<u32>(digit);
      ++at_;
    }
    return true;
  }

  // One digit at least.
  bool read_digits(std::string_view& digits, TextPosition start) {
    const std::size_t first = at_;
    while (!at_end() && base::is_digit(text_[at_])) ++at_;
    digits = text_.substr(first, at_ - first);
    if (!digits.empty()) return true;
    return at_end() ? fail(ReadStatus::ends_inside) : fail(ReadStatus::bad_number, start);
  }

  bool read_number(Node& node) {
    const TextPosition start = node.position;
    NumberParts parts;
    parts.negative = take('-');
    if (!read_digits(parts.integer_digits, start)) return false;
    // 0 and 0.5 pass, 01 does not. YAML scalars may have leading zeros, so the check belongs here
    // and not in assemble_decimal.
    if (parts.integer_digits.size() > 1 && parts.integer_digits[0] == '0') return fail(ReadStatus::bad_number, start);
    if (take('.') && !read_digits(parts.fraction_digits, start)) return false;
    if (take('e') || take('E')) {
      parts.exponent_negative = take('-');
      // A plus sign is taken only when no minus was, so 1e-+5 fails.
      if (!parts.exponent_negative) take('+');
      if (!read_digits(parts.exponent_digits, start)) return false;
    }
    node.kind = NodeKind::number;
    const ReadStatus status = assemble_decimal(parts, node.number);
    return status == ReadStatus::ok || fail(status, start);
  }

  std::string_view text_;
  std::size_t at_;
  std::size_t line_start_;
  u32 line_ = 1;
  u32 values_ = 0;
  ReadError& error_;
  u64 longest_string_;
};

}  // namespace

bool read_json(std::string_view text, std::size_t start, Node& document, ReadError& error, u64 longest_string) {
  return JsonReader(text, start, error, longest_string).read_text(document);
}

}  // namespace zq::formats::zqscript::detail
