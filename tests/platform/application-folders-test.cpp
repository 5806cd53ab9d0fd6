/*
 * Runs the folder functions against a temporary home, so that every expected path can be written
 * relative to it. The environment and the chosen names outlive a single call, so the fixture sets
 * HOME and clears the XDG variables before each test, and puts HOME and the names back afterwards.
 * The tests go from where chosen names lead, over names that are refused, to the renaming of an
 * Apple folder. The last one hands its text and home straight to the parser and needs no
 * environment.
 */
#include "platform/storage/application-folders.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <fstream>
#include <stdexcept>

#include "support/places.h"

using namespace zq::platform::preferences;
namespace fs = std::filesystem;

namespace {

// The user's surroundings for one test.
class ApplicationFolders : public testing::Test {
 protected:
  void SetUp() override {
    // Copied into a string because setenv may replace the storage that getenv points to.
    home_ = getenv("HOME") ? getenv("HOME") : "";
    setenv("HOME", folder.path().c_str(), 1);
    unsetenv("XDG_DATA_HOME");
    unsetenv("XDG_CONFIG_HOME");
  }
  void TearDown() override {
    setenv("HOME", home_.c_str(), 1);
    unsetenv("XDG_DATA_HOME");
    unsetenv("XDG_CONFIG_HOME");
    // Two empty names bring back the built-in ones; otherwise the next test would start with names
    // chosen here.
    set_application_folders("", "");
  }
  const zq::test::TemporaryFolder folder;

 private:
  std::string home_;
};

}  // namespace

TEST_F(ApplicationFolders, FollowTheUsersChoice) {
  set_application_folders("HalveksBrunmark", "Halvek's Brunmark");
  EXPECT_EQ(data_directory(), folder / ".local/share/HalveksBrunmark");
  EXPECT_EQ(default_file(), folder / ".local/share/HalveksBrunmark/preferences.conf");
  EXPECT_EQ(default_user_folder(), folder / "Documents/Halvek's Brunmark");

  // A relative value is passed over in favour of .local/share, an absolute one is taken. The
  // variable is read on each call, with no new set_application_folders between.
  setenv("XDG_DATA_HOME", "relative", 1);
  EXPECT_EQ(data_directory(), folder / ".local/share/HalveksBrunmark");
  setenv("XDG_DATA_HOME", "/data", 1);
  EXPECT_EQ(data_directory(), "/data/HalveksBrunmark");
  fs::create_directory(folder / ".config");
  // The temporary stream closes at the end of the statement, so the text is on disk before it is
  // read. The doubled slash must make no difference.
  std::ofstream{folder / ".config/user-dirs.dirs"} << "XDG_DOCUMENTS_DIR=\"$HOME//Dokumente\"\n";
  EXPECT_EQ(documents_directory(), folder / "Dokumente");
}

TEST_F(ApplicationFolders, NamesAreSinglePathComponents) {
  set_application_folders("Data", "User");
  // The length of 3 keeps the zero byte; as a plain literal the name would end at "a". Backslash
  // and colon are refused here too, although this system allows them in names.
  for (const std::string& name : std::vector<std::string>{".", "..", "a/b", "a\\b", "c:", {"a\0b", 3}}) {
    EXPECT_THROW(set_application_folders(name, "Fine"), std::invalid_argument) << name;
    EXPECT_THROW(set_application_folders("Fine", name), std::invalid_argument) << name;
  }
  // After twelve refused calls "Data" and "User" still hold: one bad name must keep its good
  // partner "Fine" from being taken as well.
  EXPECT_EQ(windows_data_directory("base"), fs::path("base/Data"));
  EXPECT_EQ(default_user_folder().filename(), "User");
  set_application_folders("", "");
  EXPECT_EQ(windows_data_directory("base"), fs::path("base/Halvek/Zaqmire"));
  EXPECT_EQ(default_user_folder().filename(), "Zaqmire");
}

TEST_F(ApplicationFolders, AnEarlierAppleFolderGetsItsPresentName) {
  const fs::path current = folder / "net.halvek.zaqmire", earlier = folder / "com.halvek.zaqmire";
  // Asking for the folder does not create it.
  EXPECT_EQ(apple_data_directory(folder.path()), current);
  EXPECT_FALSE(fs::exists(current));
  fs::create_directory(earlier);
  std::ofstream{earlier / "preferences.conf"};
  // The call itself renames the earlier folder, and the file inside shows that the contents moved
  // along.
  EXPECT_EQ(apple_data_directory(folder.path()), current);
  EXPECT_TRUE(fs::exists(current / "preferences.conf"));
  fs::create_directory(earlier);
  EXPECT_EQ(apple_data_directory(folder.path()), current);
  EXPECT_TRUE(fs::exists(earlier)) << "both exist: nothing to rename";
}

// A later usable line wins: of "/a", "$HOME/b" and the relative "c" the second counts, since the
// third is skipped. $HOME is replaced only at the start and before a slash, so "$x" further on
// stays as it is.
TEST_F(ApplicationFolders, DocumentsOfAUserDirsText) {
  const struct {
    const char* text;
    const char* folder;  // null: none
  } cases[] = {
      {"XDG_DOCUMENTS_DIR=\"$HOME/Docs\"\r\n", "/home/me/Docs"},
      {"# a comment\n\n \tXDG_DOCUMENTS_DIR \t= \"/my \\\"own\\\" $x\" # more", "/my \"own\" $x"},
      {"XDG_DOCUMENTS_DIR=\"/a\"\nXDG_DOCUMENTS_DIR=\"$HOME/b\"\nXDG_DOCUMENTS_DIR=\"c\"", "/home/me/b"},
      {"XDG_DOCUMENTS_DIR=\"$HOME/\"", "/home/me"},
      {"XDG_DOCUMENTS_DIR=\"$HOME\"", nullptr},
      {"XDG_DOCUMENTS_DIR=\"$OTHER/x\"", nullptr},
      {"XDG_DOCUMENTS_DIR=\"/unfinished", nullptr},
      {"XDG_DOCUMENTS_DIR=/unquoted", nullptr},
      {"XDG_DOCUMENTS_DIRS=\"/a\"", nullptr},
      {"XDG_DOCUMENTS_DIR", nullptr},
      {"XDG_MUSIC_DIR=\"/a\"", nullptr},
  };
  for (const auto& c : cases) {
    const auto found = xdg_documents_directory(c.text, "/home/me");
    EXPECT_EQ(found.has_value(), c.folder != nullptr) << c.text;
    if (found && c.folder) {
      EXPECT_EQ(*found, c.folder) << c.text;
    }
  }
}
