// Gifts: units that one player gives to another.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/units/structure-gifts.h"

namespace zq::sim::match_runtime {

class Match;

void keep_structure_gifts(Match& match);
void begin_share_gift(Match& match);
void share_gift_unit(Match& match, u16 unit, u8 player);
SharedGift end_share_gift(Match& match);
void give_due_structure_gifts(Match& match);

}  // namespace zq::sim::match_runtime
