// The interpolation check: frames between two ticks leave the match alone, and show everything half way at half a tick.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// Throws std::runtime_error with the first thing that is wrong.
void check_interpolation(Runtime&);

// What its stages share.
namespace interpolation_check {

[[noreturn]] void fail(const std::string& message);
void prepare_fight(Runtime&);  // two small armies, the same every time
void reset_fight(Runtime&);    // ends the one before
void draw(Runtime&, f32 alpha);

// Pictures beside the one that `--snapshot` names, numbered from 0. Without that option there are none.
class Evidence {
 public:
  Evidence(Runtime& runtime, std::string series) : runtime_(runtime), series_(std::move(series)) {}
  void keep();

 private:
  Runtime& runtime_;
  std::string series_;
  u32 number_ = 0;
};

// A unit that runs in a straight line, and the ground under a camera that follows it, move evenly.
void check_runner(Runtime&);

}  // namespace interpolation_check
}  // namespace zq::app
