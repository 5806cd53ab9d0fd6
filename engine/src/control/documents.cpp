/*
 * Builds, edits, checks and prints JSON trees, and reads them back with the script reader.
 * Printing takes two passes: `compact_json` first sends the whole tree through `TreeCheck`, then
 * `write_value` appends it recursively to one string. The writer can therefore count on bounded
 * depth, distinct keys and numbers in range. The typed getters accept the pointer that `find`
 * returns, null included, so a lookup needs no test in between.
 */
#include "control/documents.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>
#include <unordered_set>

#include "formats/documents/script-detail.h"

namespace zq::app::local_control {
namespace {

namespace zqscript = formats::zqscript;
using zqscript::ReadStatus;
using zqscript::detail::max_depth;

constexpr u32 max_places = 18;

Node of_kind(NodeKind kind) {
  Node node;
  node.kind = kind;
  return node;
}

bool is_exact(i64 units) { return units >= -max_exact_integer && units <= max_exact_integer; }
bool is_container(const Node& node) { return node.kind == NodeKind::mapping || node.kind == NodeKind::sequence; }

// Prints the value with the given digits and reads that text back as a plain scalar, so 0.1f with
// 9 digits goes through "0.100000001". Whatever doesn't come back as a number becomes null.
template <class Float>
Node significant(Float value, int digits) {
  if (!std::isfinite(value)) return null();
  // The longest text at 17 digits has a sign, a point and an exponent such as e-308: 1 + 17 + 1 +
  // 5 = 24 characters.
  char text[32];
  const char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits).ptr;
  Node node;
  const ReadStatus status = zqscript::detail::resolve_plain_scalar({text, end}, node);
  return status == ReadStatus::ok && node.kind == NodeKind::number ? node : null();
}

class TreeCheck {
 public:
  void check(const Node& node, u32 depth) {
    // The root has depth 1. Only containers are held to the depth bound, so a scalar may sit one
    // level below the deepest one.
    if (++nodes_ > zqscript::detail::max_values || (is_container(node) && depth > max_depth)) {
      throw std::length_error("JSON tree exceeds its node or depth bound");
    }
    // The extra byte makes even an empty node count. Quotes and escapes are left out of this sum,
    // which is why `write_value` measures the real output again.
    text_bytes_ += node.key.size() + node.text.size() + 1;
    if (text_bytes_ > max_json_bytes || std::max(node.key.size(), node.text.size()) > zqscript::max_string_bytes) {
      throw std::length_error("JSON tree exceeds its text bound");
    }
    if (node.kind == NodeKind::number && (!is_exact(node.number.units) || node.number.places > max_places)) {
      throw std::invalid_argument("JSON number is outside the exact decimal range");
    }
    if (is_container(node)) return check_children(node, depth);
    // The writer looks at the items of containers only, so children of a scalar would vanish
    // without a word.
    if (!node.items.empty()) throw std::invalid_argument("JSON scalar has child nodes");
  }

  u32 deepest() const { return deepest_; }
  std::size_t text_bytes() const { return text_bytes_; }

 private:
  void check_children(const Node& node, u32 depth) {
    constexpr std::size_t few_keys = 32;  // comparing them all is quicker than a set
    deepest_ = std::max(deepest_, depth);
    std::unordered_set<std::string_view> keys;
    for (const Node& child : node.items) {
      // `find` gives one address for a key, so of two children that share a key at least one gets
      // an address that isn't its own. Large objects use the set, whose views stay valid because
      // the tree is not changed here.
      if (node.kind == NodeKind::mapping &&
          (node.items.size() <= few_keys ? find(node, child.key) != &child : !keys.insert(child.key).second)) {
        throw std::invalid_argument("JSON object contains duplicate keys");
      }
      check(child, depth + 1);
    }
  }

  std::size_t nodes_ = 0, text_bytes_ = 0;
  u32 deepest_ = 0;
};

[[noreturn]] void unreadable(ReadStatus status) { throw std::invalid_argument(zqscript::read_status_message(status)); }

void write_text(std::string_view text, std::string& out) {
  // Printable ASCII without quote or backslash needs no escaping and is copied as it is, the empty
  // string included. Other text has to be well-formed UTF-8 before it is quoted.
  if (std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '~' && c != '"' && c != '\\'; })) {
    out += '"';
    out += text;
    out += '"';
    return;
  }
  if (!base::well_formed_utf8(text)) unreadable(ReadStatus::not_utf8);
  zqscript::detail::append_quoted(text, out);
}

