// Game: the fixture game beside the programs, read as the program reads it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "assets/store/asset-store.h"
#include "formats/tdf.h"

namespace zq::test {

class Game {
 public:
  Game();

  std::vector<std::string> faults;  // what is missing or cannot be read, with the file that asks for it
  void fault(const std::string& who, const std::string& what) { faults.push_back(who + ": " + what); }

  bool has(const std::string& path) const { return store_.file_size(path) > 0; }
  std::vector<u8> bytes(const std::string& path) const;  // empty when there is no such file
  std::string text(const std::string& path) const;
  const AssetStore& store() const { return store_; }
  std::vector<std::string> list(std::string_view folder, std::string_view ending) const;

  // Records a fault for a file that isn't there. Answers whether it is.
  bool require(const std::string& who, const std::string& path);
  formats::tdf::OwnedDocument document(const std::string& path);

 private:
  AssetStore store_;
};

std::string lower(std::string_view text);
std::string value(const formats::tdf::Block* block, const char* key);  // empty when it isn't there

}  // namespace zq::test
