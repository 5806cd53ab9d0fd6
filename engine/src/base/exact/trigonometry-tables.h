// Trigonometry tables: the steps between which angles and their sines are found.
#pragma once

#include "base/exact/wide.h"

namespace zq::base::game_math {

extern const Wide odd_reciprocals[16];              // 1 / (2k + 1)
extern const Wide arctangent_steps[257];            // atan(k / 256)
extern const Wide factorial_reciprocals[36];        // 1 / n!
extern const Wide sine_steps[53];                   // sin(m / 64)
extern const Wide cosine_steps[53];                 // cos(m / 64)
extern const double arctangent_estimate_steps[65];  // atan(k / 64)

}  // namespace zq::base::game_math
