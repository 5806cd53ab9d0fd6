// Outcome: alliances, victory and defeat, and what a player does after it.
#pragma once

#include <array>

#include "base/numbers.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct PlayerSetupInfo;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

using AllianceRow = std::array<u8, player_count>;
void scenario_unit_destroyed(Match& match, unit_spawn::Slot& slot, DeathKind kind);
void scenario_unit_captured(Match& match, unit_spawn::Slot& slot);
void disable_scenario(Match& match);
void configure_player_alliances(Match& match, u8 player, const AllianceRow& row);
void follow_player_alliances(Match& match, u8 player);
void share_mapped_area(Match& match, u8 from, u8 to);
void configure_outcomes(Match& match, u8 player, const AllianceRow& row, bool defeat_applies, bool campaign,
                        bool multiplayer);
void advance_local_outcome(Match& match);
void respawn_local_commander(Match& match);
void become_watcher(Match& match, PlayerSetupInfo& setup);
void choose_continue_watching(Match& match, bool keep);
void end_abandoned_match(Match& match);  // between machines, when no person is left in it

}  // namespace zq::sim::match_runtime
