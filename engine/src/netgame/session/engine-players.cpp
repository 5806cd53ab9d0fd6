// Engine players: the session engine's table of players, and how its parts speak to the machines in it.
#include "netgame/session/engine-players.h"

#include <random>

namespace zq::netgame::dplay {
namespace {

// Keeps the table of machines and players, queues events for the game by machine, and sends
// messages to the machines in the table. A machine is entered before its players, whose entries
// start as copies of its own, and striking it strikes them too. Events are numbered across all
// queues, so taking the lowest number first restores the order in which they were pushed. Queues
// are measured in bytes: above 4 MiB a machine counts as congested, and above 64 MiB the next
// event is replaced by a lost session.
constexpr std::size_t congested_event_bytes = 4 << 20;
constexpr std::size_t most_event_bytes = 64 << 20;

// Counts the event itself as well, so that a flood of empty ones still adds up.
std::size_t weight_of(const EngineEvent& event) { return sizeof event + event.bytes.size(); }

}  // namespace

const EnginePlayer* engine_find_player(const Engine& engine, u32 id) {
  for (const auto& player : engine.players)
    if (player.in_use && player.id == id) return &player;
  return nullptr;
}

const EnginePlayer* engine_machine_at(const Engine& engine, const Address& stream) {
  // Expelled machines are found too, so a request from one can still be recognised.
  for (const auto& player : engine.players)
    if (player.in_use && !player.local && is_system_player(player) && player.stream == stream) return &player;
  return nullptr;
}

std::vector<u32> engine_other_machines(const Engine& engine) {
  std::vector<u32> machines;
  for (const auto& player : engine.players)
    if (player.in_use && !player.local && !player.expelled && is_system_player(player)) machines.push_back(player.id);
  return machines;
}

AnnouncedPlayer announcement_of(const EnginePlayer& player) {
  return {player.id, true, player.stream, player.datagram, player.flags, player.machine, player.name};
}

u32 count_players(const Engine& engine) {
  return std::ranges::count_if(engine.players,
                               [](const EnginePlayer& p) { return p.in_use && !p.expelled && !is_system_player(p); });
}

EnginePlayer* enter_player(Engine& engine, const AnnouncedPlayer& announced) {
  EnginePlayer* free = std::ranges::find(engine.players, false, &EnginePlayer::in_use);
  if (free == std::end(engine.players) || engine_find_player(engine, announced.id)) return nullptr;

  EnginePlayer player;
  if (announced.flags & system_player_flag) {
    // Two machines can't share a stream address, since `engine_machine_at` tells them apart by it
    // alone.
    if (!announced.has_addresses || engine_machine_at(engine, announced.stream)) return nullptr;
    player.flags = system_player_flag;
    player.machine = announced.id;
    player.stream = announced.stream;
    player.datagram = announced.datagram;
  } else {
    const EnginePlayer* machine = engine_find_player(engine, announced.machine);
    if (!machine || !is_system_player(*machine)) return nullptr;
    // The copy brings the machine number and an expelled mark along with the addresses. The flags
    // are cleared next, or the player would count as a machine.
    player = *machine;
    player.flags = 0;
  }
  player.in_use = true;
  player.local = player.machine == engine.own_machine;
  player.id = announced.id;
  player.name = announced.name.substr(0, max_name_bytes);
  *free = std::move(player);
  return free;
}

void strike_player(Engine& engine, u32 id) {
  for (auto& player : engine.players) {
    // A machine's own entry carries its id as `machine`, so a machine's id matches it and its
    // players, while a player's id matches him alone.
    if (!player.in_use || (player.id != id && player.machine != id)) continue;
    // Expelled players were already reported when they were expelled, so they cause no second
    // event.
    if (!is_system_player(player) && !player.expelled)
      push_event(engine, {.kind = EngineEvent::Kind::player_destroyed, .player = player.id, .machine = player.machine});
    player = {};
  }
  engine.links.erase(id);
  std::erase_if(engine.passages, [&](const auto& way) { return way.first == id || way.second == id; });
}

void tell_created(Engine& engine, const EnginePlayer& player) {
  push_event(
      engine,
      {.kind = EngineEvent::Kind::player_created, .player = player.id, .machine = player.machine, .name = player.name});
}

void push_event(Engine& engine, EngineEvent event) {
  EventQueue& queue = engine.queues[event.machine];
  // Checked before adding, so the queue may pass the limit by one event. The next one then becomes
  // `session_lost`, and further ones are dropped while that stands last and the queue stays above
  // the limit.
  if (queue.bytes > most_event_bytes) {
    if (queue.events.back().kind == EngineEvent::Kind::session_lost) return;
    event = {.kind = EngineEvent::Kind::session_lost, .machine = event.machine};
  }
  event.number = ++engine.events_pushed;
  queue.bytes += weight_of(event);
  queue.events.push_back(std::move(event));
}

std::optional<EngineEvent> engine_next_event(Engine& engine, const std::function<bool(u32 machine)>& may_speak) {
  auto next = engine.queues.end();
  for (auto queue = engine.queues.begin(); queue != engine.queues.end(); ++queue) {
    // A machine that may not speak keeps its events, and younger ones from others overtake them.
    if (may_speak && !may_speak(queue->first)) continue;
    const bool older =
        next == engine.queues.end() || queue->second.events.front().number < next->second.events.front().number;
    if (older) next = queue;
  }
  if (next == engine.queues.end()) return {};
  auto& [events, bytes] = next->second;
  EngineEvent event = std::move(events.front());
  events.pop_front();
  bytes -= weight_of(event);
  if (events.empty()) engine.queues.erase(next);
  return event;
}

bool engine_congested(const Engine& engine, u32 machine) {
  const auto queue = engine.queues.find(machine);
  return queue != engine.queues.end() && queue->second.bytes > congested_event_bytes;
}

void greet(Engine& engine, u32 machine) {
  std::random_device draw;  // from the engine's own numbers others could work it out
  Message greeting = message_of(ping);
  Link& link = engine.links[machine];
  // Each greeting replaces the secret. Datagrams sent to this machine carry the newest one, and
  // the other end compares it with what the greeting brought.
  greeting.secret = link.own_secret = u64{draw()} << 32 | draw();
  greeting.after_host = link.through_host;
  send_message(engine, engine_find_player(engine, machine)->stream, greeting);
}

bool send_message(Engine& engine, const Address& to, Message message) {
  const auto send = message.command == enum_sessions         ? engine.io.send_datagram
                    : message.command == enum_sessions_reply ? engine.io.send_answer
                                                             : engine.io.send_stream;
  message.sender = engine.config.stream;
  // An unset own address is filled in for each destination; `message` is a copy, so the caller's
  // stays as it was.
  if (address_ip_is_zero(message.sender) && engine.io.local_address)
    engine.io.local_address(engine.io.context, to, message.sender.ip);
  const auto bytes = encode_message(message);
  return send && send(engine.io.context, to, bytes.data(), bytes.size());
}

void send_to_others(Engine& engine, const Message& message, u32 except_machine) {
  for (const u32 machine : engine_other_machines(engine))
    if (machine != except_machine && !engine.links[machine].through_host)
      send_message(engine, engine_find_player(engine, machine)->stream, message);
}

}  // namespace zq::netgame::dplay
