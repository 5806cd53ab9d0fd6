// Hosting: the session engine of the machine that admits players and hands out their ids.
#include <tuple>

#include "base/little-endian.h"
#include "netgame/lobby-records.h"
#include "netgame/session/engine-players.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::netgame::dplay {
namespace {

// The battle room's options, as it publishes them in the session's data.
constexpr std::size_t options_offset = offsetof(PlayerSetupInfo, options) - offsetof(PlayerSetupInfo, memory);

// This is the SplitMix64 generator: the state grows by a fixed step and the sum is scrambled. The
// same seed gives the same sequence, so it serves for ids and instances, while `greet` draws its
// secrets elsewhere. `>>` binds tighter than `^`, so each shift comes first.
u64 next_random(Engine& engine) {
  u64 x = engine.random += 0x9E3779B97F4A7C15;
  x = (x ^ x >> 30) * 0xBF58476D1CE4E5B9;
  x = (x ^ x >> 27) * 0x94D049BB133111EB;
  return x ^ x >> 31;
}

u32 fresh_id(Engine& engine) {
  // Gives 1 to `player_id_limit - 1` and never 0, which stands for no player: after
  // `player_id_limit - 1` the remainder is 0 and the next id is 1. Counting onwards also keeps a
  // freed id from being used again at once.
  do engine.next_id = engine.next_id % (player_id_limit - 1) + 1;
  while (engine_find_player(engine, engine.next_id));
  return engine.next_id;
}

u16 options_of(const Engine& engine) { return base::load<u16>(engine.session.data.data() + options_offset); }

bool has_started(const Engine& engine) {
  // Either sign is enough: the flag set when the launch is sent, or the option in the data that
  // the battle room publishes.
  return (engine.session.flags & session_started_flag) || (options_of(engine) & setup_option::started);
}

bool has_entries_left(const Engine& engine, int count) {
  // Expelled players and system players hold entries too, so this can run out while
  // `count_players` is still below the limit.
  return std::ranges::count(engine.players, false, &EnginePlayer::in_use) >= count;
}

// The host may have closed seats.
bool is_full(const Engine& engine) {
  // A `max_players` of 0 sets no limit of its own, and a larger value than `player_count` is cut
  // down to it.
  const u32 limit = engine.session.max_players ? std::min(engine.session.max_players, player_count) : player_count;
  return count_players(engine) >= limit;
}

// The first check that fails is the answer, so a started game is reported as closed even when the
// password is wrong as well. `admitted` has to be zero, because the caller takes any other value
// for a refusal.
Refusal judge_newcomer(const Engine& engine, const Message& message) {
  const PlayerRequest& request = message.request;
  if (message.version != protocol_version) return version_differs;
  if (request.instance != engine.session.instance) return host_has_left;
  if (has_started(engine) || (options_of(engine) & setup_option::closed)) return game_closed;
  if (!engine.password.empty() && request.password != engine.password) return wrong_password;
  // A newcomer needs two entries, one for his machine and one for his player.
  if (is_full(engine) || !has_entries_left(engine, 2)) return game_full;
  if (request.watch && !(options_of(engine) & setup_option::watchers_allowed)) return no_watching;
  return admitted;
}

EnginePlayer& enter_machine(Engine& engine, u32 id, const Address& stream, const Address& datagram) {
  // The result is used without a check, so callers must make sure of a free entry, an unused id
  // and no other machine at this stream address.
  return *enter_player(engine, {id, true, stream, datagram, system_player_flag, id, {}});
}

EnginePlayer& enter_on_machine(Engine& engine, u32 machine, const std::string& name) {
  // The addresses stay empty because `enter_player` copies them from the machine, which must
  // already be in the table.
  return *enter_player(engine, {fresh_id(engine), false, {}, {}, 0, machine, plain_name(name)});
}

void announce(Engine& engine, const EnginePlayer& player, u32 except_machine) {
  Message news = message_of(is_system_player(player) ? add_forward : create_player);
  news.announced = announcement_of(player);
  send_to_others(engine, news, except_machine);
}

SessionDescription listing(const Engine& engine) {
  SessionDescription session = engine.session;
  session.current_players = count_players(engine);
  return session;
}

void send_table(Engine& engine, const EnginePlayer& newcomer) {
  Message table = message_of(super_enum_players_reply, newcomer.id);
  table.session = listing(engine);
  for (const auto& player : engine.players)
    if (player.in_use && !player.expelled) table.players.push_back(announcement_of(player));
  // False sorts before true: the host's machine comes first, then the other machines, then the
  // players. The guest takes the first entry for the host and cannot enter a player before his
  // machine. With machines 7 (the host) and 3 and players 8 and 4, the order is 7, 3, 4, 8.
  std::ranges::sort(table.players, {}, [&](const AnnouncedPlayer& player) {
    return std::tuple{player.id != engine.own_machine, !(player.flags & system_player_flag), player.id};
  });
  send_message(engine, newcomer.stream, table);
}

std::string speaker_of(const Engine& engine, u32 machine) {
  for (const auto& player : engine.players)
    if (player.in_use && player.machine == machine && !is_system_player(player)) return player.name;
  return {};
}

Message news_of_who_is_apart(const Engine& engine) {
  Message news = message_of(out_of_reach);
  news.apart = engine.apart;
  return news;
}

void reply(Engine& engine, const Address& to, u32 player, u8 result) {
  Message answer = message_of(request_player_reply, player);
  answer.result = result;
  send_message(engine, to, answer);
}

// The newcomer learns of the others, then they of him, and only then may he speak: over a relay, which keeps one order
// for all, nobody ever hears a player he does not know.
void admit(Engine& engine, const Address& from, const PlayerRequest& request) {
  const EnginePlayer& machine =
      enter_machine(engine, fresh_id(engine), from, address_of(from.ip, request.datagram_port));
  const EnginePlayer& player = enter_on_machine(engine, machine.id, request.name);
  send_table(engine, machine);
  if (!engine.apart.empty()) send_message(engine, from, news_of_who_is_apart(engine));
  greet(engine, machine.id);
  announce(engine, machine, machine.id);
  announce(engine, player, machine.id);
  reply(engine, from, player.id, admitted);
  tell_created(engine, player);
}

// He never enters the session, so he hears nothing that is said in it. The room tells everybody there, and a stranger
// may ask without end.
void refuse(Engine& engine, const Address& from, const PlayerRequest& request, Refusal verdict) {
  reply(engine, from, 0, verdict);
  // Every stranger gets his reply, but the room hears of one refusal at most until `engine_poll`
  // clears the mark, about once a second.
  if (std::exchange(engine.refusal_told, true)) return;
  push_event(engine, {.kind = EngineEvent::Kind::player_refused,
                      .player = fresh_id(engine),
                      .verdict = verdict,
                      .name = request.name});
}

}  // namespace

