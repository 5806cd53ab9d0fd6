// YAML reader: the strict part of YAML in which scripts and mod manifests are written.
// Both read it by the same rules; a dialect says what is theirs:
//   Node, Status                the tree, and what can be wrong with a text
//   max_depth, max_values       how much a document may hold
//   plain_limit                 the longest plain scalar, whatever it turns out to be
//   status_of(ReadStatus)       the dialect's own name for a fault
//   unclosed_quote              a quoted scalar that doesn't end on its line
//   text_after_end              more on the line of "..."
//   pair_is_complex_key         how "[a: 1]" is reported
//   set_quoted, set_plain       give a scalar to its node
//   take_key, key_identity      give a key to its entry; two keys are the same when their identities are
#pragma once

#include <unordered_set>

#include "formats/documents/script-detail.h"

namespace zq::formats::zqscript::detail {

// A scalar as it stands in the text, before the dialect gives it a type. `quoted` chooses between
// set_quoted and set_plain, so a quoted "1" need not become what a bare 1 does. `position` is that
// of its first byte, the opening quote included.
struct YamlScalar {
  std::string text;
  bool quoted = false;
  TextPosition position;
};

// Goes through the text by recursive descent and builds the tree on the way. A reading method that
// meets a fault stores it and answers false, and its callers hand the false up at once, so the
// first fault is the one reported. at_, line_ and line_start_ belong together: code that crosses a
// line end must move all three, or positions and indentation go wrong.
template <class Dialect>
class YamlReader {
 public:
  using Node = typename Dialect::Node;
  using Status = typename Dialect::Status;

  YamlReader(std::string_view text, std::size_t start) : text_(text), at_(start), line_start_(start) {}

  // `any_value` also takes documents that are no mapping, and empty ones.
  bool read(Node& document, bool any_value) {
    Line line;
    if (!find_document(line)) return false;
    if (line.at_end) {
      enter(line);
      document.position = here();
      return any_value || fail(ReadStatus::not_a_mapping);
    }
    enter(line);
    const bool flow = opens_collection();
    if (!read_block_node(document, line.indent, 1, 0)) return false;
    if (!any_value && document.kind != NodeKind::mapping) return fail(ReadStatus::not_a_mapping, document.position);
    return finish_document(flow);
  }

  Status status() const { return status_; }
  TextPosition position() const { return position_; }

 private:
  // The next line that holds more than blanks and a comment.
  struct Line {
    bool at_end = false;
    bool marker = false;  // "---" or "..."
    u32 indent = 0;
    std::size_t first = 0;  // its first byte that is no blank
    u32 number = 0;
    std::size_t start = 0;
  };

  // --- Faults ---

  TextPosition here() const { return {line_, static_cast<u32>(at_ - line_start_ + 1)}; }
  bool fail_with(Status status, TextPosition position) {
    status_ = status;
    position_ = position;
    return false;
  }
  bool fail(ReadStatus status, TextPosition position) { return fail_with(Dialect::status_of(status), position); }
  bool fail(ReadStatus status) { return fail(status, here()); }
  bool fail_at(ReadStatus status, const Line& line) {
    enter(line);
    return fail(status);
  }
  // Of a place where something else was due.
  bool fail_here() { return fail(at_end() ? ReadStatus::ends_inside : ReadStatus::character); }

  // --- Characters ---

  static bool is_blank(char c) { return c == ' ' || c == '\t'; }
  static bool is_line_end(char c) { return c == '\n' || c == '\r'; }
  static bool is_flow_sign(char c) { return c == ',' || c == '[' || c == ']' || c == '{' || c == '}'; }
  bool at_end() const { return at_ >= text_.size(); }
  bool at_line_end() const { return at_end() || is_line_end(text_[at_]); }
  // In "a#b" the sign belongs to the scalar; in "a #b" it begins a comment.
  bool at_comment() const { return !at_end() && text_[at_] == '#' && (at_ == line_start_ || is_blank(text_[at_ - 1])); }
  bool ends_word(std::size_t at) const { return at >= text_.size() || is_blank(text_[at]) || is_line_end(text_[at]); }
  bool is_sign(std::size_t at, char sign) const { return at < text_.size() && text_[at] == sign && ends_word(at + 1); }
  bool at_dash() const { return is_sign(at_, '-'); }
  bool at_colon() const { return is_sign(at_, ':'); }
  bool opens_collection() const { return !at_end() && (text_[at_] == '[' || text_[at_] == '{'); }
  void skip_blanks() {
    while (!at_end() && is_blank(text_[at_])) ++at_;
  }
  void skip_comment() {
    while (!at_line_end()) ++at_;
  }

