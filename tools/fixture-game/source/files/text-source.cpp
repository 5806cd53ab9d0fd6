/*
 * Reads two kinds of text and writes one of them. read_lines cuts a file into Lines of words, and
 * their accessors report errors with file and line. read_blocks lets BlockReader walk a text of
 * nested [name] { key=value; } blocks with a single position that each step moves on, and text_of
 * turns such blocks back into text. Block names and keys are compared through lower, so their case
 * does not matter.
 */
#include "files/text-source.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace fixture {
namespace {

bool same(std::string_view a, std::string_view b) { return lower(std::string(a)) == lower(std::string(b)); }

std::string trimmed(std::string_view text) {
  const auto first = text.find_first_not_of(" \t\r\n");
  if (first == std::string_view::npos) return "";
  return std::string(text.substr(first, text.find_last_not_of(" \t\r\n") - first + 1));
}

struct BlockReader {
  std::string text;
  std::string file;
  std::size_t at = 0;

  [[noreturn]] void fail(const std::string& what) const {
    std::size_t line = 1;
    // The line is counted only on failure, from the newlines before the current position.
    for (std::size_t i = 0; i < at && i < text.size(); ++i) line += text[i] == '\n';
    throw std::runtime_error(file + ":" + std::to_string(line) + ": " + what);
  }
  void skip() {
    while (at < text.size()) {
      if (std::isspace(static_cast<unsigned char>(text[at]))) {
        ++at;
      } else if (text.compare(at, 2, "//") == 0) {
        // A comment on a last line without a newline ends at the end of the text.
        at = std::min(text.find('\n', at), text.size());
      } else {
        return;
      }
    }
  }
  std::string until(char end) {
    const std::size_t stop = text.find(end, at);
    if (stop == std::string::npos) fail(std::string("'") + end + "' is missing");
    // Comments are not looked for in here, so `//` within a value stays part of it.
    std::string part = trimmed(std::string_view(text).substr(at, stop - at));
    at = stop + 1;
    return part;
  }
  // Expects the position at '[' and leaves it just after the matching '}'. Inner blocks are read
  // by recursion.
  Block block() {
    ++at;  // the opening bracket
    Block out;
    out.name = until(']');
    skip();
    if (at >= text.size() || text[at] != '{') fail("'{' is missing after [" + out.name + "]");
    ++at;
    for (skip(); at < text.size() && text[at] != '}'; skip()) {
      if (text[at] == '[') {
        out.blocks.push_back(block());
      } else {
        // The key is read in a statement of its own, because the order in which arguments are
        // evaluated is not fixed.
        std::string key = until('=');
        out.values.emplace_back(std::move(key), until(';'));
      }
    }
    if (at >= text.size()) fail("[" + out.name + "] has no end");
    ++at;
    return out;
  }
};

void write_block(std::string& out, const Block& block, int depth) {
  const std::string indent(static_cast<std::size_t>(depth), '\t');
  out += indent + "[" + block.name + "]\n" + indent + "\t{\n";
  for (const auto& [key, value] : block.values) {
    // Reading back would cut the value at that semicolon and take the rest for a new key.
    if (value.find(';') != std::string::npos)
      throw std::runtime_error("[" + block.name + "] " + key + ": a value ends at its first semicolon");
    out += indent + "\t" + key + "=" + value + ";\n";
  }
  for (const Block& inner : block.blocks) write_block(out, inner, depth + 1);
  out += indent + "\t}\n";
}

}  // namespace

std::string read_text(const std::filesystem::path& path) {
  std::ifstream in(path, std::ios::binary);
  if (!in) throw std::runtime_error("cannot read " + path.string());
  return {std::istreambuf_iterator<char>(in), {}};
}

const std::string& Line::word(std::size_t i) const {
  if (i >= words.size()) fail("word " + std::to_string(i + 1) + " is missing");
  return words[i];
}

float Line::number(std::size_t i) const {
  const std::string& text = word(i);
  char* end = nullptr;
  const float value = std::strtof(text.c_str(), &end);
  // The whole word must be a number: `12px` fails, and so does an empty quoted word.
  if (end == text.c_str() || *end != 0) fail("'" + text + "' is no number");
  return value;
}

