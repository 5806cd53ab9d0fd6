// Turn: an angle made ready for turning many points.
#pragma once

#include <algorithm>
#include <cmath>

#include "base/game-math.h"

namespace zq::base::game_math {

struct Turn {
  double sine = 0, cosine = 1;
  i16 angle = 0;

  // The same results as `rotate_pair_whole`, which is asked where plain arithmetic can't be sure of its rounding.
  void rotate(i32& a, i32& b) const {
    constexpr double no_fraction = 0x1.8p52, room = 0.5 - 0x1p-16, most = 0x7FFFFFFF;
    const double x = cosine * a - sine * b, y = cosine * b + sine * a;
    const double whole_x = (x + no_fraction) - no_fraction, whole_y = (y + no_fraction) - no_fraction;
    const bool certain = std::max(std::fabs(x - whole_x), std::fabs(y - whole_y)) < room &&
                         std::max(std::fabs(whole_x), std::fabs(whole_y)) < most;
    if (certain) {
      a = static_cast<i32>(whole_x);
      b = static_cast<i32>(whole_y);
    } else {
      const auto [exact_a, exact_b] = rotate_pair_whole(a, b, angle);
      a = exact_a;
      b = exact_b;
    }
  }
};

Turn turn_by(i16 angle);

}  // namespace zq::base::game_math
