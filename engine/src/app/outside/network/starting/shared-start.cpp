/*
 * Leads the players from the battle room into a running match. In announce_shared_start the host
 * deals seed, places, colours, teams and alliances and sends them as one launch record; a guest
 * only notes that the start is due. Then build_shared_match makes the seats from that record and
 * the slot table, begins the recording and the net match, and loads the map, in this order. While
 * it loads, net_load_progress keeps the connection served and passes the progress on. All steps
 * after the room share play.shared.
 */
#include "app/outside/network/starting/shared-start.h"

#include <algorithm>
#include <cstdio>
#include <random>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/setup/bootstrap.h"
#include "app/match/setup/seats/shared-seating.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/match-entry.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/recordings/recorder.h"
#include "app/outside/network/starting/starting-base.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "netgame/team-rules.h"
#include "sim/match-runtime/match.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;
namespace room = ui::frontend_multiplayer;
namespace team_rules = room::team_rules;

// --- The host's choices ---

u32 choose_seed(const Options& options) { return options.seed ? *options.seed : std::random_device{}(); }

// Without the rule for teams everybody stands alone. Fixed positions go in the order of the seats.
team_rules::SeatNumbers choose_start_positions(const room::Lobby& lobby, u32 seed) {
  const auto& rules = room::lobby_rules(lobby);
  team_rules::TeamSlots slots = team_rules::team_slots(*lobby.game);
  if (!rules.setup_team_start_positions.on || rules.setup_team_start_positions.mode == 0) {
    for (auto& slot : slots) {
      slot.team = room::no_team;
      slot.allied = {};
    }
  }
  // The generator's sequence is fixed by the C++ standard, and the remainder is used in place of a
  // standard distribution, whose results differ between libraries. One seed therefore gives the
  // same places everywhere.
  std::mt19937 random{seed};
  const bool shuffle = !room::has_option(room::local_info(lobby), setup_option::fixed_starts);
  return team_rules::team_start_positions(slots, shuffle, rules.setup_map_scripted_units.on,
                                          [&random](u32 bound) { return static_cast<u32>(random() % bound); });
}

// Teams of unequal size leave gaps, and a map has only so many places: the positions close up in their order.
void close_gaps(std::array<i8, player_count>& positions) {
  // Counts in a copy, since the positions change during the loop. Each place becomes the number of
  // places below it: 0, 4, -1, 2 turns into 0, 2, -1, 1. A negative one means no place and stays.
  const auto spread = positions;
  for (i8& position : positions) {
    if (position >= 0)
      position = static_cast<i8>(std::ranges::count_if(spread, [&](i8 p) { return p >= 0 && p < position; }));
  }
}

// --- The seats ---

// Every room has its own order; units are numbered by the host's.
SharedStart seat_by_slot_table(const NetworkPlay& play, const room::Lobby& lobby) {
  const auto launch = net::decode<net::Launch>(lobby.launch_record);
  if (!launch) throw std::runtime_error("the host's word to begin could not be read");
  SharedStart start;
  start.seed = launch->seed;
  start.start_positions = launch->start_positions;
  const auto& table = lobby.session.slot_table;
  std::array<i32, player_count> own_seat{};
  for (u8 i = 0; i < player_count; ++i) {
    // An id counts only where it stands first, so one player cannot fill two seats: in 7, 9, 7, 0
    // just the first two are listed. Then own_seat leads from the host's seat to this machine's
    // slot, with -1 for an empty seat.
    const bool listed = table[i] != 0 && table[i] != -1 && std::find(table, table + i, table[i]) == table + i;
    own_seat[i] = listed ? room::slot_for_player_id(lobby, static_cast<u32>(table[i])) : -1;
  }
  bool seated = false;
  for (u8 i = 0; i < player_count; ++i) {
    if (own_seat[i] < 0) continue;
    const Player& player = room::slot_player(lobby, own_seat[i]);
    // A copy, changed below for the match; the lobby's own player stays as it is.
    Player& seat = start.seats[i] = player;
    seat.active = 1;
    seat.controller = room::runs_here(player) ? player.controller : controller::remote;
    seat.link.machine_group = net_connection_machine_of(*play.connection, room::id_of(player));
    // A team number above no_team in the record is cut down to no_team.
    seat.team = std::min(launch->teams[i], room::no_team);
    // Bit j of the mask stands for seat j. An ally whose seat is empty here is dropped.
    for (u8 j = 0; j < player_count; ++j) seat.allies[j] = own_seat[j] >= 0 && (launch->allies[i] >> j & 1);
    start.setups[i] = room::player_info(lobby, player);
    // A colour out of range leaves the player the one that he has in the room.
    if (launch->colours[i] < zq::netgame::colour_count) start.setups[i].colour = launch->colours[i];
    // Who changed his mind just as the host began is too late: the host has dealt the places.
    room::set_option(start.setups[i], setup_option::watching, start.start_positions[i] < 0);
    // Cleared in the copy before the setups go to the recording and the net match.
    std::ranges::fill(start.setups[i].password, '\0');
    // Players of other machines were made remote above, so only a human who runs here gets past
    // this line and becomes the local seat.
    if (seat.controller != controller::human) continue;
    start.local_seat = i;
    seated = true;
  }
  if (!seated) throw std::runtime_error("the host has begun the game without you");
  return start;
}

