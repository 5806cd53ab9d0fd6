#include "netgame/machine-groups.h"

#include <algorithm>
#include <utility>

#include "netgame/player-slots.h"

namespace zq::netgame {
namespace {

std::ptrdiff_t members(const Game& game, u32 group) {
  return std::ranges::count_if(seats(game),
                               [&](const Player& p) { return slot_active(p) && p.link.machine_group == group; });
}

}  // namespace

u32 free_machine_group(const Game& game) {
  for (u32 group = 1; group <= last_machine_group; ++group) {
    if (members(game, group) == 0) return group;
  }
  return 0;
}

u32 machine_broadcast_targets(const Game& game, u32 (&ids)[player_count]) {
  bool served[last_machine_group] = {};
  u32 count = 0;
  for (const Player& player : seats(game)) {
    if (!runs_elsewhere(player)) continue;
    // Players without a group yet may well sit at different machines: none of them can stand for the others.
    const u32 group = player.link.machine_group;
    if (group != 0 && group < last_machine_group && std::exchange(served[group], true)) continue;
    ids[count++] = id_of(player);
  }
  return count;
}

}  // namespace zq::netgame
