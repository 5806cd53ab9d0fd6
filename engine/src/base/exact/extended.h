// Extended: a software floating point that gives the same bits on every machine.
#pragma once

#include "base/numbers.h"

namespace zq::base::game_math {

// No infinities, no NaNs, no subnormals; a zero keeps its sign.
struct Extended {
  u64 mantissa = 0;  // 0 for zero, else bit 63 is set; the value is mantissa / 2^63 * 2^exponent
  i32 exponent = 0;
  bool negative = false;

  bool operator==(const Extended&) const = default;  // the same bits; see `compare` for the same value
};

// Significant bits that a result is rounded to, 1 to 64. The game uses 53 and 64.
using Precision = u8;

Extended to_extended(double value);  // exact; what is not finite has no meaning here
Extended to_extended(i32 value);
double to_double(Extended value);  // to nearest, ties to even; too large becomes an infinity

Extended round_to(Extended value, Precision precision);
Extended negate(Extended value);
i32 compare(Extended a, Extended b);  // -1, 0 or 1; +0 and -0 are equal

// Each rounds its exact result once, to nearest with ties to even.
Extended add(Extended a, Extended b, Precision precision);
Extended subtract(Extended a, Extended b, Precision precision);
Extended multiply(Extended a, Extended b, Precision precision);
Extended divide(Extended a, Extended b, Precision precision);  // by zero: a zero
Extended square_root(Extended value, Precision precision);     // the sign is ignored

}  // namespace zq::base::game_math
