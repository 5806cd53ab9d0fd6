// Word hash: one number for a list of them, the same on every machine.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::sim {

class WordHash {
 public:
  void add(i64 word) {
    for (u32 i = 0; i < 8; ++i) value = (value ^ (static_cast<u64>(word) >> (8 * i) & 0xFF)) * 0x100000001b3;
  }
  template <std::size_t size>
  void add(const std::array<i64, size>& words) {
    for (const i64 word : words) add(word);
  }

  u64 value = 0xcbf29ce484222325;
};

}  // namespace zq::sim
