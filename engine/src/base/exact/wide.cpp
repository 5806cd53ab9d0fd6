/*
 * Carries out the 128-bit arithmetic behind the trigonometry. Results are shifted until bit 127 is
 * set again, which comparison, multiplication and division rely on. Bits that fall off the end are
 * dropped, and rounding waits for `to_extended`, which hands the significand to `pack`.
 */
#include "base/exact/wide.h"

#include <bit>

namespace zq::base::game_math {
namespace {

Wide normalised(U128 value, i32 exponent, bool negative) {
  if (value == 0) return {0, 0, 0, negative};
  const u64 high = static_cast<u64>(value >> 64);
  const int shift = high ? std::countl_zero(high) : 64 + std::countl_zero(static_cast<u64>(value));
  value <<= shift;
  return {static_cast<u64>(value >> 64), static_cast<u64>(value), exponent - shift, negative};
}

// The upper half of the 256-bit product, and the bit below it.
struct Product {
  U128 high;
  bool next_bit;
};

Product multiply_significands(const Wide& a, const Wide& b) {
  const U128 low = U128{a.low} * b.low;
  const U128 cross_1 = U128{a.high} * b.low;
  const U128 cross_2 = U128{a.low} * b.high;
  // Three numbers below 2^64, so the sum cannot overflow; its upper half is the carry into `high`.
  const U128 middle = (low >> 64) + static_cast<u64>(cross_1) + static_cast<u64>(cross_2);
  const U128 high = U128{a.high} * b.high + (cross_1 >> 64) + (cross_2 >> 64) + (middle >> 64);
  return {high, (static_cast<u64>(middle) >> 63) != 0};
}

Wide magnitude(Wide value) {
  value.negative = false;
  return value;
}

}  // namespace

Wide to_wide(bool negative, U128 value, i32 exponent) { return normalised(value, exponent + 127, negative); }

Extended to_extended(Wide value) { return pack(value.negative, value.significand(), false, value.exponent - 127, 64); }

Wide wide_add(Wide a, Wide b) {
  if (b.is_zero()) return a;
  if (a.is_zero()) return b;
  const bool b_is_larger = a.exponent != b.exponent ? a.exponent < b.exponent : a.significand() < b.significand();
  const Wide& larger = b_is_larger ? b : a;
  const Wide& smaller = b_is_larger ? a : b;
  const i32 distance = larger.exponent - smaller.exponent;
  // Shifting by 128 or more would be undefined, and nothing would be left anyway.
  const U128 shifted = distance > 127 ? 0 : smaller.significand() >> distance;
  if (larger.negative != smaller.negative) {
    const U128 difference = larger.significand() - shifted;
    return normalised(difference, difference ? larger.exponent : 0, larger.negative);
  }
  U128 sum = larger.significand() + shifted;
  // An unsigned sum that wrapped is smaller than either part. The lost bit 128 comes back as bit
  // 127 after halving.
  const bool carried = sum < shifted;
  if (carried) sum = sum >> 1 | U128{1} << 127;
  return {static_cast<u64>(sum >> 64), static_cast<u64>(sum), larger.exponent + carried, larger.negative};
}

Wide wide_multiply(Wide a, Wide b) {
  const bool negative = a.negative != b.negative;
  if (a.is_zero() || b.is_zero()) return {0, 0, 0, negative};
  auto [high, next_bit] = multiply_significands(a, b);
  const bool top = (high >> 127) != 0;
  // Two significands with the top bit set give a product whose top bit is 255 or 254. In the
  // second case the next bit moves in from below: 1 * 1 shifts and keeps exponent 0, while 1.5 *
  // 1.5 does not shift and gets exponent 1.
  if (!top) high = high << 1 | next_bit;
  return {static_cast<u64>(high >> 64), static_cast<u64>(high), a.exponent + b.exponent + top, negative};
}

Wide wide_divide(Wide a, Wide b) {
  const bool negative = a.negative != b.negative;
  if (a.is_zero()) return {0, 0, 0, negative};
  // A first reciprocal from doubles, good to about 50 bits; `b` must not be zero. The quotient is
  // twice the reciprocal of b's significand, hence the -1 in the exponent.
  const Extended estimate = to_extended(18446744073709551616.0 / static_cast<double>(b.high));
  Wide reciprocal{estimate.mantissa, 0, estimate.exponent - 1 - b.exponent, false};
  constexpr Wide two{1ull << 63, 0, 1, false};
  for (int step = 0; step < 2; ++step) {
    Wide product = wide_multiply(magnitude(b), reciprocal);
    product.negative = true;
    // Newton's step r * (2 - b * r) about doubles the good bits, so two steps reach the limit of
    // the truncating arithmetic.
    reciprocal = wide_multiply(reciprocal, magnitude(wide_add(two, product)));
  }
  Wide quotient = wide_multiply(magnitude(a), reciprocal);
  quotient.negative = negative;
  return quotient;
}

}  // namespace zq::base::game_math
