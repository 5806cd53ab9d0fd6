// Trigonometry: angles, lengths and sines that are bit for bit the same on every machine.
#pragma once

#include "base/exact/extended.h"

namespace zq::base::game_math {

Extended arctangent(double y, double x);            // 64 significant bits, -pi to pi
double approximate_arctangent(double y, double x);  // a quick estimate, itself exactly repeatable
double hypotenuse(double a, double b);

struct SineCosine {
  Extended sine;
  Extended cosine;
};
// 64 significant bits each. From 2^31 on, the angle counts as zero.
SineCosine sine_cosine(double angle);
Extended sine(double angle);
Extended cosine(double angle);

}  // namespace zq::base::game_math
