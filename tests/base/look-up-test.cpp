/*
 * Checks that three ways to look up a place in a list agree on which places exist, and that each
 * has its own answer for the others.
 */
#include "base/look-up.h"

#include <gtest/gtest.h>

#include <span>
#include <vector>

TEST(LookUp, ANumberPastTheEndFindsNothingAndTheLastFindsTheLast) {
  std::vector<int> list{10, 20, 30};
  // The largest size_t is tried because adding 1 to it would wrap to 0.
  const struct {
    std::size_t place;
    int* found;
    int or_seven, or_first;
  } cases[] = {{0, &list[0], 10, 10}, {2, &list[2], 30, 30}, {3, nullptr, 7, 10}, {std::size_t(-1), nullptr, 7, 10}};
  for (const auto& c : cases) {
    EXPECT_EQ(zq::base::find_at(list, c.place), c.found) << c.place;
    EXPECT_EQ(zq::base::at_or(list, c.place, 7), c.or_seven) << c.place;
    EXPECT_EQ(zq::base::at_or_first(list, c.place), c.or_first) << c.place;
  }
  EXPECT_EQ(zq::base::find_at(std::span<int>{}, 0), nullptr);
  EXPECT_EQ(zq::base::at_or(std::vector<int>{}, 0, 7), 7);
}
