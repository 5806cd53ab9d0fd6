// Session engine: which players are in a session, on which machines. It knows no socket and no clock.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>

#include "netgame/session/messages.h"

namespace zq::netgame::dplay {

struct EngineConfig {
  Address stream, datagram;
  u16 enumeration_port = 0;
  u32 seed = 0;
  u32 timeout_ms = 15000;  // bounds a request that waits for its answer; silence alone removes nobody
};

// None of these may call back into the engine.
struct EngineIo {
  void* context = nullptr;
  bool (*send_stream)(void*, const Address& to, const u8*, std::size_t) = nullptr;
  bool (*send_datagram)(void*, const Address& to, const u8*, std::size_t) = nullptr;
  // To a search. It leaves from the port that was asked, or a firewall takes it for no answer.
  bool (*send_answer)(void*, const Address& to, const u8*, std::size_t) = nullptr;
  bool (*local_address)(void*, const Address& toward, u8 (&ip)[4]) = nullptr;
  bool (*listen_enumeration)(void*) = nullptr;
};

// Each machine has one system player, which stands for the machine itself, and its humans and computers.
struct EnginePlayer {
  bool in_use = false;
  bool local = false;
  u32 flags = 0;
  u32 id = 0;
  Address stream, datagram;
  std::string name;
  u32 machine = 0;        // the id of its machine's system player
  bool expelled = false;  // told by this host to go: no longer heard, but known until it has gone
};

// Between this machine and another one. All speak directly, but for two guests between whom no stream lasts:
//
//     Brian --- Cleo        Brian     Cleo
//         \     /               \     /
//          host                  host
//
// Those two call each other every ten seconds. Who is reached says his last word by way of the host, an empty one of
// the machine's own, and speaks directly from then on. The other keeps what he hears directly until that word has come,
// so that nothing is overtaken.
//
// A datagram is known by a secret that its sender has told its receiver alone, over the stream; 0 until then.
struct Link {
  bool through_host = false;    // what this machine says there goes by way of the host
  bool heard_directly = false;  // what it says comes here itself, not by way of the host
  u64 own_secret = 0, its_secret = 0;
  std::optional<u32> gone_ms;    // when the host said that it has gone, while it is still heard directly
  std::map<u32, u32> passed_on;  // bytes that this host has lately carried from there, by the receiving machine
};

struct EngineEvent {
  enum class Kind : u8 { player_created, player_refused, player_destroyed, data, session_lost };
  Kind kind = Kind::data;
  u32 player = 0;  // data: its sender
  u32 machine = 0;
  u32 to = 0;
  bool datagram = false;
  u8 verdict = admitted;
  std::string name{};
  std::vector<u8> bytes{};
  u64 number = 0;  // in the order of all events
};

// What one machine has brought and nobody has taken yet.
struct EventQueue {
  std::deque<EngineEvent> events;  // never empty
  std::size_t bytes = 0;
};

struct FoundSession {
  SessionDescription description;
  Address host;
  u32 round = 0;  // the search during which it was last heard of
};

// The one request for a player that may be under way.
struct PendingRequest {
  bool waiting = false;
  u32 sent_ms = 0;
  u8 result = admitted;
  u32 player = 0;
};

// Streams keep no order among each other: a newcomer's first words may arrive before the host's news of him.
struct EarlyMessage {
  Address from;
  std::vector<u8> bytes;
  u32 arrived_ms = 0;
};

enum class EngineState : u8 { idle, joining, joined, hosting };

struct Engine {
  EngineConfig config;
  EngineIo io;
  EnginePlayer players[max_engine_players];
  std::map<u32, Link> links;               // by machine
  u32 second_ms = 0;                       // when the current second began; what need not be exact goes by it
  bool refusal_told = false;               // in this second, by this host
  u32 called_ms = 0;                       // when those behind the host were last called
  std::set<std::pair<u32, u32>> passages;  // of this host: from which machine to which it passes words on
  std::string apart;                       // who can't reach whom without the host, as he has told
  EngineState state = EngineState::idle;
  SessionDescription session;
  std::string password;  // only a host has it
  u32 own_machine = 0;
  u32 host_machine = 0;                 // stays when the host has left
  std::optional<u32> host_vanished_ms;  // when he went without a farewell
  Address host_address;
  u32 next_id = 0;
  u64 random = 0;
  PendingRequest request;
  std::vector<FoundSession> found;
  u32 search_round = 0;
  std::deque<EarlyMessage> early;
  std::map<u32, EventQueue> queues;  // by machine; 0 is none of the session
  u64 events_pushed = 0;
};

// What the transport calls.
void engine_init(Engine& engine, const EngineConfig& config, const EngineIo& io);
void engine_on_stream(Engine& engine, const Address& from, const u8* bytes, std::size_t length, u32 now_ms);
void engine_on_datagram(Engine& engine, const Address& from, const u8* bytes, std::size_t length, u32 now_ms);
// The stream between these two has ended, or none comes about; `unsaid` are the messages that waited for it.
void engine_on_stream_closed(Engine& engine, const Address& from, std::span<const u8> unsaid = {});
// It has gone for everybody, or it was the host.
void engine_on_departed(Engine& engine, const Address& from);
void engine_poll(Engine& engine, u32 now_ms);
// So much from a machine waits that a transport which can hold its stream back should do so.
bool engine_congested(const Engine& engine, u32 machine);

// None for 0 and for ids that are not in use.
const EnginePlayer* engine_find_player(const Engine& engine, u32 id);
// The system player of the other machine that has this stream address.
const EnginePlayer* engine_machine_at(const Engine& engine, const Address& stream);
// The system players of the other machines, but for those expelled.
std::vector<u32> engine_other_machines(const Engine& engine);
bool engine_in_session(const Engine& engine);

// Begins a search; sessions that were silent throughout the last few are forgotten.
void engine_begin_search(Engine& engine);
bool engine_ask_for_sessions(Engine& engine, const u8 (&ip)[4]);

// The id of the host's own player; 0 when the session cannot be offered.
u32 engine_host(Engine& engine, SessionDescription session, const std::string& password, const std::string& name);
void engine_describe(Engine& engine, const SessionDescription& session);
// These two leave their outcome in `engine.request`, at once or when the host has answered.
void engine_join(Engine& engine, const PlayerRequest& request, u32 now_ms);
void engine_add_player(Engine& engine, const std::string& name, u32 now_ms);
// A player of this machine; a host may also name another machine's, which is then told to go.
void engine_remove_player(Engine& engine, u32 id);
void engine_leave(Engine& engine);

// From a player of this machine to one of another.
bool engine_send(Engine& engine, u32 from, u32 to, std::span<const u8> data, bool datagram);
// The oldest, or the oldest of those machines that `may_speak`.
std::optional<EngineEvent> engine_next_event(Engine& engine, const std::function<bool(u32 machine)>& may_speak = {});

}  // namespace zq::netgame::dplay
