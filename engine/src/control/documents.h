// Control documents: the JSON trees that pass between the game and a program that steers it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "formats/documents/script-document.h"

namespace zq::app::local_control {

using formats::zqscript::Node;
using formats::zqscript::NodeKind;

// No count, serial number or identifier is larger, so that all of them are exact. Running out is reported.
constexpr i64 max_exact_integer = 999'999'999'999'999'999;
constexpr std::size_t max_json_bytes = 1 << 20;

Node object();
Node array();
Node string(std::string_view text);  // UTF-8
Node integer(i64 value);
Node boolean(bool value);
Node null();
Node millionths(double value);  // with six places; null when it is not finite or beyond 1e11
// With the 9 or 17 significant digits that give the same value back; null when no exact decimal holds them.
Node number(float value);
Node number(double value);

// Both throw `invalid_argument` for a target of the wrong kind. A key that is there already keeps its place.
void put(Node& target, std::string_view key, Node value);
void append(Node& target, Node value);

struct Member {
  std::string_view key;
  mutable Node value;  // moved out of the list
};
Node object(std::initializer_list<Member> members);  // no key twice

const Node* find(const Node& node, std::string_view key);  // null also for what is no object

// Nothing for a missing node or one of another kind.
std::optional<std::string_view> string_value(const Node* node);
std::optional<i64> integer_value(const Node* node);  // 1.0 is none
std::optional<bool> bool_value(const Node* node);
std::optional<double> number_value(const Node* node);

// One line without blanks. Throws `length_error` beyond a bound and `invalid_argument` for what no reader accepts.
std::string compact_json(const Node& node);
std::optional<Node> read_json(std::string_view text);  // one object

void sort_objects(Node& node);  // by key, at every depth

}  // namespace zq::app::local_control
