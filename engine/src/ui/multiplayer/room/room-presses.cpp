// What the buttons of the battle room do.
#include <algorithm>

#include "base/game-loop.h"
#include "data/campaigns/campaign.h"
#include "data/match-rules.h"
#include "netgame/unit-checksums.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/colours.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/room-screen.h"
#include "ui/multiplayer/room/seating.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

constexpr u32 computer_grace_ticks = 30;  // a double click does not send a new computer away again

// Pairs the record for the players in the room with the public listing. On a guest the second call
// returns without doing anything.
void commit(Lobby& lobby) {
  lobby_send_player_info(lobby);
  lobby_publish_session(lobby);
}

// --- A seat's row ---

void offer_computer(Lobby& lobby, i32 seat) {
  const PlayerSetupInfo* host = host_info(lobby);
  // Before the host is known, the tests that depend on it are skipped. Only a closed game is
  // explained to the user; the other refusals are silent.
  if (host && has_option(*host, setup_option::closed))
    return lobby_message(lobby, "Can't add another player when game is closed.");
  if (lobby.launch_locked || (host && commander_mode(*host) == deathmatch)) return;
  // A second computer needs the rule for several of them. The count covers the whole game, not
  // just this machine.
  const bool has_one = std::ranges::count(seats(*lobby.game), controller::computer, &Player::controller) > 0;
  if (has_one && !lobby_rules(lobby).setup_multiple_local_ai.on) return;
  lobby_add_computer(lobby, seat);
  lobby_notice(lobby, LobbyNotice::computer_added);
}

LobbyAction press_name(Lobby& lobby, i32 seat) {
  Player& player = slot_player(lobby, seat);
  i32& player_limit = lobby.session.player_limit;
  lobby_sound(lobby, "Multi");
  // For the host, presses take a seat from empty to blocked, then to a computer, then to that
  // computer's removal. A guest's press on an empty seat offers a computer right away.
  if (player.controller == controller::none && local_seat_hosts(lobby)) {
    slot_set_status(lobby, player, blocked_seat);
    player.network_id = static_cast<i32>(nobody);
    // A blocked seat lowers the listed limit and reopening raises it again: 8 becomes 7, then 8.
    // The two must stay paired or the listing drifts.
    --player_limit;
  } else if (player.controller == controller::none) {
    offer_computer(lobby, seat);
  } else if (player.controller == blocked_seat) {
    // The seat is emptied before a computer is offered. If the offer is declined, it stays open
    // for a player.
    lobby_empty_seat(lobby, seat);
    ++player_limit;
    lobby_publish_session(lobby);
    offer_computer(lobby, seat);
  } else if (player.controller == controller::computer) {
    // Strictly more than 30 ticks must have passed: at 30 the press leaves the computer seated, at
    // 31 it sends it away.
    if (base::game_loop::scaled_clock_elapsed(lobby_now(lobby), player.link.join_tick) > computer_grace_ticks) {
      lobby_reject(lobby, id_of(player), refusal::rejected);
    }
  } else if (runs_elsewhere(player) && local_seat_hosts(lobby)) {
    // Removing a player from another machine needs a confirmation first. The seat is remembered
    // for that step, and the early return skips the commit because nothing has changed yet.
    lobby.confirm_seat = static_cast<u8>(seat);
    return LobbyAction::confirm_removal;
  }
  commit(lobby);
  return LobbyAction::none;
}

void press_logo(Lobby& lobby, const Player& player) {
  lobby_sound(lobby, "Multi");
  // Asks for the next colour without wrapping or checking for duplicates here; that is left to
  // lobby_request_color.
  lobby_request_color(lobby, player, player_info(lobby, player).colour + 1u);
}

void press_side(Lobby& lobby, const Player& player) {
  PlayerSetupInfo& setup = player_info(lobby, player);
  const PlayerSetupInfo* host = host_info(lobby);
  lobby_sound(lobby, "Multi");
  // Watching is the extra stop after the last side. With two sides, a human goes 0, 1, watching,
  // 0.
  if (slot_watches(lobby, player)) {
    set_option(setup, setup_option::watching, false);
    setup.side = 0;
  } else if (++setup.side >= lobby.game->side_count) {
    // The side returns to 0 whether or not watching follows. A computer, or a human where the host
    // does not admit watchers, simply starts over.
    setup.side = 0;
    set_option(setup, setup_option::watching,
               player.controller == controller::human && host && has_option(*host, setup_option::watchers_allowed));
  }
  lobby_notice(lobby, LobbyNotice::sides_changed);
}

