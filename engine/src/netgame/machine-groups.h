// Machine groups: players that run on one machine, so that a message reaches each machine once.
#pragma once

#include "sim/match-runtime/legacy-records.h"

namespace zq::netgame {

constexpr u32 host_machine_group = 1, last_machine_group = 10;

// The lowest that no seated player has; 0 when all are taken.
u32 free_machine_group(const Game& game);
// One player of every other machine. Answers how many.
u32 machine_broadcast_targets(const Game& game, u32 (&ids)[player_count]);

}  // namespace zq::netgame
