/*
 * Checks integer-angle rotation, directions, lengths, random draws, a float heap and a software
 * extended-precision type, mostly bit for bit. Some tests hold fixed cases with known answers;
 * others make long seeded runs and compare them with a digest, with the processor's own double
 * arithmetic or with another function. In the seeded runs the order of draws is part of the test,
 * so an added or moved draw changes what is compared. Integer angles count 65536 to a full turn.
 */
#include "base/game-math.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <random>
#include <vector>

#include "base/exact/wide.h"

namespace zq::base::game_math {
namespace {

// FNV-1a over the bits of results.
class Digest {
 public:
  // Takes the bytes from the lowest up by shifting, so the digest does not depend on the byte
  // order of the machine.
  void add(u64 value) {
    for (int i = 0; i < 8; ++i) state_ = (state_ ^ (value >> 8 * i & 255)) * 1099511628211u;
  }
  void add(double value) { add(std::bit_cast<u64>(value)); }
  void add(const Extended& value) {
    add(value.mantissa);
    add(static_cast<u64>(i64{value.exponent}));
    add(u64{value.negative});
  }
  u64 value() const { return state_; }

 private:
  u64 state_ = 1469598103934665603u;
};

u64 bits(double value) { return std::bit_cast<u64>(value); }

}  // namespace

// The digest was taken when every sine, arctangent and length in it agreed with 400-bit arithmetic. It has to
// come out the same from every compiler and at every level of optimisation.
TEST(GameMath, GivesTheSameBitsEverywhere) {
  std::mt19937_64 random{7};
  // Shifting a signed 32-bit draw right by 0 to 30 bits gives numbers of very different sizes and
  // of both signs. Two statements fix which draw is the value and which the shift.
  const auto number = [&] {
    const i32 value = static_cast<i32>(random());
    return value >> random() % 31;
  };
  Digest digest;
  for (int i = 0; i < 50000; ++i) {
    // Declarators run from left to right. As arguments of one call the three draws could come in
    // any order, and the digest would differ between compilers.
    const i32 a = number(), b = number(), c = number();
    const auto [x, y] = rotate_pair(a, b, static_cast<i16>(c));
    digest.add(x);
    digest.add(y);
    digest.add(static_cast<u64>(direction(a, b)));
    digest.add(hypotenuse(a, b));
    digest.add(approximate_arctangent(a, b));
    digest.add(static_cast<u64>(truncated_length(a, b, c)));
    digest.add(arctangent(a, b));
    digest.add(sine(a * 0.001));
    digest.add(cosine(b * 0.37));
  }
  EXPECT_EQ(digest.value(), 8563451538317818616u);
}

TEST(GameMath, Directions) {
  // The first number is the sine side, so (1, 0) is a quarter turn, 16384. A half turn comes out
  // as +32768, which an i16 cannot hold, and (3, 100000) is about 0.3 of a unit and becomes 0.
  const struct {
    i32 a, b, angle;
  } cases[] = {{0, 0, 0},    {0, 1, 0},      {1, 0, 16384},  {0, -1, 32768}, {-1, 0, -16384},
               {1, 1, 8192}, {-5, 5, -8192}, {1, -1, 24576}, {3, 100000, 0}, {INT32_MIN, INT32_MIN, -24576}};
  for (const auto& c : cases) EXPECT_EQ(direction(c.a, c.b), c.angle) << c.a << ", " << c.b;
}

TEST(GameMath, RandomNumbersDrawOnlyWhenThereIsAChoice) {
  u32 state = 0;
  seed_random(state, 1);
  EXPECT_EQ(state, 0x66E29573u);
  // These bounds give 0 without a step of the generator, so the draws after them stay the same.
  for (u32 bound : {0u, 1u, 1u << 31, ~0u}) {
    EXPECT_EQ(random_bounded(state, bound), 0u);
    EXPECT_EQ(state, 0x66E29573u) << bound;
  }
  // The minimal standard generator's own check value: 10,000 steps from 1.
  state = 1;
  for (int i = 0; i < 10000; ++i) random_bounded(state, 2);
  EXPECT_EQ(state, 1043618065u);
  state = 0;
  EXPECT_EQ(random_bounded(state, 1000), 0x7FFFFFFFu % 1000);
}

TEST(GameMath, RotatesByTheTableNotByPi) {
  const auto [x, y] = rotate_pair(1, 0, 16384);
  EXPECT_NE(x, 0);
  EXPECT_NEAR(x, 0, 1e-9);
  EXPECT_EQ(y, 1);
  const auto [back, side] = rotate_pair(1000, 0, -32768);
  EXPECT_EQ(back, -1000);
  EXPECT_NEAR(side, 0, 1e-6);
}

TEST(GameMath, LengthsAndScales) {
  EXPECT_EQ(distance(INT32_MIN, INT32_MIN), 3037000499u);
  for (i32 i = 1; i < 17'000; ++i) {  // whole lengths, and those just beside them
    // Triangles of sides 3, 4 and 5, enlarged. The last i, 16999, gives b = 2040627956, still
    // within i32, and a length of 2550784945, which needs u32. At a whole length a root even
    // slightly too low would be cut to the number below.
    const i32 a = 3 * 30'011 * i, b = 4 * 30'011 * i;
    for (const i32 beside : {-1, 0, 1}) {
      ASSERT_EQ(distance(a + beside, b), static_cast<u32>(hypotenuse(a + beside, b))) << a << ", " << beside;
    }
  }
  EXPECT_EQ(hypotenuse(3, 4), 5);
  EXPECT_EQ(hypotenuse(-7, 0), 7);
  EXPECT_EQ(hypotenuse(3e300, 4e300), 5e300);
  EXPECT_EQ(truncated_length(1, 1, 1), 1);
  // In units of 2^32 the squares are 9, 16 and a little under 1, and the fraction is cut off.
  EXPECT_EQ(squared_magnitude_high(-65536 * 3, 65536 * 4, 65535), 25);
  i32 vector[3] = {65536, -1, INT32_MIN};
  // Source and target are the same array. 32768 is one half in 16.16 fixed point, and -1 halved is
  // rounded down to -1, not to 0.
  scale_vector_fixed(vector, vector, 32768);
  EXPECT_EQ(vector[0], 32768);
  EXPECT_EQ(vector[1], -1);
  EXPECT_EQ(vector[2], INT32_MIN / 2);
}

TEST(GameMath, ArccosineKnowsItsRange) {
  EXPECT_FALSE(arccosine(1.0000001));
  EXPECT_FALSE(arccosine(std::nan("")));
  EXPECT_EQ(to_double(*arccosine(1)), 0);
  EXPECT_EQ(to_double(*arccosine(-1)), 3.14159265358979323846);
  EXPECT_DOUBLE_EQ(to_double(*arccosine(0.5)), std::acos(0.5));
}

TEST(GameMath, HeapKeepsTheOrderOfEqualKeys) {
  FloatHeapPair pairs[7];
  const f32 keys[7] = {1, 3, 3, 2, 3, 0, 3};
  // The value holds the starting place, which is what tells pairs with equal keys apart in the
  // order below.
  for (u32 i = 0; i < 7; ++i) pairs[i] = {i, keys[i]};
  float_heap_make(pairs, 7);
  std::vector<u32> order;
  for (i32 count = 7; count > 0; --count) {
    order.push_back(pairs[0].value);
    float_heap_pop(pairs, count);
  }
  // Of equal children the right one rises, and a new pair stays below its equal.
  EXPECT_EQ(order, (std::vector<u32>{6, 2, 4, 1, 3, 0, 5}));
  EXPECT_EQ(pairs[0].key, 0);
  EXPECT_EQ(pairs[6].key, 3);
}

TEST(Extended, RoundsOnceToNearestEven) {
  // Sums that a double cannot hold come out as the processor rounds them.
  std::mt19937_64 random{3};
  for (int i = 0; i < 100000; ++i) {
    const double a = std::ldexp(static_cast<double>(static_cast<i64>(random())), static_cast<int>(random() % 80) - 40);
    const double b = std::ldexp(static_cast<double>(static_cast<i64>(random())), static_cast<int>(random() % 80) - 40);
    const Extended x = to_extended(a), y = to_extended(b);
    ASSERT_EQ(bits(to_double(add(x, y, 53))), bits(a + b));
    ASSERT_EQ(bits(to_double(subtract(x, y, 53))), bits(a - b));
    ASSERT_EQ(bits(to_double(multiply(x, y, 53))), bits(a * b));
    ASSERT_EQ(bits(to_double(divide(x, y, 53))), bits(a / b));
    // The root is taken of the magnitude: x may be negative, and the sign is ignored.
    ASSERT_EQ(bits(to_double(square_root(x, 53))), bits(std::sqrt(std::fabs(a))));
    ASSERT_EQ(compare(x, y), a < b ? -1 : 1);
  }
}

TEST(Extended, ZerosAndTheSmallestDoubles) {
  const Extended zero = to_extended(0.0), minus_zero = to_extended(-0.0), one = to_extended(1.0);
  EXPECT_FALSE(add(zero, minus_zero, 64).negative);
  EXPECT_TRUE(add(minus_zero, minus_zero, 64).negative);
  EXPECT_EQ(subtract(one, one, 64), zero);
  EXPECT_EQ(divide(one, minus_zero, 64), minus_zero);
  EXPECT_EQ(compare(zero, minus_zero), 0);

  const double smallest = 4.9406564584124654e-324;
  // The value is mantissa / 2^63 * 2^exponent. So 2^63 at -1075 is exactly half the smallest
  // double and goes to the even neighbour, 0, while one more in the mantissa rounds up.
  const auto scaled = [](u64 mantissa, i32 exponent) { return to_double({mantissa, exponent, false}); };
  EXPECT_EQ(scaled(1ull << 63, -1075), 0);
  EXPECT_EQ(scaled((1ull << 63) + 1, -1075), smallest);
  EXPECT_EQ(scaled(~0ull, -1076), 0);
  EXPECT_EQ(scaled(~0ull, -1023), 2.2250738585072014e-308);
  EXPECT_EQ(scaled(~0ull, 1023), INFINITY);
  EXPECT_EQ(to_double(to_extended(smallest * 5)), smallest * 5);
}

TEST(Trigonometry, AxesAndHugeAngles) {
  EXPECT_EQ(to_double(arctangent(0.0, -0.0)), 3.14159265358979323846);
  EXPECT_EQ(bits(to_double(arctangent(-0.0, 0.0))), bits(-0.0));
  EXPECT_EQ(arctangent(1, 0).mantissa, 0xC90FDAA22168C235u);
  EXPECT_EQ(approximate_arctangent(1, 1), 0.78539816339744830962);
  // Angles from 2^31 up, infinities and NaN are expected to act as angle 0, not to give NaN.
  for (double angle : {0.0, 2147483648.0, static_cast<double>(INFINITY), std::nan("")}) {
    EXPECT_EQ(to_double(sine(angle)), 0) << angle;
    EXPECT_EQ(to_double(cosine(angle)), 1) << angle;
  }
}

// The quick way has to round as the exact one does, above all where a result lies half-way between two numbers.
TEST(GameMath, WholeRotationsRoundTheExactOnes) {
  u32 state = 1;
  const auto random = [&state] { return state = state * 1'664'525 + 1'013'904'223; };
  for (int i = 0; i < 300'000; ++i) {
    const int shift = i % 28;
    const i32 a = static_cast<i32>(random()) >> shift, b = static_cast<i32>(random()) >> shift;
    // Every seventh angle keeps only its top three bits and so is a multiple of 8192, an eighth of
    // a turn. As 28 is a multiple of 7, those angles meet only the shifts 0, 7, 14 and 21.
    const i16 angle = i % 7 == 0 ? static_cast<i16>(random() >> 16 & 0xE000) : static_cast<i16>(random() >> 16);
    const auto [x, y] = rotate_pair(a, b, angle);
    // In the default rounding mode nearbyint sends halves to the even number, 2.5 to 2 and 3.5 to
    // 4; trunc_i32 then only converts.
    const auto whole = [](double value) { return trunc_i32(std::nearbyint(value)); };
    ASSERT_EQ(rotate_pair_whole(a, b, angle), (std::pair{whole(x), whole(y)})) << a << " " << b << " " << angle;
  }
}

}  // namespace zq::base::game_math