void press_ally(Lobby& lobby, Player& other) {
  Player& self = local_player(lobby);
  // Read before the team change below, so that leaving the team can't alter which way the press
  // toggles.
  const bool was_allied = self.allies[seat_of(lobby, other)];
  // A press on a teammate takes the local player out of the shared team before the single alliance
  // is changed.
  if (self.team != no_team && self.team == other.team) lobby_change_team(lobby, lobby.game->local_player, no_team);
  lobby_set_alliance(lobby, self, other, !was_allied, false);
  lobby_sound(lobby, was_allied ? "Multi" : "Ally");
  lobby_say_alliance(lobby, other, !was_allied);
}

void lobby_cycle_resolution(Lobby& lobby, bool backwards) {
  PlayerSetupInfo& setup = local_info(lobby);
  const auto modes = lobby.services.display_modes ? lobby.services.display_modes() : std::vector<DisplayMode>{};
  const auto now = std::ranges::find_if(
      modes, [&](const DisplayMode& m) { return m.width == setup.screen_width && m.height == setup.screen_height; });
  // A current mode that is not in the list leaves everything as it is. An empty list ends here
  // too, before the remainder by its size.
  if (now == modes.end()) return;
  // Going back adds size minus one in place of subtracting: from place 0 of 4, (0 + 3) % 4 gives
  // 3, with no negative step.
  const DisplayMode next =
      modes[(static_cast<std::size_t>(now - modes.begin()) + (backwards ? modes.size() - 1 : 1)) % modes.size()];
  // Stored in the session as well, from where choose_options takes the size at the next entry.
  setup.screen_width = static_cast<u16>(lobby.session.screen_width = next.width);
  setup.screen_height = static_cast<u16>(lobby.session.screen_height = next.height);
}

void press_ready(Lobby& lobby, Control& box) {
  lobby_sound(lobby, "Multi");
  // The box is reset before its value is copied, so a player without the host's map can neither
  // look ready nor be sent as ready.
  if (!lobby_has_host_map(lobby)) box.value = 0;
  set_option(local_info(lobby), setup_option::ready, box.value);
  lobby_share_readiness(lobby);
}

// Nothing when the press was not in this row.
std::optional<LobbyAction> press_in_row(Lobby& lobby, Panel& panel, i32 seat) {
  // Seats are tried one at a time, and an empty result passes the press on to the next row and
  // then to the buttons outside the rows.
  Player& player = slot_player(lobby, seat);
  const auto pressed = [&](const char* name) { return panel_selected_is(panel, numbered(name, seat)); };
  const bool own = seat == lobby.game->local_player;
  // Returns directly, since press_name does its own commit and may ask for a confirmation. The
  // branches further down share the send at the end.
  if (pressed("PLAYER") && !own) return press_name(lobby, seat);
  // The press is used up here with a refusal sound, so a locked launch keeps its sides, alliances
  // and teams.
  if (lobby_launch_locked(lobby) && (pressed("SIDE") || pressed("ALLY") || pressed("TEAMICONS"))) {
    lobby_sound(lobby, "notoktobuild");
    return LobbyAction::none;
  }
  if (pressed("LOGO") && runs_here(player)) {
    press_logo(lobby, player);
  } else if (pressed("SIDE") && runs_here(player)) {
    press_side(lobby, player);
  } else if (pressed("ALLY") && !own) {
    press_ally(lobby, player);
  } else if (pressed("TEAMICONS") && runs_here(player)) {
    lobby_sound(lobby, "Ally");
    lobby_cycle_team(lobby, panel, seat);
  } else if (pressed("RES") && own) {
    lobby_sound(lobby, "Multi");
    lobby_cycle_resolution(lobby, panel.press_value == right_button);
  } else if (pressed("READY") && own) {
    // Passes the pressed control itself, because readiness is taken from its value and may have to
    // be reset there.
    press_ready(lobby, *panel_at(panel, panel.pressed));
  } else {
    return {};
  }
  lobby_send_player_info(lobby);
  return LobbyAction::none;
}

