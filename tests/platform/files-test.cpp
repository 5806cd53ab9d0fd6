/*
 * Checks opening files by path and mode, the table of file operations, and reading the start of a
 * file. The operations take the table's context first and pass on the handle that open returned,
 * until close ends it. The last test builds a path of exactly the greatest length the system
 * takes.
 */
#include "platform/storage/files.h"

#include <gtest/gtest.h>

#include <fstream>

#include "support/places.h"

using namespace zq::platform;

namespace {

void write_text(const std::filesystem::path& path, const std::string& text) {
  std::ofstream{path, std::ios::binary} << text;
}

}  // namespace

TEST(Files, OpenOnlyWhatCanBeRead) {
  const zq::test::TemporaryFolder folder;
  const auto path = folder / "gr\u00fc\u00df.dat";
  const struct {
    const char* mode;
    bool opens;
  } cases[] = {{"w+b", true}, {"rb", true}, {"ab", true}, {"rbbbbbbbbbbbbbbb", false}, {"", false}};
  // The order matters: "w+b" creates the file that "rb" then needs.
  for (const auto& c : cases) {
    std::FILE* file = open_file(path.string().c_str(), c.mode);
    EXPECT_EQ(file != nullptr, c.opens) << c.mode;
    if (file) std::fclose(file);
  }
  EXPECT_FALSE(open_file(folder / "missing", "rb"));
  // On Linux fopen itself opens a folder for reading and only the read fails, so open_file has to
  // notice.
  EXPECT_FALSE(open_file(folder.path(), "rb")) << "a folder";
}

TEST(Files, OperationsReadAndWriteAnywhere) {
  const zq::test::TemporaryFolder folder;
  const std::string path = (folder / "a").string();
  const FileOps ops = stdio_files();
  EXPECT_EQ(ops.open(ops.context, (folder / "missing").c_str(), "rb"), nullptr);
  FileHandle* file = ops.open(ops.context, path.c_str(), "w+b");
  ASSERT_TRUE(file);
  EXPECT_EQ(ops.write(ops.context, file, "abcdefgh", 4, 2), 2u);
  // Three before the end of 8 bytes is 5. Two items of 2 bytes are then asked for, but only "fgh"
  // is left, so one whole item arrives.
  EXPECT_EQ(ops.seek(ops.context, file, -3, SeekOrigin::end), 0);
  EXPECT_EQ(ops.tell(ops.context, file), 5);
  char text[4] = {};
  EXPECT_EQ(ops.read(ops.context, file, text, 2, 2), 1u) << "whole items only";
  EXPECT_EQ(std::string(text, 2), "fg");
  // 5 GiB does not fit in 32 bits. Nothing is written there, so the file does not grow.
  EXPECT_EQ(ops.seek(ops.context, file, std::int64_t{5} << 30, SeekOrigin::begin), 0);
  EXPECT_EQ(ops.seek(ops.context, file, 1, SeekOrigin::current), 0);
  EXPECT_EQ(ops.tell(ops.context, file), (std::int64_t{5} << 30) + 1);
  EXPECT_NE(ops.seek(ops.context, file, -1, SeekOrigin::begin), 0);
  ops.close(ops.context, file);
  ops.close(ops.context, nullptr);
}

TEST(Files, StartOfASystemFile) {
  const zq::test::TemporaryFolder folder;
  write_text(folder / "long", std::string(300, 'x') + "end");
  write_text(folder / "zeros", std::string("a\0b", 3));
  write_text(folder / "empty", "");
  EXPECT_EQ(file_start(folder / "long", 256), std::string(256, 'x'));
  EXPECT_EQ(file_start(folder / "zeros", 256), std::string("a\0b", 3));
  // An empty file gives no value, just like a missing one.
  EXPECT_FALSE(file_start(folder / "empty", 256));
  EXPECT_FALSE(file_start(folder / "missing", 256));
}

#ifndef _WIN32
TEST(Files, LongestPathOpensAndOneMoreDoesNot) {
  const zq::test::TemporaryFolder folder;
  EXPECT_FALSE(long_paths_turned_off());
  std::string path = folder.path().string();
  // Stops once at most 256 characters are left, so that the last name, after its slash, has no
  // more than 255. With a limit of 4095, a path of 3800 grows to 4001 and the last name gets 93.
  while (path.size() + 256 < longest_path()) {
    path += "/" + std::string(200, 'd');
    std::filesystem::create_directory(path);
  }
  path += "/" + std::string(longest_path() - path.size() - 1, 'f');
  std::FILE* file = open_file(path.c_str(), "wb");
  EXPECT_TRUE(file) << path.size();
  if (file) std::fclose(file);
  // One character more than the system takes, in a name that is short enough by itself.
  const auto slash = path.rfind('/');
  // The slash is doubled, which names the same existing file, so only the length can make this
  // fail.
  EXPECT_FALSE(open_file((path.substr(0, slash) + "/" + path.substr(slash)).c_str(), "rb"));
}
#endif
