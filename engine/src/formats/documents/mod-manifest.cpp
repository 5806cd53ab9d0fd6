/*
 * Turns the text of a manifest into a tree of nodes, or into one broken rule and the place where
 * it was broken. Checks on the raw bytes come first, then a YamlReader walks the text.
 * ManifestDialect gives that reader its limits, the meaning of plain scalars and keys, and the
 * translation of its statuses into rules. The finished tree can be searched by text key.
 */
#include "formats/documents/mod-manifest.h"

#include <algorithm>

#include "base/enum-rows.h"
#include "formats/documents/yaml-reader.h"

namespace zq::formats::zqmod {
namespace {

using zqscript::ReadStatus;
namespace detail = zqscript::detail;

// The rows stand in the order of the Rule enumerators, so a new rule needs its row at the same
// place. Some texts repeat limits set elsewhere: 256 KiB is max_manifest_bytes, 16 levels is
// max_depth and 15 digits is max_decimal_digits. Change them together.
constexpr base::EnumRow<Rule, const char*> messages[] = {
    {Rule::none, "no error"},
    {Rule::text_too_long, "the text is longer than 256 KiB"},
    {Rule::byte_order_mark, "the text starts with a byte order mark"},
    {Rule::not_utf8, "a byte sequence is not UTF-8"},
    {Rule::control_character, "a control character is not allowed"},
    {Rule::ends_inside, "the text ends inside a value"},
    {Rule::character, "a character is not allowed here"},
    {Rule::too_deep, "mappings and sequences are nested more than 16 levels deep"},
    {Rule::too_many_values, "the document holds too many values"},
    {Rule::string_too_long, "a key or string is too long"},
    {Rule::bad_escape, "a backslash escape is not defined"},
    {Rule::unclosed_quote, "a quoted string must end on the line it starts on"},
    {Rule::integer_too_large, "an integer is beyond 2^53"},
    {Rule::too_many_digits, "a decimal number has more than 15 significant digits"},
    {Rule::number_out_of_range, "a decimal number is beyond 10^300"},
    {Rule::repeated_key, "a key is written twice in one mapping"},
    {Rule::key_kind, "mapping keys must be strings or integers"},
    {Rule::merge_key, "merge keys (<<) are not allowed"},
    {Rule::text_after, "there is text after the document"},
    {Rule::not_a_mapping, "the document is not a mapping"},
    {Rule::tab_indentation, "a tab is used for indentation"},
    {Rule::indentation, "the indentation nests nothing or breaks a level"},
    {Rule::anchor, "anchors (&) are not allowed"},
    {Rule::alias, "aliases (*) are not allowed"},
    {Rule::tag, "tags (!) are not allowed"},
    {Rule::block_scalar, "block scalars (| and >) are not allowed"},
    {Rule::directive, "directives (%) are not allowed"},
    {Rule::complex_key, "complex keys (?) and collections as keys are not allowed"},
    {Rule::one_document, "the text must hold exactly one document"}};
static_assert(base::rows_in_order(messages));

// Text that is not a number breaks no rule: set_plain keeps it as a string. Only text with the
// shape of a number but a value beyond the limits is refused.
Rule rule_of(NumberProblem problem) {
  switch (problem) {
    case NumberProblem::integer_too_large:
      return Rule::integer_too_large;
    case NumberProblem::too_many_digits:
      return Rule::too_many_digits;
    case NumberProblem::out_of_range:
      return Rule::number_out_of_range;
    case NumberProblem::none:
    case NumberProblem::not_a_number:
      break;
  }
  return Rule::none;
}

struct ManifestDialect {
  using Node = zqmod::Node;
  using Status = Rule;
  static constexpr u32 max_depth = 16;
  static constexpr u32 max_values = 65'536;
  static constexpr std::size_t plain_limit = zqscript::max_string_bytes;
  static constexpr Status unclosed_quote = Rule::unclosed_quote;
  static constexpr Status text_after_end = Rule::one_document;
  static constexpr bool pair_is_complex_key = true;

  // A status without a case of its own is reported as a character that is not allowed.
  static Status status_of(ReadStatus status) {
    switch (status) {
      case ReadStatus::ends_inside:
        return Rule::ends_inside;
      case ReadStatus::too_deep:
        return Rule::too_deep;
      case ReadStatus::too_many_values:
        return Rule::too_many_values;
      case ReadStatus::string_too_long:
        return Rule::string_too_long;
      case ReadStatus::bad_escape:
        return Rule::bad_escape;
      case ReadStatus::repeated_key:
        return Rule::repeated_key;
      case ReadStatus::text_after:
        return Rule::text_after;
      case ReadStatus::not_a_mapping:
        return Rule::not_a_mapping;
      case ReadStatus::tab_indentation:
        return Rule::tab_indentation;
      case ReadStatus::indentation:
        return Rule::indentation;
      case ReadStatus::anchor:
        return Rule::anchor;
      case ReadStatus::alias:
        return Rule::alias;
      case ReadStatus::tag:
        return Rule::tag;
      case ReadStatus::block_scalar:
        return Rule::block_scalar;
      case ReadStatus::directive:
        return Rule::directive;
      case ReadStatus::complex_key:
        return Rule::complex_key;
      case ReadStatus::second_document:
        return Rule::one_document;
      default:
        return Rule::character;
    }
  }

