// A function that no program calls says so where it is built, and readers don't look for its callers.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <map>
#include <ranges>
#include <set>
#include <string>
#include <vector>

#include "support/places.h"

namespace {

// Lacks its first letter, so that it is found after a capital and a small n alike.
constexpr std::string_view remark = "ot called by the engine";

// The cast is needed because isalnum is undefined for negative values, which char can hold outside
// ASCII.
bool in_word(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

// Without comments and texts.
std::string code_of(const std::string& line) {
  std::string code;
  for (std::size_t i = 0; i < line.size() && line.compare(i, 2, "//") != 0; ++i) {
    if (line[i] == '"') {
      // Jumps to the closing quote. Without one, find gives npos, which is cut to the line's
      // length and ends the loop.
      i = std::min(line.find('"', i + 1), line.size());
    } else {
      code += line[i];
    }
  }
  // With nothing but blanks left, npos + 1 wraps to 0 and the result is empty. Trailing blanks
  // must go because built_on looks at the last character.
  return code.substr(0, code.find_last_not_of(' ') + 1);
}

// A set, so a word counts once for a line however often it stands there. Words with a bracket
// right behind them also go into before_brackets, if that is given.
std::set<std::string> words_of(const std::string& code, std::set<std::string>* before_brackets = nullptr) {
  std::set<std::string> words;
  for (std::size_t i = 0; i < code.size(); ++i) {
    std::string word;
    while (i < code.size() && in_word(code[i])) word += code[i++];
    if (word.empty()) continue;
    if (before_brackets && i < code.size() && code[i] == '(') before_brackets->insert(word);
    words.insert(std::move(word));
  }
  return words;
}

// Of a function that begins on this line of a source; else empty.
std::string built_on(const std::string& code) {
  const std::size_t bracket = code.find('(');
  if (bracket == code.npos || !std::isalpha(static_cast<unsigned char>(code[0])) || code.ends_with(';')) return {};
  std::size_t begin = bracket;
  while (begin > 0 && in_word(code[begin - 1])) --begin;
  // A result type must stand before the name, which leaves out macros such as TEST(. An equals
  // sign before the bracket means a variable: "bool ready(int a) {" gives ready, "int a = f(1) +"
  // gives nothing.
  return begin > 0 && code.find('=') > bracket ? code.substr(begin, bracket - begin) : std::string{};
}

}  // namespace

TEST(House, FunctionsWithoutACallerSaySo) {
  std::map<std::string, std::vector<std::string>> files;
  // The number of lines in both folders on which a word stands. It must be complete before the
  // first source is judged, hence the two passes.
  std::map<std::string, int> lines_with;
  std::set<std::string> declared;  // in headers
  for (const char* folder : {"engine", "tools"}) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(zq::test::source_folder() / folder)) {
      const auto ending = entry.path().extension();
      if (ending != ".h" && ending != ".cpp") continue;
      auto& lines = files[entry.path().string()];
      std::ifstream text{entry.path()};
      for (std::string line; std::getline(text, line); lines.push_back(line))
        for (const std::string& word : words_of(code_of(line), ending == ".h" ? &declared : nullptr))
          ++lines_with[word];
    }
  }
  std::vector<std::string> untrue;
  const auto says_so = [](const std::string& line) { return line.find(remark) != line.npos; };
  for (const auto& [path, lines] : files) {
    if (!path.ends_with(".cpp")) continue;
    const auto header = files.find(path.substr(0, path.size() - 3) + "h");
    // The remark within a header's first four lines speaks for its whole source.
    if (header != files.end() && std::ranges::any_of(header->second | std::views::take(4), says_so)) continue;
    for (std::size_t i = 1; i < lines.size(); ++i) {
      const std::string name = built_on(code_of(lines[i]));
      // Also drops lines on which no function begins, since the empty name is never declared.
      if (!declared.contains(name)) continue;
      // Declaration and definition make two lines, so a third is taken for a call. Two lines
      // without the remark are reported, and so are three with it.
      const bool called = lines_with[name] > 2, said = says_so(lines[i - 1]);
      if (called == said)
        untrue.push_back(path + ":" + std::to_string(i + 1) + " " + name + (called ? " is called" : ""));
    }
  }
  // A few may gather until the next clean-up.
  constexpr std::size_t patience = 0;
  std::string those;
  for (const std::string& line : untrue) those += line + "\n";
  EXPECT_LE(untrue.size(), patience)
      << "Nothing but tests calls these functions. Call them, delete them, or write above each: // Not called by the "
         "engine. Where one is called now, delete that line.\n"
      << those;
}
