/*
 * Checks where error texts go, how the log is placed and extended, and how deliberate faults end a
 * process. Messages are captured within the test process; the faults run as death tests, in a
 * child whose end and output are matched. The sink belongs to the whole process, so the test that
 * sets it also takes it away again.
 */
#include "platform/error-reports.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <new>

#include "platform/environment.h"
#include "platform/faults.h"
#include "platform/memory/heap.h"
#include "support/places.h"
#include "support/sanitizers.h"

using namespace zq::platform;

TEST(ErrorReports, GoToStandardErrorOrTheSink) {
  testing::internal::CaptureStderr();
  show_error_message(nullptr);
  // The result counts the characters written, as printf does: "7!" and the line end make 3.
  EXPECT_EQ(log_message("%d%s\n", 7, "!"), 3);
  // Static, so that the lambda can reach it without a capture and still serve as a plain function.
  static std::string taken;
  // The sink gets the bare text, without "Error: " or a line end, and standard error then gets
  // nothing.
  set_error_sink([](const char* text) { taken = text; });
  show_error_message("no disc");
  set_error_sink(nullptr);
  show_error_message("again");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: \n7!\nError: again\n");
  EXPECT_EQ(taken, "no disc");
}

// Only a named .app with a folder before it is stepped out of; other places come back unchanged,
// and null becomes an empty text.
TEST(ErrorReports, LogStandsBesideABundle) {
  const struct {
    const char* base;
    const char* folder;
  } cases[] = {
      {"/Applications/Game.app/Contents/Resources/", "/Applications/"},
      {"/Contents/Resources/", "/Contents/Resources/"},
      {"Game.app/Contents/Resources/", "Game.app/Contents/Resources/"},
      {"/Applications/Game/Contents/Resources/", "/Applications/Game/Contents/Resources/"},
      {"C:\\Games\\Engine\\", "C:\\Games\\Engine\\"},
      {nullptr, ""},
  };
  for (const auto& c : cases) EXPECT_EQ(error_log_directory(c.base), c.folder);
}

TEST(ErrorReports, LogKeepsEveryText) {
  const zq::test::TemporaryFolder folder;
  const std::string place = folder.path().string() + "/";
  EXPECT_TRUE(append_error_log(place.c_str(), "one\r\n"));
  // A null text adds nothing and still counts as success.
  EXPECT_TRUE(append_error_log(place.c_str(), nullptr));
  EXPECT_TRUE(append_error_log(place.c_str(), "two"));
  std::ifstream file{folder / "ErrorLog.txt", std::ios::binary};
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>{file}, {}), "one\r\ntwo");
  // A missing folder is reported, not created.
  EXPECT_FALSE(append_error_log((place + "missing/").c_str(), "three"));
}

TEST(ErrorReports, AnEmptyVariableIsSet) {
  setenv("ZQ_TEST_VARIABLE", "", 1);
  EXPECT_EQ(environment_value("ZQ_TEST_VARIABLE"), "");
  unsetenv("ZQ_TEST_VARIABLE");
  EXPECT_FALSE(environment_value("ZQ_TEST_VARIABLE"));
}

TEST(FaultsDeathTest, EndTheProgramAsAsked) {
  const auto out_of_memory = [] {
    // Runs only in the death test's child, so this process keeps its own handler. It leaves by
    // _Exit because a handler that returned would be called again while memory is still short.
    std::set_new_handler([] {
      std::fprintf(stderr, "handler after %d blocks", static_cast<int>(heap_stats().live_blocks));
      std::_Exit(3);
    });
    exhaust_heap("heap exhaustion test");
  };
  EXPECT_EXIT(out_of_memory(), testing::ExitedWithCode(3), "handler after [1-9][0-9]* blocks");
  // With no handler set, running out of memory ends in an abort.
  EXPECT_EXIT(exhaust_heap(nullptr), testing::KilledBySignal(SIGABRT), "");
  // A sanitizer may report the division itself before the signal ends the process.
  if (!zq::test::with_sanitizers()) {
    EXPECT_EXIT(raise_divide_fault(), testing::KilledBySignal(SIGFPE), "");
  }
  EXPECT_EXIT(break_into_debugger(), testing::KilledBySignal(SIGTRAP), "");
}
