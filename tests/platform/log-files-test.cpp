/*
 * Follows log files from their names through choosing and pruning to taking over a process's
 * output. Moments are seconds since 1970 and are passed in, so the tests of names, choice and
 * pruning do not depend on the clock. Output is redirected in a forked child, which keeps the test
 * runner's own output in place; the child's exit code tells the parent which step failed.
 */
#include "platform/storage/log-files.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <iterator>
#include <set>

#include "support/places.h"

using namespace zq::platform;
namespace fs = std::filesystem;

namespace {

constexpr log_files::Moment noon = 1'740'830'400;  // 2025-03-01 12:00:00 UTC
constexpr log_files::Moment day = 86'400;

// Writing to a name that exists replaces the text, which lets a test fill up a log it made
// earlier.
void make_log(const fs::path& folder, log_files::Moment begun, int number = 0, const std::string& text = "x") {
  std::ofstream{folder / log_files::file_name(begun, number)} << text;
}

// The set sorts the names, and since they hold the date from year to second, the first is the
// oldest log as long as no numbers are appended.
std::set<std::string> names_in(const fs::path& folder) {
  std::set<std::string> names;
  for (const auto& entry : fs::directory_iterator{folder}) names.insert(entry.path().filename().string());
  return names;
}

std::string read(const fs::path& path) {
  std::ifstream file{path, std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

// The exit code of `work`, done in a process whose output may be moved about.
template <class Work>
int in_a_child(Work work) {
  const pid_t child = fork();
  // _exit skips exit handlers and does not flush buffers inherited from the parent, which would
  // otherwise be written twice.
  if (child == 0) _exit(work());
  int status = -1;
  waitpid(child, &status, 0);
  // A child killed by a signal gives -1, which no test expects.
  return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

}  // namespace

TEST(LogFiles, NamesTellWhenTheyWereBegun) {
  // 8995 seconds are 2 h 29 min 55 s, which takes noon back to 09:30:05.
  EXPECT_EQ(log_files::file_name(noon - 8995, 0), "zaqmire-20250301-093005.log");
  EXPECT_EQ(log_files::file_name(noon - 8995, 2), "zaqmire-20250301-093005-2.log");
  EXPECT_EQ(log_files::begun_at("zaqmire-20250301-093005-2.log"), noon - 8995);
  EXPECT_EQ(log_files::begun_at("zaqmire-20240229-235959.log"), 1'709'251'199);
  // -1 is a real moment here, the last second of 1969. A name that cannot be read gives an empty
  // optional instead.
  EXPECT_EQ(log_files::begun_at("zaqmire-19691231-235959.log"), -1);
  EXPECT_EQ(log_files::file_name(-1, 0), "zaqmire-19691231-235959.log");
  // Refused are dates and times that do not exist, such as 29 February 2023, hour 24 or minute 60,
  // and also an empty, overflowing or non-numeric number and digits in the wrong places.
  for (const char* name :
       {"zaqmire-20230229-120000.log", "zaqmire-20240101-240000.log", "zaqmire-20240101-126000.log",
        "zaqmire-20241301-120000.log", "zaqmire-20240101-120000-.log", "zaqmire-20240101-120000-1x.log",
        "zaqmire-20240101-120000-99999999999.log", "zaqmire-20240101-120000.txt", "zaqmire-2024010-1120000.log",
        "zaqmire-+0240101-120000.log", "zaqmire-20240101-120000", "other-20240101-120000.log", ""}) {
    EXPECT_FALSE(log_files::begun_at(name)) << name;
  }
}

TEST(LogFiles, ContinuesTheDaysLogUntilItIsFull) {
  const zq::test::TemporaryFolder folder;
  const log_files::Limits limits{.max_bytes = 10};
  const auto chosen = [&](log_files::Moment now) {
    return log_files::choose_file(folder.path(), now, limits).filename().string();
  };
  EXPECT_EQ(chosen(noon), log_files::file_name(noon, 0)) << "no log yet";
  make_log(folder.path(), noon);
  // Yesterday's log also has room left but must not be continued.
  make_log(folder.path(), noon - day);
  EXPECT_EQ(chosen(noon + 60), log_files::file_name(noon, 0));
  // Noon plus half a day is 00:00:00 of the next day, so a new log begins although the old one is
  // not full.
  EXPECT_EQ(chosen(noon + day / 2), log_files::file_name(noon + day / 2, 0)) << "after midnight";
  // Ten bytes reach the limit of 10 exactly, and that already counts as full.
  make_log(folder.path(), noon, 0, "ten bytes!");
  EXPECT_EQ(chosen(noon + 60), log_files::file_name(noon + 60, 0));
  EXPECT_EQ(chosen(noon), log_files::file_name(noon, 1)) << "full within its first second";
}

TEST(LogFiles, OldOnesGo) {
  const zq::test::TemporaryFolder folder;
  // This log is far too old to be kept by age, so it survives only where it is passed as the
  // current one.
  const fs::path current = folder / log_files::file_name(noon - 30 * day, 0);
  const auto fill = [&] {
    make_log(folder.path(), noon - 30 * day);
    // Thirty logs an hour apart, then one exactly seven days old and one a second older, the two
    // sides of the age limit.
    for (int i = 0; i < 30; ++i) make_log(folder.path(), noon - i * 3600);
    make_log(folder.path(), noon - 7 * day);
    make_log(folder.path(), noon - 7 * day - 1);
    std::ofstream{folder / "notes.txt"};
  };
  // By default 25 logs may stay, and the current one counts even before it exists: 24 others
  // remain in both of the first two rows. With room for 100, age alone decides: 30 hourly logs,
  // the one of exactly seven days and the current one make 32. With room for none, the current one
  // still stays.
  const struct {
    log_files::Limits limits;
    fs::path current;
    std::size_t left;  // without the notes
    log_files::Moment oldest;
  } cases[] = {
      {{}, folder / "new.log", 24, noon - 23 * 3600},  // the current one is still to come
      {{}, current, 25, noon - 23 * 3600},
      {{.max_files = 100}, current, 32, noon - 7 * day},
      {{.max_files = 0}, current, 1, noon + 1},
  };
  for (const auto& c : cases) {
    // Pruning deletes files, so each row needs the full set again.
    fill();
    log_files::prune(folder.path(), noon, c.limits, c.current);
    auto names = names_in(folder.path());
    // Files that are not named like logs are left alone.
    EXPECT_EQ(names.erase("notes.txt"), 1u);
    EXPECT_EQ(names.size(), c.left);
    EXPECT_EQ(names.erase(current.filename().string()), c.current == current ? 1u : 0u);
    if (!names.empty()) {
      EXPECT_EQ(*names.begin(), log_files::file_name(c.oldest, 0));
    }
  }
}

TEST(LogFiles, TakeEverythingThatIsPrinted) {
  const zq::test::TemporaryFolder folder;
  const fs::path logs = folder / "some/logs";
  EXPECT_EQ(in_a_child([&] {
              if (!log_files::current_file().empty() || !log_files::begin(logs, {.max_bytes = 200})) return 1;
              const fs::path first = log_files::current_file();
              std::printf("to output;");
              std::fprintf(stderr, "to error\n");
              if (log_files::write_to_terminal("lost")) return 2;
              // The moment passed is the log's own first second, so neither the date nor the age
              // can cause a change of file here.
              log_files::maintain(*log_files::begun_at(first.filename().string()));
              if (log_files::current_file() != first) return 3;
              // 200 letters and the line break take the log over its limit of 200 bytes, so the
              // next call of maintain has to begin another.
              std::printf("%s\n", std::string(200, 'x').c_str());
              log_files::maintain(*log_files::begun_at(first.filename().string()));
              if (log_files::current_file() == first) return 4;
              std::printf("second file\n");
              return 0;
            }),
            0);
  const auto names = names_in(logs);
  ASSERT_EQ(names.size(), 2u);
  // Both logs carry the same second, and the later one has "-1" appended. As "-" sorts before ".",
  // the later log comes first in the set.
  const std::string first = read(logs / *names.rbegin()), second = read(logs / *names.begin());
  EXPECT_TRUE(first.starts_with("zaqmire log, 20")) << first;
  // The text without a line break must stand before the error line, so standard output may not
  // hold it back in a buffer.
  EXPECT_NE(first.find(" UTC\nto output;to error\n"), first.npos) << first;
  EXPECT_TRUE(second.ends_with(" UTC\nsecond file\n")) << second;
}

TEST(LogFiles, AnUnusableFolderChangesNothing) {
  const zq::test::TemporaryFolder folder;
  // A plain file stands where a parent folder would be needed, so the log folder cannot be
  // created.
  std::ofstream{folder / "file"};
  EXPECT_FALSE(log_files::begin(folder / "file/logs"));
  EXPECT_TRUE(log_files::current_file().empty());
}

TEST(LogFiles, OnlyWhoeverCollectsTheOutputDoesWithoutThem) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  const auto captured = [&ends] {
    return in_a_child([&ends] {
      dup2(ends[1], STDOUT_FILENO);
      dup2(ends[1], STDERR_FILENO);
      return log_files::output_captured() ? 1 : 0;
    });
  };
  EXPECT_EQ(captured(), 1) << "a pipe";
  for (const int end : ends) close(end);
  // A socket pair is connected but has no address, unlike the listening socket further down.
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
  EXPECT_EQ(captured(), 0) << "a socket, as desktops start programs";
  const auto read_by_somebody = [](int errors) {
    return in_a_child([errors] {
      dup2(errors, STDERR_FILENO);
      return log_files::write_to_terminal("fatal") ? 1 : 0;
    });
  };
  EXPECT_EQ(read_by_somebody(ends[1]), 1) << "a program that reads what it has started";
  for (const int end : ends) close(end);

  // The counterpart is a socket that listens at an address. Text sent there does not count as
  // seen, so write_to_terminal has to report failure.
  const int journal = socket(AF_UNIX, SOCK_STREAM, 0), errors = socket(AF_UNIX, SOCK_STREAM, 0);
  sockaddr_storage name{};
  name.ss_family = AF_UNIX;
  auto* const address = reinterpret_cast<sockaddr*>(&name);
  socklen_t size = sizeof name.ss_family;  // the system chooses one
  ASSERT_EQ(bind(journal, address, size) | listen(journal, 1), 0);
  // The size goes in as the room available and comes out as the length of the address, which
  // connect then needs.
  size = sizeof name;
  ASSERT_EQ(getsockname(journal, address, &size) | connect(errors, address, size), 0);
  EXPECT_EQ(read_by_somebody(errors), 0);
  EXPECT_EQ(read_by_somebody(open("/dev/null", O_WRONLY)), 0);
  close(errors);
  close(journal);
}

TEST(LogFiles, TheTerminalStaysInReach) {
  const zq::test::TemporaryFolder folder;
  // The test holds one end of a pseudo terminal and the child prints to the other. O_NOCTTY keeps
  // it from becoming the controlling terminal of the test.
  const int terminal = posix_openpt(O_RDWR | O_NOCTTY);
  ASSERT_GE(terminal, 0);
  ASSERT_EQ(grantpt(terminal) | unlockpt(terminal), 0);
  const int other_end = open(ptsname(terminal), O_RDWR | O_NOCTTY);
  ASSERT_GE(other_end, 0);
  EXPECT_EQ(in_a_child([&] {
              dup2(other_end, STDOUT_FILENO);
              dup2(other_end, STDERR_FILENO);
              if (log_files::output_captured()) return 1;
              if (!log_files::begin(folder.path())) return 2;
              std::fprintf(stderr, "only in the log");
              if (!log_files::write_to_terminal("fatal")) return 3;
              // Once the log has begun, output no longer goes to the terminal and counts as
              // captured.
              return log_files::output_captured() ? 0 : 4;
            }),
            0);
  char text[32] = {};
  // Exactly five bytes show that the line printed to standard error did not reach the terminal.
  EXPECT_EQ(::read(terminal, text, sizeof text - 1), 5);
  EXPECT_STREQ(text, "fatal");
  close(other_end);
  close(terminal);
}
