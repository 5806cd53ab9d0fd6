// Mod value: a value of a mod's profile, with its place in the text.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "formats/documents/mod-number.h"

namespace zq::formats::zqmod {
struct Node;
}

namespace zq::data::mod_profile {

enum class ValueType : u8 { null, boolean, number, string, list, map };

struct Member;
struct Value {
  ValueType type = ValueType::null;
  bool boolean = false;
  formats::zqmod::Number number;
  std::string string;
  std::vector<Value> items;
  std::vector<Member> members;  // in order
  u64 source = 0;               // line << 32 | column, 0 for a value that stands in no text
};
struct Member {
  std::string name;
  Value value;
};

Value make_boolean(bool value);
Value make_number(const formats::zqmod::Number& value);
Value make_integer(i64 value);
Value make_string(std::string_view value);
Value make_list();
Value make_map();
Value value_of(const formats::zqmod::Node& node);
Value parse_value(std::string_view text);  // null for what can't be read

// By value, wherever they stand; the order of members doesn't matter.
bool values_equal(const Value& a, const Value& b);

const Value* find_member(const Value& map, std::string_view name);
Value& add_member(Value& map, std::string_view name, Value value);  // replaces one of that name

// JSON: without a blank, or with a line for each member and at the end.
std::string canonical_text(const Value& value);
std::string pretty_text(const Value& value);

}  // namespace zq::data::mod_profile
