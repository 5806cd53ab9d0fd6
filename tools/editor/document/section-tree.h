// Section tree: a TDF text in a form that can be changed and written back. Names and keys are found in any case.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kry::editor {

// What the game could not read back is refused with an std::runtime_error.
struct Node {
  std::string name = {};  // empty in the root
  std::vector<std::pair<std::string, std::string>> values = {};
  std::vector<Node> children = {};
  bool operator==(const Node&) const = default;

  const Node* find(std::string_view section) const;
  Node* find(std::string_view section);
  Node& child(std::string_view section);  // appended when it is missing, which may move the others

  const std::string* value(std::string_view key) const;
  std::string get(std::string_view key, std::string fallback = {}) const;
  int number(std::string_view key, int fallback = 0) const;
  void set(std::string_view key, std::string text);
  void erase(std::string_view key);

  std::string serialize() const;
  static Node parse(std::string_view text);  // the keys of a section come sorted
};

bool begins_with(std::string_view text, std::string_view start);  // in any case
bool valid_identifier(std::string_view text);                     // of a map

std::string without_delimiters(std::string text);  // a text would end at them, so _ takes their place

inline constexpr std::size_t max_identifier_bytes = 48;
inline constexpr std::string_view identifier_letters =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_-";

}  // namespace kry::editor
