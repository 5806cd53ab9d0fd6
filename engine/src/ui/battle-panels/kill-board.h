// Kill board: a panel that slides in from the right, with what each player has destroyed and lost.
#pragma once

#include <array>
#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

inline constexpr i32 kill_board_width = 125, kill_board_row = 40;

struct KillBoard {
  std::array<u8, player_count> kill_flash{}, loss_flash{};  // how brightly the numbers glow, up to 30
  u32 next_fade = 0;                                        // the tick of the clock after which they fade again
  i32 slide = 0;                                            // 0 hidden, `kill_board_width` fully out
};
bool player_participating(const Player& player);  // plays, and has not lost every unit

void flash_kill(KillBoard& board, i32 killer, i32 victim);

// Answers the interface sound of this step, or null.
const char* step_kill_board(KillBoard& board, u32 tick, bool wanted);

struct KillBoardRow {
  u8 player = 0;
  u32 kills = 0, losses = 0;
};
std::vector<KillBoardRow> kill_board_rows(const World& world);  // from the top

// The places on the board at the start of a match, and of one that was saved.
void rank_players(World& world);

}  // namespace zq::ui::hud
