// Orders of computer players: squads and their tasks.
#include "base/unwritten.h"
#include "sim/rules/ai.h"

namespace zq::sim::ai {

// Hands each function's own name to unwritten, so that no player is created and no squad is
// sorted, ordered or measured. No argument is read, and the references meant for writing, such as
// the last one of squad_centroid, keep the values their callers gave them.
void computer_player_create(ComputerPlayer&, u8, const World&, const data::match_rules::MatchRulesView&) {
  unwritten("computer_player_create");
}
void computer_player_tick_orders(ComputerPlayers&, const ComputerHost&, u8) {
  unwritten("computer_player_tick_orders");
}
u32 computer_sort_squad(const Unit&, const ComputerType&, bool) { unwritten("computer_sort_squad"); }
void order_squad(const ComputerHost&, const ComputerPlayer&, u32, SquadOrder, bool, u16, const FixedVec3&) {
  unwritten("order_squad");
}
bool squad_centroid(const ComputerHost&, const ComputerPlayer&, u32, FixedVec3&) { unwritten("squad_centroid"); }
Unit* nearest_enemy(const ComputerPlayers&, const ComputerHost&, const ComputerPlayer&, const ComputerTask&,
                    const FixedVec3&) {
  unwritten("nearest_enemy");
}

}  // namespace zq::sim::ai
