// The program that writes the fixture game.
#include <gtest/gtest.h>

#include "support/command.h"
#include "support/places.h"

namespace zq::test {
namespace {

bool generate(const std::filesystem::path& folder, const std::string& options = "", std::string* log = nullptr) {
  return run((program_folder() / "fixture-game").string() + " " +
                 (source_folder() / "tools/fixture-game/content").string() + " " + folder.string() + " " + options,
             log);
}

}  // namespace

TEST(FixtureGenerator, WritesTheSameBytesEachTime) {
  const TemporaryFolder folder;
  std::string log;
  const auto game = folder / "game", built = program_folder() / "Content";
  ASSERT_TRUE(generate(game, "", &log)) << log;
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
  EXPECT_FALSE(generate(folder.path()));
  EXPECT_FALSE(generate(folder / "game", "--files " + folder.path().string()));
  EXPECT_EQ(read_file(folder / "letter").size(), 1u);
  EXPECT_FALSE(std::filesystem::exists(folder / "game"));
}

}  // namespace zq::test
