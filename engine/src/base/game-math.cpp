#include "base/game-math.h"

#include <bit>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "base/exact/wide.h"
#include "base/turn.h"

namespace zq::base::game_math {
namespace {

constexpr i32 half_turn = 32768;

// Not quite pi / 32768, and it has to stay so.
constexpr double angle_word = 9.587379924285e-05;

// Whoever turns by these looks whether their last bits could matter, and then asks for the exact ones.
struct PlainSineCosine {
  double sine, cosine;
};
PlainSineCosine plain_sine_cosine(i16 angle) {
  static const std::unique_ptr<const PlainSineCosine[]> table = [] {
    auto values = std::make_unique<PlainSineCosine[]>(half_turn + 1);
    for (i32 k = 0; k <= half_turn; ++k)
      values[static_cast<std::size_t>(k)] = {std::sin(k * angle_word), std::cos(k * angle_word)};
    return values;
  }();
  const PlainSineCosine& word = table[static_cast<std::size_t>(std::abs(i32{angle}))];
  return {angle < 0 ? -word.sine : word.sine, word.cosine};
}

// The product rounded once to 53 bits, ties to even, as the slow way of `multiply` has it.
double product(const Extended& factor, i32 value) {
  const bool negative = factor.negative != (value < 0);
  if (factor.mantissa == 0 || value == 0) return negative ? -0.0 : 0.0;
  const U128 exact = U128{factor.mantissa} * static_cast<u32>(value < 0 ? -i64{value} : value);
  const auto high = static_cast<u64>(exact >> 64);
  const int shift = 75 - (high != 0 ? std::countl_zero(high) : 64);  // what lies below 53 bits
  const auto low = static_cast<u64>(exact) & ((u64{1} << shift) - 1), half = u64{1} << (shift - 1);
  auto kept = static_cast<u64>(exact >> shift);
  kept += low > half || (low == half && (kept & 1) != 0);
  const double scale = std::bit_cast<double>(static_cast<u64>(1023 + factor.exponent - 63 + shift) << 52);
  const double magnitude = static_cast<double>(kept) * scale;
  return negative ? -magnitude : magnitude;
}

// The hole falls to a leaf, its greater children moving up; of equal children the right one moves.
i32 sink_hole(FloatHeapPair* pairs, i32 hole, i32 count) {
  i32 right = 2 * hole + 2;
  while (right < count) {
    const i32 child = pairs[right - 1].key > pairs[right].key ? right - 1 : right;
    pairs[hole] = pairs[child];
    hole = child;
    right = 2 * hole + 2;
  }
  if (right == count) {
    pairs[hole] = pairs[right - 1];
    hole = right - 1;
  }
  return hole;
}

}  // namespace

void seed_random(u32& state, u32 seed) { state = (seed & ~1u) ^ 0x66E29573; }

u32 random_bounded(u32& state, u32 bound) {
  if (static_cast<i32>(bound) < 2) return 0;
  constexpr u32 modulus = 0x7FFFFFFF;
  u32 next = 16807 * state - state / 127773 * modulus;
  if (static_cast<i32>(next) <= 0) next += modulus;
  state = next;
  return next % bound;
}

i32 direction(i32 a, i32 b) {
  // Straight ways and level ground are what is asked for most.
  if (a == 0) return b < 0 ? half_turn : 0;
  if (b == 0) return a < 0 ? -half_turn / 2 : half_turn / 2;
  const double y = a, x = b;
  constexpr double words_per_radian = 10430.37835047;
  const double estimate = approximate_arctangent(y, x) * words_per_radian;
  const auto towards_zero = static_cast<i32>(estimate);
  const i32 below = towards_zero - (towards_zero > estimate);
  const double part = estimate - below;
  if (std::fabs(part - 0.5) > 0x1p-28) return part > 0.5 ? below + 1 : below;

  // Too near the middle to trust an estimate.
  const double exact = to_double(multiply(arctangent(y, x), to_extended(words_per_radian), 53));
  const double floor = std::floor(exact);
  const double rest = exact - floor;
  const bool odd = (static_cast<i32>(floor) & 1) != 0;
  return static_cast<i32>(rest > 0.5 || (rest == 0.5 && odd) ? floor + 1 : floor);
}

std::optional<Extended> arccosine(double x) {
  if (!(std::fabs(x) <= 1)) return std::nullopt;
  if (x == 1) return Extended{};
  if (x == -1) return arctangent(0.0, -1.0);
  return arctangent(square_root((x + 1) * (1 - x)), x);
}

double square_root(double value) { return std::sqrt(value); }

std::pair<double, double> rotate_pair(i32 a, i32 b, i16 angle) {
  const auto [s, c] = sine_cosine(angle * angle_word);
  return {product(c, a) - product(s, b), product(c, b) + product(s, a)};
}

Turn turn_by(i16 angle) {
  const auto [sine, cosine] = plain_sine_cosine(angle);
  return {sine, cosine, angle};
}

std::pair<i32, i32> rotate_pair_whole(i32 a, i32 b, i16 angle) {
  // The sum has no room for a fraction, so adding rounds; far below 2^51 taking it away again is exact.
  constexpr double no_fraction = 0x1.8p52;
  const auto rounded = [](double value) { return (value + no_fraction) - no_fraction; };
  // Plain arithmetic is less than 2^-19 off, which matters only near the middle between two whole numbers.
  const auto certain = [](double value, double whole) { return std::fabs(value - whole) < 0.5 - 0x1p-16; };
  const auto [s, c] = plain_sine_cosine(angle);
  const double x = c * a - s * b, y = c * b + s * a, whole_x = rounded(x), whole_y = rounded(y);
  if (certain(x, whole_x) && certain(y, whole_y)) return {trunc_i32(whole_x), trunc_i32(whole_y)};
  const auto [exact_x, exact_y] = rotate_pair(a, b, angle);
  return {trunc_i32(rounded(exact_x)), trunc_i32(rounded(exact_y))};
}

double planar_length(i32 a, i32 b) { return hypotenuse(a, b); }

u32 distance(i32 a, i32 b) {
  // The plain root is far less than 2^-16 off, which matters only near a whole number.
  const double x = a, y = b, length = std::sqrt(x * x + y * y);
  const auto whole = static_cast<u32>(length);
  const double rest = length - whole;
  return rest > 0x1p-16 && rest < 1 - 0x1p-16 ? whole : static_cast<u32>(planar_length(a, b));
}

i32 truncated_length(i32 a, i32 b, i32 c) {
  const double x = a, y = b, z = c;
  const double squares = z * z + y * y;
  return trunc_i32(std::sqrt(squares + x * x));
}

i32 squared_magnitude_high(i32 a, i32 b, i32 c) {
  const auto high = [](i64 value) { return static_cast<u32>(value * value >> 32); };
  return static_cast<i32>(high(a) + high(b) + high(c));
}

void scale_vector_fixed(i32 out[3], const i32 in[3], i32 factor) {
  for (int i = 0; i < 3; ++i) out[i] = static_cast<i32>(i64{in[i]} * factor >> 16);
}

i32 float_heap_sift_up(FloatHeapPair* pairs, i32 hole, i32 top, u32 value, f32 key) {
  while (hole > top) {
    const i32 parent = (hole - 1) / 2;
    if (!(key > pairs[parent].key)) break;
    pairs[hole] = pairs[parent];
    hole = parent;
  }
  pairs[hole] = {value, key};
  return hole;
}

i32 float_heap_replace(FloatHeapPair* pairs, i32 hole, i32 count, u32 value, f32 key) {
  return float_heap_sift_up(pairs, sink_hole(pairs, hole, count), hole, value, key);
}

// Not called by the engine.
i32 float_heap_extract(FloatHeapPair* pairs, i32 count, FloatHeapPair& out, u32 value, f32 key) {
  out = pairs[0];
  return float_heap_replace(pairs, 0, count, value, key);
}

void float_heap_make(FloatHeapPair* pairs, i32 count) {
  for (i32 i = count / 2; i > 0; --i) {
    const FloatHeapPair held = pairs[i - 1];
    float_heap_replace(pairs, i - 1, count, held.value, held.key);
  }
}

void float_heap_pop(FloatHeapPair* pairs, i32 count) {
  if (count < 2) return;
  const FloatHeapPair last = pairs[count - 1];
  pairs[count - 1] = pairs[0];
  float_heap_replace(pairs, 0, count - 1, last.value, last.key);
}

}  // namespace zq::base::game_math
