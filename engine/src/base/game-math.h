// Game math: the random numbers, directions, lengths and rotations that the rules of the game count on.
// Every result is bit for bit the same on every machine.
#pragma once

#include <optional>
#include <utility>

#include "base/exact/extended.h"
#include "base/exact/trigonometry.h"
#include "base/numbers.h"

namespace zq::base::game_math {

void seed_random(u32& state, u32 seed);
// 0 to bound - 1. A bound below 2, read as signed, gives 0 and draws nothing.
u32 random_bounded(u32& state, u32 bound);

// The angle whose sine side is `a` and whose cosine side is `b`, -32768 to 32768, 65,536 to the turn.
// (0, 1) gives 0 and (1, 0) gives 16384.
i32 direction(i32 a, i32 b);
std::optional<Extended> arccosine(double x);  // 64 significant bits; nothing outside -1 to 1
double square_root(double value);

// (a cos - b sin, b cos + a sin), the angle in 65,536 to the turn.
std::pair<double, double> rotate_pair(i32 a, i32 b, i16 angle);
// The same in whole numbers, a half going to the even neighbour. What does not fit becomes the least number.
std::pair<i32, i32> rotate_pair_whole(i32 a, i32 b, i16 angle);

double planar_length(i32 a, i32 b);
u32 distance(i32 a, i32 b);
i32 truncated_length(i32 a, i32 b, i32 c);
i32 squared_magnitude_high(i32 a, i32 b, i32 c);                   // the sum of the squares' upper 32 bits
void scale_vector_fixed(i32 out[3], const i32 in[3], i32 factor);  // `factor` has 16 fraction bits; out may be in

// A heap with the greatest key on top, in an array of the caller's. The order in which equal keys leave it is
// part of the rules.
struct FloatHeapPair {
  u32 value = 0;
  f32 key = 0;
};
// The first three return where the new pair came to lie.
i32 float_heap_sift_up(FloatHeapPair* pairs, i32 hole, i32 top, u32 value, f32 key);
i32 float_heap_replace(FloatHeapPair* pairs, i32 hole, i32 count, u32 value, f32 key);
i32 float_heap_extract(FloatHeapPair* pairs, i32 count, FloatHeapPair& out, u32 value, f32 key);
void float_heap_make(FloatHeapPair* pairs, i32 count);
void float_heap_pop(FloatHeapPair* pairs, i32 count);  // the top goes to the end of the array

}  // namespace zq::base::game_math
