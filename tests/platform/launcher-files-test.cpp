/*
 * Feeds texts to the three readers of launcher files: Steam's library list, Steam's app manifests
 * and Heroic's list of installed games. Each test walks a table of texts with the expected result.
 * Many rows are damaged or cut short on purpose, to fix what is kept from such a file and what is
 * dropped.
 */
#include "platform/launchers/launcher-files.h"

#include <gtest/gtest.h>

using namespace zq::platform::game_installs;
using Paths = std::vector<std::filesystem::path>;

namespace {

std::string repeated(std::string_view text, int times) {
  std::string result;
  for (int i = 0; i < times; ++i) result += text;
  return result;
}

}  // namespace

TEST(LauncherFiles, SteamLibraries) {
  // Keys match in any case of letters. Inside quotes a doubled backslash becomes one and // starts
  // no comment; outside quotes a backslash stays as it is. A missing closing brace does no harm,
  // but a value without its closing quote is dropped, as is an empty one. Blocks may be 64 deep:
  // /b is read at that depth, while /c, one deeper, is not.
  const struct {
    std::string text;
    Paths folders;
  } cases[] = {
      // Both layouts that the client has used.
      {"\"LibraryFolders\"\n{\n\t\"TimeNextStatsReport\" \"1\"\n\t\"1\"\t\"/a\"\n\t\"2\"\t\"/b\"\n}\n", {"/a", "/b"}},
      {"\"libraryfolders\"\n{\n\t\"0\"\n\t{\n\t\t\"path\"\t\"/a\"\n\t\t\"label\"\t\"\"\n\t\t\"apps\"\n\t\t{\n"
       "\t\t\t\"228980\"\t\"1\"\n\t\t}\n\t}\n\t\"1\"\n\t{\n\t\t\"PATH\"\t\"/b\"\n\t}\n}\n",
       {"/a", "/b"}},
      {"list{// the first\n1 \"D:\\\\Games\\x\\n\"2\"/not skipped\"}", {"D:\\Games\\x\n", "/not skipped"}},
      {"a { b { path /c 1 /d } } // no end", {"/c"}},
      {"a { 1 \"\" 2 /b 3 \"/c", {"/b"}},
      {"a { 1 /b } } 2 /c", {"/b"}},
      {"a { 1 /b { 2 /c", {"/b"}},
      {"path /a\\", {"/a\\"}},
      {"path \"/a\\", {}},
      {"path /a " + repeated("x { ", 64) + "path /b " + repeated("x { ", 1) + "path /c", {"/a", "/b"}},
      {"", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(library_folders(c.text), c.folders) << c.text;
  // No more than 256 folders are taken from one list.
  EXPECT_EQ(library_folders(repeated("path /a ", 300)).size(), 256u);
}

TEST(LauncherFiles, SteamManifests) {
  // The first of a repeated key decides, so "appid 1 appid 4711" is another game. Leading zeros
  // are accepted; signs and trailing letters are not. Both keys must stand directly inside the
  // outer block, neither deeper nor outside it.
  const struct {
    const char* text;
    const char* folder;  // null: not this game, or no folder
  } cases[] = {
      {"\"AppState\" { \"appid\" \"4711\" \"name\" \"x\" \"installdir\" \"Brunmark\" }", "Brunmark"},
      {"AppState { installdir First INSTALLDIR Second appid 0004711 appid 1", "First"},
      {"AppState { appid 4711x installdir Brunmark }", nullptr},
      {"AppState { appid +4711 installdir Brunmark }", nullptr},
      {"AppState { appid 4294972007 installdir Brunmark }", nullptr},  // 4711 more than fits
      {"AppState { appid 1 appid 4711 installdir Brunmark }", nullptr},
      {"AppState { appid 4711 installdir \"\" }", nullptr},
      {"AppState { x { appid 4711 installdir Brunmark } }", nullptr},
      {"AppState { appid 4711 }", nullptr},
      {"appid 4711 installdir Brunmark", nullptr},
  };
  for (const auto& c : cases) {
    const auto folder = manifest_install_dir(c.text, 4711);
    EXPECT_EQ(folder.value_or("(none)"), c.folder ? c.folder : "(none)") << c.text;
  }
}

TEST(LauncherFiles, HeroicInstalledList) {
  const auto entry = [](const std::string& path) { return "{\"install_path\":\"" + path + "\"}"; };
  // A malformed entry ends the reading: /a before it is kept, /c after it is lost. Half a
  // surrogate pair, an unknown escape and a raw line break are malformed. Empty paths and paths
  // that are no strings are merely skipped. Nesting may be 64 deep, which is the outer object and
  // 63 brackets.
  const struct {
    std::string text;
    Paths paths;
  } cases[] = {
      {" {\"installed\" : [ {\"appName\":\"1\", \"install_path\" : \"/a\", \"is_dlc\":false, \"n\":-1.5E+3}, " +
           entry("/b") + " ] , \"x\":null}\n",
       {"/a", "/b"}},
      {"{\"installed\":[" + entry("\\u00fc\\uD83C\\uDFAE \\\"\\/\\\\") + "]}", {"\xc3\xbc\xf0\x9f\x8e\xae \"/\\"}},
      {"{\"installed\":[" + entry("/a") + "," + entry("/\\ud83c") + "," + entry("/c") + "]}", {"/a"}},
      {"{\"installed\":[" + entry("/a") + "," + entry("/\\udfae") + "]}", {"/a"}},
      {"{\"installed\":[" + entry("/a") + "," + entry("/\\x") + "]}", {"/a"}},
      {"{\"installed\":[" + entry("/a") + "," + entry("/b\n") + "]}", {"/a"}},
      {"{\"installed\":[" + entry("/a") + "{\"install_path\":\"/b", {"/a"}},
      {"{\"installed\":[" + entry("") + ",{\"install_path\":[\"/x\"]},{\"install_path\":7}," + entry("/b") + "]}",
       {"/b"}},
      {"{\"installed\":[[" + entry("/x") + "],{\"in\":" + entry("/x") + "}]}", {}},
      {"{\"installed\":" + entry("/x") + "}", {}},
      {"{\"Installed\":[" + entry("/x") + "]}", {}},
      {"[" + entry("/x") + "]", {}},
      {"{\"a\":" + repeated("[", 63) + repeated("]", 63) + ",\"installed\":[" + entry("/a") + "]}", {"/a"}},
      {"{\"a\":" + repeated("[", 64) + repeated("]", 64) + ",\"installed\":[" + entry("/a") + "]}", {}},
      {"{\"a\":" + repeated("{\"a\":", 1'000'000), {}},
      {"", {}},
      {"  ", {}},
  };
  // The message is cut because one of the texts is five million characters long.
  for (const auto& c : cases) EXPECT_EQ(heroic_install_paths(c.text), c.paths) << c.text.substr(0, 200);
  EXPECT_EQ(heroic_install_paths("{\"installed\":[" + repeated(entry("/a") + ",", 300) + "0]}").size(), 256u);
}
