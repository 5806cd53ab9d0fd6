// Lives: a timeline's events and samples, sorted out by the unit that they are about.
#pragma once

#include "director/planning/analysis.h"

namespace zq::media::director::planning {

void find_lives(Analysis&);  // a step of `analyse`: the lives, the players' lists of them, and productions

inline bool alive(const Life& life, u32 tick) { return life.start_tick <= tick && tick < life.end_tick; }
Point ground_point(const Analysis&, u32 life, u32 tick);
bool drawn(const Analysis&, u32 life, u32 tick);                           // would the film show it?
bool framable(const Analysis&, i64 life, u32 tick);                        // a life, alive and drawn
std::optional<u32> commander_life(const Analysis&, i32 player, u32 tick);  // that is alive

}  // namespace zq::media::director::planning