  // --- Lines ---

  bool next_line(Line& line) {
    // Nested collections that end together ask for the next line from the same at_. The innermost
    // searches, and the outer ones get the remembered answer. Reading on moves at_, and then the
    // search is made again.
    if (known_at_ != at_) {
      if (!find_line(known_)) return false;
      known_at_ = at_;
    }
    line = known_;
    return true;
  }

  bool find_line(Line& line) {
    // Starts out as the end of the text: if no line is found, enter() goes there, with the number
    // and start of the last line passed.
    line = {false, false, 0, text_.size(), line_, line_start_};
    std::size_t at = at_;
    const auto next = [&] {
      at = text_.find('\n', at);
      if (at == text_.npos) return false;
      line.start = ++at;
      ++line.number;
      return true;
    };
    line.at_end = at != line_start_ && !next();
    while (!line.at_end) {
      // Tabs are skipped here too, so a line of nothing but blanks and a comment may hold them.
      // They are refused further down, before real content.
      at = text_.find_first_not_of(" \t", at);
      line.at_end = at == text_.npos;
      if (line.at_end || !(is_line_end(text_[at]) || text_[at] == '#')) break;
      line.at_end = !next();
    }
    if (line.at_end) return true;

    line.first = at;
    line.indent = static_cast<u32>(at - line.start);
    if (const std::size_t tab = text_.substr(line.start, line.indent).find('\t'); tab != text_.npos) {
      return fail(ReadStatus::tab_indentation, {line.number, static_cast<u32>(tab + 1)});
    }
    const std::string_view mark = text_.substr(at, 3);
    // A mark must stand in the first column and end as a word: " ---" and "---a" are content.
    line.marker = !line.indent && (mark == "---" || mark == "...") && ends_word(at + 3);
    return true;
  }

  void enter(const Line& line) {
    at_ = line.first;
    line_ = line.number;
    line_start_ = line.start;
  }

  // Nothing but a comment may follow on this line.
  bool end_line() {
    // Leaves at_ at the line's end, from where next_line looks on. A comment needs a blank before
    // it: "[a]#b" is a fault.
    skip_blanks();
    if (at_comment()) skip_comment();
    return at_line_end() || fail(ReadStatus::character);
  }

  // --- The document ---

  // Goes past the mark at its start.
  bool find_document(Line& line) {
    if (!next_line(line)) return false;
    if (line.at_end) return true;
    // Without "---" the content begins on this very line. A "%" further in than the first column
    // is left to check_first_sign, which refuses it as a character.
    if (!line.marker) {
      return line.indent || text_[line.first] != '%' || fail_at(ReadStatus::directive, line);
    }
    if (text_[line.first] == '.') return fail_at(ReadStatus::second_document, line);
    enter(line);
    at_ += 3;
    // "--- a: 1" is refused: content must begin on a line below the mark.
    if (!end_line() || !next_line(line)) return false;
    return !line.marker || fail_at(ReadStatus::second_document, line);
  }

  bool finish_document(bool flow) {
    Line line;
    if (!next_line(line)) return false;
    if (line.at_end) return true;
    // After a block, a line that no collection took has the wrong indentation. After a top-level
    // "[...]" nothing could have taken it, so it is reported as surplus text.
    if (!line.marker) return fail_at(flow ? ReadStatus::text_after : ReadStatus::indentation, line);
    if (text_[line.first] == '-') return fail_at(ReadStatus::second_document, line);
    enter(line);
    at_ += 3;
    if (!end_line()) return fail_with(Dialect::text_after_end, here());
    if (!next_line(line)) return false;
    return line.at_end || fail_at(ReadStatus::second_document, line);
  }

