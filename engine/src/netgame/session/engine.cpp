// Session engine: finding a session, being in it, and leaving it.
#include "netgame/session/engine.h"

#include <utility>

#include "base/little-endian.h"
#include "netgame/session/engine-players.h"

namespace zq::netgame::dplay {
namespace {

constexpr std::size_t max_found_sessions = 64;
constexpr u32 answers_missed = 3;  // by a game that is gone; a wireless network loses one now and then
constexpr std::size_t max_early_from_strangers = 512;
constexpr std::size_t max_early_from_one = 64;
// From one machine to another. More would fill the queue of the other, which then is dropped in its place.
constexpr u32 most_passed_on = 2 << 20, passed_on_a_second = 256 << 10;
constexpr u32 call_again_ms = 10000;  // a firewall may have opened

bool take_message(Engine& engine, const Address& from, std::span<const u8> bytes);

// --- What came too early ---

void take_early(Engine& engine) {
  for (EarlyMessage& message : std::exchange(engine.early, {}))
    if (!take_message(engine, message.from, message.bytes)) engine.early.push_back(std::move(message));
}

void keep_early(Engine& engine, const Address& from, std::span<const u8> bytes, u32 now_ms) {
  if (engine.state == EngineState::idle || engine.state == EngineState::hosting) return;
  const std::size_t own = std::ranges::count(engine.early, from, &EarlyMessage::from);
  if (own < max_early_from_one && (engine_machine_at(engine, from) || engine.early.size() < max_early_from_strangers))
    engine.early.push_back({from, {bytes.begin(), bytes.end()}, now_ms});
}

// --- Being in a session ---

void quit_session(Engine& engine) {
  if (engine.own_machine) send_to_others(engine, message_of(delete_player, engine.own_machine));
  std::ranges::fill(engine.players, EnginePlayer{});
  engine.links.clear();
  engine.state = EngineState::idle;
  engine.session = {};
  engine.password.clear();
  engine.own_machine = 0;
  engine.host_vanished_ms.reset();
  engine.early.clear();
  engine.passages.clear();
  engine.apart.clear();
}

void fail_request(Engine& engine, u8 result) {
  if (!engine.request.waiting) return;
  engine.request = {.result = result};
  if (engine.state == EngineState::joining) engine_leave(engine);
}

void lose_session(Engine& engine) {
  fail_request(engine, connection_lost);
  if (!engine_in_session(engine)) return;
  quit_session(engine);
  push_event(engine,
             {.kind = EngineEvent::Kind::session_lost, .machine = engine.host_machine});  // after its last words
}

bool from_host(const Engine& engine, const Address& from) {
  if (engine.state == EngineState::joining) return from == engine.host_address;
  const EnginePlayer* machine = engine_machine_at(engine, from);
  return engine.state == EngineState::joined && machine && machine->id == engine.host_machine;
}

// Of this guest and another one.
const EnginePlayer* host_between(const Engine& engine, const EnginePlayer& player) {
  const EnginePlayer* host = engine_find_player(engine, engine.host_machine);
  return host && !host->local && host->id != player.machine ? host : nullptr;
}

// --- Who has gone ---

// Those who have spoken through him try it directly, and nobody's last word there is waited for.
void go_on_without_host(Engine& engine) {
  fail_request(engine, host_has_left);
  for (const u32 machine : engine_other_machines(engine)) {
    Link& link = engine.links[machine];
    link.heard_directly = true;
    if (std::exchange(link.through_host, false)) greet(engine, machine);
  }
  take_early(engine);
}

void lose_player(Engine& engine, u32 id) {
  if (engine.state == EngineState::hosting)
    send_to_others(engine, message_of(delete_player, id), engine_find_player(engine, id)->machine);
  strike_player(engine, id);
  if (id == engine.host_machine) go_on_without_host(engine);
}

// Another guest's machine says no more here itself. Whether it has gone is the host's to say, so that all see the same.
void end_hearing(Engine& engine, u32 machine) {
  Link& link = engine.links[machine];
  link.heard_directly = false;
  if (link.gone_ms) lose_player(engine, machine);
}

// Whoever has lost the host alone would play on with this machine, so he is told.
void part_with_the_gone(Engine& engine) {
  constexpr u32 last_words_ms = 3000;
  for (const u32 machine : engine_other_machines(engine)) {
    const std::optional<u32> gone_ms = engine.links[machine].gone_ms;
    if (!gone_ms || engine.second_ms - *gone_ms < last_words_ms) continue;
    send_message(engine, engine_find_player(engine, machine)->stream, message_of(you_are_dead));
    lose_player(engine, machine);
  }
}

// Another guest says that the host has lost this machine. He is believed only soon after the host has vanished here
// without a farewell. At any other time it is the guest himself who leaves, or he could take a victory away.
void take_parting(Engine& engine, const Address& from) {
  constexpr u32 soon_ms = 10000;
  const EnginePlayer* machine = engine_machine_at(engine, from);
  if (!machine || engine_find_player(engine, engine.host_machine)) return;
  const bool is_lost = engine.host_vanished_ms && engine.second_ms - *engine.host_vanished_ms < soon_ms;
  lose_player(engine, machine->id);
  if (is_lost && engine_other_machines(engine).empty()) lose_session(engine);
}

// Guests tell the host alone of their other players, and only say farewell to each other.
void take_deletion(Engine& engine, const Address& from, u32 id) {
  const EnginePlayer* player = engine_find_player(engine, id);
  if (!player) return;
  const bool by_owner = !player->local && player->stream == from, is_machine = is_system_player(*player);
  if (!by_owner && !from_host(engine, from)) return;
  if (id == engine.own_machine) return lose_session(engine);
  if (by_owner && host_between(engine, *player)) {
    if (is_machine) end_hearing(engine, id);
  } else if (is_machine && !by_owner && engine.links[id].heard_directly) {
    engine.links[id].gone_ms = engine.second_ms;  // its own last words may still be under way
  } else {
    lose_player(engine, id);
  }
}

// --- Which way words take ---

bool send_data(Engine& engine, u32 from, const EnginePlayer& receiver, std::span<const u8> data, bool datagram) {
  const bool through_host = engine.links[receiver.machine].through_host;
  const EnginePlayer* way = through_host ? engine_find_player(engine, engine.host_machine) : &receiver;
  const auto send = datagram ? engine.io.send_datagram : engine.io.send_stream;
  if (!way || !send || receiver.expelled) return false;
  const auto bytes = datagram ? encode_datagram_data(from, receiver.id, engine.links[way->machine].own_secret, data)
                              : encode_stream_data(engine.config.stream, from, receiver.id, data);
  return send(engine.io.context, datagram ? way->datagram : way->stream, bytes.data(), bytes.size());
}

// By whom a player is heard: through the host until he has greeted this machine and said his last word there.
const EnginePlayer* way_from(Engine& engine, const EnginePlayer& sender) {
  return engine.links[sender.machine].heard_directly ? &sender : engine_find_player(engine, engine.host_machine);
}

void pass_on(Engine& engine, const EnginePlayer& sender, const EnginePlayer& receiver, std::span<const u8> data,
             bool datagram) {
  u32& passed_on = engine.links[sender.machine].passed_on[receiver.machine];
  const std::pair way{sender.machine, receiver.machine};
  // The rest is dropped, but nobody has to go for it, as the receiver may have asked for a flood of answers. The last
  // word passes all the same, since all that is said directly waits for it.
  const bool is_last = is_system_player(sender) && engine.passages.contains(way);
  if (passed_on > most_passed_on && !is_last) return;
  passed_on += stream_header_bytes + data.size();
  if (is_system_player(sender))
    engine.passages.erase(way);  // nothing comes after it
  else if (!datagram)
    engine.passages.insert(way);
  send_data(engine, sender.id, receiver, data, datagram);
}

void deliver(Engine& engine, const EnginePlayer& sender, u32 to, std::span<const u8> data, bool datagram) {
  if (sender.expelled) return;
  const EnginePlayer* receiver = engine_find_player(engine, to);
  if (!receiver) return;  // it has gone
  if (engine.state == EngineState::hosting && !receiver->local)
    return pass_on(engine, sender, *receiver, data, datagram);
  if (is_system_player(sender)) return;  // players alone talk
  push_event(engine, {.player = sender.id,
                      .machine = sender.machine,
                      .to = to,
                      .datagram = datagram,
                      .bytes = {data.begin(), data.end()}});
}

// False when it has to wait: its sender is not known yet, or is still to be heard through the host.
bool take_stream_data(Engine& engine, const Address& from, std::span<const u8> bytes) {
  const u8* players = bytes.data() + stream_players_offset;
  const EnginePlayer* sender = engine_find_player(engine, base::load<u32>(players));
  if (!sender || sender->local) return sender != nullptr;
  Link& link = engine.links[sender->machine];
  if (sender->stream == from) {
    if (link.its_secret && !link.heard_directly) return false;
  } else if (!from_host(engine, from)) {
    return true;
  } else if (is_system_player(*sender)) {  // its last word there
    if (!std::exchange(link.heard_directly, true)) take_early(engine);
    return true;
  } else {
    link.heard_directly = false;
    if (engine_congested(engine, sender->machine)) return true;  // to hold it back would hold back the host's words
  }
  deliver(engine, *sender, base::load<u32>(players + sizeof(u32)), bytes.subspan(stream_header_bytes), false);
  return true;
}

// The last word through the host is empty, and the machine's own. What is told directly waits until it has arrived.
void speak_directly(Engine& engine, const EnginePlayer& machine) {
  greet(engine, machine.id);
  send_data(engine, engine.own_machine, machine, {}, false);
  engine.links[machine.id].through_host = false;
}

// False when the sender is not known yet.
bool take_greeting(Engine& engine, const Address& from, const Message& greeting) {
  const EnginePlayer* machine = engine_machine_at(engine, from);
  if (!machine) return false;
  Link& link = engine.links[machine->id];
  link.its_secret = greeting.secret;
  link.heard_directly |= !greeting.after_host;
  if (link.through_host) speak_directly(engine, *machine);
  return true;
}

// --- What the host tells ---

// The host does not know how others reach it, nor a machine that has joined it through its loopback interface.
AnnouncedPlayer as_seen_from_here(const Engine& engine, AnnouncedPlayer player) {
  const bool beside_host = address_is_loopback(player.stream) && !address_is_loopback(engine.host_address);
  if (player.id == engine.host_machine || beside_host) {
    player.stream = address_of(engine.host_address.ip, player.stream.port);
    player.datagram = address_of(engine.host_address.ip, player.datagram.port);
  }
  return player;
}

void take_table(Engine& engine, const Message& table) {
  if (engine.state != EngineState::joining || engine.own_machine || table.players.empty()) return;
  engine.session = table.session;
  engine.own_machine = table.player_id;
  engine.host_machine = table.players.front().id;
  for (const auto& announced : table.players) {
    const EnginePlayer* player = enter_player(engine, as_seen_from_here(engine, announced));
    if (player && !player->local && !is_system_player(*player)) tell_created(engine, *player);
  }
  take_early(engine);
}

// Whoever leaves and comes back at once may be announced by the host before his own farewell is here.
void forget_visit_before(Engine& engine, const AnnouncedPlayer& newcomer) {
  if (!(newcomer.flags & system_player_flag)) return;
  const EnginePlayer* before = engine_machine_at(engine, newcomer.stream);
  if (before && before->id != newcomer.id && before->id != engine.host_machine) lose_player(engine, before->id);
}

void take_announcement(Engine& engine, const AnnouncedPlayer& announced) {
  const AnnouncedPlayer newcomer = as_seen_from_here(engine, announced);
  forget_visit_before(engine, newcomer);
  const EnginePlayer* player = enter_player(engine, newcomer);
  if (!player) return;
  if (is_system_player(*player)) return greet(engine, player->id);
  tell_created(engine, *player);
  take_early(engine);
}

void take_reply(Engine& engine, const Message& reply) {
  const EnginePlayer* player = engine_find_player(engine, reply.player_id);
  const bool granted = reply.result == admitted && player && player->local && !is_system_player(*player);
  if (!engine.request.waiting) {
    if (granted) engine_remove_player(engine, reply.player_id);  // nobody waits for it any more
    return;
  }
  if (!granted)
    return fail_request(engine, reply.result && reply.result <= host_has_left ? reply.result : u32{refused});
  engine.request = {.player = reply.player_id};
  if (engine.state != EngineState::joining) return;
  engine.state = EngineState::joined;
  for (const u32 machine : engine_other_machines(engine)) greet(engine, machine);
}

void take_from_host(Engine& engine, const Message& message) {
  switch (message.command) {
    case super_enum_players_reply:
      return take_table(engine, message);
    case add_forward:
    case create_player:
      return take_announcement(engine, message.announced);
    case request_player_reply:
      return take_reply(engine, message);
    case out_of_reach:
      engine.apart = message.apart;
      return;
    case you_are_dead:
      if (engine.own_machine) lose_session(engine);  // else it was for the visit before
      return;
  }
}

// --- Finding a session and joining it ---

void note_session(Engine& engine, const Address& from, const Message& answer) {
  FoundSession heard{answer.session, address_of(from.ip, answer.sender.port), engine.search_round};
  const auto known = std::ranges::find_if(engine.found, [&](const FoundSession& session) {
    return session.host == heard.host || session.description.instance == heard.description.instance;
  });
  if (known == engine.found.end()) {
    if (engine.found.size() < max_found_sessions) engine.found.push_back(std::move(heard));
  } else if (known->host == heard.host) {  // nobody takes over a listed game by repeating its id
    *known = std::move(heard);
  }
}

void ask_host(Engine& engine, const PlayerRequest& request, u32 now_ms) {
  Message message = message_of(request_player_id);
  message.request = request;
  message.request.datagram_port = engine.config.datagram.port;
  engine.request = {.waiting = true, .sent_ms = now_ms};
  if (!send_message(engine, engine.host_address, message)) fail_request(engine, connection_lost);
}

// False when it has to wait.
bool take_message(Engine& engine, const Address& from, std::span<const u8> bytes) {
  Message message;
  const int result = decode_message(bytes.data(), bytes.size(), &message);
  if (result == no_signature) return take_stream_data(engine, from, bytes);
  if (result != decoded) return true;
  if (message.command == ping) return take_greeting(engine, from, message);
  if (message.command == delete_player) {
    take_deletion(engine, from, message.player_id);
  } else if (from_host(engine, from)) {
    take_from_host(engine, message);
  } else if (message.command == you_are_dead) {
    take_parting(engine, from);
  } else if (message.command == super_enum_players_reply) {
    // Admitted after all, when this machine had given up waiting: it must not keep a seat there.
    send_message(engine, from, message_of(delete_player, message.player_id));
  } else if (message.command == request_player_id && engine.state == EngineState::hosting) {
    answer_player_request(engine, from, message);
  }
  return true;
}

}  // namespace

void engine_init(Engine& engine, const EngineConfig& config, const EngineIo& io) {
  engine = {};
  engine.config = config;
  engine.io = io;
  engine.random = config.seed;
}

bool engine_in_session(const Engine& engine) {
  return engine.state == EngineState::joined || engine.state == EngineState::hosting;
}

void engine_on_stream(Engine& engine, const Address& from, const u8* bytes, std::size_t length, u32 now_ms) {
  if (!take_message(engine, from, {bytes, length})) keep_early(engine, from, {bytes, length}, now_ms);
}

void engine_on_datagram(Engine& engine, const Address& from, const u8* bytes, std::size_t length, u32) {
  Message message;
  if (decode_message(bytes, length, &message) == decoded) {
    if (message.command == enum_sessions && engine.state == EngineState::hosting) answer_search(engine, from);
    if (message.command == enum_sessions_reply && engine.state == EngineState::idle)
      note_session(engine, from, message);
    return;
  }
  if (length < datagram_header_bytes) return;
  const u64 secret = base::load<u64>(bytes + 2 * sizeof(u32));
  const EnginePlayer* sender = engine_find_player(engine, base::load<u32>(bytes));
  if (!sender || sender->local || engine_congested(engine, sender->machine)) return;
  const EnginePlayer* way = way_from(engine, *sender);
  if (way && way->datagram == from && secret != 0 && secret == engine.links[way->machine].its_secret)
    deliver(engine, *sender, base::load<u32>(bytes + sizeof(u32)), {bytes + datagram_header_bytes, bytes + length},
            true);
}

void engine_on_departed(Engine& engine, const Address& from) {
  if (engine.state == EngineState::joining && from == engine.host_address) return fail_request(engine, connection_lost);
  std::erase_if(engine.early, [&](const EarlyMessage& message) { return message.from == from; });
  const EnginePlayer* machine = engine_machine_at(engine, from);
  if (!machine) return;
  if (machine->id == engine.host_machine) engine.host_vanished_ms = engine.second_ms;
  lose_player(engine, machine->id);
}

void engine_on_stream_closed(Engine& engine, const Address& from, std::span<const u8> unsaid) {
  const EnginePlayer* machine = engine_machine_at(engine, from);
  const EnginePlayer* host = machine ? host_between(engine, *machine) : nullptr;
  if (!host) return engine_on_departed(engine, from);
  engine.links[machine->id].through_host = true;
  Message message;
  for (std::size_t size = 0; !unsaid.empty(); unsaid = unsaid.subspan(size)) {
    size = stream_message_size(unsaid.data());
    if (decode_message(unsaid.data(), size, &message) == no_signature)  // the others are between those two alone
      engine.io.send_stream(engine.io.context, host->stream, unsaid.data(), size);
  }
  end_hearing(engine, machine->id);
}

void engine_poll(Engine& engine, u32 now_ms) {
  if (now_ms - engine.second_ms >= 1000) {
    engine.second_ms = now_ms;
    engine.refusal_told = false;
    for (auto& [machine, link] : engine.links)
      for (auto& [to, bytes] : link.passed_on) bytes -= std::min(bytes, passed_on_a_second);
    if (engine.state == EngineState::hosting) tell_who_is_apart(engine);
    part_with_the_gone(engine);
  }
  if (now_ms - engine.called_ms >= call_again_ms) {
    engine.called_ms = now_ms;
    for (const u32 machine : engine_other_machines(engine))
      if (engine.links[machine].through_host) greet(engine, machine);
  }
  if (now_ms - engine.request.sent_ms >= engine.config.timeout_ms) fail_request(engine, connection_lost);
  while (!engine.early.empty() && now_ms - engine.early.front().arrived_ms >= engine.config.timeout_ms)
    engine.early.pop_front();
}

void engine_begin_search(Engine& engine) {
  ++engine.search_round;
  std::erase_if(engine.found,
                [&](const FoundSession& session) { return engine.search_round - session.round > answers_missed; });
}

bool engine_ask_for_sessions(Engine& engine, const u8 (&ip)[4]) {
  return send_message(engine, address_of(ip, engine.config.enumeration_port), message_of(enum_sessions));
}

void engine_join(Engine& engine, const PlayerRequest& request, u32 now_ms) {
  engine_leave(engine);
  const auto session = std::ranges::find(engine.found, request.instance,
                                         [](const FoundSession& found) { return found.description.instance; });
  engine.request = {.result = refused};
  if (session == engine.found.end()) return;
  engine.state = EngineState::joining;
  engine.host_address = session->host;
  PlayerRequest first = request;
  first.new_machine = true;
  ask_host(engine, first, now_ms);
}

void engine_add_player(Engine& engine, const std::string& name, u32 now_ms) {
  if (engine.state == EngineState::hosting) {
    engine.request = add_player_as_host(engine, engine.own_machine, name);
  } else if (engine.state == EngineState::joined && engine_find_player(engine, engine.host_machine)) {
    ask_host(engine, {engine.session.instance, false, false, 0, name, {}}, now_ms);
  } else {
    engine.request = {.result = refused};
  }
}

void engine_remove_player(Engine& engine, u32 id) {
  const EnginePlayer* player = engine_find_player(engine, id);
  if (!player || is_system_player(*player)) return;
  if (!player->local) {
    if (engine.state == EngineState::hosting) expel_machine(engine, player->machine);
    return;
  }
  // While there is a host it passes the news on: only it knows every machine that has been told of the player.
  const Message news = message_of(delete_player, id);
  if (engine.state == EngineState::joined && engine_find_player(engine, engine.host_machine))
    send_message(engine, engine.host_address, news);
  else
    send_to_others(engine, news);
  strike_player(engine, id);
}

void engine_leave(Engine& engine) {
  if (engine.request.waiting) engine.request = {.result = connection_lost};
  quit_session(engine);
  engine.host_machine = 0;
  engine.queues.clear();
}

bool engine_send(Engine& engine, u32 from, u32 to, std::span<const u8> data, bool datagram) {
  const EnginePlayer* sender = engine_find_player(engine, from);
  const EnginePlayer* receiver = engine_find_player(engine, to);
  if (!sender || !sender->local || !receiver || receiver->local) return false;
  return data.size() <= max_message_bytes - stream_header_bytes && send_data(engine, from, *receiver, data, datagram);
}

}  // namespace zq::netgame::dplay
