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
// Notes in both rows what a machine has told.
void lobby_note_alliance(Lobby& lobby, Player& from, Player& to, bool allied, bool forced);
// Whom this machine's human is allied with, and whom not. Computers only answer.
void lobby_tell_alliances(const Lobby& lobby, u32 listener);
void lobby_send_team(const Lobby& lobby, const Player& player);

// Notes what a machine has told of its player. He is no longer allied with those whom this room saw as his mates.
void lobby_note_team(Lobby& lobby, Player& player, u8 team);
void lobby_change_team(Lobby& lobby, i32 seat, u8 team);  // breaks the alliances with the old one
void lobby_cycle_team(Lobby& lobby, Panel& panel, i32 seat);
void lobby_update_ally_matrix(Lobby& lobby);
void lobby_update_team_icons(Lobby& lobby, Panel& panel);
void lobby_apply_team_steps(Lobby& lobby, const team_rules::TeamSteps& steps);

i32 team_member_count(const Lobby& lobby, u8 team);
std::optional<u8> lobby_all_on_one_team(const Lobby& lobby);

}  // namespace zq::ui::frontend_multiplayer
