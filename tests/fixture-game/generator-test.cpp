// The program that writes the fixture game.
#include <gtest/gtest.h>

#include "support/command.h"
#include "support/places.h"

namespace zq::test {

TEST(FixtureGenerator, WritesTheSameBytesEachTime) {
  const TemporaryFolder folder;
  std::string log;
  const auto game = folder / "game", built = program_folder() / "Content";
  ASSERT_TRUE(run((program_folder() / "fixture-game").string() + " " +
                      (source_folder() / "tools/fixture-game/content").string() + " " + game.string(),
                  &log))
      << log;
  int files = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(built)) {
    if (!entry.is_regular_file()) continue;
    const auto name = std::filesystem::relative(entry.path(), built);
    EXPECT_TRUE(read_file(entry.path()) == read_file(game / name)) << name;
    ++files;
  }
  EXPECT_GE(files, 2);
}

TEST(FixtureGenerator, SparesFoldersOfOthers) {
  const TemporaryFolder folder;
  write_file(folder / "letter", {1});
  EXPECT_FALSE(run((program_folder() / "fixture-game").string() + " " +
                   (source_folder() / "tools/fixture-game/content").string() + " " + folder.path().string()));
  EXPECT_EQ(read_file(folder / "letter").size(), 1u);
}

}  // namespace zq::test
