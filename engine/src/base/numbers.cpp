#include "base/numbers.h"

// The range checks must hold at the very edges, in every compiler.
static_assert(zq::trunc_i32(2147483647.9) == 2147483647);
static_assert(zq::trunc_i32(-2147483648.9) == INT32_MIN);
static_assert(zq::trunc_i32(2147483648.0, 7) == 7);
static_assert(zq::trunc_i64(9223372036854775808.0, 7) == 7);
