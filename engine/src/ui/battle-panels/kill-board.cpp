/*
 * Keeps the kill board moving and works out its rows. `rank_players` stores each listed player's
 * place in the world, and `kill_board_rows` later sorts by those stored places, so new kills
 * change the numbers but not the order until ranking runs again. `flash_kill` lights a number, and
 * `step_kill_board` dims it and moves the panel.
 */
#include "ui/battle-panels/kill-board.h"

#include <algorithm>

#include "base/game-loop.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::ui::hud {
namespace {

constexpr u8 brightest = 30;

std::vector<u8> players_on_board(const World& world) {
  std::vector<u8> players;
  for (u8 p = 0; p < player_count; ++p) {
    const Player& player = world.players[p];
    if (player_participating(player) && !sim::scenario::watches(world, player)) players.push_back(p);
  }
  return players;
}

}  // namespace

// A player who owns nothing still counts while no unit was ever created for them, otherwise
// everyone would be out before the first units appear.
bool player_participating(const Player& player) {
  return sim::simulation_state::takes_part(player) && (player.units_owned != 0 || player.units_created == 0);
}

// Numbers outside the range of players are ignored, so a kill without a known killer can still
// light the victim's loss.
void flash_kill(KillBoard& board, i32 killer, i32 victim) {
  const auto flash = [](std::array<u8, player_count>& of, i32 player) {
    if (player >= 0 && player < static_cast<i32>(player_count)) of[static_cast<std::size_t>(player)] = brightest;
  };
  flash(board.kill_flash, killer);
  flash(board.loss_flash, victim);
}

// Fading and sliding are separate: the fade waits for the clock, while the slide moves on each
// call. A glow of 30 loses 2 per fade and is dark after 15.
const char* step_kill_board(KillBoard& board, u32 tick, bool wanted) {
  if (!base::game_loop::scaled_clock_before(tick, board.next_fade + 1)) {
    board.next_fade = tick + 1;
    for (auto* flashes : {&board.kill_flash, &board.loss_flash})
      for (u8& flash : *flashes) flash = static_cast<u8>(std::max(0, flash - 2));
  }
  constexpr i32 out = kill_board_width, slow = 8;
  const i32 before = board.slide, left = wanted ? out - before : before;
  if (left == 0) return nullptr;
  // A quarter of what is left makes the panel slow down: from 0 it moves 31, then 94 / 4 = 23.
  // Below 8 it goes one pixel at a time, as the division would reach 0 below 4 and the panel would
  // never arrive.
  const i32 step = left < slow ? 1 : left / 4;
  board.slide += wanted ? step : -step;
  // `left` isn't 0 here, so standing at an end means that the panel is just setting off. The other
  // sound comes with the step that lands on an end.
  if (before == 0 || before == out) return "Panel";
  return board.slide == 0 || board.slide == out ? "Options" : nullptr;
}

std::vector<KillBoardRow> kill_board_rows(const World& world) {
  std::vector<u8> players = players_on_board(world);
  std::ranges::stable_sort(players, {}, [&world](u8 player) { return world.players[player].board_rank; });
  const bool commanders = world.commander_rule == commander_death::deathmatch;
  std::vector<KillBoardRow> rows;
  for (const u8 p : players) {
    const Player& player = world.players[p];
    rows.push_back(
        {p, commanders ? player.commander_kills : player.kills, commanders ? player.commander_losses : player.losses});
  }
  return rows;
}

// Highest score first, with place 0 at the top; the stable sort leaves equal scores in order of
// player number. Players who aren't on the board keep their old `board_rank`.
void rank_players(World& world) {
  std::vector<u8> players = players_on_board(world);
  std::ranges::stable_sort(players, std::greater{},
                           [&world](u8 player) { return sim::scenario::board_score(world, world.players[player]); });
  for (std::size_t i = 0; i < players.size(); ++i) world.players[players[i]].board_rank = static_cast<u8>(i);
}

}  // namespace zq::ui::hud