u32 engine_host(Engine& engine, SessionDescription session, const std::string& password, const std::string& name) {
  engine_leave(engine);
  if (engine.io.listen_enumeration && !engine.io.listen_enumeration(engine.io.context)) return 0;
  engine.state = EngineState::hosting;
  engine.session = std::move(session);
  // A new instance for each hosting: a request that names an earlier one is answered with
  // `host_has_left`.
  for (u8& byte : engine.session.instance) byte = static_cast<u8>(next_random(engine));
  engine.password = password.substr(0, max_name_bytes);
  engine.next_id = next_random(engine) % (player_id_limit / 2);
  // Has to be set before the machine is entered, since `enter_player` compares with `own_machine`
  // to decide what is local.
  engine.own_machine = engine.host_machine = fresh_id(engine);
  enter_machine(engine, engine.own_machine, engine.config.stream, engine.config.datagram);
  return enter_on_machine(engine, engine.own_machine, name).id;
}

void engine_describe(Engine& engine, const SessionDescription& session) {
  if (engine.state != EngineState::hosting) return;
  engine.session.name = session.name;
  engine.session.max_players = session.max_players;
  // Once set, the started flag survives a description that lacks it.
  engine.session.flags = session.flags | (engine.session.flags & session_started_flag);
  engine.session.data = session.data;
}

void answer_search(Engine& engine, const Address& from) {
  Message answer = message_of(enum_sessions_reply);
  answer.session = listing(engine);
  send_message(engine, from, answer);
}

PendingRequest add_player_as_host(Engine& engine, u32 machine, const std::string& name) {
  if (has_started(engine)) return {.result = game_closed};
  // One entry is enough here, as the machine already has its own.
  if (is_full(engine) || !has_entries_left(engine, 1)) return {.result = game_full};
  const EnginePlayer& player = enter_on_machine(engine, machine, name);
  announce(engine, player, machine);
  // The owning guest must know the player before the reply arrives, because `take_reply` grants
  // only an id that is already in its table.
  if (!player.local) {
    Message news = message_of(create_player);
    news.announced = announcement_of(player);
    send_message(engine, player.stream, news);
  }
  tell_created(engine, player);
  return {.player = player.id};
}

void answer_player_request(Engine& engine, const Address& from, const Message& message) {
  const EnginePlayer* machine = engine_machine_at(engine, from);
  if (!message.request.new_machine) {
    if (!machine) return reply(engine, from, 0, refused);
    if (machine->expelled) return;  // he no longer waits, and would take it for the answer when he asks to come back
    const PendingRequest outcome = add_player_as_host(engine, machine->id, message.request.name);
    return reply(engine, from, outcome.player, outcome.result);
  }
  if (machine) return reply(engine, from, 0, refused);
  // `admitted` is zero and falls through to `admit`.
  if (const Refusal verdict = judge_newcomer(engine, message)) return refuse(engine, from, message.request, verdict);
  admit(engine, from, message.request);
}

void tell_who_is_apart(Engine& engine) {
  std::string apart;
  for (const auto& [one, other] : engine.passages) {
    // A passage means that one machine's words to another go through the host. Both directions
    // must be there, and the smaller id goes first so a pair is named once: {2, 5} with {5, 2}
    // gives one entry, {2, 5} alone gives none.
    if (one > other || !engine.passages.contains({other, one})) continue;  // nobody is cut off by another's word
    apart += (apart.empty() ? "" : ", ") + speaker_of(engine, one) + " - " + speaker_of(engine, other);
  }
  // The new text is stored before the news is built from it. It is sent only on a change, which
  // includes becoming empty.
  if (std::exchange(engine.apart, apart) != apart) send_to_others(engine, news_of_who_is_apart(engine));
}

void expel_machine(Engine& engine, u32 machine) {
  send_message(engine, engine_find_player(engine, machine)->stream, message_of(you_are_dead));
  // Drops what the machine said but nobody has taken yet; the events pushed below start a new
  // queue.
  engine.queues.erase(machine);
  for (auto& player : engine.players) {
    if (!player.in_use || player.machine != machine || player.expelled) continue;
    // The entry is marked, not cleared, so the machine is still recognised by its stream until it
    // is struck. The mark also keeps the `delete_player` below from going to it.
    player.expelled = true;
    if (!is_system_player(player))
      push_event(engine, {.kind = EngineEvent::Kind::player_destroyed, .player = player.id, .machine = machine});
  }
  send_to_others(engine, message_of(delete_player, machine));
}

}  // namespace zq::netgame::dplay