  // --- Values ---

  bool count_value(TextPosition position) {
    // Counts scalars, nulls and collections, but no keys. With max_values at 3 the third value
    // passes and the fourth fails.
    if (values_ == Dialect::max_values) return fail(ReadStatus::too_many_values, position);
    ++values_;
    return true;
  }

  bool open_collection(Node& node, NodeKind kind, TextPosition position, u32 depth) {
    node.kind = kind;
    node.position = position;
    // Checked before a child is read, so max_depth also bounds the depth of the recursion.
    if (depth > Dialect::max_depth) return fail(ReadStatus::too_deep, position);
    return count_value(position);
  }

  bool set_null(Node& node) {
    node.position = here();
    return count_value(node.position);
  }

  bool set_scalar(Node& node, YamlScalar scalar) {
    node.position = scalar.position;
    if (!count_value(scalar.position)) return false;
    if (scalar.quoted) {
      Dialect::set_quoted(node, std::move(scalar.text));
      return true;
    }
    const Status status = Dialect::set_plain(node, std::move(scalar.text));
    return status == Status{} || fail_with(status, scalar.position);
  }

  bool take_key(Node& item, YamlScalar key) {
    const TextPosition position = key.position;
    const Status status = Dialect::take_key(item, std::move(key));
    return status == Status{} || fail_with(status, position);
  }

  using Keys = std::unordered_set<std::string>;
  bool add_key(const Node& item, TextPosition position, Keys& keys) {
    return keys.insert(Dialect::key_identity(item)).second || fail(ReadStatus::repeated_key, position);
  }

  // --- Blocks ---

  bool read_block_node(Node& node, u32 indent, u32 depth, u32 flow_indent) {
    // `indent` is the column where the node begins, `flow_indent` the least column for continued
    // lines of a flow collection. Whether a scalar is a value or a mapping's first key shows only
    // after it: in "a: 1" the "a" is read, the colon seen, and the "a" handed on as key.
    if (at_dash()) return read_block_sequence(node, indent, depth);
    if (opens_collection()) return read_flow_in_block(node, depth, flow_indent);
    YamlScalar scalar;
    if (!read_scalar(scalar, false)) return false;
    skip_blanks();
    if (at_colon()) return read_block_mapping(node, std::move(scalar), indent, depth);
    return set_scalar(node, std::move(scalar)) && end_line();
  }

  bool read_flow_in_block(Node& node, u32 depth, u32 flow_indent) {
    if (!read_flow_collection(node, depth, flow_indent)) return false;
    skip_blanks();
    if (at_colon()) return fail(ReadStatus::complex_key, node.position);
    return end_line();
  }

  bool read_block_mapping(Node& node, YamlScalar key, u32 indent, u32 depth) {
    // The caller has read the first key, and at_ stands at its colon. The mapping takes that key's
    // position as its own.
    if (!open_collection(node, NodeKind::mapping, key.position, depth)) return false;
    Keys keys;
    for (;;) {
      Node item;
      const TextPosition key_position = key.position;
      if (!take_key(item, std::move(key)) || !add_key(item, key_position, keys)) return false;
      ++at_;  // the colon
      if (!read_entry_value(item, indent, depth + 1)) return false;
      node.items.push_back(std::move(item));

      Line line;
      if (!next_line(line)) return false;
      // The line is not entered, so the collection around this one gets it from next_line
      // unchanged.
      if (line.at_end || line.marker || line.indent < indent) return true;
      enter(line);
      // The value above is complete, so a deeper line has nothing to belong to, as when "  b: 2"
      // follows "a: 1". A dash at the keys' column would put a sequence among the keys.
      if (line.indent > indent || at_dash()) return fail(ReadStatus::indentation);
      if (opens_collection()) return fail(ReadStatus::complex_key);
      // read_scalar appends to the text of a quoted scalar, so the moved-from key must be emptied
      // first.
      key = {};
      if (!read_scalar(key, false)) return false;
      skip_blanks();
      if (!at_colon()) return fail_here();
    }
  }

