/*
 * Does floating-point arithmetic on integers, so that rounding follows from this code and not from
 * the processor. An operation forms its result as a 128-bit integer with a power-of-two exponent,
 * notes in `sticky` whether anything nonzero was cut off below it, and lets `pack` normalise and
 * round once. Zero has no leading bit to align, so it is settled apart.
 */
#include "base/exact/extended.h"

#include <bit>
#include <cmath>

#include "base/exact/wide.h"

namespace zq::base::game_math {
namespace {

int bit_length(U128 value) {
  const u64 high = static_cast<u64>(value >> 64);
  return high ? 128 - std::countl_zero(high) : 64 - std::countl_zero(static_cast<u64>(value));
}

// Holds for nonzero values only: with the leading bit at 63 the exponent decides first, but a
// zero, stored with exponent 0, would rank above 0.5.
bool smaller_magnitude(const Extended& a, const Extended& b) {
  return a.exponent != b.exponent ? a.exponent < b.exponent : a.mantissa < b.mantissa;
}

// The whole part of the root of a number between 2^126 and 2^128.
u64 whole_root(U128 value) {
  const double estimate = std::sqrt(static_cast<double>(value));
  // The literal rounds to 2^64, and converting a double that large to u64 would be undefined. The
  // estimate has some 53 good bits; a Newton step and the two loops make the root exact, so the
  // processor's root cannot show in the result.
  U128 root = estimate < 18446744073709551615.0 ? static_cast<u64>(estimate) : UINT64_MAX;
  root = (root + value / root) / 2;
  // The step can give 2^64 for values just below 2^128, and the square of that would overflow.
  if (root > UINT64_MAX) root = UINT64_MAX;
  while (root * root > value) --root;
  while (value - root * root > 2 * root) ++root;
  return static_cast<u64>(root);
}

}  // namespace

// Keeps the top `precision` bits and rounds on the rest. At precision 2, the value 11 (binary
// 1011) keeps 10 and drops 11, which is above the half, 10, so it becomes 3 * 2^2 = 12.
Extended pack(bool negative, U128 value, bool sticky, i32 exponent, Precision precision) {
  if (value == 0) return {0, 0, negative};
  const int bits = bit_length(value);
  const int drop = bits - precision;
  // Nothing is dropped here and `sticky` goes unread, so whoever sets it must supply more bits
  // than `precision`. The 65 bits from `square_root` just suffice for 64.
  if (drop <= 0) return {static_cast<u64>(value) << (64 - bits), exponent + bits - 1, negative};
  U128 kept = value >> drop;
  const U128 dropped = value & ((U128{1} << drop) - 1);
  const U128 half = U128{1} << (drop - 1);
  if (dropped > half || (dropped == half && (sticky || (kept & 1)))) ++kept;
  // Rounding up can add a bit: at precision 2, 15 keeps 11, which becomes 100. Halving that is
  // exact, and the raised exponent makes the result 16.
  const bool carried = (kept >> precision) != 0;
  if (carried) kept >>= 1;
  return {static_cast<u64>(kept) << (64 - precision), exponent + bits - 1 + carried, negative};
}

Extended to_extended(double value) {
  const u64 bits = std::bit_cast<u64>(value);
  const bool negative = bits >> 63;
  const i32 exponent = static_cast<i32>(bits >> 52 & 0x7FF);
  const u64 fraction = bits & 0xFFFFFFFFFFFFF;
  // The implied leading bit goes to bit 63. An exponent field of 0 means a zero or a subnormal,
  // which lack that bit and are left to `pack`.
  if (exponent != 0) return {1ull << 63 | fraction << 11, exponent - 1023, negative};
  return pack(negative, fraction, false, -1074, 64);
}

Extended to_extended(i32 value) {
  // Negated as unsigned, since the lowest i32 has no positive counterpart.
  const u32 magnitude = value < 0 ? 0u - static_cast<u32>(value) : static_cast<u32>(value);
  return pack(value < 0, magnitude, false, 0, 64);
}

double to_double(Extended value) {
  const u64 sign = static_cast<u64>(value.negative) << 63;
  constexpr i32 lowest_normal = -1022;
  // Subnormal results have fewer bits the smaller they are.
  const i32 precision = value.exponent >= lowest_normal ? 53 : 53 - (lowest_normal - value.exponent);
  if (value.mantissa == 0 || precision < 0) return std::bit_cast<double>(sign);
  // The value is at least half the smallest subnormal and below the whole of it. Exactly half is a
  // tie and goes to the even neighbour, zero.
  if (precision == 0) return std::bit_cast<double>(sign | (value.mantissa > 1ull << 63));

  // Rounds straight to the final width, as a first rounding to 53 bits could turn a near tie into
  // a tie. Rounding can raise the exponent, so the range tests come after it.
  const Extended rounded = round_to(value, static_cast<Precision>(precision));
  if (rounded.exponent >= 1024) return std::bit_cast<double>(sign | 0x7FFull << 52);
  if (rounded.exponent < lowest_normal) {
    return std::bit_cast<double>(sign | rounded.mantissa >> (11 + lowest_normal - rounded.exponent));
  }
  const u64 fraction = rounded.mantissa >> 11 & 0xFFFFFFFFFFFFF;
  return std::bit_cast<double>(sign | static_cast<u64>(rounded.exponent + 1023) << 52 | fraction);
}

Extended round_to(Extended value, Precision precision) {
  if (value.mantissa == 0) return value;
  return pack(value.negative, value.mantissa, false, value.exponent - 63, precision);
}

Extended negate(Extended value) {
  value.negative = !value.negative;
  return value;
}

i32 compare(Extended a, Extended b) {
  if (a.mantissa == 0 && b.mantissa == 0) return 0;
  if (a.mantissa == 0) return b.negative ? 1 : -1;
  if (b.mantissa == 0) return a.negative ? -1 : 1;
  if (a.negative != b.negative) return a.negative ? -1 : 1;
  if (smaller_magnitude(a, b)) return a.negative ? 1 : -1;
  if (smaller_magnitude(b, a)) return a.negative ? -1 : 1;
  return 0;
}

Extended add(Extended a, Extended b, Precision precision) {
  if (a.mantissa == 0 && b.mantissa == 0) return {0, 0, a.negative && b.negative};
  if (a.mantissa == 0) return round_to(b, precision);
  if (b.mantissa == 0) return round_to(a, precision);

  const bool first_is_larger = !smaller_magnitude(a, b);
  const Extended& larger = first_is_larger ? a : b;
  const Extended& smaller = first_is_larger ? b : a;
  const i64 distance = i64{larger.exponent} - smaller.exponent;

  // One bit is free at the top for a carry.
  const U128 window = U128{larger.mantissa} << 63;
  const U128 whole = U128{smaller.mantissa} << 63;
  const U128 shifted = distance < 128 ? whole >> distance : 0;
  // Shifting back shows whether set bits fell out.
  const bool sticky = distance >= 128 || shifted << distance != whole;
  if (larger.negative == smaller.negative) {
    return pack(larger.negative, window + shifted, sticky, larger.exponent - 126, precision);
  }
  // What was shifted out is taken away too: one unit less, and a little more again.
  const U128 difference = window - shifted - sticky;
  // Exact cancellation gives +0, whatever the signs were.
  if (difference == 0) return {};
  return pack(larger.negative, difference, sticky, larger.exponent - 126, precision);
}

// Not called by the engine.
Extended subtract(Extended a, Extended b, Precision precision) { return add(a, negate(b), precision); }

Extended multiply(Extended a, Extended b, Precision precision) {
  const bool negative = a.negative != b.negative;
  // The full product fits in 128 bits. Each mantissa is scaled by 2^63, hence the 126.
  return pack(negative, U128{a.mantissa} * b.mantissa, false, a.exponent + b.exponent - 126, precision);
}

Extended divide(Extended a, Extended b, Precision precision) {
  const bool negative = a.negative != b.negative;
  if (a.mantissa == 0 || b.mantissa == 0) return {0, 0, negative};
  // Two steps of a long division give 96 bits, enough to round any precision.
  const U128 first = U128{a.mantissa} << 64;
  // The remainder is below 2^64, so the shift cannot overflow. For 1 / 1, `first` is 2^127 and the
  // quotient 2^64 << 32 = 2^96, which the exponent -96 brings back to 1.
  const U128 second = first % b.mantissa << 32;
  const U128 quotient = (first / b.mantissa << 32) + second / b.mantissa;
  return pack(negative, quotient, second % b.mantissa != 0, a.exponent - b.exponent - 96, precision);
}

Extended square_root(Extended value, Precision precision) {
  if (value.mantissa == 0) return value;
  const i32 lowest = value.exponent - 63;
  const i32 shift = lowest & 1 ? 63 : 64;  // leaves an even exponent
  // From 2^126 to below 2^128, so the root has exactly 64 bits. For 4, `lowest` is -61 and the
  // shift 63: the root 2^63 is doubled to 2^64, and the exponent -63 gives 2.
  const U128 radicand = U128{value.mantissa} << shift;
  const u64 root = whole_root(radicand);
  const U128 rest = radicand - U128{root} * root;
  // A rest above the root means that the next bit is set; the root is never exactly half-way.
  return pack(false, (U128{root} << 1) + (rest > root), rest != 0, (lowest - shift) / 2 - 1, precision);
}

}  // namespace zq::base::game_math
