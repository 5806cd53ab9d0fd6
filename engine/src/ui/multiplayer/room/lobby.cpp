/*
 * Holds the state of the battle room together: which player sits in which seat, which setup record
 * belongs to him, who hosts and who has fallen silent. Players refer to their setup record by a
 * one-based index that travels with them, so moving a player never copies the record. A reset must
 * come before the other calls, because it binds the game that the seat functions reach through.
 * Services are called through wrappers that supply a fallback when one is missing.
 */
#include "ui/multiplayer/room/lobby.h"

#include <algorithm>

#include "base/game-loop.h"
#include "base/measures.h"
#include "data/match-rules.h"
#include "netgame/machine-groups.h"
#include "ui/multiplayer/room/colours.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using base::game_loop::scaled_clock_elapsed;

std::size_t clamped(i32 seat) { return static_cast<std::size_t>(std::clamp(seat, 0, seat_count - 1)); }

// The controller of a player elsewhere says only that he is remote, so his setup record's state
// tells a human from a computer.
bool remote_of_kind(const Lobby& lobby, const Player& player, u8 state) {
  return runs_elsewhere(player) && player_info(lobby, player).state == state;
}

// A computer whose seat is kept until the network announces it is no gap.
bool gap(const Player& player) {
  return !slot_active(player) && player.controller != blocked_seat && player.controller != controller::computer;
}

}  // namespace

void lobby_reset(Lobby& lobby, Game& game) {
  lobby.game = &game;
  // The indices must be in place before the seats are emptied, because emptying a seat clears the
  // setup record its index points to. Seat 0 gets index 1.
  for (i32 seat = 0; seat < seat_count; ++seat) game.players[seat].setup_index = static_cast<u32>(seat + 1);
  for (i32 seat = 0; seat < seat_count; ++seat) lobby_empty_seat(lobby, seat);
  game.local_player = 0;
  game.tick_flags &= static_cast<u8>(~game_flag::launched);
  SessionRecord& session = lobby.session;
  session.chat = {};
  std::ranges::fill(session.slot_table, 0);
  session.player_count = 1;
  session.machines_shared = 0;
  // A timeout that is already positive survives the reset.
  if (session.player_timeout <= 0) session.player_timeout = default_player_timeout;

  lobby.standing.clear();
  lobby.launch_record.clear();
  lobby.rows_built = false;
  lobby.saved_control_count = 0;
  lobby.published_player_count = -1;
  lobby.start_counter = 0;
  lobby.missing_map.reset();
  lobby.confirm_seat = no_player;
  lobby.timed_out_player = lobby.timeout_restart = lobby.extra_target = 0;
  lobby.recorder_session = {};
  lobby.go_vote = false;
  lobby.recording_name.clear();
  lobby.base = {};
  lobby.quick_base = true;
}

// Counts active players per machine group and notes whether a group has more than one. Groups 1, 1
// and 2 give a highest count of 2, so machines are shared. Groups beyond the last are skipped,
// since they would index past the array.
void note_shared_machines(Lobby& lobby) {
  std::array<u32, netgame::last_machine_group + 1> players{};
  for (const Player& player : seats(*lobby.game)) {
    const u32 group = player.link.machine_group;
    if (slot_active(player) && group <= netgame::last_machine_group) ++players[group];
  }
  players[0] = 0;  // whose machine is not known yet
  lobby.session.machines_shared = std::ranges::max(players) > 1;
}

void lobby_seat_local(Lobby& lobby, i32 seat, bool hosts, std::string_view name) {
  Player& player = slot_player(lobby, seat);
  lobby.game->local_player = player.player_id = static_cast<u8>(clamped(seat));
  player.active = 1;
  set_text(player.name, name);
  set_text(player.chat_name, name);
  slot_set_status(lobby, player, controller::human);
  PlayerSetupInfo& setup = player_info(lobby, player);
  setup.flags = hosts ? setup_flag::host : 0;
  setup.memory = lobby.memory_mb;
  setup.version_major = lobby.wire_rules.version_major;
  setup.version_minor = lobby.wire_rules.version_minor;
  setup.player_id = id_of(player);
  // Only a host picks his own colour here, and only if he has none. His seat is already active by
  // now, but its no_colour blocks no real colour.
  if (hosts && setup.colour == no_colour) setup.colour = lobby_next_free_color(lobby);
}

