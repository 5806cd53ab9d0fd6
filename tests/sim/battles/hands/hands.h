// Hands: what somebody does with mouse and keys at each step, one file for each thing.
#pragma once

#include "sim/battles/fights.h"

namespace zq::test {

void select_by_hand(Field& field, u32 step);
void queue_by_hand(Field& field, u32 step);
void point_by_hand(Field& field, u32 step);
void chat_by_hand(Field& field, u32 step);

}  // namespace zq::test