  // What follows the colon, on its line or below it.
  bool read_entry_value(Node& item, u32 indent, u32 depth) {
    skip_blanks();
    if (at_line_end() || at_comment()) {
      Line line;
      if (!next_line(line)) return false;
      const bool below = !line.at_end && !line.marker;
      if (below && line.indent > indent) {
        enter(line);
        return read_block_node(item, line.indent, depth, indent + 1);
      }
      // A sequence may stand at the column of its key: "a:" with "- 1" right below it gives `a`
      // that sequence. Another line at this column is left to the mapping, and the value is null.
      if (below && line.indent == indent && is_sign(line.first, '-')) {
        enter(line);
        return read_block_sequence(item, indent, depth);
      }
      return set_null(item);
    }
    // "a: - 1" is refused here and "a: b: 1" further down: a block collection can't begin on its
    // key's line.
    if (at_dash()) return fail(ReadStatus::character);
    if (opens_collection()) return read_flow_in_block(item, depth, indent + 1);
    YamlScalar scalar;
    if (!read_scalar(scalar, false)) return false;
    skip_blanks();
    if (at_colon()) return fail(ReadStatus::character);
    return set_scalar(item, std::move(scalar)) && end_line();
  }

  bool read_block_sequence(Node& node, u32 indent, u32 depth) {
    if (!open_collection(node, NodeKind::sequence, here(), depth)) return false;
    for (;;) {
      Node item;
      ++at_;  // the dash
      skip_blanks();
      Line line;
      if (!at_line_end() && !at_comment()) {
        // What follows the dash is indented by its own column, counted from 0. In "- a: 1" the "a"
        // stands at 2, so a "b: 2" at column 2 of the next line joins the same mapping.
        const u32 column = static_cast<u32>(at_ - line_start_);
        if (!read_block_node(item, column, depth + 1, indent + 1)) return false;
      } else if (!next_line(line)) {
        return false;
      } else if (!line.at_end && !line.marker && line.indent > indent) {
        enter(line);
        if (!read_block_node(item, line.indent, depth + 1, indent + 1)) return false;
      } else if (!set_null(item)) {
        return false;
      }
      node.items.push_back(std::move(item));

      if (!next_line(line)) return false;
      if (line.at_end || line.marker || line.indent < indent) return true;
      if (line.indent > indent) return fail_at(ReadStatus::indentation, line);
      // Without a dash, this may be the next key of the mapping whose value the sequence is, so it
      // is left to the caller.
      if (!is_sign(line.first, '-')) return true;
      enter(line);
    }
  }

  // --- Flow collections ---

  // Lines that continue a collection stand deeper than what it belongs to; its closing bracket may stand anywhere.
  bool skip_flow_space(u32 flow_indent) {
    for (;;) {
      skip_blanks();
      if (at_comment()) skip_comment();
      if (at_end() || !is_line_end(text_[at_])) return true;
      at_ = text_.find('\n', at_) + 1;
      ++line_;
      line_start_ = at_;
      while (!at_end() && text_[at_] == ' ') ++at_;
      // Empty lines, comments and closing brackets are let through before the two checks below,
      // which would refuse them for their indentation.
      if (at_line_end() || text_[at_] == '#' || text_[at_] == ']' || text_[at_] == '}') continue;
      if (text_[at_] == '\t') return fail(ReadStatus::tab_indentation);
      if (at_ - line_start_ < flow_indent) return fail(ReadStatus::indentation);
    }
  }