// Drops the fraction: 2.9 gives 2 and -2.9 gives -2.
int Line::whole(std::size_t i) const { return static_cast<int>(number(i)); }

// The first word that starts with the key and '=' wins. Only that '=' is cut off, so `size=3=4`
// gives `3=4`.
std::string Line::option(std::string_view key, std::string fallback) const {
  for (const std::string& text : words)
    if (text.size() > key.size() && text[key.size()] == '=' && text.compare(0, key.size(), key) == 0)
      return text.substr(key.size() + 1);
  return fallback;
}

void Line::fail(const std::string& what) const { throw std::runtime_error(place + ": " + what); }

std::vector<Line> read_lines(const std::filesystem::path& path) {
  const std::string text = read_text(path);
  std::vector<Line> out;
  Line line;
  std::string word;
  bool quoted = false, comment = false, begun = false;
  int number = 1;
  // The added newline closes the last line of a file that lacks one.
  for (const char c : text + "\n") {
    const bool end = c == '\n';
    if (!quoted && c == '#') comment = true;
    if (end || (!comment && !quoted && std::isspace(static_cast<unsigned char>(c)))) {
      // Asks for `begun`, not for letters, so that "" counts as an empty word. Quotes may also
      // open inside a word: a"b c"d is the one word `ab cd`.
      if (begun) line.words.push_back(std::move(word));
      word.clear(), begun = false;
    } else if (!comment) {
      begun = true;
      if (c == '"') {
        quoted = !quoted;
      } else {
        word += c;
      }
    }
    if (end) {
      if (quoted) throw std::runtime_error(path.string() + ":" + std::to_string(number) + ": a quoted text has no end");
      line.place = path.string() + ":" + std::to_string(number);
      // Empty lines and pure comments are left out, yet they count for the line number.
      if (!line.words.empty()) out.push_back(std::move(line));
      line = {}, comment = false, ++number;
    }
  }
  return out;
}

std::string Block::get(std::string_view key, std::string fallback) const {
  for (const auto& [name, value] : values)
    if (same(name, key)) return value;
  return fallback;
}

int Block::number(std::string_view key, int fallback) const {
  // A value that is present but no number gives 0, not the fallback.
  return has(key) ? std::atoi(get(key).c_str()) : fallback;
}

bool Block::has(std::string_view key) const {
  for (const auto& [name, value] : values)
    if (same(name, key)) return true;
  return false;
}

void Block::set(std::string_view key, std::string value) {
  // The first match keeps its place and the spelling of its key; a new key goes to the end.
  for (auto& [name, old] : values)
    if (same(name, key)) {
      old = std::move(value);
      return;
    }
  values.emplace_back(key, std::move(value));
}

// The pointer leads into `blocks` and lasts until that vector changes.
const Block* Block::find(std::string_view block) const {
  for (const Block& inner : blocks)
    if (same(inner.name, block)) return &inner;
  return nullptr;
}

// A further add may move the blocks, so the reference must not be kept across one.
Block& Block::add(std::string block) {
  blocks.push_back({std::move(block), {}, {}});
  return blocks.back();
}

std::vector<Block> read_blocks(const std::filesystem::path& path) {
  BlockReader reader{read_text(path), path.string()};
  std::vector<Block> out;
  for (reader.skip(); reader.at < reader.text.size(); reader.skip()) {
    if (reader.text[reader.at] != '[') reader.fail("a definition begins with '['");
    out.push_back(reader.block());
  }
  return out;
}

std::string text_of(const std::vector<Block>& blocks) {
  std::string out;
  for (const Block& block : blocks) write_block(out, block, 0);
  return out;
}

std::string text_of(const Block& block) { return text_of(std::vector<Block>{block}); }

std::string lower(std::string text) {
  for (char& c : text)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
  return text;
}

// Empty parts are dropped: `a,,b` split at ',' gives `a` and `b`.
std::vector<std::string> split(std::string_view text, char at) {
  std::vector<std::string> out;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(at), text.size());
    if (end > 0) out.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return out;
}

}  // namespace fixture
