// Places: where a test finds the source tree, the built programs and a folder to write in.
#pragma once

#include <filesystem>

namespace zq::test {

std::filesystem::path source_folder();  // the top of the source tree
// Where the built programs are, with `Content` beside them. A program that is copied elsewhere still reads that
// content: when the tree is built again, its matches go another way.
std::filesystem::path program_folder();

// An empty folder of its own for each test, removed when it goes out of scope.
class TemporaryFolder {
 public:
  TemporaryFolder();
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;
  const std::filesystem::path& path() const { return path_; }
  std::filesystem::path operator/(const std::filesystem::path& name) const { return path_ / name; }

 private:
  std::filesystem::path path_;
};

}  // namespace zq::test
