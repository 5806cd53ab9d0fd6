// Mod manifest: the text of a mod's zqmod.yaml as a tree. What its keys mean is told elsewhere.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "formats/documents/mod-number.h"
#include "formats/documents/script-document.h"

namespace zq::formats::zqmod {

using zqscript::NodeKind;
using zqscript::TextPosition;

// The key of a mapping's entry. The integer 1 and the text "1" are different keys.
struct Key {
  bool is_integer = false;
  std::string text;
  i64 integer = 0;
  bool quoted = false;
  TextPosition position;
};

struct Node {
  NodeKind kind = NodeKind::null;
  TextPosition position;
  bool quoted = false;
  bool boolean = false;
  Number number;
  std::string text;  // of every scalar, as written
  Key key;
  std::vector<Node> items;  // in the order of the document
};

enum class Rule : u8 {
  none,
  text_too_long,
  byte_order_mark,
  not_utf8,
  control_character,
  ends_inside,
  character,
  too_deep,
  too_many_values,
  string_too_long,
  bad_escape,
  unclosed_quote,
  integer_too_large,
  too_many_digits,
  number_out_of_range,
  repeated_key,
  key_kind,
  merge_key,
  text_after,
  not_a_mapping,
  tab_indentation,
  indentation,
  anchor,
  alias,
  tag,
  block_scalar,
  directive,
  complex_key,
  one_document,
};
const char* rule_message(Rule rule);

struct ReadError {
  Rule rule = Rule::none;
  TextPosition position;
};

constexpr std::size_t max_manifest_bytes = 256u << 10;

// The top of a manifest is a mapping. A failed read leaves `document` empty.
bool read_document(std::span<const u8> text, Node& document, ReadError& error);
// One value of any kind in the same syntax; no text is null.
bool read_value(std::span<const u8> text, Node& value, ReadError& error);

// The first entry with exactly that text as its key; integer keys are never found. Null for what is no mapping.
const Node* find_entry(const Node& node, std::string_view key);

}  // namespace zq::formats::zqmod
