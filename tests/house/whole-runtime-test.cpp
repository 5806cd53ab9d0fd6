// How many functions of `app` ask for the whole program.
#include <gtest/gtest.h>

#include <cctype>
#include <fstream>
#include <string>

#include "support/places.h"

// A function takes the records that it works on, and the `Runtime` only when it needs much of it. The number of those
// that do may only fall. Whoever lowers it writes the new number here; whoever finds it raised hands his function what
// it needs.
TEST(House, FewFunctionsTakeTheWholeRuntime) {
  constexpr long still_do = 1270;
  long found = 0;
  for (const auto& entry :
       std::filesystem::recursive_directory_iterator(zq::test::source_folder() / "engine/src/app")) {
    if (entry.path().extension() != ".h") continue;
    std::ifstream text{entry.path()};
    for (std::string line; std::getline(text, line);) {
      for (const char* taken : {"(Runtime&", "(const Runtime&"}) {
        const std::size_t at = line.find(taken);
        found += at != std::string::npos && at > 0 && std::isalnum(static_cast<unsigned char>(line[at - 1]));
      }
    }
  }
  EXPECT_LE(found, still_do);
  EXPECT_GE(found + 20, still_do) << "far fewer than before: write " << found << " into this test";
}
