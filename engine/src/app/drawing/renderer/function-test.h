// Function test: whether a renderer draws what the accelerated tiers count on.
#pragma once

#include <string>
#include <string_view>

struct SDL_Renderer;

namespace zq::app {

// What a faulty driver would do, for checks.
struct FunctionTestFaults {
  bool nearest_reduction = false, nearest_magnified = false;
};

struct FunctionTestResult {
  bool ok = false;
  bool pixelart = false;  // the renderer scales pixel art itself
  std::string message;    // what went wrong
};

// Leaves the renderer as it was. Takes a few small pictures and no time worth telling.
FunctionTestResult run_function_test(SDL_Renderer* renderer, const FunctionTestFaults& faults = {});

// The short name under which the records know a failure: the call that an error's text begins with.
std::string failing_call_name(std::string_view error);

}  // namespace zq::app
