/*
 * Keeps teams and alliances the same on all machines. An alliance is stored twice, in `allies` of
 * the one who declares it and in `allied_by` of the other, and lobby_note_alliance writes both
 * without sending. The set and announce methods build on it and send records, or ask the machine
 * that owns the player. Being in one team creates alliances in lobby_update_ally_matrix, which
 * only adds them, so whoever changes a team has to break the old ones himself.
 */
#include "ui/multiplayer/room/teams.h"

#include <algorithm>

#include "data/match-rules.h"
#include "ui/multiplayer/panels/panel.h"
#include "ui/multiplayer/room/messages.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using netgame::AllianceRecord, netgame::record_bytes, netgame::TeamRecord;
namespace alliance_flag = netgame::alliance_flag;

constexpr u32 no_team_icon = 10;  // before it two for each team: with mates, and alone

bool live(const Lobby& lobby, const Player& player) {
  return lobby_launched(lobby) ? slot_participating(player) : slot_active(player);
}

// The player ids are used as indexes into the alliance arrays, so an id out of range must be
// stopped before any of them is written.
bool both_seated(const Player& a, const Player& b) { return a.player_id < player_count && b.player_id < player_count; }

void send_alliance(const Lobby& lobby, const Player& sender, u32 to, const AllianceRecord& record) {
  lobby_send(lobby, id_of(sender), to, record_bytes(record));
  lobby_flush(lobby);
}

AllianceRecord alliance(const Player& from, const Player& to, bool allied, u32 flag) {
  return {.from = id_of(from), .to = id_of(to), .value = allied, .flag = flag};
}

}  // namespace

void lobby_note_alliance(Lobby& lobby, Player& from, Player& to, bool allied, bool forced) {
  if (!both_seated(from, to)) return;
  // For players 2 and 5 this sets allies[5] of the first and allied_by[2] of the second. The other
  // direction stays as it was unless the alliance is forced or the second is a computer.
  from.allies[to.player_id] = to.allied_by[from.player_id] = allied;
  // A computer answers every alliance.
  if (forced || slot_computer(lobby, to)) to.allies[from.player_id] = from.allied_by[to.player_id] = allied;
}

// All machines hear of it, so that all start the match with the same alliances.
void lobby_set_alliance(Lobby& lobby, Player& from, Player& to, bool allied, bool forced) {
  if (!both_seated(from, to)) return;
  lobby_note_alliance(lobby, from, to, allied, forced);
  // Only the machine that runs the player sends the record; the others note the change and do not
  // echo it.
  if (runs_here(from)) {
    send_alliance(lobby, from, everybody,
                  alliance(from, to, allied, forced ? alliance_flag::forced : alliance_flag::announced));
  }
  lobby_notice(lobby, LobbyNotice::sides_changed);
}

void lobby_announce_alliance(Lobby& lobby, Player& from, Player& to, bool allied) {
  if (!both_seated(from, to)) return;
  if (runs_here(from)) return lobby_set_alliance(lobby, from, to, allied, false);
  // The player belongs to another machine, so nothing is changed here: his machine is asked to do
  // it.
  send_alliance(lobby, local_player(lobby), id_of(from), alliance(from, to, allied, alliance_flag::requested));
}

void lobby_tell_alliances(const Lobby& lobby, u32 listener) {
  const Player& from = local_player(lobby);
  for (const Player& to : seats(*lobby.game)) {
    // Tells the local player's own alliances only, with their present values, so ended alliances
    // are told as well.
    if (&to == &from || !slot_active(to)) continue;
    lobby_send(lobby, id_of(from), listener,
               record_bytes(alliance(from, to, from.allies[to.player_id], alliance_flag::announced)));
  }
  lobby_flush(lobby);
}

void lobby_send_team(const Lobby& lobby, const Player& player) {
  if (!runs_here(player)) return;
  lobby_send(lobby, id_of(player), everybody, record_bytes(TeamRecord{.player = id_of(player), .team = player.team}));
  lobby_flush(lobby);
}

// His own machine may never have seen him in one team with them, and then breaks nothing.
void lobby_note_team(Lobby& lobby, Player& player, u8 team) {
  const u8 old = std::exchange(player.team, team);
  if (old == team || old == no_team) return;
  for (Player& mate : seats(*lobby.game)) {
    // Forced, so both directions are cleared. Only this machine's state changes; nothing is sent.
    if (&mate != &player && slot_active(mate) && mate.team == old)
      lobby_note_alliance(lobby, player, mate, false, true);
  }
}