  bool read_flow_collection(Node& node, u32 depth, u32 flow_indent) {
    const bool mapping = text_[at_] == '{';
    if (!open_collection(node, mapping ? NodeKind::mapping : NodeKind::sequence, here(), depth)) return false;
    const char closing = mapping ? '}' : ']';
    Keys keys;
    ++at_;
    for (;;) {
      if (!skip_flow_space(flow_indent)) return false;
      if (at_end()) return fail(ReadStatus::ends_inside);
      // Asked before an item is read, so "[]" and a comma before the bracket, as in "[a, ]", are
      // fine. "[,]" is not, since a comma can't begin a scalar.
      if (text_[at_] == closing) break;
      Node item;
      if (mapping ? !read_flow_entry(item, depth, flow_indent, keys) : !read_flow_node(item, depth + 1, flow_indent)) {
        return false;
      }
      if (!skip_flow_space(flow_indent)) return false;
      if (!at_end() && text_[at_] == closing) {
        node.items.push_back(std::move(item));
        break;
      }
      if (at_end() || text_[at_] != ',') {
        const bool pair = !mapping && !at_end() && text_[at_] == ':';
        return pair && Dialect::pair_is_complex_key ? fail(ReadStatus::complex_key, item.position) : fail_here();
      }
      ++at_;
      node.items.push_back(std::move(item));
    }
    ++at_;
    return true;
  }

  bool read_flow_node(Node& node, u32 depth, u32 flow_indent) {
    if (opens_collection()) return read_flow_collection(node, depth, flow_indent);
    YamlScalar scalar;
    return read_scalar(scalar, true) && set_scalar(node, std::move(scalar));
  }

  bool read_flow_entry(Node& item, u32 depth, u32 flow_indent, Keys& keys) {
    if (opens_collection()) return fail(ReadStatus::complex_key);
    YamlScalar key;
    if (!read_scalar(key, true)) return false;
    const TextPosition key_position = key.position;
    const bool quoted = key.quoted;
    if (!take_key(item, std::move(key))) return false;
    skip_blanks();
    // After a quoted key the value may touch the colon, as in {"a":1}. A plain key swallows the
    // colon unless a blank, a line end or a flow sign follows: {a:1} holds one key "a:1" with a
    // null. ends_word is asked first, so text_[at_ + 1] is not read past the end.
    const bool colon = !at_end() && text_[at_] == ':' && (quoted || ends_word(at_ + 1) || is_flow_sign(text_[at_ + 1]));
    if (colon) {
      ++at_;
      if (!skip_flow_space(flow_indent)) return false;
      const bool empty = !at_end() && (text_[at_] == ',' || text_[at_] == '}');
      if (empty ? !set_null(item) : at_end() ? !fail_here() : !read_flow_node(item, depth + 1, flow_indent)) {
        return false;
      }
    } else if (at_end() || !(at_line_end() || at_comment() || text_[at_] == ',' || text_[at_] == '}')) {
      // A key without a colon gets a null, as both do in "{a, b}". The colon must stand on the
      // key's own line.
      return fail_here();
    } else if (!set_null(item)) {
      return false;
    }
    // Unlike a block mapping, this looks for a repeated key after the value, so a fault inside the
    // value is reported first.
    return add_key(item, key_position, keys);
  }

  // --- Scalars ---

  bool read_scalar(YamlScalar& scalar, bool flow) {
    scalar.position = here();
    if (at_end()) return fail(ReadStatus::ends_inside);
    scalar.quoted = text_[at_] == '"' || text_[at_] == '\'';
    if (!scalar.quoted) return read_plain(scalar, flow);
    const char quote = text_[at_++];
    for (;;) {
      if (at_end()) return fail(ReadStatus::ends_inside);
      const char c = text_[at_];
      if (is_line_end(c)) return fail_with(Dialect::unclosed_quote, here());
      // Single quotes know no escape but the doubled quote: 'it''s' gives it's. read_escape moves
      // at_ itself, so the loop goes on without the step below.
      if (c == '\\' && quote == '"') {
        if (!read_escape(scalar.text)) return false;
        continue;
      }
      ++at_;
      if (c == quote) {
        const bool doubled = quote == '\'' && !at_end() && text_[at_] == quote;
        if (!doubled) break;
        ++at_;
      }
      scalar.text += c;
    }
    return scalar.text.size() <= max_string_bytes || fail(ReadStatus::string_too_long, scalar.position);
  }

