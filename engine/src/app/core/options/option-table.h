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

  const char* next_value();  // throws when there is none
};

struct OptionRow {
  const char* name;
  void (*apply)(Options& options, ArgumentWalk& walk);
  bool (*given)(const Options& options);
};

const OptionRow* find_option(std::string_view name);
bool option_given(const Options& options, std::string_view name);

}  // namespace zq::app
