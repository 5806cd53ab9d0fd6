// Text bytes: a text as the readers of files take it.
#pragma once

#include <span>
#include <string_view>

#include "base/numbers.h"

namespace zq::test {

inline std::span<const u8> bytes_of(std::string_view text) {
  return {reinterpret_cast<const u8*>(text.data()), text.size()};
}

}  // namespace zq::test
