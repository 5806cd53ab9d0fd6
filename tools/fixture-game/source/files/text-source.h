// The readable sources of the game: lines of words, and definitions in brackets.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace fixture {

std::string read_text(const std::filesystem::path& path);

// One line of a source: its words (a quoted text is one word), without comments after '#'.
struct Line {
  std::string place;  // file and line, for messages
  std::vector<std::string> words;
  const std::string& word(std::size_t i) const;
  float number(std::size_t i) const;
  int whole(std::size_t i) const;
  // The value of a word "key=value", or `fallback`.
  std::string option(std::string_view key, std::string fallback = "") const;
  [[noreturn]] void fail(const std::string& what) const;
};
std::vector<Line> read_lines(const std::filesystem::path& path);

// A definition in the game's own text form: [name] { key=value; [inner] { … } }, kept in its order.
struct Block {
  std::string name;
  std::vector<std::pair<std::string, std::string>> values;
  std::vector<Block> blocks;

  std::string get(std::string_view key, std::string fallback = "") const;
  int number(std::string_view key, int fallback = 0) const;
  bool has(std::string_view key) const;
  void set(std::string_view key, std::string value);  // replaces, or appends
  void set(std::string_view key, int value) { set(key, std::to_string(value)); }
  const Block* find(std::string_view block) const;
  Block& add(std::string block);
};
std::vector<Block> read_blocks(const std::filesystem::path& path);
std::string text_of(const std::vector<Block>& blocks);
std::string text_of(const Block& block);

std::string lower(std::string text);
std::vector<std::string> split(std::string_view text, char at = ' ');  // empty parts are dropped

}  // namespace fixture
