// Kill board: who takes part, and who leads.
#include "base/unwritten.h"
#include "sim/rules/scenario.h"

namespace zq::sim::scenario {

// Answers who takes part in a game and who leads: promotion is always refused and both participant
// counts are 0, whatever the world holds, while the other queries pass their names to unwritten.
u16 board_score(const Game&, const Player&) { unwritten("board_score"); }
bool promote_on_kill_board(World&, Player&) { return false; }
i32 connected_participants(const World&) { return 0; }
i32 computer_participants(const World&) { return 0; }
bool defeated_player_watches(const World&) { unwritten("defeated_player_watches"); }
u8 host_player_index(const World&) { unwritten("host_player_index"); }
bool session_cheats_allowed(GameKind, const World&, bool) { unwritten("session_cheats_allowed"); }

}  // namespace zq::sim::scenario