// --- The host's options ---

bool press_option(Lobby& lobby, const Panel& panel) {
  using namespace setup_option;
  // Each button toggles one option bit. GAMEOPEN works on the closed bit, so its meaning is
  // reversed: setting the bit shuts the game.
  constexpr std::pair<const char*, u16> switches[] = {{"WATCHING", watchers_allowed},
                                                      {"CHEATING", cheats},
                                                      {"FIXEDLOC", fixed_starts},
                                                      {"MAPPING", mapping},
                                                      {"GAMEOPEN", closed}};
  PlayerSetupInfo& setup = local_info(lobby);
  const auto pressed =
      std::ranges::find_if(switches, [&](const auto& one) { return panel_selected_is(panel, one.first); });
  if (pressed != std::end(switches)) {
    set_option(setup, pressed->second, !has_option(setup, pressed->second));
    // Once watchers are no longer admitted, the local player can't go on watching.
    if (!has_option(setup, watchers_allowed)) set_option(setup, watching, false);
  } else if (panel_selected_is(panel, "COMMANDER")) {
    // Runs from 0 up to deathmatch and then back to 0.
    set_commander_mode(setup, (commander_mode(setup) + 1) % (deathmatch + 1));
  } else if (panel_selected_is(panel, "LOSTYPE")) {
    // Both options are read before either is written. The presses go from neither, to sight with
    // altitude, to sight alone, and back to neither.
    const bool sight = has_option(setup, line_of_sight), altitude = has_option(setup, altitude_sight);
    set_option(setup, line_of_sight, !sight || altitude);
    set_option(setup, altitude_sight, !sight);
  } else {
    return false;
  }
  lobby_sound(lobby, "Multi");
  commit(lobby);
  return true;
}

// The name of one that somebody needs and that is out of the match; else empty.
std::string missing_commander(const Lobby& lobby) {
  for (const Player& player : seats(*lobby.game)) {
    const u8 side = player_info(lobby, player).side;
    // Empty seats and watchers need no commander. A side beyond the table is skipped before it is
    // used as an index.
    if (!player.active || slot_watches(lobby, player) || side >= lobby.game->side_count) continue;
    const std::string name{text_of(lobby.game->sides[side].commander)};
    if (!unit_sync_lookup(lobby, netgame::sync::unit_type_id(name)).agreed) return name;
  }
  return "";
}

// How many may start on the map, when they are fewer than want to. One that places units of its own may seat more than
// it has starts for.
std::optional<u32> too_few_starts(const Lobby& lobby) {
  const auto* map = lobby.maps.bound_map_context ? lobby.maps.bound_map_context() : nullptr;
  // Without a way to count starts there is nothing to compare, so no limit is reported.
  if (!lobby.maps.starts || (map && !map->units.empty() && lobby_rules(lobby).setup_map_scripted_units.on)) return {};
  const auto playing = static_cast<u32>(std::ranges::count_if(
      seats(*lobby.game), [&](const Player& player) { return player.active && !slot_watches(lobby, player); }));
  const u32 starts = lobby.maps.starts(playing);
  // With 6 playing and 4 starts the answer is 4. With as many starts as players, or more, there is
  // no answer and the match may go on.
  return starts < playing ? std::optional{starts} : std::nullopt;
}

