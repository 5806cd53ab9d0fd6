/*
 * Checks that truncating NaN or minus infinity yields the caller's second argument.
 */
#include "base/numbers.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Numbers, WhatIsNoNumberBecomesTheOtherAnswer) {
  EXPECT_EQ(zq::trunc_i32(std::nan(""), 3), 3);
  EXPECT_EQ(zq::trunc_i64(std::nan(""), 3), 3);
  EXPECT_EQ(zq::trunc_i32(-INFINITY, 3), 3);
}
