/*
 * Brings players into seats and takes them out again. A computer comes in two steps:
 * lobby_add_computer reserves the seat and gets an id from the network, and lobby_add_player later
 * finds the seat by that id and makes it active. Removal goes through lobby_reject, which notes
 * the reason, tells the others and has the seat retired. When the player is this machine's own
 * human, only the reasons are noted, and the next lobby_tick sees his and leaves the room.
 */
#include "ui/multiplayer/room/seating.h"

#include <algorithm>

#include "data/campaigns/campaign.h"
#include "data/match-rules.h"
#include "sim/rules/scenario/mission-units.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/colours.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/recorder-lines.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

constexpr u16 computer_unit_limit = 100;

Player* first_empty_seat(const Lobby& lobby) {
  const auto all = seats(*lobby.game);
  // A blocked seat has a controller value of its own, so it is not found here and not given out.
  const auto found = std::ranges::find(all, controller::none, &Player::controller);
  return found == all.end() ? nullptr : &*found;
}

void fill_computer_setup(const Lobby& lobby, PlayerSetupInfo& setup) {
  const SessionRecord& session = lobby.session;
  setup.memory = local_info(lobby).memory;
  // The whole word is replaced, so a computer starts with no option set, and only the player count
  // in its bits.
  setup.options = session.player_count & setup_option::player_count_mask;
  set_flag2(setup, setup_flag2::password, session.password[0] != 0);
  set_flag2(setup, setup_flag2::launched, lobby_launch_active(lobby));
  setup.screen_width = static_cast<u16>(session.screen_width);
  setup.screen_height = static_cast<u16>(session.screen_height);
  setup.max_units = computer_unit_limit;
  setup.version_major = lobby.wire_rules.version_major;
  setup.version_minor = lobby.wire_rules.version_minor;
}

void end_quick_base(Lobby& lobby) {
  // The local seat's note decides for the room, and the notes of all seats are cleared together.
  if (!seat_notes(lobby, lobby.game->local_player).quick_base) return;
  if (local_seat_hosts(lobby)) recorder_say(lobby, "New player. Quick base toggled off");
  for (SeatNotes& notes : lobby.notes) notes.quick_base = false;
}

void tell_refusal(const Lobby& lobby, const Player* speaker, u32 id, u8 code) {
  // Somebody who is leaving himself no longer speaks for this machine.
  if (!speaker || speaker->leave_reason != refusal::none) return;
  lobby_send(lobby, id_of(*speaker), everybody,
             netgame::record_bytes(netgame::RefusalRecord{.player = id, .code = code}));
}

// The seats stay as they are: the room ends with its next pass.
void leave_with_all_local_seats(Lobby& lobby, u8 code) {
  for (Player& player : seats(*lobby.game)) {
    if (!runs_here(player)) continue;
    // Has to come before the reason is set, because tell_refusal is silent for a speaker who
    // already has one.
    tell_refusal(lobby, &player, id_of(player), code);
    player.leave_reason = code;
  }
}

void remove_machine_of(Lobby& lobby, Player& human) {
  // Read now, because retiring the slot below can empty the seat that holds the flag.
  const bool hosted = player_info(lobby, human).flags & setup_flag::host;
  // He has been asked to go. Should he stay, nobody listens to him.
  if (local_seat_hosts(lobby) && !lobby_launched(lobby) && lobby.net.remove_player)
    lobby.net.remove_player(lobby.net.context, id_of(human));
  // The machine's other players go first: same_machine compares them with the human, whose seat
  // must still be filled.
  for (Player& other : seats(*lobby.game)) {
    if (&other != &human && runs_elsewhere(other) && same_machine(lobby, other, human)) retire_slot(lobby, other);
  }
  retire_slot(lobby, human);
  // Without its host the room cannot go on before the launch, so the local player is rejected too,
  // which makes all seats of this machine leave.
  if (hosted && !lobby_launched(lobby)) lobby_reject(lobby, id_of(local_player(lobby)), refusal::host_left);
}

}  // namespace

void lobby_add_computer(Lobby& lobby, i32 seat) {
  lobby_empty_seat(lobby, seat);
  Player& player = slot_player(lobby, seat);
  slot_set_status(lobby, player, controller::computer);
  fill_computer_setup(lobby, player_info(lobby, player));
  player.link.join_tick = lobby_now(lobby);

  const auto& rule = lobby_rules(lobby).setup_ai_player_name_format;
  const std::string name =
      team_rules::format_computer_name(rule.on ? rule.format : "AI:%s", text_of(local_player(lobby).name), seat);
  u32 id = 0;
  // Any answer but zero is a failure, and a network without this call counts as one. The reserved
  // seat is then emptied again before the message is shown.
  if (!lobby.net.add_player ||
      lobby.net.add_player(lobby.net.context, name.c_str(), lobby.session.password, &id) != 0) {
    lobby_empty_seat(lobby, seat);
    const std::string advice = lobby_translate(
        lobby, local_seat_hosts(lobby) ? "Recommended you go to previous screen and re-create the game session."
                                       : "Recommended you go to previous screen and re-join the game session.");
    return lobby_message(lobby,
                         lobby_translate(lobby, "Direct Play failed to add new player.") + "\n\n" + advice + "\n");
  }
  // With this id lobby_add_player recognises the reserved seat when the network announces the
  // computer.
  player.network_id = static_cast<i32>(id);
  player.player_id = static_cast<u8>(seat_of(lobby, player));
  // A first choice that can be shown at once.
  const u8 colour = player_info(lobby, player).colour = lobby_next_free_color(lobby);
  lobby_request_color(lobby, player, colour);  // the host may have given it away
  // Stands in until the announcement, when lobby_add_player puts the announced name in its place.
  set_text(player.name, "Computer");
}

