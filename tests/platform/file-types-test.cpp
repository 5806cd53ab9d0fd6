/*
 * Checks how the program is registered as the one that opens .zqmod files, on Windows and on
 * freedesktop systems. The Windows part works on a map: Registry hands out a WindowsHost whose
 * functions read and change it, so no real registry is needed. The freedesktop part writes real
 * files below a temporary folder and calls small scripts found through PATH. Both parts answer
 * with the same kind of result, and a second registration that finds nothing different must change
 * and report nothing.
 */
#include "platform/storage/file-types.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <fstream>
#include <iterator>
#include <map>

#include "support/places.h"

using namespace zq::platform::file_types;
namespace fs = std::filesystem;

namespace {

// The user's part of a registry.
struct Registry {
  std::map<std::string, std::string> values;  // "key|name"
  std::string unwritable;                     // no key that ends so can be written
  int notices = 0;

  // The functions hold a pointer to this object, so it must outlive the host and stay where it is.
  // Hosts from several calls share the same values and count.
  WindowsHost host() {
    return {.read_text = [this](const std::string& key, const std::string& name) -> std::optional<std::string> {
              const auto found = values.find(key + "|" + name);
              // A missing value differs from an empty one; the entry below OpenWithProgids is
              // present with an empty text.
              if (found == values.end()) return std::nullopt;
              return found->second;
            },
            .write_text =
                [this](const std::string& key, const std::string& name, const std::string& text) {
                  // An empty unwritable needs its own test, because each key ends with the empty
                  // text. The returned text is the error, and an empty one means success.
                  if (!unwritable.empty() && key.ends_with(unwritable)) return std::string("Access is denied.");
                  values[key + "|" + name] = text;
                  return std::string();
                },
            .temporary_folder = "C:\\Temp",
            .folded =
                [](const std::string& path) {
                  std::string upper = path;
                  for (char& c : upper) c = static_cast<char>(toupper(c));
                  return upper;
                },
            .tell_shell = [this] { ++notices; }};
  }
};

std::string read(const fs::path& path) {
  std::ifstream file{path, std::ios::binary};
  return {std::istreambuf_iterator<char>{file}, {}};
}

}  // namespace

TEST(FileTypes, WindowsRegistrationWritesWhatDiffers) {
  Registry registry;
  const auto first = register_windows("C:\\Games\\Zaqmire.exe", {}, registry.host());
  EXPECT_TRUE(first.attempted && first.changed);
  EXPECT_EQ(first.error, "");
  // Six values and the notice to the shell.
  ASSERT_EQ(first.lines.size(), 7u);
  EXPECT_EQ(first.lines[0], "wrote HKEY_CURRENT_USER\\Software\\Classes\\.zqmod (Default)");
  EXPECT_EQ(first.lines[2], "wrote HKEY_CURRENT_USER\\Software\\Classes\\.zqmod\\OpenWithProgids Zaqmire.Mod");
  EXPECT_EQ(first.lines[6], "told the shell the file types changed");
  EXPECT_EQ(registry.values, (std::map<std::string, std::string>{
                                 {"Software\\Classes\\.zqmod|", "Zaqmire.Mod"},
                                 {"Software\\Classes\\.zqmod|Content Type", "application/x-zqmod"},
                                 {"Software\\Classes\\.zqmod\\OpenWithProgids|Zaqmire.Mod", ""},
                                 {"Software\\Classes\\Zaqmire.Mod|", "Zaqmire mod"},
                                 {"Software\\Classes\\Zaqmire.Mod\\DefaultIcon|", "C:\\Games\\Zaqmire.exe,0"},
                                 {"Software\\Classes\\Zaqmire.Mod\\shell\\open\\command|",
                                  "\"C:\\Games\\Zaqmire.exe\" --install-mod \"%1\""}}));

  const auto second = register_windows("C:\\Games\\Zaqmire.exe", {}, registry.host());
  EXPECT_TRUE(second.attempted && !second.changed && second.lines.empty());
  // Still the one notice of the first call: without a change the shell is not told.
  EXPECT_EQ(registry.notices, 1);

  // A difference in case alone is enough for the value to be written again, and only that value.
  registry.values["Software\\Classes\\.zqmod|"] = "zaqmire.mod";
  const auto third = register_windows("C:\\Games\\Zaqmire.exe", {.notify_shell = false}, registry.host());
  EXPECT_EQ(third.lines, std::vector<std::string>{first.lines[0]});
  EXPECT_EQ(registry.notices, 1);
}

