// The list of games that were found, and the wait for the host of a launched one.
#include <algorithm>

#include "present/text/game-text.h"
#include "ui/multiplayer/connection-screens.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// These are the names of the list controls, in the order of the cells from row_of. Both must
// change together, as game_list_update pairs them by index.
constexpr const char* columns[] = {"GAMENAME", "PLAYERS", "MAPNAME",   "STATUS",  "METAL",
                                   "ENERGY",   "PING",    "COMMANDER", "FULLMAP", "LOS"};
// A session's name holds the game's name in its first 16 characters and the map's name after them.
constexpr std::size_t listed_game_name = 16, listed_nickname = 10;
constexpr u32 host_wait_ms = 20'000, host_poll_ms = 500, exit_notice_ms = 4'000;

// As much of the host's setup record as a listing has.
PlayerSetupInfo listed_setup(const SessionEntry& session) {
  // The listing's bytes go in from `memory` on; the fields before it keep their defaults, so
  // nothing should be read from those.
  PlayerSetupInfo setup;
  std::memcpy(reinterpret_cast<u8*>(&setup) + offsetof(PlayerSetupInfo, memory), session.session_data.data(),
              session.session_data.size());
  return setup;
}

bool compatible(const Lobby& lobby, const PlayerSetupInfo& host) {
  return info_version_compatible(host, lobby.wire_rules.version_major, lobby.wire_rules);
}

// The first match wins: a closed game that has also started reads "Lock", and one of another
// version reads "VER!" whatever else holds.
const char* status_of(const Lobby& lobby, const PlayerSetupInfo& host) {
  if (!compatible(lobby, host)) return "VER!";
  if (has_option(host, setup_option::closed)) return "Lock";
  if (has_option(host, setup_option::started)) return "Play";
  return host.flags2 & setup_flag2::launched ? "QM" : "Open";
}

std::array<std::string, std::size(columns)> row_of(const Lobby& lobby, const SessionEntry& session) {
  using std::to_string;
  const PlayerSetupInfo host = listed_setup(session);
  // The min keeps substr from throwing on a name shorter than 16 characters, whose map is then
  // empty.
  const std::string name{text_of(session.name)}, map = name.substr(std::min(name.size(), listed_game_name));
  const u32 commander = commander_mode(host);
  // Trailing blanks of the map are cut; for a map of blanks only, npos + 1 wraps to 0 and leaves
  // an empty text. Metal and energy are kept in hundreds, so 10 shows as 1000.
  return {name.substr(0, listed_game_name),
          to_string(host.options & setup_option::player_count_mask) + "/" + to_string(session.max_players),
          present::file_name_text(map.substr(0, map.find_last_not_of(' ') + 1)),
          lobby_translate(lobby, status_of(lobby, host)),
          to_string(host.metal * 100),
          to_string(host.energy * 100),
          to_string(host.best_ping),
          lobby_translate(lobby, commander == 0   ? "No"
                                 : commander == 1 ? "Yes"
                                                  : "DM"),
          lobby_translate(lobby, has_option(host, setup_option::mapping) ? "Blk" : "Gray"),
          lobby_translate(lobby, has_option(host, setup_option::line_of_sight) ? "No" : "Yes")};
}

// A row below 0 becomes the first and one past the end the last, so with a list control and at
// least one session there is always a choice. The pointer goes into `state.sessions` and is good
// only until the next update.
const SessionEntry* selected_session(const ConnectState& state, const Panel& panel) {
  const Control* list = panel_control(panel, "GAMENAME");
  if (!list || state.sessions.empty()) return nullptr;
  return &state.sessions[std::min<std::size_t>(static_cast<std::size_t>(std::max<i32>(list->selected_row, 0)),
                                               state.sessions.size() - 1)];
}

std::string_view listed(std::string_view nickname) { return netgame::cut_chat(nickname, listed_nickname); }

// The field has only the first letters of a longer name, which stays until others are typed.
void take_nickname(SessionRecord& session, const Panel& panel) {
  const std::string typed = panel_text(panel, "NICKNAME");
  if (typed != listed(session.nickname)) set_text(session.nickname, typed);
}

ConnectAction start_new_game(Lobby& lobby, const Panel& panel) {
  if (!lobby_launch_active(lobby)) lobby_sound(lobby, "BigButton");
  take_nickname(lobby.session, panel);
  return ConnectAction::new_game;
}

