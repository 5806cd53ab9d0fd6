/*
 * Packs the battle room's state into records and queues them through the network callbacks in the
 * lobby, which lobby_flush then pushes out. Player info goes out seat by seat and ends with
 * requests for machine groups, so a seat still without one is asked for again at each send. The
 * host answers such a request in assign_machine_group, and also owns the slot table and the public
 * listing. Senders that depend on hosting test for it themselves and return quietly elsewhere, so
 * callers need not check first.
 */
#include "ui/multiplayer/room/messages.h"

#include "data/match-rules.h"
#include "netgame/machine-groups.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using netgame::record_bytes;

// Widths of the two columns in the listing text: the game name fills characters 0 to 15 and the
// map name 16 to 30.
constexpr std::size_t listed_game_name = 16, listed_map_name = 15;

// Prefers the callback that can name a sender. With plain send, both from and alone are dropped.
// With neither callback set, the record goes nowhere and no error is reported.
void send_to(const LobbyNet& net, u32 from, u32 to, std::span<const u8> record, bool alone) {
  if (net.send_from) {
    net.send_from(net.context, from, to, record.data(), record.size(), alone);
  } else if (net.send) {
    net.send(net.context, to, record.data(), record.size());
  }
}

bool networked(const Lobby& lobby) { return lobby.game->tick_flags & game_flag::network; }

// Cuts first and then fills with blanks, so the result has a fixed width and the column after it
// starts at a known place.
std::string padded(std::string_view text, std::size_t length) {
  std::string field{netgame::cut_chat(text, length)};
  field.resize(length, ' ');
  return field;
}

// 0 when the request can't be met.
u32 group_to_give(const Lobby& lobby, const Player& player, const netgame::MachineGroupRequestRecord& request) {
  // Without share the player keeps the group it has, and 0 there means a refusal. With share, a
  // seated partner's group wins, as when a computer joins the machine that runs it. With no such
  // partner, a free group goes only to a player that has none yet.
  if (!request.share) return player.link.machine_group;
  const i32 partner = slot_for_player_id(lobby, request.partner);
  if (partner >= 0) return slot_player(lobby, partner).link.machine_group;
  return player.link.machine_group ? 0 : netgame::free_machine_group(*lobby.game);
}

}  // namespace

void lobby_send(const Lobby& lobby, u32 from, u32 to, std::span<const u8> record, bool alone) {
  // A broadcast is spread into single sends when machines are shared, because several players may
  // then sit behind one machine and would each bring it a copy. An addressed record, or a
  // broadcast without sharing, passes straight through.
  if (to != everybody || !lobby.session.machines_shared) return send_to(lobby.net, from, to, record, alone);
  u32 ids[player_count];
  const u32 count = netgame::machine_broadcast_targets(*lobby.game, ids);
  for (const u32 id : std::span{ids, count}) send_to(lobby.net, from, id, record, alone);
  if (lobby.extra_target) send_to(lobby.net, from, lobby.extra_target, record, alone);
}

void lobby_flush(const Lobby& lobby) {
  if (lobby.net.flush) lobby.net.flush(lobby.net.context);
}

void lobby_send_player_info(Lobby& lobby) {
  if (!networked(lobby)) return;
  // Alliances are resent only while the team rule is on, but the team itself is sent either way.
  // Both follow the seat's info record, and the single flush at the end covers the whole batch.
  const auto& teams = lobby_rules(lobby).teams_team_number_alliances;
  for (const Player& player : seats(*lobby.game)) {
    if (!runs_here(player)) continue;
    const auto record =
        netgame::player_info_record(player_info(lobby, player), id_of(player), lobby.wire_rules.recorder_protocol);
    lobby_send(lobby, id_of(player), everybody, record_bytes(record));
    if (teams.on) {
      using enum team_rules::AllianceResend;
      const auto slots = team_rules::team_slots(*lobby.game);
      lobby_apply_team_steps(
          lobby, resend_alliances(slots, player.player_id, teams.lobby_rebroadcast == 1 ? by_team : as_flagged));
    }
    lobby_send_team(lobby, player);
  }
  lobby_request_machine_groups(lobby);
  lobby_flush(lobby);
}

