// Building by computer players: profiles, knowledge, sites.
#include "base/unwritten.h"
#include "sim/rules/ai.h"

namespace zq::sim::ai {

// Answers null when asked for a player's knowledge, while the other functions each hand their own
// name to unwritten and read no argument. The signatures divide the work: those that set up
// players and profiles take ComputerPlayers as mutable, while counting, scoring and choosing a
// build take it const and cannot change it through that reference.
bool computer_players_initialize(ComputerPlayers&, const ComputerHost&) { unwritten("computer_players_initialize"); }
const ComputerType* computer_type(const ComputerPlayers&, u16) { unwritten("computer_type"); }
void apply_profile(ComputerPlayers&, const ComputerHost&) { unwritten("apply_profile"); }
void computer_profile_apply(ComputerPlayers&, const ComputerHost&, std::string_view) {
  unwritten("computer_profile_apply");
}
void computer_apply_weight(ComputerPlayers&, ComputerPlayer&, std::string_view, f32) {
  unwritten("computer_apply_weight");
}
void computer_apply_limit(ComputerPlayers&, ComputerPlayer&, std::string_view, i32) {
  unwritten("computer_apply_limit");
}
// Null whatever the index, even one past the last player, since neither argument is read. Test the
// pointer before passing it on: computer_knowledge_clear, computer_knowledge_count and
// computer_knowledge_settle take a reference, which cannot stand for null.
ComputerKnowledge* computer_player_knowledge(ComputerPlayers&, u8) { return nullptr; }
void computer_knowledge_clear(ComputerKnowledge&) { unwritten("computer_knowledge_clear"); }
void computer_knowledge_count(const ComputerPlayers&, ComputerKnowledge&, const Unit&, KnowledgeTally&) {
  unwritten("computer_knowledge_count");
}
void computer_knowledge_settle(ComputerKnowledge&, const KnowledgeTally&) { unwritten("computer_knowledge_settle"); }
i32 computer_sighted_weight(const ComputerPlayers&, const ComputerKnowledge&, const detection::Sightings*, const World&,
                            const FixedVec3&, i32) {
  unwritten("computer_sighted_weight");
}
i32 computer_build_score(const ComputerPlayers&, const ComputerHost&, u8, u16) { unwritten("computer_build_score"); }
u16 computer_pick_build(const ComputerPlayers&, const ComputerHost&, u8, const Unit&) {
  unwritten("computer_pick_build");
}
bool computer_place_build(const ComputerPlayers&, const ComputerHost&, ComputerPlayer&, const FixedVec3&, u16,
                          FixedVec3&) {
  unwritten("computer_place_build");
}
i32 truncate_to_int32(f64) { unwritten("truncate_to_int32"); }

}  // namespace zq::sim::ai
