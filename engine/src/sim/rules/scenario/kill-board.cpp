// Kill board: who takes part, and who leads.
#include <algorithm>

#include "sim/match-runtime/players.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::sim::scenario {

namespace {

// Answers who still takes part in a match, who leads the kill board, who hosts and whether cheats
// are allowed. A player counts as out only after creating units and losing them all, so one who
// has yet to create any is still in. Both participant counts use that test, and the question of
// watching builds on the computer count. Board ranks count up from 0, the leader, and are kept in
// order by moving the others down when one player rises.
bool still_in(const Player& player) { return player.units_owned != 0 || player.units_created == 0; }

}  // namespace

u16 board_score(const Game& game, const Player& player) {
  return game.commander_rule == commander_death::deathmatch ? player.commander_kills : player.kills;
}

// The player takes the best rank held by anyone with a strictly lower score; a tie overtakes
// nobody. With scores 5, 3, 4 at ranks 0, 1, 2 the last moves to 1 and the second to 2. The answer
// is true only when the player newly reaches rank 0.
bool promote_on_kill_board(World& world, Player& player) {
  if (player.board_rank == 0) return false;
  const u16 score = board_score(world, player);
  u8 rank = player.board_rank;
  for (const Player& other : all_players(world)) {
    if (other.controller == controller::none || watches(world, other) || board_score(world, other) >= score) continue;
    rank = std::min(rank, other.board_rank);
  }
  if (rank == player.board_rank) return false;
  for (Player& other : all_players(world)) {
    // Only ranks between the new and the old place move down, which closes the gap the player
    // leaves.
    if (other.board_rank >= rank && other.board_rank < player.board_rank) ++other.board_rank;
  }
  player.board_rank = rank;
  return rank == 0;
}

i32 connected_participants(const World& world) {
  constexpr u8 linked = 1;
  const auto seats = all_players(world);
  return static_cast<i32>(std::count_if(seats.begin(), seats.end(), [&](const Player& player) {
    if (!simulation_state::takes_part(player) || !still_in(player) || watches(world, player)) return false;
    if (player.controller == controller::human) return true;
    const PlayerSetupInfo* const setup = setup_of(world, player);
    // A remote player needs a setup in the linked state, while a local human counts without one.
    return player.controller == controller::remote && setup && setup->state == linked;
  }));
}

i32 computer_participants(const World& world) {
  const auto seats = all_players(world);
  return static_cast<i32>(std::count_if(seats.begin(), seats.end(), [](const Player& player) {
    return simulation_state::takes_part(player) && player.controller == controller::computer && still_in(player);
  }));
}

bool defeated_player_watches(const World& world) {
  if (world.local_player >= player_count || world.players[world.local_player].leave_reason != 0) return false;
  const PlayerSetupInfo* const host = setup_of(world, world.players[host_player_index(world)]);
  return (host && (host->options & setup_option::watchers_allowed)) || computer_participants(world) > 0;
}

u8 host_player_index(const World& world) {
  for (u8 p = 0; p < player_count; ++p) {
    const PlayerSetupInfo* const setup = setup_of(world, world.players[p]);
    if (world.players[p].controller != controller::none && setup && (setup->flags & setup_flag::host)) return p;
  }
  // One past the last seat stands for no host, so check the result before using it as an index.
  return player_count;
}

bool session_cheats_allowed(GameKind kind, const World& world, bool current) {
  switch (kind) {
    case GameKind::campaign:
      return false;
    case GameKind::skirmish:
      return true;
    case GameKind::multiplayer: {
      const u8 host = host_player_index(world);
      const PlayerSetupInfo* const setup = host < player_count ? setup_of(world, world.players[host]) : nullptr;
      return !setup || (setup->options & setup_option::cheats);
    }
  }
  // A kind outside the cases keeps the setting it had.
  return current;
}

}  // namespace zq::sim::scenario