// --- The match ---

net::NetHost connected_host(NetworkPlay& play) {
  // The callbacks hold references to the connection and to play.shared, so both must exist before
  // this call and outlive the host that it returns.
  net::NetHost host = program_net_host(play.runtime);
  net::NetConnection& connection = *play.connection;
  host.send = [&connection](u32 from, u32 to, net::Bytes record, bool reliable) {
    reliable ? net_connection_send_from(connection, from, to, record.data(), record.size(), false)
             : net_connection_send_datagram(connection, from, to, record.data(), record.size());
  };
  host.flush = [&connection] { net_connection_flush(connection); };
  host.now_ms = [&connection] { return net_connection_time(connection); };
  host.observe = [&shared = *play.shared, recovers = connection.driver.recovers()](const net::Passage& passage,
                                                                                   net::Bytes record) {
    // Records can pass before the match is attached; they count as tick 0.
    const u32 tick = shared.net.match ? shared.net.match->world.game_tick : 0;
    if (shared.recording) shared.recording->add(tick, passage.sender, record);
    if (recovers) recovery_observe(shared.recovery, passage, record);
  };
  return host;
}

net::NetRules agreed_rules(const NetworkPlay& play, const room::Lobby& lobby) {
  // The profile of this machine is the base, and the two values of the room's session replace its
  // own.
  net::NetRules rules = profile_net_rules(play.runtime);
  rules.autopause = lobby.recorder_session.autopause;
  rules.commander_warp = lobby.recorder_session.command_warp;
  return rules;
}

// Without a recording the match is played all the same.
void start_recording(Runtime& runtime, SharedMatch& shared, const room::Lobby& lobby) try {
  // Only std::runtime_error ends here. Any other exception goes up to build_shared_match and stops
  // the start.
  shared.recording = begin_recording(runtime, shared.start, lobby);
} catch (const std::runtime_error& error) {
  shared.recording_trouble = std::string{"The match is not recorded: "} + error.what();
  std::fprintf(stderr, "network play: %s\n", shared.recording_trouble.c_str());
}

void leave_room_screen(Runtime& runtime) {
  const ScreenDesc* screen = screen_find(runtime.screens, runtime.state.screen);
  // The screen's leave hook runs while the state still names that screen.
  if (screen && screen->leave) screen->leave(screen_context(runtime), screen->user);
  runtime.state.screen = Screen::loading;
}

void load_match(NetworkPlay& play, room::Lobby& lobby) {
  Runtime& runtime = play.runtime;
  SharedMatch& shared = *play.shared;
  const PlayerSetupInfo& host = host_setup(shared.start);
  const std::string map{room::text_of(host.map_name)};
  if (!select_map_named(runtime, map)) throw std::runtime_error("the map " + map + " is not on this machine");

  // Has to be set before bootstrap_match, which is to attach the net match through it. If
  // shared.net.match is still null afterwards, the load has failed, and the status text gives the
  // reason.
  shared.start.bind = [&] { net_match_attach(shared.net, *runtime.match); };
  MatchBootstrap request;
  request.unit_limit = host.max_units;
  request.start_positions = request.local_plays = request.network = true;
  request.shared = &shared.start;
  request.marker = {&lobby.sync, [](void* sync, UnitDef* records, u32 count) {
                      room::unit_sync_mark_units(*static_cast<room::UnitSync*>(sync), {records, count});
                    }};
  bootstrap_match(runtime, request);
  if (!shared.net.match) throw std::runtime_error(runtime.state.status_text);

  const auto& session = lobby.recorder_session;
  if (session.speed_lock) lock_game_speed(runtime, session.lower, session.upper);
  if (net_match_hosted_here(shared.net)) offer_starting_base(shared.net, lobby);
  // Not earlier, because the marker given to bootstrap_match works on lobby.sync.
  room::unit_sync_destroy(lobby);
}

}  // namespace

