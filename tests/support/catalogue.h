// The program's own texts in its other languages, all files of them.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include "data/languages.h"
#include "support/places.h"

namespace zq::test {

inline data::languages::InterfaceText program_catalogue() {
  data::languages::InterfaceText catalogue;
  for (const auto& entry : std::filesystem::directory_iterator(source_folder() / "engine/languages")) {
    std::ifstream file(entry.path(), std::ios::binary);
    std::string error;
    EXPECT_TRUE(catalogue.add(std::string{std::istreambuf_iterator<char>(file), {}}, error)) << entry << ": " << error;
  }
  return catalogue;
}

}  // namespace zq::test
