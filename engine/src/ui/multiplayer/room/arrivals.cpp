// What the battle room makes of the network's events. Every record is checked for its sender's right to send it.
#include <algorithm>

#include "base/ascii.h"
#include "data/match-rules.h"
#include "netgame/machine-groups.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/colours.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/recorder-lines.h"
#include "ui/multiplayer/room/seating.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using namespace netgame;

// A record from a seated player of another machine.
struct Arrival {
  Lobby& lobby;
  Player& sender;
  // The id the record was addressed to. A colour grant names its player only by this.
  u32 to;
  // A view of the event's payload; whatever has to outlive the event must be copied.
  std::span<const u8> bytes;

  i32 seat() const { return seat_of(lobby, sender); }
  // Null when nobody with that id has a seat, so each record's ids have to be tested after this.
  Player* player(u32 id) const {
    const i32 found = slot_for_player_id(lobby, id);
    return found < 0 ? nullptr : &slot_player(lobby, found);
  }
  // A machine may speak for every player on it, not just for the one who sent the record.
  bool speaks_for(const Player& player) const { return same_machine(lobby, sender, player); }
  // Any player on the host's machine passes. Without a host nobody does.
  bool from_host() const {
    const i32 host = lobby_host_slot(lobby);
    return host != no_player && speaks_for(slot_player(lobby, host));
  }
  template <class Record>
  bool apply(bool (*take)(const Arrival&, const Record&)) const {
    Record record;
    // A record that can't be read is refused before `take` sees it.
    return read_record(bytes, record) && take(*this, record);
  }
};

bool take_ping(const Arrival& a, const PingRecord& ping) {
  const Player* pinger = a.player(ping.pinger);
  // Only the echo of a ping that was sent from here tells anything about the way there and back.
  if (!ping.echo || !pinger || !runs_here(*pinger)) return false;
  // Sent at 4920 and back at 5000 gives 80. Anything too long is held at 65535.
  a.sender.link.ping = std::min<u32>(milliseconds(a.lobby) - ping.time_ms, UINT16_MAX);
  return true;
}

bool take_chat(const Arrival& a, const ChatRecord& chat) {
  if (a.lobby.wire_rules.chat_extension && chat.text[0] == 0) return false;
  std::string line = plain_chat(std::string{text_of(chat.text)});
  const std::string speaker = "<" + std::string{text_of(a.sender.name)} + "> ";
  // Announcements go without a name. Before anything else another's could stand, behind letters that draw nothing.
  const bool announces = line[0] == '*' || base::is_letter(line[0]);
  // From a sender called Ann, "<Ann> hi" stays as it is, while "<Ben> hi" becomes "<Ann> <Ben>
  // hi". An empty line gets her name too.
  if (!announces && !line.starts_with(speaker)) line.insert(0, speaker);
  lobby_post_chat(a.lobby, line);
  recorder_chat_line(a.lobby, a.seat(), line);
  return true;
}

bool take_launch(const Arrival& a) {
  if (!a.from_host()) return false;
  // Kept whole, as a copy, because the bytes belong to the event.
  a.lobby.launch_record.assign(a.bytes.begin(), a.bytes.end());
  a.lobby.game->tick_flags |= game_flag::launched;
  set_option(local_info(a.lobby), setup_option::started, true);
  return true;
}

// Only the host's machine deals colours. The wish is always for the sender himself, as the
// record's own content supplies just the colour.
bool take_colour_wish(const Arrival& a, const ColourRecord& wish) {
  if (!local_seat_hosts(a.lobby)) return false;
  lobby_assign_free_color(a.lobby, id_of(a.sender), wish.colour);
  return true;
}

// The other half of take_colour_wish(): the granted colour is entered for the local player it was
// addressed to, and his info then carries it to the others.
bool take_colour(const Arrival& a, const ColourRecord& grant) {
  const Player* player = a.player(a.to);
  if (!player || !runs_here(*player) || !a.from_host() || grant.colour >= colour_count) return false;
  player_info(a.lobby, *player).colour = grant.colour;
  lobby_send_player_info(a.lobby);
  return true;
}

