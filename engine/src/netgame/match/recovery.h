// Recovery: after a lost link all machines of an online room stop, reach one tick, and prove that they heard the same.
#pragma once

#include "base/sha256.h"
#include "netgame/match/net-match.h"
#include "netgame/session/connection.h"

namespace zq::netgame::match {

// No two machines hold equal worlds. What they share is what each has reliably told to all.
struct Recovery {
  std::array<base::sha256::Digest, player_count> chains{};  // by the seat that speaks for a machine
  std::array<bool, player_count> has_left_room{};
  std::optional<u64> proved_revision;
};

void recovery_observe(Recovery&, const Passage& passage, Bytes record);
std::string recovery_digest(const Recovery&, const NetMatch&, u32 tick);  // 64 hexadecimal digits

// The relay cannot bring machines together that are more than 120 ticks apart, so none may run far ahead.
bool too_far_ahead_to_recover(const NetMatch&);

// Each frame while the connection is paused, after all that came was applied. `run_tick` runs one tick of the match.
void recovery_step(Recovery&, NetMatch&, NetConnection&, const std::function<void()>& run_tick);

}  // namespace zq::netgame::match
