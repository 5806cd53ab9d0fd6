// Folder tree: all files below a folder as names and contents, to lay them out and to compare them.
#pragma once

#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string>

namespace zq::test {

using Tree = std::map<std::string, std::string>;

inline void write_tree(const std::filesystem::path& folder, const Tree& files) {
  std::filesystem::create_directories(folder);
  for (const auto& [name, contents] : files) {
    std::filesystem::create_directories((folder / name).parent_path());
    std::ofstream{folder / name, std::ios::binary} << contents;
  }
}

// Empty when there is no such folder.
inline Tree read_tree(const std::filesystem::path& folder) {
  Tree files;
  std::error_code missing;
  for (const auto& entry : std::filesystem::recursive_directory_iterator{folder, missing}) {
    if (entry.is_symlink() || !entry.is_regular_file()) continue;
    std::ostringstream contents;
    contents << std::ifstream{entry.path(), std::ios::binary}.rdbuf();
    files[entry.path().lexically_relative(folder).generic_string()] = contents.str();
  }
  return files;
}

inline Tree operator+(Tree files, const Tree& more) {
  for (const auto& [name, contents] : more) files[name] = contents;
  return files;
}

}  // namespace zq::test