TEST(FileTypes, WindowsRegistrationStopsWhereItCannotWrite) {
  Registry registry;
  registry.unwritable = "OpenWithProgids";
  const auto result = register_windows("C:\\Games\\Zaqmire.exe", {}, registry.host());
  EXPECT_EQ(
      result.error,
      "cannot write HKEY_CURRENT_USER\\Software\\Classes\\.zqmod\\OpenWithProgids Zaqmire.Mod: Access is denied.");
  // The two values written before the failure stay, and since something did change the shell is
  // told all the same.
  EXPECT_EQ(registry.values.size(), 2u);
  EXPECT_EQ(registry.notices, 1);

  auto host = registry.host();
  // What a host function throws has to end up in the result's error instead of leaving
  // register_windows.
  host.read_text = [](const auto&, const auto&) -> std::optional<std::string> { throw std::runtime_error("why"); };
  const auto thrown = register_windows("C:\\Games\\Zaqmire.exe", {}, host);
  EXPECT_TRUE(thrown.attempted);
  EXPECT_EQ(thrown.error, "the file types could not be registered: why");
}

TEST(FileTypes, OnlyInstalledProgramsAreRegistered) {
  // A drive without a backslash is still a relative path, while a server share is absolute. The
  // temporary folder is recognised in any case of letters, but only as a whole name:
  // "C:\Temperate" begins with the letters of "C:\Temp" and does not lie in it.
  const struct {
    const char* program;
    const char* error;
    const char* line;
  } cases[] = {
      {"Zaqmire.exe", "the program's path Zaqmire.exe is not absolute", ""},
      {"C:Zaqmire.exe", "the program's path C:Zaqmire.exe is not absolute", ""},
      {"c:\\temp\\x\\Zaqmire.exe", "", "skipped: c:\\temp\\x\\Zaqmire.exe lies in the temporary folder C:\\Temp"},
      {"C:\\Temperate\\Zaqmire.exe", "", "wrote HKEY_CURRENT_USER\\Software\\Classes\\.zqmod (Default)"},
      {"\\\\server\\share\\Zaqmire.exe", "", "wrote HKEY_CURRENT_USER\\Software\\Classes\\.zqmod (Default)"},
  };
  for (const auto& c : cases) {
    Registry registry;
    const auto result = register_windows(c.program, {}, registry.host());
    EXPECT_EQ(result.error, c.error) << c.program;
    EXPECT_EQ(result.lines.empty() ? "" : result.lines[0], c.line) << c.program;
    // Each case starts with an empty registry, so it holds values exactly when something was
    // changed.
    EXPECT_EQ(registry.values.empty(), !result.changed) << c.program;
  }
}

