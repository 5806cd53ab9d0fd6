// Wide: 128-bit significands that carry the steps between exact input and rounded result.
#pragma once

#include "base/exact/extended.h"

namespace zq::base::game_math {

__extension__ using U128 = unsigned __int128;

// Value: (high:low) / 2^127 * 2^exponent, the top bit set unless all is zero. Its operations truncate.
struct Wide {
  u64 high = 0;
  u64 low = 0;
  i32 exponent = 0;
  bool negative = false;

  bool is_zero() const { return (high | low) == 0; }
  U128 significand() const { return U128{high} << 64 | low; }
};

// Rounds value * 2^exponent; `sticky` says that the exact number is a little larger in magnitude.
Extended pack(bool negative, U128 value, bool sticky, i32 exponent, Precision precision);

Wide to_wide(bool negative, U128 value, i32 exponent);  // value * 2^exponent, exactly
inline Wide to_wide(Extended value) { return {value.mantissa, 0, value.exponent, value.negative}; }
Extended to_extended(Wide value);  // 64 significant bits

Wide wide_add(Wide a, Wide b);
Wide wide_multiply(Wide a, Wide b);
Wide wide_divide(Wide a, Wide b);

}  // namespace zq::base::game_math
