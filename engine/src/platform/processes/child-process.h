// Child process: another program that works on what this one writes to it.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::platform {

class ChildProcess {
 public:
  enum class Input : u8 { none, written };

  ChildProcess() = default;
  ChildProcess(const ChildProcess&) = delete;
  ChildProcess& operator=(const ChildProcess&) = delete;
  ~ChildProcess() { finish(); }

  // The first word names a program on the search path. False with the reason in `error`.
  bool start(const std::vector<std::string>& words, Input input, std::string& error);
  bool running() const { return process_ > 0; }

  bool write(std::span<const u8> bytes, std::string& error);  // waits until the program has taken all of them
  void end_input();
  i32 finish();  // waits for its end; its exit status, -1 when it has none

 private:
  i32 process_ = 0, input_ = -1;
};

}  // namespace zq::platform