// Goes through the reasons to refuse in order, and each answers `none`, which keeps the screen.
// The password and `chosen_session` are written only when all have passed, so a refused game
// doesn't replace an earlier choice.
ConnectAction choose_game(Lobby& lobby, ConnectState& state, Panel& panel, bool watch) {
  const auto refuse = [&](const char* why) {
    lobby_message(lobby, why);
    return ConnectAction::none;
  };
  const SessionEntry* session = selected_session(state, panel);
  if (!session) return ConnectAction::none;
  const PlayerSetupInfo host = listed_setup(*session);
  // A game launched from outside takes only players whose own program was launched too.
  if ((host.flags2 & setup_flag2::launched) && !lobby_launch_active(lobby))
    return refuse("You must join this game via the Quillmoor.");
  if (!compatible(lobby, host)) return refuse("You do not have a compatible version for this game.");
  // Only a sound here, no message: the list already shows such a game as "Lock" or "Play".
  if (has_option(host, setup_option::closed | setup_option::started)) {
    lobby_sound(lobby, "Previous");
    return ConnectAction::none;
  }
  take_nickname(lobby.session, panel);
  if (!lobby.session.nickname[0]) {
    panel_set_focus(panel, "NICKNAME");
    return refuse("You must enter your name");
  }
  // Where none is asked for, the field is hidden and may still hold that of another game.
  set_text(lobby.session.password, host.flags2 & setup_flag2::password ? panel_text(panel, "PASSWORD") : "");
  // A copy, as the next update of the list replaces the sessions.
  state.chosen_session = *session;
  if (watch || !lobby_launch_active(lobby)) lobby_sound(lobby, watch ? "Multi" : "BigButton");
  return watch ? ConnectAction::watch : ConnectAction::join;
}

// Holds across the wrap of the millisecond counter: for now = 0x10 and moment = 0xFFFFFFF0 the
// difference is 32, so the moment is reached. The two must lie less than 2^31 ms apart, about 24
// days.
bool reached(u32 now, u32 moment) { return static_cast<i32>(now - moment) >= 0; }

void end_wait(Lobby& lobby, ConnectState& state) {
  state.waiting = false;
  lobby_message(lobby, "");
}

// Looks once for games and joins the selected one if there are any. A failed or empty listing
// leaves the wait running, with the next look half a second on.
ConnectAction poll_host(Lobby& lobby, ConnectState& state, Panel& panel) {
  state.next_poll = milliseconds(lobby) + host_poll_ms;
  if (!game_list_update(lobby, state, panel) || state.sessions.empty()) return ConnectAction::none;
  // The wait ends first because it clears the message, which would otherwise wipe out a refusal
  // from choose_game. After a refusal there is no further polling.
  end_wait(lobby, state);
  return choose_game(lobby, state, panel, false);
}

// A wait that began in a launched game tells the launcher, if it listens, and leaves at once. Any
// other shows a notice for 4 seconds, after which game_list_tick answers `host_not_found`.
ConnectAction give_up(Lobby& lobby, ConnectState& state) {
  end_wait(lobby, state);
  if (state.launched_wait) {
    if (const auto& tell = lobby.launch_link.join_failed)
      tell("Host not found - Host may have left the game before you arrived.");
    return ConnectAction::leave;
  }
  lobby_message(lobby, "Host not found.  Exiting...");
  state.exiting = true;
  state.exit_deadline = milliseconds(lobby) + exit_notice_ms;
  return ConnectAction::none;
}

void show_wait(const Lobby& lobby, u32 seconds) {
  lobby_message(lobby, lobby_translate(lobby, "Waiting for host...") + " (" + std::to_string(seconds) + ")");
}

}  // namespace

// Codes without a text of their own get the general one. That would include `none` and `left`, so
// game_list_open filters those out before it calls.
const char* reject_reason_text(u8 code) {
  switch (code) {
    case refusal::closed:
      return "The game is closed";
    case refusal::wrong_password:
      return "You did not have the correct password";
    case refusal::full:
      return "The game is full";
    case refusal::connection_lost:
      return "You have lost connection with the game";
    case refusal::missing_unit:
      return "You need a unit you don't have for this game";
    case refusal::old_version:
      return "You need a newer version of the game to enter";
    case refusal::no_watching:
      return "No watching is allowed for this game";
    case refusal::host_left:
      return "The creator has left the game";
    default:
      return "You were rejected from the game";
  }
}

// Resets the waits of an earlier visit, takes over a launch and fills the list. False means that
// the games couldn't be listed; the reason for an earlier rejection is then still kept for the
// next opening.
bool game_list_open(Lobby& lobby, ConnectState& state, Panel& panel) {
  const SessionRecord& session = lobby.session;
  state.waiting = state.exiting = state.host_pending = state.join_pending = false;
  if (LaunchBlock* block = lobby.launch_link.block; block && !session.from_launcher) {
    // Taking the address empties it, so a launch counts once: when the list opens again, neither
    // hosting nor joining starts by itself.
    const bool addressed = !std::exchange(block->address, {}).empty();
    state.host_pending = addressed && block->hosts;
    state.join_pending = addressed && !block->hosts && lobby_launch_active(lobby);
  }
  panel_set_text(panel, "PASSWORD", session.password);
  panel_set_text(panel, "NICKNAME", listed(session.nickname));
  state.sessions.clear();
  game_list_refresh_join(lobby, state, panel);
  // A launch that hosts needs no list, so a failed search can't stop it.
  if (!state.host_pending && !game_list_update(lobby, state, panel)) {
    lobby_message(lobby, "Invalid TCP/IP Address");
    return false;
  }
  panel_set_focus(panel, "GAMENAME");
  // The reason is cleared as it is read and so shown once.
  const u8 reason = std::exchange(local_player(lobby).leave_reason, refusal::none);
  if (reason != refusal::none && reason != refusal::left) lobby_message(lobby, reject_reason_text(reason));
  return true;
}