// Two layers of escaping meet here: the quoted argument and the text value of the desktop file.
// One backslash becomes two in the first and four in the second; "$" gets one backslash, which the
// second layer doubles. "%" is doubled because it begins a field code. An empty answer means
// refusal, as for control characters and malformed UTF-8, and cannot be confused with the empty
// argument, which is a pair of quotes.
TEST(FileTypes, ExecArguments) {
  const struct {
    std::string text, argument;
  } cases[] = {
      {"", "\"\""},
      {"/opt/my game", "\"/opt/my game\""},
      {"C:\\a%b", R"("C:\\\\a%%b")"},
      {"a$`\"", R"("a\\$\\`\\"")"},
      {"gr\xc3\xbc\xc3\x9f", "\"gr\xc3\xbc\xc3\x9f\""},
      {"tab\t", ""},
      {"del\x7f", ""},
      {"cut \xc3", ""},
      {"overlong \xc0\xaf", ""},
      {"surrogate \xed\xa0\x80", ""},
      {"beyond \xf4\x90\x80\x80", ""},
  };
  for (const auto& c : cases) EXPECT_EQ(desktop_exec_argument(c.text), c.argument) << c.text;
}

TEST(FileTypes, FreedesktopRegistration) {
  const zq::test::TemporaryFolder folder;
  const Places places{.extra_folder = folder.path(), .extra_flag = false};
  const zq::u8 icon[] = {0x89, 'P', 'N', 'G', 13, 10, 26, 10, 0, 0, 0, 13,
                         'I',  'H', 'D', 'R', 0,  0,  0,  64, 0, 0, 0, 64};
  const auto first = register_freedesktop("/opt/Zaqmire/game", icon, places);
  EXPECT_EQ(first.error, "");
  EXPECT_EQ(first.lines.size(), 3u);
  EXPECT_EQ(read(folder / "applications/net.halvek.zaqmire.desktop"),
            "[Desktop Entry]\nType=Application\nName=Zaqmire\nComment=Plays Brunmark from your own game files\n"
            "Exec=\"/opt/Zaqmire/game\" %f\nTryExec=/opt/Zaqmire/game\nIcon=net.halvek.zaqmire\nTerminal=false\n"
            "Categories=Game;StrategyGame;\nMimeType=application/x-zqmod;\nNoDisplay=true\n");
  EXPECT_EQ(read(folder / "icons/hicolor/64x64/apps/net.halvek.zaqmire.png").size(), sizeof icon);
  EXPECT_TRUE(fs::exists(folder / "mime/packages/net.halvek.zaqmire.xml"));

  const auto second = register_freedesktop("/opt/Zaqmire/game", icon, places);
  EXPECT_TRUE(second.attempted && !second.changed && second.lines.empty());
  const auto moved = register_freedesktop("/opt/Zaqmire/2/game", icon, places);
  // Only the desktop entry names the program's path, so a moved program has just that one
  // rewritten.
  EXPECT_EQ(moved.lines.size(), 1u);

  EXPECT_EQ(register_freedesktop("game", icon, places).error, "the program's path game is not absolute");
  const fs::path temporary = fs::temp_directory_path();
  EXPECT_EQ(register_freedesktop(temporary / "x/game", icon, places).lines,
            std::vector<std::string>{"skipped: " + (temporary / "x/game").string() + " lies in the temporary folder " +
                                     temporary.string()});
  // A line break cannot stand in an Exec argument, so registration has to fail rather than write a
  // broken entry.
  EXPECT_NE(register_freedesktop("/opt/bad\nname", icon, places).error, "");
}

TEST(FileTypes, TheDesktopIsToldWithinItsTime) {
  const zq::test::TemporaryFolder folder;
  // A copy, as setenv below may replace the text that getenv points to.
  const std::string path = getenv("PATH");
  // The stream closes before the script is used; Linux refuses to run a file that is still open
  // for writing.
  const auto program = [&](const char* name, const std::string& script) {
    fs::create_directories(folder / "bin");
    std::ofstream{folder / "bin" / name} << "#!/bin/sh\n" << script;
    fs::permissions(folder / "bin" / name, fs::perms::owner_all);
  };
  // Leaves its argument in a file, as proof that it ran and was given the mime folder.
  program("update-mime-database", "echo \"$1\" >\"$1/told\"\n");
  // Takes a minute, far longer than the registration may wait. With exec the sleep replaces the
  // shell, so ending that one process leaves no sleep behind.
  program("update-desktop-database", "exec sleep 60\n");
  setenv("PATH", ((folder / "bin").string() + ":" + path).c_str(), 1);
  const auto result =
      register_freedesktop("/opt/Zaqmire/game", {}, {.extra_folder = folder / "data", .extra_limit = 1000});
  // Put back before the first ASSERT, which would leave the test on failure and keep the scripts
  // in PATH.
  setenv("PATH", path.c_str(), 1);
  // Without an icon two files are written, and the notice is the third line.
  ASSERT_EQ(result.lines.size(), 3u);
  EXPECT_EQ(result.lines.back(), "told the shell the file types changed");
  EXPECT_EQ(read(folder / "data/mime/told"), (folder / "data/mime").string() + "\n");
}

TEST(FileTypes, TheRunningProgramIsKnown) {
  ASSERT_TRUE(running_executable());
  // The name of the test program itself, so renaming its build target means changing this line.
  EXPECT_EQ(running_executable()->filename(), "test-platform");
}
