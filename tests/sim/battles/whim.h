// Whim: the same numbers at the same tick, whatever the match does with its own.
#pragma once

#include "base/numbers.h"

namespace zq::test {

struct Whim {
  u32 state;
  u32 operator()(u32 below) {
    state = state * 1664525 + 1013904223;
    return (state >> 16) % below;
  }
};

}  // namespace zq::test
