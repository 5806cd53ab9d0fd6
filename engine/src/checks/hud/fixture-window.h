// A window that may take any size for a while: its limits and its border are lifted, and put back afterwards.
#pragma once

#include <string>

#include "base/numbers.h"

struct SDL_Window;

namespace zq::app {

class NativeFixtureWindow {
 public:
  // Throws, with `check` before the reason, for a window that is full-screen, minimized or maximized.
  NativeFixtureWindow(SDL_Window* window, std::string check);
  ~NativeFixtureWindow();  // restores, and tells on the error stream when it can't
  NativeFixtureWindow(const NativeFixtureWindow&) = delete;
  NativeFixtureWindow& operator=(const NativeFixtureWindow&) = delete;

  void restore();  // throws unless the window is as it was

 private:
  struct Pair {
    int x = 0, y = 0;
    bool operator==(const Pair&) const = default;
  };
  struct State {
    u64 flags = 0;  // those that tell its shape
    Pair position, size, pixels, minimum, maximum;
    f32 least_aspect = 0, greatest_aspect = 0;
    bool operator==(const State&) const = default;
  };

  void require(bool ok, const char* step) const;
  State read() const;
  void lift() const;

  SDL_Window* window_;
  std::string check_;
  State saved_;
  bool armed_ = false;
};

}  // namespace zq::app
