/*
 * Makes, reads, searches, compares and writes the values of a profile's tree. Text becomes a
 * parsed node in parse_value, and value_of turns that node and all below it into Values. The type
 * of a Value says which of its fields counts, and comparing and writing look at that one alone.
 * Maps are vectors of members, so they keep their order and are searched from the front.
 */
#include "data/mods/mod-value.h"

#include <algorithm>

#include "formats/documents/mod-manifest.h"
#include "formats/documents/script-detail.h"

namespace zq::data::mod_profile {
namespace {

namespace zqmod = formats::zqmod;

Value make(ValueType type) {
  Value value;
  value.type = type;
  return value;
}

struct JsonWriter {
  bool pretty = false;
  std::string text;

  // Does nothing in the compact form, so callers needn't ask which form is written. Each level of
  // depth is two blanks.
  void line(std::size_t depth) {
    if (pretty) text.append("\n").append(depth * 2, ' ');
  }

  void write_collection(const Value& value, std::size_t depth) {
    const bool map = value.type == ValueType::map;
    const std::size_t count = map ? value.members.size() : value.items.size();
    text += map ? '{' : '[';
    for (std::size_t i = 0; i < count; ++i) {
      // In the pretty form a map starts a new line after the comma, so a blank there would trail;
      // lists stay on one line and get the blank.
      if (i) text += map || !pretty ? "," : ", ";
      if (map) {
        line(depth + 1);
        formats::zqscript::detail::append_quoted(value.members[i].name, text);
        text += pretty ? ": " : ":";
      }
      write(map ? value.members[i].value : value.items[i], depth + 1);
    }
    // Without the count, an empty map would be broken over two lines instead of {}.
    if (map && count) line(depth);
    text += map ? '}' : ']';
  }

  void write(const Value& value, std::size_t depth) {
    switch (value.type) {
      case ValueType::null:
        text += "null";
        break;
      case ValueType::boolean:
        text += value.boolean ? "true" : "false";
        break;
      case ValueType::number:
        text += zqmod::canonical_number_text(value.number);
        break;
      case ValueType::string:
        formats::zqscript::detail::append_quoted(value.string, text);
        break;
      case ValueType::list:
      case ValueType::map:
        write_collection(value, depth);
        break;
    }
  }
};

}  // namespace

Value make_boolean(bool value) {
  Value result = make(ValueType::boolean);
  result.boolean = value;
  return result;
}

Value make_number(const zqmod::Number& value) {
  Value result = make(ValueType::number);
  result.number = value;
  return result;
}

Value make_integer(i64 value) { return make_number(zqmod::number_from_integer(value)); }

Value make_string(std::string_view value) {
  Value result = make(ValueType::string);
  result.string = value;
  return result;
}

Value make_list() { return make(ValueType::list); }
Value make_map() { return make(ValueType::map); }

Value value_of(const zqmod::Node& node) {
  Value value;
  switch (node.kind) {
    case zqmod::NodeKind::null:
      break;
    case zqmod::NodeKind::boolean:
      value = make_boolean(node.boolean);
      break;
    case zqmod::NodeKind::number:
      value = make_number(node.number);
      break;
    case zqmod::NodeKind::string:
      value = make_string(node.text);
      break;
    case zqmod::NodeKind::sequence:
      value = make_list();
      for (const zqmod::Node& item : node.items) value.items.push_back(value_of(item));
      break;
    case zqmod::NodeKind::mapping:
      value = make_map();
      for (const zqmod::Node& item : node.items) value.members.push_back({item.key.text, value_of(item)});
      break;
  }
  value.source = u64{node.position.line} << 32 | node.position.column;
  return value;
}

Value parse_value(std::string_view text) {
  zqmod::Node node;
  zqmod::ReadError error;
  zqmod::read_value({reinterpret_cast<const u8*>(text.data()), text.size()}, node, error);
  return value_of(node);
}

bool values_equal(const Value& a, const Value& b) {
  if (a.type != b.type) return false;
  switch (a.type) {
    case ValueType::null:
      return true;
    case ValueType::boolean:
      return a.boolean == b.boolean;
    case ValueType::number:
      return zqmod::compare_numbers(a.number, b.number) == 0;
    case ValueType::string:
      return a.string == b.string;
    case ValueType::list:
      // With both ends given, lists of different length are unequal, and nothing is read past the
      // shorter one.
      return std::equal(a.items.begin(), a.items.end(), b.items.begin(), b.items.end(), values_equal);
    case ValueType::map:
      break;
  }
  // The sizes must match because the search goes one way only: {x: 1} has all its members in {x:
  // 1, y: 2}.
  return a.members.size() == b.members.size() &&
         std::all_of(a.members.begin(), a.members.end(), [&](const Member& member) {
           const Value* other = find_member(b, member.name);
           return other && values_equal(member.value, *other);
         });
}

// The pointer leads into the vector and is good only until members are added to the map.
const Value* find_member(const Value& map, std::string_view name) {
  const auto found =
      std::find_if(map.members.begin(), map.members.end(), [&](const Member& member) { return member.name == name; });
  return found == map.members.end() ? nullptr : &found->value;
}

// A replaced member keeps its place in the order, a new one goes to the end. Adding may move the
// others, so earlier references into this map no longer hold.
Value& add_member(Value& map, std::string_view name, Value value) {
  for (Member& member : map.members) {
    if (member.name == name) return member.value = std::move(value);
  }
  map.members.push_back({std::string(name), std::move(value)});
  return map.members.back().value;
}

std::string canonical_text(const Value& value) {
  JsonWriter writer;
  writer.write(value, 0);
  // A member isn't moved by itself on return; without std::move the text would be copied.
  return std::move(writer.text);
}

// A map with a = true and b = [true, false] gets a line for a, one for b with the list whole, and
// one for the closing brace.
std::string pretty_text(const Value& value) {
  JsonWriter writer{true, {}};
  writer.write(value, 0);
  return std::move(writer.text) + "\n";
}

}  // namespace zq::data::mod_profile
