// Bodies: battles of units with mass.
#pragma once

#include "sim/battles/fights.h"

namespace zq::test {

void balance_bodies(Field& field, u32 tick);  // they keep upright by themselves

inline bool has_bodies(const Battle& battle) { return battle.fight == drive_bodies || battle.fight == balance_bodies; }

}  // namespace zq::test