LobbyAction press_start(Lobby& lobby) {
  // The button may be a pass behind the room.
  if (!local_seat_hosts(lobby) || !lobby_ready_to_start(lobby) || !unit_sync_complete(lobby)) return LobbyAction::none;
  // A true result ends this press without a sound or a message.
  if (seat_neutral_computer(lobby)) return LobbyAction::none;
  lobby_sound(lobby, "BigButton");
  // The refusals come first, and the watchers' removal and the started option follow them. A start
  // that is turned down therefore leaves the room open.
  if (lobby_all_on_one_team(lobby)) {
    lobby_message(lobby, "Can not start game with all players on the same team.");
    return LobbyAction::none;
  }
  if (const std::string commander = missing_commander(lobby); !commander.empty()) {
    lobby_message(lobby, lobby_translate(lobby, "Can not start game: the commander %s is not the same on all machines.",
                                         "%s", commander));
    return LobbyAction::none;
  }
  // A host without a map is sent to choose one instead of getting an error.
  if (!lobby_has_map(lobby)) {
    lobby_sound(lobby, "Multi");
    return LobbyAction::choose_map;
  }
  if (const auto starts = too_few_starts(lobby)) {
    lobby_message(lobby, lobby_translate(lobby, "Can not start game: there are too many players for this map.") + " " +
                             lobby_translate(lobby, "Places:") + " " + std::to_string(*starts));
    return LobbyAction::none;
  }
  PlayerSetupInfo& setup = local_info(lobby);
  lobby_reject_unwanted_watchers(lobby);
  // Set before the commit, because the player record carries it to the others and the listing
  // derives its in-play flag from it.
  set_option(setup, setup_option::started, true);
  commit(lobby);
  // Remembers the chosen options for the match, and for take_last_options when this host next
  // opens a room.
  lobby.session.start = {.commander_mode = commander_mode(setup),
                         .mapping = has_option(setup, setup_option::mapping),
                         .line_of_sight = has_option(setup, setup_option::line_of_sight),
                         .altitude_sight = has_option(setup, setup_option::altitude_sight),
                         .second_commander_mode = commander_mode(setup)};
  lobby_notice(lobby, LobbyNotice::match_started);
  return LobbyAction::start;
}

LobbyAction carry_out_press(Lobby& lobby, Panel& panel) {
  const auto pressed = [&](const char* name) { return panel_selected_is(panel, name); };
  // The rows go first; the host's options and the remaining buttons are tried only when no row
  // took the press.
  for (i32 seat = 0; seat < seat_count; ++seat) {
    if (const auto action = press_in_row(lobby, panel, seat)) return *action;
  }
  if (press_option(lobby, panel)) return LobbyAction::none;
  for (const ModLobbyButton& button : kModLobbyButtons) {
    if (!pressed(button.name)) continue;
    lobby_sound(lobby, "Multi");
    // A mod button acts as if its chat text had been typed, so it takes the same path as the
    // message box below.
    lobby_enter_chat_line(lobby, button.chat);
  }
  if (pressed("MESSAGE")) {
    lobby_enter_chat_line(lobby, panel_text(panel, "MESSAGE"));
    // Cleared after the text has been handed over, ready for the next line.
    panel_set_text(panel, "MESSAGE", "");
  } else if (pressed("START")) {
    return press_start(lobby);
  } else if (pressed("RESTRICTIONS")) {
    lobby_sound(lobby, "Options");
    return LobbyAction::restrictions;
  } else if (pressed("MAP") || pressed("MAPNAME")) {
    lobby_sound(lobby, "Multi");
    // A guest, or a host under a locked launch, may look at the map but not change it.
    return local_seat_hosts(lobby) && !lobby_launch_locked(lobby) ? LobbyAction::choose_map : LobbyAction::view_map;
  } else if (pressed("PREVMENU")) {
    lobby_sound(lobby, "Previous");
    // The departure is announced before the screen is left; lobby_handle_event flushes it
    // afterwards.
    lobby_reject(lobby, id_of(local_player(lobby)), refusal::left);
    return LobbyAction::leave;
  }
  return LobbyAction::none;
}

}  // namespace

LobbyAction lobby_handle_event(Lobby& lobby, Panel& panel) {
  if (panel.pressed < 0) return LobbyAction::none;
  const LobbyAction action = carry_out_press(lobby, panel);
  // Cleared only after the press was carried out, since the handlers look up the pressed control.
  // Left as it was, the same press would be handled again on the next call.
  panel.pressed = -1;
  // Typing goes back to the chat box after each press.
  panel_set_focus(panel, "MESSAGE");
  // Sends what the handlers queued without flushing it themselves.
  lobby_flush(lobby);
  return action;
}

}  // namespace zq::ui::frontend_multiplayer