// Replaces the sessions and fills the columns from them. False means that the search failed or
// there is no function for it; finding no games is a success with an empty list.
bool game_list_update(Lobby& lobby, ConnectState& state, Panel& panel) {
  constexpr int most = max_listed_sessions;
  // Full size first, since the search writes straight into the entries; the resize below cuts them
  // to the count, with a negative one taken as 0.
  state.sessions.assign(most, {});
  const int count = lobby.net.enumerate ? lobby.net.enumerate(lobby.net.context, state.sessions.data(), most) : -1;
  state.sessions.resize(static_cast<std::size_t>(std::clamp(count, 0, most)));
  std::array<std::vector<std::string>, std::size(columns)> lists;
  for (const SessionEntry& session : state.sessions) {
    const auto row = row_of(lobby, session);
    // Turns rows into columns. Each list gets one cell per session, so a row number means the same
    // game in all of them and in `state.sessions`.
    for (std::size_t i = 0; i < row.size(); ++i) lists[i].push_back(row[i]);
  }
  for (std::size_t i = 0; i < lists.size(); ++i) panel_fill_list(panel, columns[i], std::move(lists[i]));
  // Comes last, as the selected row may now stand for another game.
  game_list_refresh_join(lobby, state, panel);
  return count >= 0;
}

// Sets the buttons by the same version, closed and started checks that choose_game makes. Watching
// also needs the host's leave, and the password field appears only for a game that has one.
// Without a session both buttons are gray.
void game_list_refresh_join(const Lobby& lobby, const ConnectState& state, Panel& panel) {
  const SessionEntry* session = selected_session(state, panel);
  const PlayerSetupInfo host = session ? listed_setup(*session) : PlayerSetupInfo{};
  const bool open =
      session && compatible(lobby, host) && !has_option(host, setup_option::closed | setup_option::started);
  panel_set_grayed(panel, "JOINGAME", !open);
  panel_set_grayed(panel, "WATCH", !open || !has_option(host, setup_option::watchers_allowed));
  for (const char* name : {"PASSWORDTEXT", "PASSWORD"})
    panel_set_active(panel, name, host.flags2 & setup_flag2::password);
}

ConnectAction game_list_handle_event(Lobby& lobby, ConnectState& state, Panel& panel) {
  const Press press{panel};
  // The exchange comes first so that a pending launch is used up even when the press was STARTNEW
  // itself; otherwise a second new game would follow.
  if (std::exchange(state.host_pending, false) || press.is("STARTNEW")) return start_new_game(lobby, panel);
  if (press.is("PREVMENU")) {
    if (lobby_launch_active(lobby)) return ConnectAction::leave;
    lobby_sound(lobby, "Previous");
    return ConnectAction::providers;
  }
  if (press.is("UPDATE")) {
    lobby_sound(lobby, "Multi");
    game_list_update(lobby, state, panel);
    return ConnectAction::none;
  }
  // A press on any column of the list counts as a wish to join, as JOINGAME does.
  const bool on_list = std::ranges::any_of(columns, [&](const char* column) { return press.is(column); });
  if (!on_list && !press.is("JOINGAME") && !press.is("WATCH")) return ConnectAction::none;
  return choose_game(lobby, state, panel, press.is("WATCH"));
}

// Runs the timed part of the screen, one stage a pass: the notice before leaving, the start of a
// wait, the wait itself, and last a pending new game. The notice goes first, so nothing else
// begins while it is shown.
ConnectAction game_list_tick(Lobby& lobby, ConnectState& state, Panel& panel) {
  const u32 now = milliseconds(lobby);
  if (state.exiting) {
    state.exiting = !reached(now, state.exit_deadline);
    return state.exiting ? ConnectAction::none : ConnectAction::host_not_found;
  }
  // Starts the 20 seconds of waiting and looks for the host at once, without a first delay.
  if (std::exchange(state.join_pending, false)) {
    state.waiting = true;
    state.launched_wait = lobby_launch_active(lobby);
    state.wait_deadline = now + host_wait_ms;
    state.last_tick = now;
    show_wait(lobby, 0);
    return poll_host(lobby, state, panel);
  }
  if (state.waiting) {
    // The deadline is checked before the poll, so no late search follows it.
    if (reached(now, state.wait_deadline)) return give_up(lobby, state);
    // Shows the time left as of the pass before, in even seconds: 12500 ms give 12500 / 2000 = 6,
    // times 2 is 12. That pass came before the deadline, so the unsigned difference doesn't wrap.
    show_wait(lobby, (state.wait_deadline - std::exchange(state.last_tick, now)) / 2000 * 2);
    return reached(now, state.next_poll) ? poll_host(lobby, state, panel) : ConnectAction::none;
  }
  // Whichever comes first, this or an event, uses up the pending launch.
  return std::exchange(state.host_pending, false) ? start_new_game(lobby, panel) : ConnectAction::none;
}

}  // namespace zq::ui::frontend_multiplayer
