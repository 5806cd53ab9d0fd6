// Session lobby: a connection as the multiplayer screens see it.
#include "netgame/session/session-lobby.h"

#include <cstdio>

#include "base/asked-aside.h"
#include "netgame/lobby-records.h"
#include "netgame/session/engine.h"
#include "netgame/session/sockets.h"

namespace zq::netgame::match {
namespace {

using namespace ui::frontend_multiplayer;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// The longest that one pump inside wait_until waits, and so roughly how late a finished condition
// or a given-up wait is noticed.
constexpr u32 wait_step_ms = 5;
constexpr auto longest_search = 700ms;   // for the first answer
constexpr auto search_afterglow = 20ms;  // for the others on a local network
constexpr auto search_repeat = 150ms;
constexpr auto polling_gap = 1500ms;  // who asks more often than this gets the answers to his last questions
constexpr auto news_for = 10s;        // who looks again so soon keeps a game that only missed a question
constexpr u32 share_of_a_pass = 100;  // of each machine; the room's own talk is a fifth of that

NetConnection& connection_of(void* context) { return *static_cast<NetConnection*>(context); }
// Needs a driver with an engine; the pointer isn't checked.
dplay::Engine& engine_of(void* context) { return *connection_of(context).driver.engine; }
std::string text_of(const char* text) { return text ? text : ""; }

template <std::size_t size>
void copy_text(char (&out)[size], const std::string& text) {
  // Cuts what doesn't fit and always ends the text: an array of 16 takes 15 characters.
  out[text.copy(out, size - 1)] = '\0';
}

// Goes by the machine's clock, since a connection's own may be one that stands still.
template <class Done>
void wait_until(NetConnection& connection, Clock::duration longest, Done done) {
  connection.wait_began = Clock::now();
  // Cleared so that a wait given up earlier doesn't end this one. The function doesn't tell why it
  // stopped, so callers look again at their condition, at this flag or at the error.
  connection.wait_given_up = false;
  const auto deadline = connection.wait_began + longest;
  // `done` is asked first, so a condition that already holds costs no pump.
  while (!done() && !connection.wait_given_up && Clock::now() < deadline && *net_connection_error(connection) == '\0') {
    if (connection.while_waiting) connection.while_waiting();
    net_connection_pump(connection, wait_step_ms);
  }
}

std::optional<dplay::Address> find_machine(NetConnection& connection, const std::string& name) {
  constexpr auto longest_look_up = 6s;  // systems ask a second time after 5
  // The name is copied into the task, since the look-up may still be running when the wait ends.
  // Meanwhile wait_until keeps the connection pumped.
  auto answer = base::ask_aside([name] { return sock::look_up(name); });
  wait_until(connection, longest_look_up, [&] { return base::is_answered(answer); });
  return base::is_answered(answer) ? answer.get() : std::nullopt;
}

// An online room is entered once its server has answered.
bool await_service(NetConnection& connection) {
  constexpr auto longest_entry = 15s;
  const NetDriver& driver = connection.driver;
  wait_until(connection, longest_entry, [&] { return driver.listen(driver.context); });
  // Asked once more, because the wait also ends on the deadline, on an error or when it is given
  // up. On failure the connection is closed, and the message is left out for somebody who gave up
  // himself.
  if (driver.listen(driver.context)) return true;
  if (!connection.wait_given_up) std::fprintf(stderr, "Online session: %s\n", net_connection_error(connection));
  net_connection_close(connection);
  return false;
}

// Shared by join and add_player, which put their request to the engine first. `player_id` is
// written only on success and may be null.
int await_player(NetConnection& connection, u32* player_id) {
  dplay::Engine& engine = *connection.driver.engine;
  wait_until(connection, std::chrono::milliseconds{engine.config.timeout_ms}, [&] { return !engine.request.waiting; });
  // Still waiting means that no answer came in time. The flag is cleared so that the request no
  // longer counts as open.
  if (std::exchange(engine.request.waiting, false))
    return connection.wait_given_up ? refusal::left : refusal::connection_lost;
  if (engine.request.result == refusal::none && player_id) *player_id = engine.request.player;
  return engine.request.result;
}

// Called once the engine has given the player his id, by host and join alike. It sets the sender
// for `send` and empties the packet layer; the id also serves as seed for the losses made on
// purpose.
void begin_session(NetConnection& connection, u32 player, const Player* seats) {
  connection.local_player = player;
  packet_layer_start(connection.packets, player, net_connection_time(connection));
  if (!seats) return;
  // Holds the pointer, not a copy: a change of team in the seats shows at the next call, and the
  // `player_count` seats must live as long as `team_of` is used.
  connection.team_of = [seats](u32 id) {
    const Player* const end = seats + player_count;
    const Player* const seat = std::ranges::find(seats, end, static_cast<i32>(id), &Player::network_id);
    return seat == end ? unknown_team : seat->team;
  };
}

int providers(void* context, Provider* out, int capacity) {
  // A connection has one driver and so lists one service; with no room for it the answer is 0.
  if (!out || capacity < 1) return 0;
  *out = *connection_of(context).driver.service;
  return 1;
}

bool open(void* context, const Provider*, const char* address) {
  NetConnection& connection = connection_of(context);
  // Of other services the screens ask no address.
  std::string name = connection.driver.service->kind == ProviderKind::tcpip ? text_of(address) : "";
  std::erase(name, ' ');
  if (!net_connection_open(connection) || !await_service(connection)) return false;
  // Puts the last search far back, so that the first one after opening is patient.
  connection.last_search = {};
  // Without a name everybody is asked. A name that can't be found leaves this empty, yet open
  // succeeds; enumerate then reports -1.
  connection.search_address = name.empty() ? dplay::address_of(dplay::everybody_ip, 0) : find_machine(connection, name);
  return true;
}

// Asks until somebody answers.
void search_patiently(NetConnection& connection) {
  dplay::Engine& engine = engine_of(&connection);
  const auto deadline = Clock::now() + longest_search;
  const auto answered = [&] {
    // Only sessions that answered in this round count; older ones may still stand in `found`.
    return std::ranges::count(engine.found, engine.search_round, &dplay::FoundSession::round) > 0;
  };
  // The question is part of the condition, so it is put again with each round: at about 0, 150,
  // 300, 450 and 600 ms if nobody answers. A question that can't be sent ends the loop.
  while (!answered() && Clock::now() < deadline && *net_connection_error(connection) == '\0' &&
         engine_ask_for_sessions(engine, connection.search_address->ip))
    wait_until(connection, search_repeat, answered);
  // This condition never holds, so the wait lasts its full 20 ms unless an error or giving up ends
  // it.
  wait_until(connection, search_afterglow, [] { return false; });
  // Compares with the search before this one, as `last_search` is set only after the return. When
  // that was within ten seconds, games that stayed silent this time are kept.
  if (Clock::now() - connection.last_search > news_for)
    std::erase_if(engine.found, [&](const auto& session) { return session.round != engine.search_round; });
}

void search(NetConnection& connection) {
  dplay::Engine& engine = engine_of(&connection);
  // Takes in what has already arrived, without waiting, before the new round begins.
  net_connection_pump(connection, 0);
  engine_begin_search(engine);
  // A screen that asks every second gets its list without delay: this call only sends the
  // question, and the answers are picked up by a later one. After a longer pause the search waits
  // for answers itself.
  if (Clock::now() - connection.last_search < polling_gap)
    engine_ask_for_sessions(engine, connection.search_address->ip);
  else
    search_patiently(connection);
  // Taken at the end, so that the time spent searching doesn't count towards the gap.
  connection.last_search = Clock::now();
}

int enumerate(void* context, SessionEntry* out, int capacity) {
  NetConnection& connection = connection_of(context);
  // -1 says that no search is possible, while 0 says that no game was found.
  if (!connection.is_open || !connection.search_address) return -1;
  search(connection);
  int count = 0;
  for (const auto& [session, host, round] : engine_of(context).found) {
    // Games beyond `capacity` are left out. Without `out` the search still runs and the count is
    // 0.
    if (!out || count >= capacity) break;
    SessionEntry& entry = out[count++];
    entry = {session.instance, {}, session.max_players, session.current_players, session.flags, session.data};
    copy_text(entry.name, session.name);
  }
  return count;
}

dplay::SessionDescription description_of(const char* name, const u8* data, u32 flags, u32 max_players) {
  dplay::SessionDescription session;
  session.name = text_of(name);
  session.flags = flags;
  session.max_players = max_players;
  // `data` must hold 16 bytes; without it the field stays zero.
  if (data) std::copy_n(data, session.data.size(), session.data.begin());
  return session;
}

// Any earlier session is left before the new one is tried, so a failure further down ends with no
// session at all. The packet layer is started only when the engine has returned an id.
int host(void* context, const HostRequest* request, u32* player_id) {
  NetConnection& connection = connection_of(context);
  const NetDriver& driver = connection.driver;
  if (!request || !connection.is_open || (driver.may_host && !driver.may_host(driver.context)))
    return refusal::rejected;
  net_connection_leave(connection);
  char game_name[17];
  // Pads or cuts to exactly 16 characters, plus the end mark: "Duel" gets twelve blanks. Used only
  // when the request brings no session name.
  std::snprintf(game_name, sizeof game_name, "%-16.16s", text_of(request->game_name).c_str());
  const char* name = request->session_name ? request->session_name : game_name;
  const u32 id = engine_host(engine_of(context), description_of(name, request->session_data, 0, request->max_players),
                             text_of(request->password), text_of(request->player_name));
  if (id == 0) return refusal::rejected;
  begin_session(connection, id, request->players);
  if (player_id) *player_id = id;
  return 0;
}

// Leaves the earlier session, sends the request and waits for the host's answer. The session
// begins only after admission, and a refusal comes back as its code.
int join(void* context, const JoinRequest* request, u32* player_id) {
  NetConnection& connection = connection_of(context);
  if (!request || !request->session_id || !connection.is_open) return refusal::rejected;
  net_connection_leave(connection);
  dplay::PlayerRequest wish;
  std::copy_n(request->session_id, wish.instance.size(), wish.instance.begin());
  wish.watch = request->watch;
  wish.name = text_of(request->player_name);
  wish.password = text_of(request->password);
  engine_join(engine_of(context), wish, net_connection_time(connection));
  if (const int code = await_player(connection, player_id)) {
    // Takes the engine out of the attempt, so that a refused or unanswered join leaves nothing
    // half begun.
    engine_leave(engine_of(context));
    return code;
  }
  // Read from the engine, because the caller may have passed no `player_id`.
  begin_session(connection, engine_of(context).request.player, request->players);
  return 0;
}

LobbyEvent event_of(const NetConnection& connection, const Arrival& arrival) {
  LobbyEvent event;
  // A plain cast, so the numbers of `Arrival::Kind` and `LobbyEventKind` have to stay equal.
  event.kind = static_cast<LobbyEventKind>(arrival.kind);
  event.player_id = arrival.player;
  event.to = arrival.to;
  copy_text(event.name, arrival.name);
  event.verdict = arrival.verdict;
  event.length = static_cast<u16>(arrival.record.size());
  // Copies without a check of its own; receive has already passed over records longer than
  // `max_lobby_message`.
  std::ranges::copy(arrival.record, event.payload);
  event.machine = arrival.machine;
  // Machine 0 never counts as the host, even if the host's machine is given as 0.
  event.hosts = arrival.machine != 0 && arrival.machine == net_connection_host_machine(connection);
  return event;
}

// One pump and one share for each machine a pass, or a peer who talks fast enough would never let the pass end.
bool receive(void* context, LobbyEvent* event) {
  NetConnection& connection = connection_of(context);
  if (!event) return false;
  // The first call of a pass clears the shares and pumps once; the following calls only draw on
  // what is there, until one returns false.
  if (!std::exchange(connection.in_pass, true)) {
    connection.packets.heard.clear();
    net_connection_pump(connection, 0);
  }
  for (Arrival arrival; !connection.pass_ended && net_connection_receive(connection, arrival, share_of_a_pass);) {
    // Passed over without a word to the caller, though it has used up one of its machine's share.
    if (arrival.record.size() > max_lobby_message) continue;
    *event = event_of(connection, arrival);
    // A launch from the host is the last event of its pass. The next call returns false without
    // reading on, so records behind the launch stay queued for whoever reads the connection next.
    connection.pass_ended = event->hosts && event->length > 0 && event->payload[0] == lobby_kind::launch;
    return true;
  }
  // Resets both flags, so that the next call opens a new pass.
  return connection.in_pass = connection.pass_ended = false;
}

// Adds one more player to the running session and waits like join. `local_player` stays as it was,
// so the new one speaks through send_from.
int add_player(void* context, const char* name, const char*, u32* player_id) {
  NetConnection& connection = connection_of(context);
  if (!net_connection_in_session(connection)) return refusal::rejected;
  engine_add_player(engine_of(context), text_of(name), net_connection_time(connection));
  return await_player(connection, player_id);
}

void remove_player(void* context, u32 player_id) {
  NetConnection& connection = connection_of(context);
  const dplay::EnginePlayer* player = engine_find_player(engine_of(context), player_id);
  if (!player) return;
  // Read before the removal, for the decision at the end.
  const bool local = player->local;
  // What the player still had to say has to leave while the engine knows him.
  net_connection_flush(connection);
  engine_remove_player(engine_of(context), player_id);
  if (player->expelled) connection.packets.arrivals.erase(player->machine);
  if (local && connection.driver.forget_player) connection.driver.forget_player(connection.driver.context, player_id);
}

void send_from(void* context, u32 from, u32 to, const u8* bytes, std::size_t length, bool alone) {
  net_connection_send_from(connection_of(context), from, to, bytes, length, alone);
}

void send(void* context, u32 to, const u8* bytes, std::size_t length) {
  // Speaks as the player whom begin_session set.
  send_from(context, connection_of(context).local_player, to, bytes, length, false);
}

void describe(void* context, const char* name, const u8* data, u32 flags, u32 max_players) {
  engine_describe(engine_of(context), description_of(name, data, flags, max_players));
}

}  // namespace

// The table keeps a pointer to the connection, which therefore must outlive it and stay in place.
// Each function gets that pointer back as `context`.
LobbyNet session_lobby_net(NetConnection& connection) {
  return {.context = &connection,
          .providers = providers,
          .open = open,
          .enumerate = enumerate,
          .host = host,
          .join = join,
          .send = send,
          .receive = receive,
          .describe = describe,
          .leave = [](void* context) { net_connection_leave(connection_of(context)); },
          .close = [](void* context) { net_connection_close(connection_of(context)); },
          .add_player = add_player,
          .remove_player = remove_player,
          .send_from = send_from,
          .flush = [](void* context) { net_connection_flush(connection_of(context)); }};
}

}  // namespace zq::netgame::match