void lobby_change_team(Lobby& lobby, i32 seat, u8 team) {
  Player& player = slot_player(lobby, seat);
  const u8 old = std::exchange(player.team, team);
  lobby_send_team(lobby, player);  // first, or a room that still sees team-mates would ally them again
  for (Player& mate : seats(*lobby.game)) {
    // The new team is already stored, but the loop looks for members of the old one. A player who
    // had no team has no alliances to break.
    if (old == no_team || &mate == &player || !slot_active(mate) || mate.team != old) continue;
    lobby_set_alliance(lobby, player, mate, false, true);
    // Reached only when a mate was left behind. lobby_update_ally_matrix sets the flag again if
    // the new team has several members.
    set_flag2(player_info(lobby, player), setup_flag2::allied_victory, false);
  }
}

void lobby_cycle_team(Lobby& lobby, Panel& panel, i32 seat) {
  // Steps through all teams, then to no_team, and from there back to 0.
  lobby_change_team(lobby, seat, static_cast<u8>((slot_player(lobby, seat).team + 1) % (no_team + 1)));
  lobby_update_ally_matrix(lobby);
  lobby_update_team_icons(lobby, panel);
}

void lobby_update_ally_matrix(Lobby& lobby) {
  for (Player& player : seats(*lobby.game)) {
    if (!slot_active(player)) continue;
    for (i32 seat = 0; seat < seat_count; ++seat) {
      const Player& mate = slot_player(lobby, seat);
      // Everyone is allied with himself, team or not. Only ones are written here, so alliances
      // agreed outside the teams survive each update.
      if (&mate == &player ||
          (player.team != no_team && mate.team == player.team && mate.controller != controller::none)) {
        player.allies[seat] = player.allied_by[seat] = 1;
      }
    }
    // A player without a team has a member count of 0, so he gets the flag only through the rule.
    set_flag2(player_info(lobby, player), setup_flag2::allied_victory,
              team_member_count(lobby, player.team) > 1 || lobby_rules(lobby).teams_allied_victory_kept.on);
  }
}

void lobby_update_team_icons(Lobby& lobby, Panel& panel) {
  i32 shown = 0;
  for (const Player& player : seats(*lobby.game)) {
    if (!live(lobby, player) || (lobby_launched(lobby) && player_info(lobby, player).colour == no_colour)) continue;
    const i32 members = team_member_count(lobby, player.team);
    // In the room an icon belongs to its seat, but after the launch the icons are packed: players
    // in seats 0 and 3 get icons 0 and 1. Each team has two stages, so team 3 shows 6 with mates
    // and 7 alone.
    panel_set_stage(panel, numbered("TEAMICONS", lobby_launched(lobby) ? shown++ : seat_of(lobby, player)),
                    members == 0 ? no_team_icon : player.team * 2u + (members == 1));
  }
}

void lobby_apply_team_steps(Lobby& lobby, const team_rules::TeamSteps& steps) {
  for (const team_rules::TeamStep& step : steps.steps) {
    Player& player = slot_player(lobby, step.seat);
    if (step.kind == team_rules::TeamStep::alliance) {
      lobby_announce_alliance(lobby, player, slot_player(lobby, step.other), step.value);
      continue;
    }
    player.team = step.value;
    // The record carries a mark for a dealt team and goes out in the local player's name, so it
    // also works for seats of other machines, which lobby_send_team would skip.
    const TeamRecord dealt{.player = id_of(player), .team = static_cast<u8>(step.value | netgame::team_dealt)};
    lobby_send(lobby, id_of(local_player(lobby)), everybody, record_bytes(dealt));
    lobby_flush(lobby);
  }
}

i32 team_member_count(const Lobby& lobby, u8 team) {
  // Players without a team are not a team together, and the value must not be counted as one.
  if (team >= no_team) return 0;
  return static_cast<i32>(
      std::ranges::count_if(seats(*lobby.game), [&](const Player& p) { return live(lobby, p) && p.team == team; }));
}

std::optional<u8> lobby_all_on_one_team(const Lobby& lobby) {
  std::optional<u8> team;
  for (const Player& player : seats(*lobby.game)) {
    if (!player.active || slot_watches(lobby, player)) continue;  // a watcher is nobody's enemy
    // A single player without a team, or two different teams, gives an empty answer. It is also
    // empty when nobody plays.
    if (player.team >= no_team || (team && team != player.team)) return {};
    team = player.team;
  }
  return team;
}

}  // namespace zq::ui::frontend_multiplayer
