// Turn: an angle made ready for turning many points.
#pragma once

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
    const double off_x = x - whole_x, off_y = y - whole_y;
    const bool certain = off_x < room && off_x > -room && off_y < room && off_y > -room && whole_x < most &&
                         whole_x > -most && whole_y < most && whole_y > -most;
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
