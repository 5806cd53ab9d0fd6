/*
 * Checks that a file has one lock holder at a time, among programs as well as within one, and that
 * an exclusive rename replaces nothing. The lock lasts as long as the object that take returns.
 */
#include "platform/storage/file-lock.h"

#include <gtest/gtest.h>

#include "platform/storage/files.h"
#include "support/command.h"
#include "support/places.h"

using namespace zq;

TEST(FileLock, OnlyOneCanHoldAFile) {
  const test::TemporaryFolder folder;
  const auto file = folder / "program.lock";
  std::error_code error;
  auto first = platform::FileLock::take(file, error);
  ASSERT_TRUE(first);
  EXPECT_FALSE(platform::FileLock::take(file, error));
  EXPECT_FALSE(error) << "somebody else holding it is no failure";
  // With -n the command fails at once instead of waiting for the lock.
  EXPECT_FALSE(test::run("flock -n " + file.string() + " true")) << "another program has it too";
  // Letting go leaves the lock file in place, ready to be taken again.
  first.reset();
  EXPECT_TRUE(platform::FileLock::take(file, error));
  EXPECT_TRUE(std::filesystem::exists(file));
  EXPECT_FALSE(platform::FileLock::take(folder / "missing/program.lock", error));
  EXPECT_EQ(error, std::errc::no_such_file_or_directory);
}

TEST(Files, ExclusiveRenamesReplaceNothing) {
  const test::TemporaryFolder folder;
  test::write_file(folder / "new", {1});
  test::write_file(folder / "old", {2});
  EXPECT_EQ(platform::rename_exclusively(folder / "new", folder / "old"), std::errc::file_exists);
  EXPECT_EQ(test::read_file(folder / "old"), std::vector<u8>{2});
  std::filesystem::create_directory(folder / "folder");
  // Folders can be renamed as well; a false error code means success.
  EXPECT_FALSE(platform::rename_exclusively(folder / "folder", folder / "renamed"));
  EXPECT_EQ(platform::rename_exclusively(folder / "gone", folder / "there"), std::errc::no_such_file_or_directory);
}
