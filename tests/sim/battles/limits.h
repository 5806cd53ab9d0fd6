// Limits: nobody has room for another unit, and those who hold their position turn with guns that can't.
#pragma once

#include "sim/battles/battles.h"

namespace zq::test {

void change_limits(MatchSetup& setup);
void reach_the_limit(Field& field, u32 tick);

}  // namespace zq::test