void announce_shared_start(NetworkPlay& play) {
  room::Lobby& lobby = play.screens->lobby;
  // Set on every machine; what follows the next check is for the host alone.
  play.start_due = true;
  if (!room::local_seat_hosts(lobby)) return;
  net::Launch launch{choose_seed(play.runtime.options)};
  std::ranges::copy(choose_start_positions(lobby, launch.seed), launch.start_positions.begin());
  close_gaps(launch.start_positions);
  for (u8 i = 0; i < player_count; ++i) {
    const Player& player = room::slot_player(lobby, i);
    launch.colours[i] = room::player_info(lobby, player).colour;
    launch.teams[i] = player.team;
    // Seat j becomes bit j: a player allied with seats 0 and 2 gets 1 + 4 = 5.
    for (u8 j = 0; j < player_count; ++j) launch.allies[i] |= static_cast<u16>((player.allies[j] != 0) << j);
  }
  // The host keeps what it sends, as seat_by_slot_table reads the record from the lobby on the
  // host too.
  lobby.launch_record = encode(launch);
  // The record numbers its seats by this table, so the table goes first.
  room::lobby_send_slot_table(lobby);
  room::lobby_send(lobby, room::id_of(room::local_player(lobby)), room::everybody, lobby.launch_record);
  room::lobby_flush(lobby);
}

void build_shared_match(NetworkPlay& play) {
  Runtime& runtime = play.runtime;
  room::Lobby& lobby = play.screens->lobby;
  // Cleared before the work, so that a start that fails is not still due.
  play.start_due = false;
  leave_room_screen(runtime);
  play.shared = std::make_unique<SharedMatch>();
  SharedMatch& shared = *play.shared;
  try {
    shared.start = seat_by_slot_table(play, lobby);
    // Before net_match_begin, so that the observe callback finds the recording from the first
    // record on.
    start_recording(runtime, shared, lobby);
    net_match_begin(shared.net, shared.start.seats, shared.start.setups, agreed_rules(play, lobby),
                    connected_host(play));
    for (const Player& seat : shared.start.seats) {  // who went between the room's last look and now
      if (seat.active && seat.link.machine_group == 0) net_match_player_left(shared.net, room::id_of(seat));
    }
    load_match(play, lobby);
  } catch (const std::exception& error) {
    // The network is left first, in any case. When the program is quitting, the way back to the
    // menu and the message are left out.
    net_leave(play);
    if (runtime.state.quit_requested) return;
    std::fprintf(stderr, "multiplayer: the match cannot start: %s\n", error.what());
    leave_match(runtime);
    load(runtime, Screen::main_menu);
    return show_frontend_message(runtime, translate_ui("The game cannot start") + ": " + error.what(), 320);
  }
  shared.built = true;
  open_reporter(play);
  net_match_loaded(shared.net);
  shared.waiting.emplace(runtime);
  if (runtime.sdl.renderer) begin_loading_screen(runtime, {100, 100, 100, 100, 100, 100});
}

void net_load_progress(NetworkPlay& play, std::span<const u8> progress) {
  net::NetMatch* const match = loading_net_match(play);
  if (!match) return;
  net_receive(play);  // a relay lets go of a machine that it does not hear
  // No progress goes out while net_recover returns true, and otherwise only as often as the pace
  // allows by the match's clock.
  if (!net_recover(play) && loading_frame_due(play.shared->pace, match->now()))
    net_match_building_frame(*match, progress);
}

bool select_map_named(Runtime& runtime, const std::string& name) {
  // The name must be a bare one: with a separator or a colon it could point to another directory
  // or drive.
  if (name.empty() || name.find_first_of("/\\:") != name.npos) return false;
  if (select_map(runtime, name)) return true;
  for (const std::string& path : runtime.assets.list_effective("maps", ".ota")) {
    const auto file = runtime.assets.try_read(path);
    if (!file) continue;
    const auto description =
        formats::ota::parse({reinterpret_cast<const char*>(file->bytes.data()), file->bytes.size()});
    if (!description || !base::same_letters(description.value->mission_name, name)) continue;
    // "maps/Two Hills.ota" gives "Two Hills". Without a separator npos + 1 is 0, and the whole
    // path is the file name.
    const std::string file_name = path.substr(path.find_last_of("/\\") + 1);
    return select_map(runtime, file_name.substr(0, file_name.rfind('.')));
  }
  return false;
}

}  // namespace zq::app
