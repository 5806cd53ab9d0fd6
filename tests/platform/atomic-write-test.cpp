/*
 * Checks that replacing a file leaves either all of the old contents or all of the new, whatever
 * stops the writer. Small helpers read, write and count, so a test notices a leftover temporary
 * file as well as wrong contents. The harsher tests fork a child that runs out of names, meets a
 * size limit or is killed in the middle. The parent then judges by the exit status and by what
 * lies in the folder.
 */
#include "platform/storage/atomic-write.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <iterator>
#include <set>

#include "support/places.h"

using zq::platform::write_file_atomically;
namespace fs = std::filesystem;

namespace {

// A missing file reads as an empty text, just like an empty one.
std::string read(const fs::path& path) {
  std::ifstream file{path, std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

bool write(const fs::path& path, const std::string& text) {
  return write_file_atomically(path, text.data(), text.size());
}

// Counts direct entries of each sort, links and pipes included, but not what lies in subfolders.
int files_in(const fs::path& folder) {
  return static_cast<int>(std::distance(fs::directory_iterator{folder}, fs::directory_iterator{}));
}

// Contents that tell by their first byte what all of them must be.
std::string whole_contents(unsigned char number) {
  // The length follows from the number too: 0 gives one byte, 1 gives 20,012 and 99 gives
  // 1,981,090. A cut or mixed file therefore cannot match, and none of these contents is empty.
  return std::string(1 + number * 20'011u, static_cast<char>(number));
}

}  // namespace

TEST(AtomicWrite, ReplacesTheWholeFile) {
  const zq::test::TemporaryFolder folder;
  const auto path = folder / "save";
  // The ending shows that the last bytes after 3 MiB arrive; the short text that follows shows
  // that nothing of the large one remains.
  const std::string large = std::string(3 << 20, 'x') + "end";
  for (const std::string& text : {std::string{"first"}, large, std::string{"short"}}) {
    EXPECT_TRUE(write(path, text));
    EXPECT_EQ(read(path), text);
  }
  // Contents that come by way of a temporary file would bring that file's mode along, so the old
  // mode has to be carried over.
  ASSERT_EQ(chmod(path.c_str(), 0600), 0);
  EXPECT_TRUE(write_file_atomically(path, nullptr, 0));
  EXPECT_EQ(fs::file_size(path), 0u);
  EXPECT_EQ(fs::status(path).permissions(), fs::perms{0600}) << "a private file stays private";
  EXPECT_EQ(files_in(folder.path()), 1) << "a temporary file was left";
}

TEST(AtomicWrite, RefusesWhatIsNoFile) {
  const zq::test::TemporaryFolder folder;
  fs::create_directory(folder / "folder");
  ASSERT_TRUE(write(folder / "file", "old"));
  fs::create_symlink("file", folder / "link");
  fs::create_symlink("nowhere", folder / "broken link");
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  // Counted after the five entries are made, so a temporary file, or a file made through the
  // broken link, would show.
  const int before = files_in(folder.path());
  // Even a link to a regular file is refused, neither followed nor replaced. The pipe has no
  // reader, so merely opening it for writing could block the test.
  for (const char* name :
       {"", ".", "..", "folder", "folder/", "link", "broken link", "pipe", "missing/file", "file/x"}) {
    EXPECT_FALSE(write(folder.path() / name, "new")) << name;
  }
  EXPECT_FALSE(write({}, "new"));
  EXPECT_FALSE(write_file_atomically(folder / "file", nullptr, 1));
  EXPECT_EQ(files_in(folder.path()), before);
  EXPECT_EQ(read(folder / "file"), "old");
}

TEST(AtomicWrite, StepsOverNamesLeftByAKilledProcess) {
  const zq::test::TemporaryFolder folder;
  // A process of its own starts to count its temporary files at 0 here, or wherever this one stands.
  const pid_t child = fork();
  if (child == 0) {
    const auto leave = [&](int from, int to) {
      for (int i = from; i < to; ++i) {
        std::ofstream{folder / (".save-" + std::to_string(getpid()) + "-" + std::to_string(i) + ".tmp")};
      }
    };
    leave(0, 1000);
    // With the names 0 to 999 taken, the write has to give up instead of taking over a file that
    // exists.
    const bool none_free = !write(folder / "file", "new");
    fs::remove(folder / (".save-" + std::to_string(getpid()) + "-999.tmp"));
    bool written = false;
    // 16 calls of 64 names pass 1024 numbers, enough to reach the freed 999 from a start at 0.
    for (int i = 0; i < 16 && !written; ++i) written = write(folder / "file", "new");  // 64 names each
    // A failed expectation in the child would not reach the parent's results, so the exit status
    // carries the answer.
    _exit(none_free && written ? 0 : 1);
  }
  int status = -1;
  ASSERT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(read(folder / "file"), "new");
}

TEST(AtomicWrite, AFullDiskLeavesTheOldFile) {
  const zq::test::TemporaryFolder folder;
  ASSERT_TRUE(write(folder / "file", "old"));
  const pid_t child = fork();
  if (child == 0) {
    // Passing the limit would kill the process by default. With the signal ignored the write fails
    // instead, as on a full disk, after 1.5 of the 2 million bytes.
    signal(SIGXFSZ, SIG_IGN);
    const rlimit room{1'500'000, 1'500'000};
    setrlimit(RLIMIT_FSIZE, &room);
    _exit(write(folder / "file", std::string(2'000'000, 'x')) ? 1 : 0);
  }
  int status = -1;
  ASSERT_EQ(waitpid(child, &status, 0), child);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(read(folder / "file"), "old");
  EXPECT_EQ(files_in(folder.path()), 1);
}

TEST(AtomicWrite, AKilledWriterLeavesTheOldFileOrTheNew) {
  const zq::test::TemporaryFolder folder;
  const auto path = folder / "save";
  ASSERT_TRUE(write(path, whole_contents(0)));
  std::set<std::string> seen;
  // On a busy machine many writers die before they begin: go on until enough have written.
  for (int round = 0; round < 60 || (seen.size() <= 5 && round < 5000); ++round) {
    pid_t writers[2];
    for (pid_t& writer : writers) {
      writer = fork();
      if (writer == 0) {
        // Steps of 7 pass through all 100 numbers, as 7 and 100 share no factor: process 4242
        // writes 42, 49, 56 and so on. Only the kill ends this loop.
        for (unsigned i = static_cast<unsigned>(getpid());; i += 7) write(path, whole_contents(i % 100));
      }
      ASSERT_GT(writer, 0);
    }
    // Spreads the kills over different moments of a write: round 0 waits 500 microseconds, round 1
    // 8419, round 2 4338.
    usleep(500 + static_cast<unsigned>(round * 7919 % 12'000));
    for (const pid_t writer : writers) {
      kill(writer, SIGKILL);
      // Waits until the writer is really gone, so that nothing changes the file while it is read.
      waitpid(writer, nullptr, 0);
    }
    const std::string found = read(path);
    // Must come before the comparison, which takes the first byte.
    ASSERT_FALSE(found.empty()) << "round " << round;
    ASSERT_EQ(found, whole_contents(static_cast<unsigned char>(found[0]))) << "round " << round;
    seen.insert(found.substr(0, 1));
  }
  EXPECT_GT(seen.size(), 5u) << "the writers were killed before they could write";
}
