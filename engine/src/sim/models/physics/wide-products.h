// Wide products: sums of products that outgrow 64 bits.
#pragma once

#include <algorithm>
#include <limits>

#include "base/numbers.h"

namespace zq::sim {

__extension__ using i128 = __int128;

constexpr i64 saturated(i128 value) {
  constexpr i128 least = std::numeric_limits<i64>::min(), most = std::numeric_limits<i64>::max();
  return static_cast<i64>(std::clamp(value, least, most));
}

}  // namespace zq::sim
