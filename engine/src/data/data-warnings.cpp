/*
 * Tells of faults in the game's data on the error stream. The finders of faulty texts, swallowed
 * keys and dropped faces only look for the place and word the reason; all of them end in
 * warn_of_data, which cleans and shortens the line. It also remembers what was told, in a set that
 * threads share under a lock, so a repeated warning stays silent.
 */
#include "data/data-warnings.h"

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <string>
#include <unordered_set>

#include "base/ascii.h"
#include "base/code-page.h"
#include "formats/objects3d.h"
#include "formats/tdf.h"

namespace zq::data {
namespace {

constexpr std::string_view blanks = " \t\r\n\v\f";

// Text of blanks alone ends up empty: the search from the back finds npos, and npos + 1 is 0.
std::string_view without_blanks(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
  return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// The key that begins a line, empty for other text.
std::string_view entry_at(std::string_view line) {
  line = without_blanks(line);
  const std::string_view key = without_blanks(line.substr(0, std::min(line.find('='), line.size())));
  // "XPos = 5" gives "XPos". A line without an equals sign leaves the key as long as the line, and
  // "see a = b" has a blank within its key, so both count as plain text.
  return key.size() < line.size() && key.find_first_of(blanks) == key.npos ? key : "";
}

}  // namespace

void warn_of_data(std::string_view file, std::string_view key, std::string_view reason) {
  constexpr std::size_t longest_line = 400;
  std::string line = std::string(file) + ": ";
  // Done before key and reason are added, so only the path has its slashes turned.
  std::ranges::replace(line, '\\', '/');
  if (!key.empty()) line.append(key).append(": ");
  line.append(reason);
  line.resize(std::min(line.size(), longest_line));
  // The texts are the files' own, and must not steer a terminal.
  std::ranges::replace_if(
      line, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');

  static std::mutex mutex;
  static std::unordered_set<std::size_t> told;
  const std::scoped_lock lock{mutex};
  // Lower case makes one file under two spellings count once. The lock is held until the line is
  // printed.
  if (told.insert(std::hash<std::string>{}(base::lower(line))).second)
    std::fprintf(stderr, "zaqmire: %s\n", base::decode_game_text(line, true).c_str());
}

void warn_of_faulty_text(std::string_view file, std::string_view text, const formats::tdf::ParseError& error) {
  // A text without line feeds is counted by its carriage returns.
  const char line_end = text.find('\n') == text.npos ? '\r' : '\n';
  const auto line = 1 + std::ranges::count(text.substr(0, error.offset), line_end);
  warn_of_data(file, {},
               formats::tdf::describe(error) + " (line " + std::to_string(line) + "); nothing of the file is used");
}

void warn_of_swallowed_keys(std::string_view file, const formats::tdf::Block& block) {
  for (u32 i = 0; i < block.property_count; ++i) {
    const std::string_view key = block.properties[i].key;
    // Text without a semicolon runs on into the next key: "junk\nXPos" is one key here, and its
    // last line is the one that was lost.
    if (const std::size_t line = key.rfind('\n'); line != key.npos) {
      warn_of_data(file, without_blanks(key.substr(line)), "the text before it has no semicolon; the key is not read");
    }
    const std::string_view value = block.properties[i].value;
    // A value that lacks its semicolon swallows the lines after it: in "5\nYPos=6" the entry YPos
    // is lost. Ordinary text over several lines gives no warning, as entry_at finds no key there.
    for (std::size_t line = value.find('\n'); line != value.npos; line = value.find('\n', line + 1)) {
      // On the last line the search gives npos, and the overlong count just takes the rest.
      const std::string_view next = value.substr(line + 1, value.find('\n', line + 1) - line - 1);
      if (const std::string_view lost = entry_at(next); !lost.empty()) {
        warn_of_data(file, lost, "the value of '" + std::string(key) + "' before it has no semicolon; it is not read");
      }
    }
  }
  for (u32 i = 0; i < block.child_count; ++i) warn_of_swallowed_keys(file, *block.children[i]);
}

void warn_of_dropped_faces(std::string_view file, const formats::objects3d::Model& model) {
  for (const auto& piece : model.objects) {
    // A face without corners marks one that cannot be drawn. The piece is told of once, however
    // many it has.
    if (std::ranges::none_of(piece.primitives, [](const auto& face) { return face.vertices.empty(); })) continue;
    warn_of_data(file, piece.name,
                 "a face has no corners, or a corner or texture that does not exist; it is not drawn");
  }
}

}  // namespace zq::data
