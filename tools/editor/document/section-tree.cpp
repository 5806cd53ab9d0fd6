/*
 * Turns TDF text into a tree of sections and properties, and the tree back into text. Parsing
 * copies the blocks of a temporary document into nodes that own their strings. Lookups ignore case
 * and take the first match, and the editing methods build on them. Text that would break the
 * syntax is refused at the latest on writing; set refuses it before it changes the tree.
 */
#include "editor/document/section-tree.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"
#include "formats/tdf.h"

namespace kry::editor {
namespace {

namespace tdf = zq::formats::tdf;
using zq::base::same_letters;

void scalar(std::string_view text) {
  // The NUL needs its explicit length: taken as a plain literal it would be an empty view, which
  // is found in every text.
  for (const std::string_view reserved : {std::string_view{";"}, {"\0", 1}, {"//"}, {"/*"}}) {
    if (text.find(reserved) == text.npos) continue;
    throw std::runtime_error("A text field contains a reserved TDF delimiter");
  }
}

void check_property(std::string_view key, std::string_view value) {
  scalar(key);
  scalar(value);
  if (key.find_first_of("[]{}=\r\n") != key.npos) throw std::runtime_error("Invalid property name");
}

void serialize_node(std::string& out, const Node& node, std::size_t depth) {
  const std::string indent(2 * depth, ' ');
  const bool named = !node.name.empty();
  if (node.name.find_first_of("[]{}\r\n") != node.name.npos) throw std::runtime_error("Invalid section name");
  if (named) out += indent + '[' + node.name + "]\n" + indent + "{\n";
  for (const auto& [key, value] : node.values) {
    check_property(key, value);
    out += indent + "  " + key + '=' + value + ";\n";
  }
  // An unnamed node writes no braces and adds no depth, so the sections of the root start at
  // column 0 and theirs at column 2.
  for (const Node& child : node.children) serialize_node(out, child, depth + named);
  if (named) out += indent + "}\n";
}

Node copy_node(const tdf::Block& block) {
  Node node{block.name ? block.name : ""};
  for (zq::u32 i = 0; i < block.property_count; ++i) {
    node.values.emplace_back(block.properties[i].key, block.properties[i].value);
  }
  for (zq::u32 i = 0; i < block.child_count; ++i) node.children.push_back(copy_node(*block.children[i]));
  return node;
}

}  // namespace

const Node* Node::find(std::string_view section) const {
  const auto found = std::ranges::find_if(children, [&](const Node& one) { return same_letters(one.name, section); });
  return found == children.end() ? nullptr : &*found;
}

Node* Node::find(std::string_view section) { return const_cast<Node*>(std::as_const(*this).find(section)); }

// The reference holds only until the same list of children grows again.
Node& Node::child(std::string_view section) {
  Node* found = find(section);
  return found ? *found : children.emplace_back(Node{std::string{section}});
}

const std::string* Node::value(std::string_view key) const {
  const auto found = std::ranges::find_if(values, [&](const auto& one) { return same_letters(one.first, key); });
  return found == values.end() ? nullptr : &found->second;
}

std::string Node::get(std::string_view key, std::string fallback) const {
  const std::string* found = value(key);
  return found ? *found : fallback;
}

// Unlike get, this also falls back when the key is there with an empty value.
int Node::number(std::string_view key, int fallback) const {
  const std::string* found = value(key);
  return found && !found->empty() ? tdf::parse_int(found->c_str()) : fallback;
}

// Checks come first, so a refused text leaves the node as it was. An existing property keeps its
// place and the spelling of its key.
void Node::set(std::string_view key, std::string text) {
  check_property(key, text);
  if (key.empty()) throw std::runtime_error("Invalid property name");
  if (const std::string* found = value(key)) {
    *const_cast<std::string*>(found) = std::move(text);
  } else {
    values.emplace_back(key, std::move(text));
  }
}

void Node::erase(std::string_view key) {
  // Removes duplicates too; otherwise a later one would come to light as the value.
  std::erase_if(values, [&](const auto& one) { return same_letters(one.first, key); });
}

std::string Node::serialize() const {
  std::string text;
  serialize_node(text, *this, 0);
  return text;
}

Node Node::parse(std::string_view text) {
  if (text.size() > tdf::max_text_bytes) throw std::runtime_error("Mission description exceeds size limit");
  tdf::OwnedDocument document;
  tdf::ParseError error;
  if (!document.parse(text, &error)) throw std::runtime_error(tdf::describe(error));
  // The copy has to be made here, while the document that holds the blocks still exists.
  return copy_node(document.root);
}

bool begins_with(std::string_view text, std::string_view start) {
  return same_letters(text.substr(0, start.size()), start);
}

std::string without_delimiters(std::string text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    // Only the second character of a comment opener is replaced, so "a//b" becomes "a/_b". The
    // look back sees earlier replacements: "///" becomes "/_/".
    const bool opens_comment = i > 0 && text[i - 1] == '/' && (text[i] == '/' || text[i] == '*');
    if (opens_comment || text[i] == '\0' || text[i] == ';') text[i] = '_';
  }
  return text;
}

bool valid_identifier(std::string_view text) {
  return !text.empty() && text.size() <= max_identifier_bytes &&
         text.find_first_not_of(identifier_letters) == text.npos;
}

}  // namespace kry::editor
