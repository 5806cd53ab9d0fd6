// Discarder: deletes folders a few files at a time, so that no frame waits for it.
#pragma once

#include <filesystem>
#include <span>
#include <vector>

namespace zq::app::mod_install {

class Discarder {
 public:
  void add(std::span<const std::filesystem::path> folders);
  bool busy() const { return !pending_.empty(); }
  void step();  // a few milliseconds

 private:
  void remove_next();
  std::error_code remove(const std::filesystem::path& entry);
  void enter(const std::filesystem::path& folder);

  std::vector<std::filesystem::path> pending_, stack_;  // the stack leads from the first pending one down
  std::vector<std::filesystem::path> undeletable_;      // until the next start
};

}  // namespace zq::app::mod_install