void forget_standing(Lobby& lobby, u32 id) {
  std::erase_if(lobby.standing, [id](const LobbyEvent& newcomer) { return newcomer.player_id == id; });
}

bool take_refusal(const Arrival& a, const RefusalRecord& record) {
  // Comes before the search for a seat, since a newcomer who is still standing has none and the
  // function would return without forgetting him.
  if (a.from_host()) forget_standing(a.lobby, record.player);
  const Player* player = a.player(record.player);
  if (!player || record.code == refusal::none) return false;
  const bool silent_here_too = record.code == refusal::connection_lost && lobby_player_silent(a.lobby, *player);
  // Three grounds are enough: the host says so, the player's own machine says so, or somebody
  // reports a lost connection and the player is silent here as well.
  if (!a.from_host() && !a.speaks_for(*player) && !silent_here_too) return false;
  lobby_reject(a.lobby, record.player, record.code);
  lobby_flush(a.lobby);
  return true;
}

// A seat may claim to host only while no other seat does. Besides, the network must have named it
// as host, or be unable to tell its machine, which is noted as 0.
bool may_host(const Lobby& lobby, i32 seat) {
  const SeatNotes& notes = seat_notes(lobby, seat);
  const i32 host = lobby_host_slot(lobby);
  return (host == no_player || host == seat) && (notes.hosts || notes.machine == 0);
}

// All else that he says counts: the host's map and rules do. But no match can begin with a side that is missing here.
void pass_over_missing_side(const Lobby& lobby, const Player& player, PlayerSetupInfo& told) {
  // With two sides here, a told side of 5 is replaced by the one known before, and the player
  // isn't ready. A count of 0 is treated as 1, so side 0 still passes.
  if (told.side < std::max(lobby.game->side_count, 1u)) return;
  told.side = player_info(lobby, player).side;
  set_option(told, setup_option::ready, false);
}

bool take_player_info(const Arrival& a, const PlayerInfoRecord& record) {
  PlayerSetupInfo told = record.setup;
  const Player* player = a.player(told.player_id);
  if (!player || !a.speaks_for(*player)) return false;
  // Works on the copy and has to precede accept_setup(), which is given the same number of sides.
  pass_over_missing_side(a.lobby, *player, told);
  if (!accept_setup(told, a.lobby.game->side_count)) return false;
  const i32 seat = seat_of(a.lobby, *player);
  // A claim to host without the right to it drops the whole record, not just the flag.
  if (((told.flags & setup_flag::host) && !may_host(a.lobby, seat)) || commander_mode(told) > deathmatch) return false;
  PlayerSetupInfo& setup = player_info(a.lobby, *player);
  if (local_seat_hosts(a.lobby)) told.colour = setup.colour;  // the last grant may still be on its way
  setup = told;
  seat_notes(a.lobby, seat).introduced = true;
  note_shared_machines(a.lobby);
  recorder_note_block(a.lobby, seat);
  return true;
}

bool take_group_wish(const Arrival& a, const MachineGroupRequestRecord& request) {
  const Player* player = a.player(request.player);
  const Player* partner = a.player(request.partner);
  if (!player) return false;
  // Where the network can't tell machines apart, it is this very record that says who shares one.
  const bool vouched = seat_notes(a.lobby, a.seat()).machine != 0;
  // An unvouched sender may also speak for a player without a group, provided that he names
  // himself as the partner.
  const bool own = a.speaks_for(*player) || (!vouched && partner == &a.sender && player->link.machine_group == 0);
  if (request.share && (!own || (partner && !a.speaks_for(*partner)))) return false;
  return assign_machine_group(a.lobby, request);
}