void lobby_send_slot_table(Lobby& lobby) {
  if (!networked(lobby) || !local_seat_hosts(lobby)) return;
  netgame::SlotTableRecord table;
  for (i32 seat = 0; seat < seat_count; ++seat) {
    const Player& player = slot_player(lobby, seat);
    // A blocked seat is written as -1 and an empty one as 0, so readers can tell them apart. The
    // blocked test comes first because such a seat must not fall through to the active test.
    const i32 id = player.controller == blocked_seat ? -1 : player.active ? player.network_id : 0;
    // The session keeps the same ids that are sent, so the two can't drift apart.
    table.ids[seat] = lobby.session.slot_table[seat] = id;
  }
  lobby_send(lobby, id_of(local_player(lobby)), everybody, record_bytes(table));
  lobby_flush(lobby);
}

void lobby_request_machine_groups(Lobby& lobby) {
  const i32 host = lobby_host_slot(lobby);
  const u32 own_id = id_of(local_player(lobby));
  for (Player& player : seats(*lobby.game)) {
    // Group 0 means not yet assigned. Seats that have a group are skipped, which makes repeated
    // calls harmless to them.
    if (!slot_active(player) || player.link.machine_group != 0) continue;
    // The host gives its own seats the host group without a message. Other machines must ask, and
    // only once the host is known and runs elsewhere. A computer names this machine's player as
    // its partner so that both end up in one group.
    if (runs_here(player) && local_seat_hosts(lobby)) {
      player.link.machine_group = netgame::host_machine_group;
    } else if (host != no_player && runs_elsewhere(slot_player(lobby, host))) {
      const netgame::MachineGroupRequestRecord request{
          .share = runs_here(player),
          .player = id_of(player),
          .partner = player.controller == controller::computer ? own_id : nobody};
      lobby_send(lobby, own_id, id_of(slot_player(lobby, host)), record_bytes(request));
    }
  }
}

bool assign_machine_group(Lobby& lobby, const netgame::MachineGroupRequestRecord& request) {
  const i32 seat = slot_for_player_id(lobby, request.player);
  // Only the host hands out groups; two machines doing so could give the same one twice.
  if (seat < 0 || !local_seat_hosts(lobby)) return false;
  Player& player = slot_player(lobby, seat);
  const u32 group = group_to_give(lobby, player, request);
  if (group == 0) return false;
  player.link.machine_group = group;
  lobby_send(lobby, id_of(local_player(lobby)), everybody,
             record_bytes(netgame::MachineGroupRecord{.player = id_of(player), .group = static_cast<u8>(group)}));
  return true;
}

SessionDescription lobby_session_description(Lobby& lobby) {
  const SessionRecord& session = lobby.session;
  PlayerSetupInfo& setup = local_info(lobby);
  const bool newer = lobby_launch_active(lobby) && lobby.wire_rules.newer_numbering;
  // The changes to the local setup record must come before the copy below, since the listing data
  // is taken from that record's bytes.
  setup.version_major =
      static_cast<u8>(lobby.wire_rules.version_major + (newer ? netgame::launched_version_offset : 0));
  // The old count is cleared before the new one is set, because setting only adds bits: going from
  // 4 to 3 would otherwise leave 7.
  set_option(setup, setup_option::player_count_mask, false);
  set_option(setup, session.player_count & setup_option::player_count_mask, true);
  set_flag2(setup, setup_flag2::launched, newer);

  SessionDescription description;
  description.text =
      padded(session.game_name, listed_game_name) + padded(lobby.maps.name ? lobby.maps.name() : "", listed_map_name);
  std::memcpy(description.data.data(), record_bytes(setup).data() + offsetof(PlayerSetupInfo, memory),
              description.data.size());
  return description;
}

void lobby_publish_session(Lobby& lobby) {
  if (!lobby.net.describe || !local_seat_hosts(lobby)) return;
  const SessionDescription description = lobby_session_description(lobby);
  const u32 flags =
      session_flag::listed | (has_option(local_info(lobby), setup_option::started) ? session_flag::in_play : 0);
  // The limit is held at 0 or above, as a negative value would become a huge one when made
  // unsigned.
  lobby.net.describe(lobby.net.context, description.text.c_str(), description.data.data(), flags,
                     static_cast<u32>(std::max(lobby.session.player_limit, 0)));
}

}  // namespace zq::ui::frontend_multiplayer
