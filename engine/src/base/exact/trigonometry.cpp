/*
 * Finds angles, lengths, sines and cosines in software arithmetic, or in plain double steps of
 * fixed order. The arctangent reduces its ratio to at most 1, takes the nearest table step and
 * adds a short series for the rest. Sine and cosine first subtract whole quarter turns in fixed
 * point, then combine a table step with short series by the angle-sum formulas. These paths carry
 * `Wide` values and round to 64 bits at the end. `hypotenuse` tries doubles first and falls back
 * on `Extended` wherever it cannot show that both agree.
 */
#include "base/exact/trigonometry.h"

#include <array>
#include <bit>
#include <cmath>

#include "base/exact/trigonometry-tables.h"
#include "base/exact/wide.h"

namespace zq::base::game_math {
namespace {

constexpr Wide half_pi{0xC90FDAA22168C234, 0xC4C6628B80DC1CD1, 0, false};
constexpr Wide pi{0xC90FDAA22168C234, 0xC4C6628B80DC1CD1, 1, false};

Wide negated(Wide value) {
  value.negative = !value.negative;
  return value;
}

// t - t^3/3 + ... - t^15/15, for |t| up to 1/512.
Wide small_arctangent(Wide t) {
  const Wide square = wide_multiply(t, t);
  // Works from the innermost term, 1/15, outwards. The first term left out is at most 2^-144 / 17
  // of the result, below what 128 bits can hold.
  Wide sum = odd_reciprocals[7];
  for (int k = 6; k >= 0; --k) sum = wide_add(odd_reciprocals[k], negated(wide_multiply(square, sum)));
  return wide_multiply(t, sum);
}

// The arctangent of smaller / larger, both positive.
Wide arctangent_of_ratio(double smaller, double larger) {
  const Extended num = to_extended(smaller);
  const Extended den = to_extended(larger);
  // The nearest step, 0 to 256. An inexact quotient could at worst pick the neighbour, and the
  // rest computed below makes up for that.
  const i32 step = trunc_i32(smaller / larger * 256.0 + 0.5, 0);
  if (step == 0) return small_arctangent(wide_divide(to_wide(num), to_wide(den)));

  // Both in units of the smaller one's lowest bit; the ratio is at least 1/512, so nothing is lost.
  const U128 n = num.mantissa;
  // `larger` is not the smaller number, so the shift is not negative; with the ratio at least
  // about 1/512 it stays near 9, and the products below fit in 128 bits.
  const U128 d = U128{den.mantissa} << (den.exponent - num.exponent);
  const U128 f = static_cast<u32>(step);
  const bool below = n * 256 < f * d;
  const U128 distance = below ? f * d - n * 256 : n * 256 - f * d;
  // Uses atan(n/d) - atan(f/256) = atan((256n - fd) / (256d + fn)). For 1 and 3, f is 85, and up
  // to a common factor the rest is (256 - 255) / (768 + 85) = 1/853.
  const Wide rest = wide_divide(to_wide(below, distance, 0), to_wide(false, d * 256 + f * n, 0));
  return wide_add(arctangent_steps[step], small_arctangent(rest));
}

// A double just computed is what the two-step rounding (64 bits, then 53) would give, too, unless the exact
// result lies near the middle between two doubles. `error` is how far the exact result is from `result`,
// times `scale`.
bool rounds_the_same(double result, double error, double scale) {
  const u64 bits = std::bit_cast<u64>(result);
  if ((bits & 0xFFFFFFFFFFFFF) == 0) return error == 0;  // below a power of two the doubles are closer
  // Half the spacing of doubles around `result`: for 1.5 the exponent field 1023 becomes 970,
  // which is 2^-53. The sign bit would spoil the field, so `result` must be positive, and not so
  // small that the field drops to 53 or less. The factor 0.99 leaves room for the first rounding
  // to 64 bits and for the error in `error`.
  const double half_unit = std::bit_cast<double>(((bits >> 52) - 53) << 52);
  return std::fabs(error) < half_unit * scale * 0.99;
}

// What a * b lost when it was rounded to `product`; exact while nothing under- or overflows.
double product_error(double a, double b, double product) {
  const auto upper = [](double value) {
    // 2^27 + 1 splits a double into two halves short enough that their products are exact.
    // Regrouping these sums would cancel the effect.
    const double scaled = value * 134217729.0;
    return scaled - (scaled - value);
  };
  const double a1 = upper(a), a2 = a - a1;
  const double b1 = upper(b), b2 = b - b1;
  return ((a1 * b1 - product) + a1 * b2 + a2 * b1) + a2 * b2;
}

double hypotenuse_by_rule(double larger, double smaller) {
  const auto as_double = [](Extended value) { return to_extended(to_double(value)); };
  const Extended a = to_extended(larger);
  // The ratio, the sum and the root are each rounded to 64 bits and then to 53, but the square
  // inside the sum stays at 64. The tests in `hypotenuse` compare with just this sequence.
  const Extended ratio = as_double(divide(to_extended(smaller), a, 64));
  const Extended sum = as_double(add(to_extended(1.0), multiply(ratio, ratio, 64), 64));
  const Extended root = as_double(square_root(sum, 64));
  return to_double(multiply(a, root, 64));
}

// The sine and cosine of an angle from 0 to a little above pi/4.
struct WideSineCosine {
  Wide sine;
  Wide cosine;
};

WideSineCosine small_sine_cosine(Wide angle) {
  const Wide square = wide_multiply(angle, angle);
  // Alternating series in the square, innermost term first. Ending at 15 it gives sine divided by
  // angle, hence the multiplication below; ending at 14 it gives the cosine. It is meant for
  // angles up to about 1/128.
  const auto series = [&](int last) {
    Wide sum = factorial_reciprocals[last];
    for (int n = last - 2; n >= 0; n -= 2) {
      sum = wide_add(factorial_reciprocals[n], negated(wide_multiply(square, sum)));
    }
    return sum;
  };
  return {wide_multiply(series(15), angle), series(14)};
}

WideSineCosine first_octant(Wide angle) {
  if (angle.is_zero() || angle.exponent < -7) return small_sine_cosine(angle);
  // The shift gives the angle in units of 1/128, and adding 1 before halving rounds to the nearest
  // 1/64. For 0.5 it gives 64, then 65 / 2 = 32.
  const u64 step = ((angle.high >> (56 - angle.exponent)) + 1) / 2;
  // The remainder may be negative; `s` then carries its sign into the angle-sum formulas.
  const auto [s, c] = small_sine_cosine(wide_add(angle, to_wide(true, step, -6)));
  return {wide_add(wide_multiply(sine_steps[step], c), wide_multiply(cosine_steps[step], s)),
          wide_add(wide_multiply(cosine_steps[step], c), negated(wide_multiply(sine_steps[step], s)))};
}

// What remains of an angle after whole quarter turns.
struct Reduced {
  Wide angle;     // positive
  bool negative;  // the remainder's sign
  u32 quarter;    // 0 to 3
};

// Fixed point with 224 fraction bits, in 32-bit words, lowest first.
using Fixed = std::array<u32, 8>;

Fixed quarter_turns(u32 count) {
  // A quarter turn, pi/2, with its whole part in the last word. The counts from `reduce` stay
  // below 2^31, so the product fits in eight words.
  constexpr u32 digits[8] = {0x04177D4C, 0x14CF98E8, 0x52049C11, 0x01B839A2, 0x898CC517, 0x42D18469, 0x921FB544, 1};
  Fixed result;
  u64 carry = 0;
  for (int i = 0; i < 8; ++i) {
    carry += u64{digits[i]} * count;
    result[i] = static_cast<u32>(carry);
    carry >>= 32;
  }
  return result;
}

Fixed to_fixed(const Extended& value) {
  // `reduce` passes only magnitudes above pi/4 and below 2^31, so the position runs from 160 to
  // 191 and no bit is lost. For 1.0 it is 161: word 5, shifted by 1, which puts the leading bit at
  // 224.
  const int position = 224 + value.exponent - 63;  // of the mantissa's lowest bit
  const U128 shifted = U128{value.mantissa} << position % 32;
  Fixed result{};
  for (int i = 0; i < 3 && position / 32 + i < 8; ++i) {
    result[position / 32 + i] = static_cast<u32>(shifted >> 32 * i);
  }
  return result;
}

// Returns whether a is below b; `difference` is then b - a, else a - b.
bool distance_between(const Fixed& a, const Fixed& b, Fixed& difference) {
  bool below = false;
  for (int i = 7; i >= 0; --i) {
    if (a[i] == b[i]) continue;
    below = a[i] < b[i];
    break;
  }
  const Fixed& larger = below ? b : a;
  const Fixed& smaller = below ? a : b;
  i64 borrow = 0;
  for (int i = 0; i < 8; ++i) {
    // The signed shift below turns a negative difference into -1, the borrow for the next word.
    borrow += i64{larger[i]} - smaller[i];
    difference[i] = static_cast<u32>(borrow);
    borrow >>= 32;
  }
  return below;
}

Wide from_fixed(const Fixed& value) {
  int top = 7;
  while (top >= 0 && value[top] == 0) --top;
  if (top < 0) return {};
  const auto word = [&](int i) { return i >= 0 ? value[i] : 0u; };
  const int zeros = std::countl_zero(value[top]);
  U128 significand = 0;
  for (int i = 0; i < 4; ++i) significand = significand << 32 | word(top - i);
  // Fills the gap from the fifth word. With no leading zeros it must be skipped, as shifting a
  // 32-bit word by 32 is undefined.
  if (zeros) significand = significand << zeros | word(top - 4) >> (32 - zeros);
  return {static_cast<u64>(significand >> 64), static_cast<u64>(significand), 32 * top + 31 - zeros - 224, false};
}

Reduced reduce(double angle) {
  const Extended magnitude = to_extended(std::fabs(angle));
  const bool negative = std::signbit(angle);
  if (std::fabs(angle) <= 0.78539816339744830962) return {to_wide(magnitude), negative, 0};
  const double quarters = angle * 0.63661977236758134308;
  // Rounds to the nearest quarter turn. A count that is off by one near a boundary does no harm:
  // the remainder then lies slightly beyond pi/4, which `first_octant` accepts.
  const i64 count = static_cast<i64>(quarters + (quarters >= 0 ? 0.5 : -0.5));
  Fixed rest;
  const bool below =
      distance_between(to_fixed(magnitude), quarter_turns(static_cast<u32>(count < 0 ? -count : count)), rest);
  // The remainder was taken from the magnitude, so a negative angle flips its sign. For -2 the
  // count is -1, the quarter -1 & 3 = 3 and the remainder -0.429; the sine is then -cos(0.429),
  // about -0.909.
  return {from_fixed(rest), negative != below, static_cast<u32>(count & 3)};
}

WideSineCosine wide_sine_cosine(double angle) {
  // Written as a negation so that a NaN also ends here.
  if (angle == 0 || !(std::fabs(angle) < 2147483648.0)) {
    return {{0, 0, 0, std::signbit(angle)}, {1ull << 63, 0, 0, false}};
  }
  const Reduced reduced = reduce(angle);
  auto [s, c] = first_octant(reduced.angle);
  // `first_octant` saw a positive angle. Sine is odd and cosine even, so the sign belongs to the
  // sine alone, and must be set before the quarter swaps the two.
  s.negative = reduced.negative;
  switch (reduced.quarter) {
    case 0:
      return {s, c};
    case 1:
      return {c, negated(s)};
    case 2:
      return {negated(s), negated(c)};
    default:
      return {negated(c), s};
  }
}

}  // namespace

Extended arctangent(double y, double x) {
  const bool negative = std::signbit(y);
  Wide result;
  if (y == 0) {
    // Goes by the sign bit, so x = -0 also gives pi.
    if (std::signbit(x)) result = pi;
  } else if (x == 0) {
    result = half_pi;
  } else {
    const double rise = std::fabs(y), run = std::fabs(x);
    // Swapping keeps the ratio at most 1, where the table ends; the angle is then subtracted from
    // a right angle.
    const bool steep = rise > run;
    result = steep ? arctangent_of_ratio(run, rise) : arctangent_of_ratio(rise, run);
    if (steep) result = wide_add(half_pi, negated(result));
    if (std::signbit(x)) result = wide_add(pi, negated(result));
  }
  result.negative = negative;
  return to_extended(result);
}

double approximate_arctangent(double y, double x) {
  if (y == 0 || x == 0) return to_double(arctangent(y, x));
  const double rise = std::fabs(y), run = std::fabs(x);
  const double ratio = run < rise ? run / rise : rise / run;
  const i64 step = trunc_i64(ratio * 64.0 + 0.5, 0);
  const double nearest = static_cast<double>(step) * 0.015625;
  // The same subtraction of arctangents as in `arctangent_of_ratio`, in plain doubles. Regrouping
  // this or the polynomial may change the last bits of the result.
  const double t = (ratio - nearest) / (nearest * ratio + 1.0);
  const double u = t * t;
  double p = u / 9.0 + -1.0 / 7.0;
  p = p * u + 0.2;
  p = p * u + -1.0 / 3.0;
  p = p * u + 1.0;
  p = p * t;
  double angle = p + arctangent_estimate_steps[step];
  if (rise > run) angle = 1.57079632679489661923 - angle;
  if (std::signbit(x)) angle = 3.14159265358979323846 - angle;
  return std::signbit(y) ? -angle : angle;
}

double hypotenuse(double a, double b) {
  a = std::fabs(a);
  b = std::fabs(b);
  const double larger = a > b ? a : b;
  const double smaller = a > b ? b : a;
  if (larger == 0) return 0;
  if (smaller == 0) return larger;
  // Within these bounds the splitting in `product_error` neither overflows nor loses bits to
  // underflow.
  if (!(larger < 0x1p400 && smaller > 0x1p-400)) return hypotenuse_by_rule(larger, smaller);

  // The processor's own steps, as long as each is proven to round as the rule does.
  const double ratio = smaller / larger;
  double product = ratio * larger;
  // Equals `larger` times what the ratio lost, which is why `larger` is passed as the scale. For 3
  // and 4 the ratio is 0.75, all errors are 0 and the length is 5.
  double error = (smaller - product) - product_error(ratio, larger, product);
  if (!rounds_the_same(ratio, error, larger)) return hypotenuse_by_rule(larger, smaller);

  const double square = ratio * ratio;
  const double sum = 1.0 + square;
  error = (square - (sum - 1.0)) + product_error(ratio, ratio, square);
  // The sum lies from 1 to 2, so half a unit is 2^-53.
  if (!(std::fabs(error) < 0x1p-53 * 0.99)) return hypotenuse_by_rule(larger, smaller);

  const double root = std::sqrt(sum);
  product = root * root;
  error = (sum - product) - product_error(root, root, product);
  // The error of the square is about 2 * root times the error of the root, which turns the half
  // unit 2^-53 into 2^-52 * root.
  if (!(std::fabs(error) < 0x1p-52 * 0.99 * root)) return hypotenuse_by_rule(larger, smaller);

  const double length = larger * root;
  if (!rounds_the_same(length, product_error(larger, root, length), 1.0)) return hypotenuse_by_rule(larger, smaller);
  return length;
}

SineCosine sine_cosine(double angle) {
  const auto [s, c] = wide_sine_cosine(angle);
  return {to_extended(s), to_extended(c)};
}

// Does the work for both functions and drops one; `sine_cosine` gives the pair for the same cost.
Extended sine(double angle) { return to_extended(wide_sine_cosine(angle).sine); }

Extended cosine(double angle) { return to_extended(wide_sine_cosine(angle).cosine); }

}  // namespace zq::base::game_math
