// Fights that have a file of their own; each is played before every tick, from 0.
#pragma once

#include "sim/battles/battles.h"

namespace zq::test {

// What every command shows and does for all who are selected, over all that there is to point at.
void click_everywhere(Field& field, u32 tick);

// Somebody selects, commands, takes back, gives away and talks at every tick.
void play_with_both_hands(Field& field, u32 tick);

// Trees burn, grow and fall; builders want to build where others stand; buildings are given away by the dozen.
void change_woods(MatchSetup& setup);
void crowd_the_woods(Field& field, u32 tick);

// Games of several machines: whoever has lost watches on, and allies win together.
void lose_and_watch(Field& field, u32 tick);
void win_together(Field& field, u32 tick);

// As the program does: the last fighter of each side that must not fall.
void name_commanders(sim::match_runtime::Match& match);

// Units drive and walk as bodies with mass.
bool bodies_can_move();  // not without their solver
void drive_bodies(Field& field, u32 tick);

}  // namespace zq::test