bool take_group(const Arrival& a, const MachineGroupRecord& record) {
  Player* player = a.player(record.player);
  if (!player || !a.from_host() || record.group > last_machine_group) return false;
  player->link.machine_group = record.group;
  return true;
}

// The host deals alliances as he likes; others may only ask for what the team numbers say.
bool take_alliance_request(const Arrival& a, Player& from, Player& to, bool allied) {
  // Both in team 2 allows only a request to ally; different teams, or none, allow only a request
  // to part. The sender must speak for the one who would receive the alliance.
  const bool by_teams = a.speaks_for(to) && allied == (from.team != no_team && from.team == to.team);
  if (!lobby_rules(a.lobby).teams_team_number_alliances.on || !runs_here(from) || !(a.from_host() || by_teams))
    return false;
  lobby_announce_alliance(a.lobby, from, to, allied);
  return true;
}

bool take_alliance(const Arrival& a, const AllianceRecord& record) {
  Player* from = a.player(record.from);
  Player* to = a.player(record.to);
  const bool allied = record.value != 0;
  if (!from || !to || from == to) return false;
  // Has to come before the next test: a request is addressed to the machine of `from`, so its
  // sender normally doesn't speak for him.
  if (record.flag == alliance_flag::requested) return take_alliance_request(a, *from, *to, allied);
  if (!a.speaks_for(*from)) return false;
  // Looked up before lobby_note_alliance() records the change; afterwards a new alliance couldn't
  // be told from a repeated one.
  if (allied && runs_here(*to) && !from->allies[seat_of(a.lobby, *to)]) lobby_sound(a.lobby, "Ally");
  lobby_note_alliance(a.lobby, *from, *to, allied, record.flag != 0 && !allied);  // nobody is forced into friendship
  return true;
}

bool take_team(const Arrival& a, const TeamRecord& record) {
  Player* player = a.player(record.player);
  // The `team_dealt` bit marks a number dealt by the host, which only his machine may send.
  // Without the bit the player's own machine has to be the sender.
  if (!player || !((record.team & team_dealt) ? a.from_host() : a.speaks_for(*player))) return false;
  const auto& rule = lobby_rules(a.lobby).teams_team_number_alliances;
  if (!rule.on) {
    if (record.team > no_team) return false;
    lobby_note_team(a.lobby, *player, record.team);
    return true;
  }
  // Under this rule a team number can also alter alliances. The rule code answers with the number
  // to store, or none to refuse the record, and with the steps that follow from it.
  const auto received = team_rules::receive_team_number(team_rules::team_slots(*a.lobby.game), player->player_id,
                                                        record.team, rule.bit7_keeps_alliances);
  if (!received.team) return false;
  // Stored before the steps are applied, so that they meet the new number.
  player->team = *received.team;
  lobby_apply_team_steps(a.lobby, received.steps);
  return true;
}

bool take_slot_table(const Arrival& a, const SlotTableRecord& table) {
  if (!a.from_host()) return false;
  for (i32 seat = 0; seat < seat_count; ++seat) a.lobby.session.slot_table[seat] = table.ids[seat];
  return true;
}

bool take_unit_sync(const Arrival& a) {
  // The host listens to every machine, the others only to his.
  if (!a.lobby.sync.is_host && !a.from_host()) return false;
  unit_sync_receive(a.lobby, a.bytes, a.seat());
  return true;
}

