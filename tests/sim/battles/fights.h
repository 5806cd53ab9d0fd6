// Fights: what happens in each battle before every tick, from 0, and what is changed before it.
#pragma once

#include "sim/battles/battles.h"

namespace zq::test {

// Walkers, tanks, rockets, mortars, flames and lightning; the great gun; towers; a rolling charge.
void land(Field& field, u32 tick);

// Rules that mods turn on, all at once.
void change_rules(MatchSetup& setup);
void other_rules(Field& field, u32 tick);

// Great rockets and those that stop them, stones from the sky, and trees that burn.
void rockets(Field& field, u32 tick);

// Towers that guard and stun; who cannot be stunned, who is already; what is stunned while it works, flies or drives.
void stuns(Field& field, u32 tick);

// More units look for their way at once than there is time for.
void crowds(Field& field, u32 tick);

// Ships and submarines, a landing, a yard, and ears in the sea.
void sea(Field& field, u32 tick);

// Full and overfull transports, cargo that dies on the way or cannot come along, and landings where there is no room.
void transports(Field& field, u32 tick);

// Fighters, bombers, transports, a flying builder, and pads that mend them.
void air(Field& field, u32 tick);

// Aircraft that follow, evade, stop in the air and lose whom they were after.
void flights(Field& field, u32 tick);

// Works, drills, wheels and stores; helping, mending, taking apart, taking over and raising the dead.
void works(Field& field, u32 tick);

// Works whose units take after them, gifts that count as nobody's income, deaths that another machine has decided, and
// what grows at the map's edge.
void leave_out_gifts(MatchSetup& setup);
void yards(Field& field, u32 tick);

// What no button gives: orders that missions, machines and other orders make.
void orders(Field& field, u32 tick);

// Who hides, who listens, who blinds; a mine; gifts; and orders that change how units behave.
void unseen(Field& field, u32 tick);

// Only what somebody sees is shown, the map is uncovered as they go, and then one side is played elsewhere.
void fog(Field& field, u32 tick);

// Two computers, each with a commander and a works.
void computers(Field& field, u32 tick);

// The same two computers, richer and bolder, and with an army each.
void change_computers(MatchSetup& setup);
void bold_computers(Field& field, u32 tick);

// And with fleets and squadrons.
void rule_the_sea(Field& field, u32 tick);

// Units that come with scripts, and ends that they can reach.
void give_goals(MatchSetup& setup);
void mission(Field& field, u32 tick);

// Every objective of a mission is met in its turn.
void give_all_goals(MatchSetup& setup);
void goals(Field& field, u32 tick);

// A map of a campaign that asks for nothing in particular: whoever is the last has won.
void beat_the_last(Field& field, u32 tick);

// Two players fight to the last unit, and the last commander comes back.
void last_stand(Field& field, u32 tick);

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

// Everybody is told anything, also what he can't do.
void follow_whims(Field& field, u32 tick);
void sail_by_whims(Field& field, u32 tick);
void end_flights(Field& field, u32 tick);
void end_works(Field& field, u32 tick);
void end_crossings(Field& field, u32 tick);

// Four players with units of every kind on a half-drowned hill, where anything may happen to anybody.
void drown_the_hill(MatchSetup& setup);
void change_everything(MatchSetup& setup);
void live_in_turmoil(Field& field, u32 tick);
void live_in_the_corner(Field& field, u32 tick);

// What is read before a match, written while it goes on, and kept of it.
void keep_papers(Field& field, u32 tick);
void keep_goals(Field& field);

// As the program does: the last fighter of each side that must not fall.
void name_commanders(sim::match_runtime::Match& match);

// Units drive and walk as bodies with mass.
void drive_bodies(Field& field, u32 tick);

}  // namespace zq::test
