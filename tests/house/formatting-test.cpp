// All sources are formatted alike.
#include <gtest/gtest.h>

#include "support/command.h"
#include "support/places.h"

TEST(House, SourcesAreFormatted) {
  if (!zq::test::run("clang-format --version | grep -q 'version 14'")) GTEST_SKIP() << "versions differ in taste";
  const std::string each =
      "find engine tests tools bench libs -name '*.cpp' -o -name '*.h' | xargs -P4 -n100 clang-format";
  std::string log;
  // The dry run changes no file, and -Werror makes each difference a failure.
  EXPECT_TRUE(zq::test::run("cd '" + zq::test::source_folder().string() + "' && " + each + " --dry-run -Werror", &log))
      << log.substr(0, 2000) << "\nThis mends it: " << each << " -i";
}
