/*
 * Checks that each registered mission name leads back to its own index in capital letters too, and
 * that unknown names give 0.
 */
#include "data/mission-types.h"

#include <gtest/gtest.h>

namespace zq::data::mission_types {

TEST(MissionTypes, EveryNameIsFoundAgainInAnyCase) {
  for (u8 i = 0; i < mission_type_count; ++i) {
    std::string name{registered_names()[i]};
    for (char& c : name) c = static_cast<char>(toupper(c));
    EXPECT_EQ(index_for_name(name), i) << name;
  }
  using namespace std::string_view_literals;
  // The text ends at the zero character; the sv suffix is needed to keep what follows it. A
  // shortened name isn't enough.
  EXPECT_EQ(index_for_name("Patrol\0 and more"sv), 29);
  EXPECT_EQ(index_for_name("Patro"), 0);
  EXPECT_EQ(index_for_name("zzz"), 0);
}

}  // namespace zq::data::mission_types
