// The table of options: what each sets, and whether it was given.
#pragma once

#include <string_view>

#include "app/core/options/options.h"

namespace zq::app {

// The command line as it is read: an option that takes a value takes the next argument.
struct ArgumentWalk {
  int count = 0;
  char** arguments = nullptr;
  int index = 1;
  const char* option = "";

  // Throws when there is none.
  const char* next_value();
};

// What an option says of the run that it is given to.
namespace run_trait {
inline constexpr u8 no_script = 1;         // it makes or renders no director script
inline constexpr u8 fixed_clock = 2;       // its match takes one tick a frame, whatever the time
inline constexpr u8 diagnostic = 4;        // a check or a benchmark, as all with a fixed clock are
inline constexpr u8 unattended = 8;        // nobody watches; nor does anybody where the clock is fixed
inline constexpr u8 no_motion_check = 16;  // it is not the check of continuous motion
inline constexpr u8 shown = 32;            // it needs a window
}  // namespace run_trait

struct OptionRow {
  const char* name;
  void (*apply)(Options& options, ArgumentWalk& walk);
  bool (*given)(const Options& options);
  u8 run = 0;  // of `run_trait`
};

const OptionRow* find_option(std::string_view name);
bool option_given(const Options& options, std::string_view name);
const char* first_given(const Options& options, u8 trait);  // of the table; null when none is

}  // namespace zq::app
