/*
 * Turns rows of the table into tests that run the real program through a shell. A test sets up its
 * environment, then runs the preparation, the program and the judgement in one temporary home
 * folder, so that each step finds the files of those before it. All three go through start, which
 * puts the row's variables and the two shell functions in front of the line.
 */
#include "row.h"

#include <gmock/gmock.h>
#include <signal.h>

#include <chrono>
#include <cstdlib>
#include <optional>
#include <thread>

#include "support/places.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace zq::test {
namespace {

class RowTest : public testing::Test {
 public:
  explicit RowTest(Row row) : row_{std::move(row)} {}

  void TestBody() override {
    set_up_environment();
    if (!row_.preparation.empty()) run_shell(row_.preparation);
    // A failed ASSERT in run_shell leaves that function alone, so the test has to stop itself
    // here.
    if (HasFailure()) return;

    // With exec the program takes the shell's place, so the signals and the exit status are the
    // program's own.
    StartedProgram program = start("exec " + game() + " " + row_.options);
    if (const char* stall = std::getenv("ZQ_STALL")) keep_stalling(program, std::atoi(stall));
    const std::optional<int> status = program.finish();
    const std::string output = program.output();
    ASSERT_EQ(status, row_.status) << row_.options << "\n" << output;
    for (const std::string& text : row_.said) EXPECT_THAT(output, testing::HasSubstr(text));
    for (const std::string& text : row_.unsaid) EXPECT_THAT(output, testing::Not(testing::HasSubstr(text)));

    // Reached only with the right exit status, but also after a missing text.
    if (!row_.judgement.empty()) run_shell(row_.judgement);
  }

 private:
  void set_up_environment() {
    environment_ = {"PROGRAMS=" + program_folder().string(),
                    "CONTENT=" + (program_folder() / "Content").string(),
                    "PACK=" + (program_folder() / "fixture-visuals").string(),
                    "SOURCES=" + (source_folder() / "tools/fixture-game/content").string(),
                    "SDL_AUDIO_DRIVER=dummy",
                    row_.display ? "SDL_VIDEO_DRIVER=x11" : "SDL_VIDEO_DRIVER=dummy"};
    if (row_.display) environment_.push_back("DISPLAY=" + display_.emplace().name());
  }

  std::string game() const {
    return std::string{R"("$PROGRAMS/HalveksBrunmark" --preferences-file p.conf)"} + (row_.muted ? " --mute" : "") +
           (row_.intro ? "" : " --skip-intro");
  }

  StartedProgram start(const std::string& line) const {
    std::string words;
    // Within double quotes the shell still expands a value, so "$PWD/report.json" names a file in
    // the home folder.
    for (const std::string& variable : row_.environment) words += "export \"" + variable + "\"\n";
    words += "game() { " + game() + R"( "$@"; }
                               fixture() { "$PROGRAMS/fixture-game" "$SOURCES" game "$@"; }
                               )";
    return {{"/bin/sh", "-c", words + line}, home_.path(), environment_};
  }

  void run_shell(const std::string& line) const {
    StartedProgram shell = start(line);
    ASSERT_EQ(shell.finish(), 0) << line << "\n" << shell.output();
  }

  void keep_stalling(StartedProgram& program, int milliseconds) const {
    const std::chrono::milliseconds stall{milliseconds};
    while (program.running()) {
      program.signal(SIGSTOP);
      std::this_thread::sleep_for(stall);
      // Each round ends with SIGCONT, so the program isn't left stopped when finish waits for it.
      program.signal(SIGCONT);
      std::this_thread::sleep_for(stall);
    }
  }

  Row row_;
  TemporaryFolder home_;
  std::optional<VirtualDisplay> display_;
  std::vector<std::string> environment_;
};

}  // namespace

bool register_rows(const std::vector<Row>& rows) {
  for (const Row& row : rows) {
    // The row is captured by copy, because the test is made long after the caller's vector may be
    // gone.
    testing::RegisterTest("SelfCheck", row.name.c_str(), nullptr, nullptr, __FILE__, __LINE__,
                          [row] { return new RowTest{row}; });
  }
  return true;
}

}  // namespace zq::test