void lobby_leave_battleroom(Lobby& lobby) {
  lobby_update_ally_matrix(lobby);
  unit_sync_destroy(lobby);
}

// --- Who sits where ---

Player& slot_player(const Lobby& lobby, i32 seat) { return lobby.game->players[clamped(seat)]; }
SeatNotes& seat_notes(Lobby& lobby, i32 seat) { return lobby.notes[clamped(seat)]; }
const SeatNotes& seat_notes(const Lobby& lobby, i32 seat) { return lobby.notes[clamped(seat)]; }
Player& local_player(const Lobby& lobby) { return slot_player(lobby, lobby.game->local_player); }

PlayerSetupInfo& player_info(const Lobby& lobby, const Player& player) {
  // Index 0 wraps to a huge unsigned number when 1 is taken off, so it fails the range check too
  // and falls back to the first record.
  return lobby.game->setups[player.setup_index - 1 < player_count ? player.setup_index - 1 : 0];
}
PlayerSetupInfo& slot_info(const Lobby& lobby, i32 seat) { return player_info(lobby, slot_player(lobby, seat)); }
PlayerSetupInfo& local_info(const Lobby& lobby) { return player_info(lobby, local_player(lobby)); }

// Works by pointer distance, so the player must be a reference into the game's own array; a copy
// would give a meaningless seat.
i32 seat_of(const Lobby& lobby, const Player& player) { return static_cast<i32>(&player - lobby.game->players); }

i32 slot_for_player_id(const Lobby& lobby, u32 id) {
  for (const Player& player : seats(*lobby.game)) {
    if (player.active && id_of(player) == id) return seat_of(lobby, player);
  }
  return -1;
}

i32 lobby_host_slot(const Lobby& lobby) {
  for (const Player& player : seats(*lobby.game)) {
    if (player.controller != controller::none && (player_info(lobby, player).flags & setup_flag::host))
      return seat_of(lobby, player);
  }
  return no_player;
}

const PlayerSetupInfo* host_info(const Lobby& lobby) {
  const i32 seat = lobby_host_slot(lobby);
  return seat == no_player ? nullptr : &slot_info(lobby, seat);
}

bool local_seat_hosts(const Lobby& lobby) {
  return lobby_host_slot(lobby) == lobby.game->local_player && runs_here(local_player(lobby));
}

// Goes from the surest evidence to the weakest: the same record, then local against remote, then
// the machine noted for the seat, then the machine group.
bool same_machine(const Lobby& lobby, const Player& a, const Player& b) {
  if (&a == &b) return true;
  if (runs_here(a) || runs_here(b)) return runs_here(a) && runs_here(b);
  const u32 first = seat_notes(lobby, seat_of(lobby, a)).machine, second = seat_notes(lobby, seat_of(lobby, b)).machine;
  // One known machine is enough to decide: known against unknown counts as different. The groups
  // are asked only when both are 0.
  if (first || second) return first == second;
  return a.link.machine_group != 0 && a.link.machine_group == b.link.machine_group;
}

bool slot_remote_playing(const Lobby& lobby, const Player& player) {
  return remote_of_kind(lobby, player, controller::human);
}
bool slot_remote_defeated(const Lobby& lobby, const Player& player) {
  return remote_of_kind(lobby, player, controller::computer);
}

// A seat under other_remote counts both as human here and as computer in slot_computer, so the two
// are not opposites.
bool slot_human(const Lobby& lobby, const Player& player) {
  return player.active && (player.controller == controller::human || player.controller == other_remote ||
                           slot_remote_playing(lobby, player));
}
bool slot_computer(const Lobby& lobby, const Player& player) {
  return player.active && (player.controller == controller::computer || player.controller == other_remote ||
                           slot_remote_defeated(lobby, player));
}
bool slot_watches(const Lobby& lobby, const Player& player) {
  return player.active && has_option(player_info(lobby, player), setup_option::watching);
}