  bool read_escape(std::string& out) {
    constexpr std::string_view letters = "\tt \"/\\0abefnrvN_LP";
    // Runs parallel to `letters`: "n" is at index 11, and values[11] is 0xA. The static_assert
    // keeps both at one length.
    constexpr u16 values[] = {'\t', '\t', ' ', '"', '/', '\\', 0,    7,      8,
                              0x1B, 0xC,  0xA, 0xD, 0xB, 0x85, 0xA0, 0x2028, 0x2029};
    static_assert(std::size(values) == letters.size());
    const TextPosition backslash = here();
    ++at_;
    if (at_end()) return fail(ReadStatus::ends_inside);
    const char letter = text_[at_];
    if (is_line_end(letter)) return fail_with(Dialect::unclosed_quote, here());
    ++at_;
    if (const std::size_t i = letters.find(letter); i != letters.npos) {
      append_utf8(out, values[i]);
      return true;
    }
    const int digits = letter == 'x' ? 2 : letter == 'u' ? 4 : letter == 'U' ? 8 : 0;
    if (!digits) return fail(ReadStatus::bad_escape, backslash);
    u32 character = 0;
    for (int i = 0; i < digits; ++i, ++at_) {
      if (at_end()) return fail(ReadStatus::ends_inside);
      const int digit = hex_digit_value(text_[at_]);
      if (digit < 0) return fail(ReadStatus::bad_escape, backslash);
      // Eight digits of 4 bits fill the u32 exactly, so nothing is shifted out before the range
      // check.
      character = character << 4 | static_cast<u32>(digit);
    }
    if (character > 0x10FFFF || (character >= 0xD800 && character <= 0xDFFF)) {
      return fail(ReadStatus::bad_escape, backslash);
    }
    append_utf8(out, character);
    return true;
  }

  // Some signs begin something else than a plain scalar, or nothing at all.
  bool check_first_sign(bool flow) {
    switch (text_[at_]) {
      case '!':
        return fail(ReadStatus::tag);
      case '&':
        return fail(ReadStatus::anchor);
      case '*':
        return fail(ReadStatus::alias);
      case '|':
      case '>':
        return fail(flow ? ReadStatus::character : ReadStatus::block_scalar);
      case '#':
      case '%':
      case ',':
      case '@':
      case ']':
      case '}':
      case '`':
        return fail(ReadStatus::character);
      case '-':
      case ':':
      case '?':
        // "-5", ":a" and "?b" begin plain scalars. A sign that stands alone does not, nor does one
        // before a flow sign inside a collection, as in "[-]".
        if (!ends_word(at_ + 1) && !(flow && is_flow_sign(text_[at_ + 1]))) return true;
        return fail(text_[at_] == '?' ? ReadStatus::complex_key : ReadStatus::character);
      default:
        return true;
    }
  }

  bool read_plain(YamlScalar& scalar, bool flow) {
    if (!check_first_sign(flow)) return false;
    const std::size_t first = at_;
    // One past the last byte that is no blank. "a b  # c" gives "a b": inner blanks stay, those at
    // the end go, and at_ returns to this place.
    std::size_t end = at_;
    for (; !at_line_end() && !at_comment(); ++at_) {
      const char c = text_[at_];
      // "a:b" is one scalar; "a: b" ends before the colon.
      if (c == ':' && (ends_word(at_ + 1) || (flow && is_flow_sign(text_[at_ + 1])))) break;
      if (flow && is_flow_sign(c)) break;
      if (!is_blank(c)) end = at_ + 1;
    }
    if (end == first) return fail_here();
    at_ = end;
    scalar.text = text_.substr(first, end - first);
    return scalar.text.size() <= Dialect::plain_limit || fail(ReadStatus::string_too_long, scalar.position);
  }

  std::string_view text_;
  std::size_t at_;
  std::size_t line_start_;
  u32 line_ = 1;
  u32 values_ = 0;
  Line known_;
  std::size_t known_at_ = std::string_view::npos;
  Status status_{};
  TextPosition position_;
};

// A control character that is not allowed, a carriage return without a line feed among them.
std::size_t find_control_character(std::string_view text, bool delete_too);

}  // namespace zq::formats::zqscript::detail