  // Quoted text is not resolved any further, so "true" or "12" in quotes stays a string.
  static void set_quoted(Node& node, std::string text) {
    node.kind = NodeKind::string;
    node.quoted = true;
    node.text = std::move(text);
  }

  // Tries the null words, then the booleans, then a number; what is left is a string. Only the
  // listed spellings count, so yes stays a string, and so does 007, because leading zeros are not
  // accepted here.
  static Status set_plain(Node& node, std::string text) {
    node.text = std::move(text);
    const auto is = [&](std::initializer_list<std::string_view> words) {
      return std::find(words.begin(), words.end(), node.text) != words.end();
    };
    // The kind is not assigned, so the node must come in with its default kind, null.
    if (is({"", "~", "null", "Null", "NULL"})) return Rule::none;
    node.boolean = is({"true", "True", "TRUE"});
    if (node.boolean || is({"false", "False", "FALSE"})) {
      node.kind = NodeKind::boolean;
      return Rule::none;
    }
    // For a number beyond the limits the kind is already set to number when the rule is returned,
    // so callers must look at the rule first.
    const NumberProblem problem = parse_number(node.text, node.number, false);
    node.kind = problem == NumberProblem::not_a_number ? NodeKind::string : NodeKind::number;
    return rule_of(problem);
  }

  // Stores a key as text or as an integer and refuses the other kinds. The position is set before
  // anything can fail.
  static Status take_key(Node& item, detail::YamlScalar scalar) {
    item.key.quoted = scalar.quoted;
    item.key.position = scalar.position;
    if (scalar.quoted) {
      item.key.text = std::move(scalar.text);
      return Rule::none;
    }
    // Only a plain << gets here; in quotes it has already been taken as an ordinary key.
    if (scalar.text == "<<") return Rule::merge_key;
    Node resolved;
    if (const Rule rule = set_plain(resolved, std::move(scalar.text)); rule != Rule::none) return rule;
    if (resolved.kind == NodeKind::string) {
      item.key.text = std::move(resolved.text);
      return Rule::none;
    }
    // The key must be written as an integer: 1 passes, while 1.0, 1e0, true and null end as
    // key_kind.
    item.key.is_integer = resolved.kind == NodeKind::number && resolved.number.is_integer &&
                          integer_value(resolved.number, item.key.integer);
    if (!item.key.is_integer) return Rule::key_kind;
    // The text is made anew from the value, so -0 and 0 both become "0" and count as the same key.
    item.key.text = std::to_string(item.key.integer);
    return Rule::none;
  }

  // The prefix keeps the integer 1 ("i1") apart from the text "1" ("s1").
  static std::string key_identity(const Node& item) { return (item.key.is_integer ? "i" : "s") + item.key.text; }
};

// Clears both results first, so nothing from an earlier read survives. With any_value the top may
// be something other than a mapping.
bool read_text(std::span<const u8> bytes, Node& node, ReadError& error, bool any_value) {
  node = {};
  error = {};
  const std::string_view text{reinterpret_cast<const char*>(bytes.data()), bytes.size()};
  const auto refuse = [&](Rule rule, std::size_t offset) {
    error = {rule, detail::position_at(text, 0, offset)};
    return false;
  };
  // Comes before the scans, so an oversized text is refused without being walked. A text of
  // exactly 262,144 bytes still passes. The error keeps its default position, as the fault has no
  // single place.
  if (text.size() > max_manifest_bytes) {
    error.rule = Rule::text_too_long;
    return false;
  }
  // Needs its own check, since a byte order mark is valid UTF-8 and would pass the next one. In
  // both scans below, an offset short of the end of the text means that something was found.
  if (detail::byte_order_mark_length(text)) return refuse(Rule::byte_order_mark, 0);
  if (const std::size_t bad = detail::find_invalid_utf8(text); bad < text.size()) return refuse(Rule::not_utf8, bad);
  if (const std::size_t bad = detail::find_control_character(text, true); bad < text.size()) {
    return refuse(Rule::control_character, bad);
  }
  detail::YamlReader<ManifestDialect> reader{text, 0};
  if (reader.read(node, any_value)) return true;
  error = {reader.status(), reader.position()};
  // Drops the part of the tree built before the fault, so a caller does not see half a document.
  node = {};
  return false;
}

}  // namespace

const char* rule_message(Rule rule) { return base::said_or(messages, rule, "an unknown rule"); }

bool read_document(std::span<const u8> text, Node& document, ReadError& error) {
  return read_text(text, document, error, false);
}

bool read_value(std::span<const u8> text, Node& value, ReadError& error) { return read_text(text, value, error, true); }

// Compares the entries in document order, and quoted and plain spellings of a key match alike. The
// result points into node.items and is valid only until that vector changes or goes away.
const Node* find_entry(const Node& node, std::string_view key) {
  if (node.kind != NodeKind::mapping) return nullptr;
  const auto found = std::find_if(node.items.begin(), node.items.end(),
                                  [&](const Node& item) { return !item.key.is_integer && item.key.text == key; });
  return found == node.items.end() ? nullptr : &*found;
}

}  // namespace zq::formats::zqmod
