// All sources are formatted alike, and each tells what it is for.
#include <gtest/gtest.h>

#include <fstream>

#include "support/command.h"
#include "support/places.h"

namespace fs = std::filesystem;

TEST(House, SourcesAreFormatted) {
  const std::string each =
      "find engine tests tools bench libs -name '*.cpp' -o -name '*.h' | xargs -P4 -n100 clang-format";
  std::string log;
  // The dry run leaves the files as they are, and -Werror turns each difference into a failure,
  // which the log then explains.
  EXPECT_TRUE(zq::test::run("cd '" + zq::test::source_folder().string() + "' && " + each + " --dry-run -Werror", &log))
      << log.substr(0, 2000) << "\nThis mends it: " << each << " -i";
}

TEST(House, EverySourceHasAHeaderOrAFirstLine) {
  for (const auto& entry : fs::recursive_directory_iterator(zq::test::source_folder() / "engine")) {
    const fs::path& path = entry.path();
    const bool source = path.extension() == ".cpp";
    // A source with a header beside it is passed over, because that header is checked in its own
    // turn.
    if (source ? fs::exists(fs::path{path}.replace_extension(".h")) : path.extension() != ".h") continue;
    std::ifstream text{path};
    std::string first;
    std::getline(text, first);
    // An empty file leaves first empty and fails as well.
    EXPECT_TRUE(first.starts_with("// ")) << path;
  }
}