void slot_set_status(const Lobby& lobby, Player& player, u8 status) {
  player.controller = status;
  // For a remote player the state is left as it is, because it is what tells a human from a
  // computer there.
  if (status != controller::remote) player_info(lobby, player).state = status;
}

void lobby_empty_seat(Lobby& lobby, i32 seat) {
  Player& player = slot_player(lobby, seat);
  const u32 setup_index = std::exchange(player, {}).setup_index;
  // The index has to return before player_info is used below; left at 0, it would make that call
  // wipe the first setup record instead of this seat's.
  player.setup_index = setup_index;
  player.player_id = no_player;
  player.team = no_team;
  player_info(lobby, player) = {.colour = no_colour};
  seat_notes(lobby, seat) = {};
  if (lobby.confirm_seat == seat) lobby.confirm_seat = no_player;
  // Clears this seat's column in both directions, so whoever sits here next inherits no alliance.
  for (Player& other : seats(*lobby.game)) other.allies[clamped(seat)] = other.allied_by[clamped(seat)] = 0;
}

// Moves the player of `from` to `to`; whoever was in `to` is discarded. From 4 to 1 after a reset,
// the player keeps setup index 5 in seat 1, and seat 4 is left empty with index 2.
void lobby_swap_slots(Lobby& lobby, i32 from, i32 to) {
  const std::size_t a = clamped(from), b = clamped(to);
  if (a == b) return;
  Game& game = *lobby.game;
  std::swap(game.players[a], game.players[b]);
  std::swap(lobby.notes[a], lobby.notes[b]);
  for (Player& player : seats(game)) {  // alliances are with players, not with seats
    std::swap(player.allies[a], player.allies[b]);
    std::swap(player.allied_by[a], player.allied_by[b]);
  }
  if (game.local_player == a) game.local_player = static_cast<u8>(b);
  // This must follow the player before `from` is emptied, since emptying a seat drops a
  // confirmation that still points at it.
  if (lobby.confirm_seat == a) lobby.confirm_seat = static_cast<u8>(b);
  if (slot_active(game.players[b])) game.players[b].player_id = static_cast<u8>(b);
  lobby_empty_seat(lobby, from);
}

// Closes gaps while keeping the players' order: A, gap, gap, B, C becomes A, B, C. The inner loop
// stops once the seat is filled, and blocked seats and those kept for computers stay where they
// are.
void lobby_compact_slots(Lobby& lobby) {
  for (i32 to = 0; to < seat_count; ++to) {
    for (i32 from = to + 1; from < seat_count && gap(slot_player(lobby, to)); ++from) {
      if (slot_active(slot_player(lobby, from))) lobby_swap_slots(lobby, from, to);
    }
  }
}

// --- Options ---

u32 commander_mode(const PlayerSetupInfo& setup) {
  return (setup.options & setup_option::commander_mask) >> setup_option::commander_shift;
}

void set_commander_mode(PlayerSetupInfo& setup, u32 mode) {
  // The old bits are cleared first, since setting only adds bits: 1 put over an old 2 would read
  // as 3. Modes above deathmatch are capped to it.
  set_option(setup, setup_option::commander_mask, false);
  set_option(setup, static_cast<u16>(std::min(mode, deathmatch) << setup_option::commander_shift), true);
}

const data::match_rules::MatchRules& lobby_rules(const Lobby& lobby) {
  // Static, so that the returned reference stays valid after the call.
  static const data::match_rules::MatchRules plain;
  return lobby.rules ? *lobby.rules : plain;
}

