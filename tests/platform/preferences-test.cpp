/*
 * Checks that a map of preferences survives the way through real files in temporary folders. save
 * and overwrite write the text, load turns it back into a Map, and failures are told apart by the
 * message of the exception. The header and the quoted lines are spelled out here by hand, so a
 * change of the stored format shows up even when save and load still agree with each other. Saves
 * that must fail are followed by a load, which has to return the old values.
 */
#include "platform/storage/preferences.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <iterator>

#include "support/places.h"

using namespace zq::platform::preferences;
namespace fs = std::filesystem;

namespace {

const std::string header = "zaqmire-preferences 1\n";

std::string read(const fs::path& path) {
  std::ifstream file{path, std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

// What `action` throws, or an empty text.
template <class Action>
std::string complaint(Action action) {
  try {
    action();
    return "";
  } catch (const std::exception& e) {
    return e.what();
  }
}

// Counts folders as well as files, so a temporary file that save leaves behind raises the number.
int files_in(const fs::path& folder) {
  return static_cast<int>(std::distance(fs::directory_iterator{folder}, fs::directory_iterator{}));
}

// Values whose file is exactly `size` bytes long.
Map filling(std::size_t size) {
  Map values;
  std::size_t left = size - header.size();
  for (int i = 10; left > 0; ++i) {
    constexpr std::size_t around = 8;  // four quotes, a space, a line feed and a key of two characters
    // The last value takes what is left, less its own 8 bytes. For a size of 1,048,577, the 22
    // bytes of the header leave 1,048,555; 17 values of 60,000 use up 1,020,136 of them and the
    // last one gets 28,411. The keys then run from 10 to 27, and the 8 holds as long as they have
    // two characters.
    const std::size_t value = left < 65'536 + 2 * around ? left - around : 60'000;
    values[std::to_string(i)] = std::string(value, 'v');
    left -= value + around;
  }
  return values;
}

}  // namespace

TEST(Preferences, AreKeptAsQuotedLines) {
  const zq::test::TemporaryFolder folder;
  const auto path = folder / "new/folder/preferences.conf";
  EXPECT_TRUE(load(path).empty());
  const Map values{{"b", ""}, {"a\"", "C:\\x"}, {"ab", "two\nlines \xff"}, {"a", std::string("\0", 1)}};
  // The length of 8 is given because the zero byte would otherwise end the literal. Entries stand
  // in key order, not in the order above: the quote in the second key sorts before the b of "ab".
  const std::string text =
      header + std::string("\"a\" \"\0\"\n", 8) + "\"a\\\"\" \"C:\\\\x\"\n\"ab\" \"two\nlines \xff\"\n\"b\" \"\"\n";
  save(path, values);
  EXPECT_EQ(read(path), text);
  EXPECT_EQ(load(path), values);
  save(path, {}, SyncFolder::yes);
  EXPECT_EQ(read(path), header);
  overwrite(path, values);
  EXPECT_EQ(read(path), text);
  EXPECT_EQ(files_in(path.parent_path()), 1);
}

TEST(Preferences, ReadWhatOthersWroteByHand) {
  const zq::test::TemporaryFolder folder;
  const auto path = folder / "file";
  const std::string long_key(65'537, 'k');
  const struct {
    std::string text;
    Map values;
    std::string complaint;
  } cases[] = {
      {"zaqmire-preferences 1\r\n \"a\"\n\t\"1\"\"b\"\"2\"\v\f\r\n ", {{"a", "1"}, {"b", "2"}}, ""},
      {"zaqmire-preferences 1", {}, ""},
      {"", {}, "unrecognized game preferences format"},
      {"zaqmire-preferences 1 \n", {}, "unrecognized game preferences format"},
      {header + "\"a\" \"1\" \"b\"", {}, "malformed game preference entry"},
      {header + "a \"1\"", {}, "malformed game preference entry"},
      {header + "\"a\" \"1", {}, "malformed game preference entry"},
      {header + "\"a\" \"1\\", {}, "malformed game preference entry"},
      {header + "\"a\" \"1\" \"a\" \"1\"", {}, "duplicate game preference entry"},
      {header + "\"\" \"1\"", {}, "game preference exceeds size limit"},
      {header + "\"" + long_key + "\" \"1\"", {}, "game preference exceeds size limit"},
      {std::string(1'048'577, ' '), {}, "game preferences file exceeds size limit"},
  };
  for (const auto& c : cases) {
    // The unnamed stream is closed at the end of this statement, so load finds the complete text.
    std::ofstream{path, std::ios::binary} << c.text;
    // Stays empty when load throws, which is why the failing cases list no values.
    Map values;
    EXPECT_EQ(complaint([&] { values = load(path); }), c.complaint) << c.text.substr(0, 80);
    EXPECT_EQ(values, c.values) << c.text.substr(0, 80);
  }
  EXPECT_EQ(complaint([&] { load(folder.path()); }), "cannot read preferences: " + folder.path().string());
}

TEST(Preferences, HaveLimits) {
  const zq::test::TemporaryFolder folder;
  const auto path = folder / "file";
  save(path, {{"old", "value"}});
  Map many;
  for (int i = 0; i < 4097; ++i) many[std::to_string(i)] = "";
  const struct {
    Map values;
    const char* complaint;
  } cases[] = {
      {many, "too many game preferences"},
      {{{"", "1"}}, "game preference exceeds size limit"},
      {{{"a", std::string(65'537, 'v')}}, "game preference exceeds size limit"},
      {filling(1'048'577), "game preferences file exceeds size limit"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(complaint([&] { save(path, c.values); }), c.complaint);
    EXPECT_EQ(complaint([&] { overwrite(path, c.values); }), c.complaint);
    EXPECT_EQ(load(path), (Map{{"old", "value"}}));
  }
  // Leaves the keys 1 to 4096, as many as are allowed.
  many.erase("0");
  for (const Map& largest : {many, Map{{std::string(65'536, 'k'), std::string(65'536, 'v')}}, filling(1'048'576)}) {
    save(path, largest);
    EXPECT_EQ(load(path), largest);
  }
  EXPECT_EQ(fs::file_size(path), 1'048'576u);
}

TEST(Preferences, AFailedSaveLeavesTheOldFile) {
  const zq::test::TemporaryFolder folder;
  const auto path = folder / "file";
  save(path, {{"old", "value"}});
  const pid_t child = fork();
  if (child == 0) {
    // With the signal ignored, a write beyond the limit fails with an error that save can report.
    // By default the signal would end the child.
    signal(SIGXFSZ, SIG_IGN);
    const rlimit room{1000, 1000};
    setrlimit(RLIMIT_FSIZE, &room);
    const auto said = complaint([&] { save(path, {{"new", std::string(2000, 'v')}}); });
    // Ends the child here; returning would let a second copy of the test runner go on with the
    // other tests.
    _exit(said.starts_with("cannot write preferences: " + path.string() + ".tmp-") ? 0 : 1);
  }
  int status = -1;
  waitpid(child, &status, 0);
  EXPECT_EQ(status, 0);
  EXPECT_EQ(load(path), (Map{{"old", "value"}}));
  EXPECT_EQ(files_in(folder.path()), 1);

  // A folder under the target's name lets the temporary file be written but not moved into place.
  // The 2 entries left are the old file and this folder.
  fs::create_directory(folder / "folder");
  EXPECT_EQ(complaint([&] { save(folder / "folder", {}); }),
            "cannot replace preferences: " + (folder / "folder").string());
  EXPECT_EQ(files_in(folder.path()), 2);
}

TEST(Preferences, MusicDefaults) {
  // Each starting value differs from its default, so a field that is not restored is noticed.
  MusicOptions options{.volume = 5, .flags = 6, .play_mode = 0};
  restore_music_defaults(options);
  EXPECT_EQ(options.volume, 32u);
  EXPECT_EQ(options.flags, 7);
  EXPECT_EQ(options.play_mode, 4);
}