bool lobby_add_player(Lobby& lobby, u32 id, std::string_view name, u32 machine, bool hosts) {
  if (id == everybody || id == nobody) return false;
  Player* player = netgame::player_of_id(*lobby.game, id);
  // An id that is already seated is refused, so a repeated announcement does not count twice. A
  // computer's reserved seat passes, since it has the id but is not active yet.
  if (player && (player->active || player->controller > controller::computer)) return false;
  if (!player) {
    if (!(player = first_empty_seat(lobby))) return false;
    player->controller = controller::remote;
    // A machine's human comes before its computers. Its own word on who is which may come too late.
    const bool follows = machine != 0 && std::ranges::count(lobby.notes, machine, &SeatNotes::machine) > 0;
    player_info(lobby, *player).state = follows ? controller::computer : controller::human;
  }
  const i32 seat = seat_of(lobby, *player);
  set_text(player->name, name);
  set_text(player->chat_name, name);
  player->active = 1;
  player->player_id = static_cast<u8>(seat);
  player->network_id = static_cast<i32>(id);
  player->link.last_heard_tick = lobby_now(lobby);
  player_info(lobby, *player).player_id = id;
  // Must follow the count above, or the player would find his own machine and be taken for a
  // computer. The whole note is replaced, so nothing remains of whoever sat here before.
  seat_notes(lobby, seat) = {.machine = machine, .hosts = hosts};
  ++lobby.session.player_count;
  if (runs_elsewhere(*player)) end_quick_base(lobby);
  lobby_send_player_info(lobby);
  // Goes to the newcomer alone, who has not heard of earlier alliances.
  if (runs_elsewhere(*player)) lobby_tell_alliances(lobby, id);
  return true;
}

bool seat_neutral_computer(Lobby& lobby) {
  const auto& rule = lobby_rules(lobby).setup_map_scripted_units;
  if (!rule.on || !rule.auto_neutral_ai || !lobby.extra_spawn || lobby.neutral_seat_offered) return false;
  const auto* map = lobby.maps.bound_map_context ? lobby.maps.bound_map_context() : nullptr;
  if (!map || !sim::mission_units::has_neutral_map_units(map->units)) return false;
  // Looks at the state in the player info and not at the controller, so a computer from another
  // machine also counts.
  const auto computer = [&](const Player& p) { return player_info(lobby, p).state == controller::computer; };
  const Player* empty = first_empty_seat(lobby);
  // A return here leaves the offer open, so a room that is full now can still get its computer
  // later.
  if (!empty || std::ranges::any_of(seats(*lobby.game), computer) || commander_mode(local_info(lobby)) == deathmatch)
    return false;
  lobby_add_computer(lobby, seat_of(lobby, *empty));
  lobby_post_chat(lobby, "An AI has been added to accept neutral units for this map");
  lobby_post_chat(lobby, "Remove the AI now if you don't want it");
  lobby_post_chat(lobby, "Use +spawnoff to disable extra unit spawn in general");
  // Once set, a computer that the players remove is not seated again.
  return lobby.neutral_seat_offered = true;
}

Player* first_seated_here(const Lobby& lobby, const Player* except) {
  for (Player& player : seats(*lobby.game)) {
    if (runs_here(player) && &player != except) return &player;
  }
  return nullptr;
}

void lobby_reject(Lobby& lobby, u32 id, u8 code) {
  const i32 seat = slot_for_player_id(lobby, id);
  if (seat < 0) return;
  Player& player = slot_player(lobby, seat);
  // This also ends the chain when remove_machine_of rejects the local player in turn.
  if (player.leave_reason != refusal::none) return;  // the first reason is the true one
  if (player.controller == controller::human) return leave_with_all_local_seats(lobby, code);
  tell_refusal(lobby, first_seated_here(lobby), id, code);
  lobby_flush(lobby);  // while the network still knows him
  // Set after the refusal is told, as the speaker may be this very player when he is a computer of
  // this machine.
  player.leave_reason = code;
  if (slot_remote_playing(lobby, player)) return remove_machine_of(lobby, player);
  retire_slot(lobby, player);
}

void lobby_reject_unwanted_watchers(Lobby& lobby) {
  if (has_option(local_info(lobby), setup_option::watchers_allowed)) return;
  for (const Player& player : seats(*lobby.game)) {
    if (runs_elsewhere(player) && slot_watches(lobby, player)) lobby_reject(lobby, id_of(player), refusal::no_watching);
  }
}

void retire_slot(Lobby& lobby, Player& player) {
  const bool launched = lobby_launched(lobby);
  const bool ours_to_remove = player.controller == controller::computer || player.controller == other_remote;
  // The network removes computers and `other_remote` players here; for a human, remove_machine_of
  // has asked already. It has to come before the seat is emptied, while the id can still be read.
  if (!launched && player.active && ours_to_remove && lobby.net.remove_player)
    lobby.net.remove_player(lobby.net.context, id_of(player));
  // After the launch, seats that run here are kept and only those of other machines are emptied.
  if (!launched || !runs_here(player)) lobby_empty_seat(lobby, seat_of(lobby, player));
  // The count is unsigned, so taking one from 0 would give 65535.
  if (u16& count = lobby.session.player_count; count > 0) --count;
}

}  // namespace zq::ui::frontend_multiplayer