bool lobby_launch_active(const Lobby& lobby) {
  return lobby.launch_link.launch_active && lobby.launch_link.launch_active();
}
bool lobby_launch_block_active(const Lobby& lobby) { return lobby.launch_link.block && lobby_launch_active(lobby); }
bool lobby_options_locked(const Lobby& lobby) { return lobby.session.options & 1; }
// The launch lock counts only while the options are locked too.
bool lobby_launch_locked(const Lobby& lobby) { return lobby.launch_locked && lobby_options_locked(lobby); }
bool lobby_launched(const Lobby& lobby) { return lobby.game->tick_flags & game_flag::launched; }

bool lobby_has_map(const Lobby& lobby) { return lobby.maps.selected && lobby.maps.selected(); }

bool lobby_has_host_map(const Lobby& lobby) {
  if (!lobby_has_map(lobby)) return false;
  const PlayerSetupInfo* host = host_info(lobby);
  // Any selected map will do when there is no host or the host's version doesn't compare content.
  // Otherwise the hashes must agree, with 0 standing for a missing hash service.
  return !host || !compares_content(*host) || host->map_hash == (lobby.maps.hash ? lobby.maps.hash() : 0);
}

void take_selected_map(Lobby& lobby) {
  PlayerSetupInfo& setup = local_info(lobby);
  set_text(setup.map_name, lobby.maps.name ? lobby.maps.name() : "");
  setup.map_hash = lobby.maps.hash ? lobby.maps.hash() : 0;
}

bool lobby_player_silent(const Lobby& lobby, const Player& player) {
  const u32 now = lobby_now(lobby);
  // The shorter of the two spans counts, so a restart gives everybody a fresh period. Last heard
  // 40 seconds ago but restarted 10 seconds ago makes 10, which is within a timeout of 30.
  const u32 silence = std::min(scaled_clock_elapsed(now, player.link.last_heard_tick),
                               scaled_clock_elapsed(now, lobby.timeout_restart));
  return runs_elsewhere(player) && silence > static_cast<u32>(lobby.session.player_timeout) * ticks_a_second;
}

// Every silent player must share a machine with the first one found, whose id then stands for them
// all. Two silent players on different machines give 0.
u32 lobby_check_timeouts(Lobby& lobby) {
  const Player* first = nullptr;
  for (const Player& player : seats(*lobby.game)) {
    if (!lobby_player_silent(lobby, player)) continue;
    if (!first) first = &player;
    if (!same_machine(lobby, *first, player)) return 0;  // then it is rather this machine that is cut off
  }
  return first ? id_of(*first) : 0;
}

// --- Services ---

u32 lobby_now(const Lobby& lobby) { return lobby.services.tick ? lobby.services.tick() : 0; }

u32 milliseconds(const Lobby& lobby) {
  // Multiplying before dividing keeps the part of a second: at, say, 30 ticks a second, 45 ticks
  // make 1500 rather than 1000.
  return lobby.services.milliseconds ? lobby.services.milliseconds() : lobby_now(lobby) * 1000 / ticks_a_second;
}

// True only after the given tick, not on it: for tick 100, a clock at 100 has not passed and one
// at 101 has.
bool lobby_clock_passed(u32 now, u32 tick) { return !base::game_loop::scaled_clock_before(now, tick + 1); }

void lobby_sound(const Lobby& lobby, const char* name) {
  if (lobby.services.play_sound) lobby.services.play_sound(name);
}

void lobby_message(const Lobby& lobby, const std::string& text) {
  if (lobby.services.message) lobby.services.message(text);
}

void lobby_notice(const Lobby& lobby, LobbyNotice notice) {
  if (lobby.services.notice) lobby.services.notice(notice);
}

std::string lobby_translate(const Lobby& lobby, const std::string& text) {
  return lobby.services.translate ? lobby.services.translate(text) : text;
}

std::string lobby_translate(const Lobby& lobby, const std::string& text, std::string_view place,
                            const std::string& value) {
  // The text is translated with its placeholder still in it, so the value itself is never
  // translated. Only the first placeholder is filled, and a translation without one comes back
  // unchanged.
  std::string whole = lobby_translate(lobby, text);
  const std::size_t at = whole.find(place);
  return at == whole.npos ? whole : whole.replace(at, place.size(), value);
}

}  // namespace zq::ui::frontend_multiplayer
