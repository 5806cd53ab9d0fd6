// The players' first build compiles sources together, which nothing else here does: names must not meet there.
#include <gmock/gmock.h>

#include <fstream>

#include "support/command.h"
#include "support/places.h"

namespace zq::test {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

// Each test gets a fixture of its own, and with it an empty folder.
struct FirstBuild : testing::Test {
  TemporaryFolder house;

  void write(const std::string& name, const std::string& text) {
    // An ofstream creates no folders; without this the file would silently not be written.
    fs::create_directories((house / name).parent_path());
    std::ofstream{house / name} << text;
  }
};

// Writes a pair of sources for each case, lets together.py sort them all in one run, and looks in
// its output for the pairs that it left together. No program is built from them, so openings such
// as "struct size {" need no end.
TEST_F(FirstBuild, SourcesThatShareAHiddenNameAreCompiledApart) {
  const struct {
    const char *what, *first, *second;
    bool together;
  } cases[] = {
      {"nothing", "int size() { return 1; }", "int width() { return 2; }", true},
      {"the same words for another's name", "using std::size;", "using std::size;", true},
      {"a function", "int size() { return 1; }", "int size() { return 2; }", false},
      {"with an attribute", "[[maybe_unused]] int size() { return 1; }", "int size() { return 2; }", false},
      {"with a long result", "const std::vector<int>& size() {", "std::map<int, int> size(int a) {", false},
      {"a constant", "constexpr int size = 1;", "constexpr int size = 2;", false},
      {"the second of two", "int width = 1, size = 1;", "int size() { return 2; }", false},
      {"a type", "struct size {", "enum class size : char { small };", false},
      {"a short name for different things", "namespace size = std::chrono;", "namespace size = std::ranges;", false},
      {"one that a header gives", "int known = 1;", "}  // namespace\n#include \"known.h\"\nnamespace {", false},
  };
  write("source/known.h", "namespace zq {\nint known();\n}  // namespace zq\n");
  // The row's number, taken from its address, names the folder: row 3 gives 3/a.cpp. This works
  // only while c is a reference into cases; a copy would lie elsewhere.
  const auto name = [&](const auto& c, const char* source) { return std::to_string(&c - cases) + source; };
  for (const auto& c : cases) {  // each in a folder of its own, since only neighbours are compiled together
    const auto write_source = [&](const char* source, const std::string& line) {
      // The text stands in an unnamed namespace. The last case closes that, includes the header
      // and opens it again, so the braces still pair up.
      write("source/" + name(c, source),
            "namespace zq {\nnamespace {\n" + line + "\n}  // namespace\n}  // namespace zq\n");
    };
    write_source("/a.cpp", c.first);
    write_source("/b.cpp", c.second);
  }
  const std::string script = (source_folder() / "cmake/together.py").string();
  std::string groups;
  ASSERT_TRUE(run("python3 '" + script + "' " + (house / "source").string() + " none", &groups)) << groups;
  for (const auto& c : cases) {
    // Sources of one group are expected side by side with one blank between them, as in "0/a.cpp
    // 0/b.cpp".
    const bool together = groups.find(name(c, "/a.cpp ") + name(c, "/b.cpp")) != groups.npos;
    EXPECT_EQ(together, c.together) << c.what << "\n" << groups;
  }
}

// What cannot be foreseen, as a macro, ends in an error of the compiler. The build must get over it.
TEST_F(FirstBuild, GoesOnWhereSourcesDoNotCompileTogether) {
  // The real build files are copied into the temporary folder, so that the script builds the small
  // project there and not the source tree.
  for (const char* part : {"setup/build.sh", "cmake/together.cmake", "cmake/together.py", "CMakePresets.json"}) {
    fs::create_directories((house / part).parent_path());
    fs::copy_file(source_folder() / part, house / part);
  }
  write("CMakeLists.txt",
        "cmake_minimum_required(VERSION 3.25)\n"
        "project(House CXX)\n"
        "include(cmake/together.cmake)\n"
        "file(GLOB_RECURSE sources CONFIGURE_DEPENDS source/*.cpp)\n"
        "add_executable(house ${sources})\n"
        "zq_compile_together(source house)\n");
  // Each of these compiles alone. In one unit with left.cpp first, the macro turns "int side = 2;"
  // into "int 1 = 2;", which no compiler takes.
  write("source/room/left.cpp", "#define side 1\nint left() { return side; }\n");
  write("source/room/right.cpp", "int right() {\n  int side = 2;\n  return side;\n}\n");
  write("source/room/main.cpp", "int left();\nint right();\nint main() { return left() + right() == 3 ? 0 : 1; }\n");

  const std::string build = (house / "setup/build.sh").string() + " play house";
  constexpr const char* apart = "trying them one by one";
  std::string log;
  // The build must succeed although the joined sources fail, and its log must show that it fell
  // back.
  ASSERT_TRUE(run(build, &log)) << log;
  EXPECT_THAT(log, HasSubstr(apart));
  // Ends with 0 only if left gives 1 and right gives 2, so the macro has not leaked into the
  // result.
  EXPECT_TRUE(run((house / "build/play/house").string()));
  std::string later;
  // Nothing has changed since the first build, so this one must not have to fall back again.
  ASSERT_TRUE(run(build, &later)) << later;
  EXPECT_THAT(later, Not(HasSubstr(apart))) << "it has not kept what it found";
}

}  // namespace
}  // namespace zq::test
