// What the tests of the editor share.
#pragma once

#include <gmock/gmock.h>

#include <fstream>

#include "editor/controller.h"
#include "support/places.h"

namespace kry::editor {

namespace fs = std::filesystem;
namespace test = zq::test;

// Empty when it throws nothing.
inline std::string refusal_of(const std::function<void()>& work) {
  // Only exceptions derived from std::exception become text; others go on to the test.
  try {
    work();
  } catch (const std::exception& failure) {
    return failure.what();
  }
  return {};
}

// Replaces what the file held. The stream ends with the statement, so the text can be read at
// once.
inline void put(const fs::path& path, std::string_view text) { std::ofstream{path, std::ios::binary} << text; }

inline std::shared_ptr<native::Catalog> fixture_catalog() {
  return native::load_catalog(test::program_folder() / "Content", nullptr);
}

// The part is a regular expression, and the first match in the catalog's order is returned.
inline std::string map_file(const native::Catalog& catalog, std::string_view part) {
  for (const std::string& file : catalog.map_files) {
    if (testing::Value(file, testing::ContainsRegex(std::string{part}))) return file;
  }
  throw std::runtime_error("no such map");
}

}  // namespace kry::editor