void write_value(const Node& node, std::string& out) {
  if (node.kind == NodeKind::string) {
    write_text(node.text, out);
  } else if (!is_container(node)) {
    zqscript::detail::append_scalar(node, false, out);
  } else {
    const bool keyed = node.kind == NodeKind::mapping;
    out += keyed ? '{' : '[';
    for (const Node& child : node.items) {
      if (&child != &node.items.front()) out += ',';
      if (keyed) {
        write_text(child.key, out);
        out += ':';
      }
      write_value(child, out);
    }
    out += keyed ? '}' : ']';
  }
  // Tested after each nested value as well, so an oversized tree stops early instead of being
  // written to its end.
  if (out.size() > max_json_bytes) throw std::length_error("JSON response exceeds its byte bound");
}

}  // namespace

Node object() { return of_kind(NodeKind::mapping); }
Node array() { return of_kind(NodeKind::sequence); }
Node null() { return {}; }

Node string(std::string_view text) {
  Node node = of_kind(NodeKind::string);
  node.text = text;
  return node;
}

// Takes any i64, but `compact_json` later refuses one of more than 18 digits.
Node integer(i64 value) {
  Node node = of_kind(NodeKind::number);
  node.number.units = value;
  return node;
}

Node boolean(bool value) {
  Node node = of_kind(NodeKind::boolean);
  node.boolean = value;
  return node;
}

Node millionths(double value) {
  // The limit keeps the product at 1e17 or less, within the 18 digits of an exact number. 1.5
  // becomes 1500000 units with 6 places.
  if (!std::isfinite(value) || std::abs(value) > 1e11) return null();
  Node node = integer(std::llround(value * 1e6));
  node.number.places = 6;
  return node;
}

Node number(float value) { return significant(value, 9); }
Node number(double value) { return significant(value, 17); }

Node object(std::initializer_list<Member> members) {
  Node node = object();
  node.items.reserve(members.size());
  // The key is set after the move, so a value taken from another tree loses the key it had there.
  // Repeated keys are not noticed here; `compact_json` throws for them.
  for (const Member& member : members) node.items.emplace_back(std::move(member.value)).key = member.key;
  return node;
}

void put(Node& target, std::string_view key, Node value) {
  if (target.kind != NodeKind::mapping) throw std::invalid_argument("put requires a JSON object");
  // Copied before the target changes, so `key` may be a view into the target itself.
  value.key = key;
  const auto there = std::ranges::find(target.items, value.key, &Node::key);
  if (there != target.items.end()) {
    *there = std::move(value);
  } else {
    target.items.push_back(std::move(value));
  }
}

void append(Node& target, Node value) {
  if (target.kind != NodeKind::sequence) throw std::invalid_argument("append requires a JSON array");
  // Elements of an array have no key. One left over would never be printed, yet `TreeCheck` would
  // count its bytes.
  value.key.clear();
  target.items.push_back(std::move(value));
}

const Node* find(const Node& node, std::string_view key) { return zqscript::find_entry(node, key); }

// The view points into the node and lasts only as long as its text stays unchanged.
std::optional<std::string_view> string_value(const Node* node) {
  if (!node || node->kind != NodeKind::string) return std::nullopt;
  return node->text;
}

std::optional<i64> integer_value(const Node* node) {
  if (!node || node->kind != NodeKind::number || node->number.places != 0 || !is_exact(node->number.units)) {
    return std::nullopt;
  }
  return node->number.units;
}

std::optional<bool> bool_value(const Node* node) {
  if (!node || node->kind != NodeKind::boolean) return std::nullopt;
  return node->boolean;
}

std::optional<double> number_value(const Node* node) {
  if (!node || node->kind != NodeKind::number) return std::nullopt;
  // Parsing the decimal text rounds once, to the nearest double. Dividing the units by a power of
  // ten could round twice.
  const std::string text = zqscript::decimal_text(node->number);
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

std::string compact_json(const Node& node) {
  TreeCheck tree;
  tree.check(node, 1);
  std::string text;
  // Twice the counted bytes leaves room for quotes, colons and brackets, so that the string seldom
  // has to grow.
  text.reserve(std::min(tree.text_bytes() * 2, max_json_bytes));
  write_value(node, text);
  // Readers take only objects, so anything else has to fit into one.
  if (node.kind != NodeKind::mapping && tree.deepest() == max_depth) unreadable(ReadStatus::too_deep);
  return text;
}

// The reason for a failure is dropped here. A caller that has to report it must use
// `read_json_document` itself, as the envelope does.
std::optional<Node> read_json(std::string_view text) {
  Node document;
  zqscript::ReadError error;
  if (!zqscript::read_json_document({reinterpret_cast<const u8*>(text.data()), text.size()}, document, error)) {
    return std::nullopt;
  }
  return document;
}

// Arrays keep their order, which is part of their meaning, but objects inside them are sorted too.
void sort_objects(Node& node) {
  if (node.kind == NodeKind::mapping) std::ranges::sort(node.items, {}, &Node::key);
  for (Node& child : node.items) sort_objects(child);
}

}  // namespace zq::app::local_control