bool take_message(Lobby& lobby, const LobbyEvent& event) {
  const i32 seat = slot_for_player_id(lobby, event.player_id);
  // The seat is tested first because slot_player() needs a valid one, and the length before the
  // first byte is read below. Records in the name of a player who runs here are dropped.
  if (seat < 0 || event.length == 0 || event.length > max_lobby_message || runs_here(slot_player(lobby, seat)))
    return false;
  const Arrival a{lobby, slot_player(lobby, seat), event.to, {event.payload, event.length}};
  // Noted before the record is judged: even one that is refused shows that the sender is still
  // there.
  a.sender.link.last_heard_tick = lobby_now(lobby);
  switch (event.payload[0]) {
    case lobby_kind::ping:
      return a.apply(take_ping);
    case lobby_kind::chat:
      return a.apply(take_chat);
    case lobby_kind::launch:
      return take_launch(a);
    case lobby_kind::colour_wanted:
      return a.apply(take_colour_wish);
    case lobby_kind::colour_granted:
      return a.apply(take_colour);
    case lobby_kind::unit_sync:
      return take_unit_sync(a);
    case lobby_kind::refusal:
      return a.apply(take_refusal);
    case lobby_kind::player_info:
      return a.apply(take_player_info);
    case lobby_kind::group_wanted:
      return a.apply(take_group_wish);
    case lobby_kind::group_given:
      return a.apply(take_group);
    case lobby_kind::alliance:
      return a.apply(take_alliance);
    case lobby_kind::team:
      return a.apply(take_team);
    case lobby_kind::slot_table:
      return a.apply(take_slot_table);
    case lobby_kind::recorder:
      return lobby.wire_rules.recorder_protocol && recorder_lobby_record(lobby, seat, a.bytes);
    default:
      return false;
  }
}

// He hears who hosts, so that he believes the refusal.
void turn_away(Lobby& lobby, u32 id, u8 verdict) {
  // He has no seat to be reached by, so he is named as an extra recipient until the flush has sent
  // everything off; only then is this reset.
  lobby.extra_target = id;
  lobby_send_player_info(lobby);
  if (const Player* speaker = first_seated_here(lobby); speaker && speaker->leave_reason == refusal::none) {
    lobby_send(lobby, id_of(*speaker), everybody, record_bytes(RefusalRecord{.player = id, .code = verdict}));
  }
  lobby_flush(lobby);
  lobby.extra_target = 0;
}

bool take_newcomer(Lobby& lobby, const LobbyEvent& event) {
  if (event.verdict != refusal::none) {
    turn_away(lobby, event.player_id, event.verdict);
    return false;
  }
  if (lobby_add_player(lobby, event.player_id, text_of(event.name), event.machine, event.hosts)) return true;
  // Adding fails both for a player already seated and for want of a seat. The first is a repeated
  // arrival and needs no answer.
  if (slot_for_player_id(lobby, event.player_id) >= 0) return false;
  if (local_seat_hosts(lobby)) {
    turn_away(lobby, event.player_id, refusal::full);
  } else {
    // Turning him away is the host's business. Here he waits, and lobby_apply_event() tries him
    // again at the next event.
    lobby.standing.push_back(event);
  }
  return false;
}

}  // namespace

bool lobby_apply_event(Lobby& lobby, const LobbyEvent& event) {
  // The list is emptied before the loop because take_newcomer() may put the same player back;
  // adding to the list being walked would break the loop.
  for (const LobbyEvent& newcomer : std::exchange(lobby.standing, {})) take_newcomer(lobby, newcomer);
  switch (event.kind) {
    case LobbyEventKind::joined:
      return take_newcomer(lobby, event);
    case LobbyEventKind::left:
      // Done before the seat is looked up, or one who left while standing would be tried again
      // later.
      forget_standing(lobby, event.player_id);
      if (slot_for_player_id(lobby, event.player_id) < 0) return false;
      lobby_reject(lobby, event.player_id, refusal::rejected);
      lobby_flush(lobby);
      return true;
    case LobbyEventKind::message:
      return take_message(lobby, event);
    case LobbyEventKind::session_lost:
      // An earlier reason, such as a refusal, is kept: the lost session is then only its
      // consequence.
      if (u8& reason = local_player(lobby).leave_reason; reason == refusal::none) reason = refusal::connection_lost;
      return true;
    default:
      return false;
  }
}

}  // namespace zq::ui::frontend_multiplayer
