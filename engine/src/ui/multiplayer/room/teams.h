// Teams and alliances in the battle room.
#pragma once

#include "netgame/team-rules.h"
#include "ui/multiplayer/room/lobby.h"

namespace zq::ui::frontend_multiplayer {

struct Panel;

// `forced`: the other side's own row follows too.
void lobby_set_alliance(Lobby& lobby, Player& from, Player& to, bool allied, bool forced);
// Tells everybody, or asks the machine of `from` to.
void lobby_announce_alliance(Lobby& lobby, Player& from, Player& to, bool allied);
void lobby_send_alliance(const Lobby& lobby, const Player& from, const Player& to, bool allied, u32 flag);
void lobby_send_team(const Lobby& lobby, const Player& player);

void lobby_leave_team(Lobby& lobby, i32 seat);  // breaks the alliances and keeps the number
void lobby_cycle_team(Lobby& lobby, Panel& panel, i32 seat);
void lobby_update_ally_matrix(Lobby& lobby);
void lobby_update_team_icons(Lobby& lobby, Panel& panel);
void lobby_apply_team_steps(Lobby& lobby, const team_rules::TeamSteps& steps);

i32 team_member_count(const Lobby& lobby, u8 team);
std::optional<u8> lobby_all_on_one_team(const Lobby& lobby);

}  // namespace zq::ui::frontend_multiplayer
