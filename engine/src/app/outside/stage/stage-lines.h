// Stage files: text files that set a skirmish up, and play parts of it, for demonstrations and checks.
//
// Each line is an action and its arguments; "at TICK" before them keeps the line for that tick of the match.
// A fault throws std::runtime_error with file and line, and the lines after it don't run.
#pragma once

#include <iosfwd>
#include <span>
#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct StageLine {
  u64 number = 0;  // from 1
  std::string text;
};

void apply_stage(Runtime&);  // the file of `--stage`, to a match that has just begun
void run_stage_lines(Runtime&, std::span<const StageLine> lines);

// What the actions share: the arguments that are left, and how errors of the line begin.
struct StageCall {
  Runtime& runtime;
  std::istream& arguments;
  const std::string& place;

  [[noreturn]] void fail(const std::string& reason) const;
  std::string rest() const;  // of the line, without leading blanks
  // Reads each value; fails with `usage` when one is missing.
  template <class... Values>
  void read(const char* usage, Values&... values) const {
    if (!(arguments >> ... >> values)) fail(usage);
  }
};

}  // namespace zq::app
