// Game: the fixture game as single files, read with the engine's own readers.
#pragma once

#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "formats/tdf.h"

namespace zq::test {

struct Game {
  std::map<std::string, std::vector<u8>> files;  // path in lower case
  std::vector<std::string> faults;               // what is missing or cannot be read, with the file that asks for it

  bool has(const std::string& path) const { return files.contains(path); }
  std::string_view text(const std::string& path) const;
  std::vector<std::string> list(std::string_view folder, std::string_view ending) const;
  void fault(const std::string& who, const std::string& what) { faults.push_back(who + ": " + what); }

  // Records a fault for a file that isn't there. Answers whether it is.
  bool require(const std::string& who, const std::string& path);
  formats::tdf::OwnedDocument document(const std::string& path);
};

// As the build has generated it.
const Game& fixture_game();

std::string lower(std::string_view text);
std::string value(const formats::tdf::Block* block, const char* key);  // empty when it isn't there

}  // namespace zq::test
