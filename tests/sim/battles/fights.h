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

// Two machines, of which the other one tells what its side does.
void fight_from_afar(Field& field, u32 tick);

// The guns of a mod, by a sea that eats metal.
void change_guns(MatchSetup& setup);
void fire_odd_guns(Field& field, u32 tick);

// Builders that fly and help, gunships, and pads that are full.
void change_wings(MatchSetup& setup);
void build_from_the_air(Field& field, u32 tick);

// Two computers with towers and builders to spare; one takes a seat that somebody has left.
void change_bases(MatchSetup& setup);
void keep_bases(Field& field, u32 tick);

// Whoever lives at the border of the map, and what flies out of it.
void live_at_the_edge(Field& field, u32 tick);

// Whoever stands where something shall be built, and frames that nobody finishes.
void change_sites(MatchSetup& setup);
void clear_sites(Field& field, u32 tick);

// Who sees over hills, with whom he shares it, and who blinds him.
void change_hills(MatchSetup& setup);
void look_over_hills(Field& field, u32 tick);

// What is read before a match, written while it goes on, and kept of it.
void keep_papers(Field& field, u32 tick);
void keep_goals(Field& field);

// As the program does: the last fighter of each side that must not fall.
void name_commanders(sim::match_runtime::Match& match);

// Units drive and walk as bodies with mass.
bool bodies_can_move();  // not without their solver
void drive_bodies(Field& field, u32 tick);

}  // namespace zq::test
