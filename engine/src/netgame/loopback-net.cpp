/*
 * Plays a lobby network in memory: each operation in the table works on the LoopbackNet that it
 * gets as context. What is sent is kept in `sent` and delivered to nobody, while receive() hands
 * out what loopback_inject() and add_player() have queued in `events`. loopback_reset() comes
 * first, since it fills the list of providers. The table holds a pointer to the net, which must
 * therefore outlive it.
 */
#include "netgame/loopback-net.h"

#include <algorithm>

#include "netgame/lobby-records.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using netgame::set_text;

constexpr std::size_t listed_name_length = 16, longest_address = 127;

LoopbackNet& net_of(void* context) { return *static_cast<LoopbackNet*>(context); }

Provider provider(const char* name, const Guid& guid, ProviderKind kind) {
  Provider made{.guid = guid, .kind = kind};
  set_text(made.name, name);
  return made;
}

template <class Entry>
int copy_out(const std::vector<Entry>& entries, Entry* out, int capacity) {
  // Answers how many were written, not how many there are: with 20 entries and room for 5 it is 5.
  const int count = std::min(capacity, static_cast<int>(entries.size()));
  if (count > 0) std::copy_n(entries.begin(), count, out);
  return count;
}

int providers(void* context, Provider* out, int capacity) {
  return copy_out(net_of(context).provider_list, out, capacity);
}

bool open(void* context, const Provider*, const char* address) {
  net_of(context).is_open = true;
  // A missing address counts as an empty one, and a long one is cut to 127 characters.
  net_of(context).address = std::string_view{address ? address : ""}.substr(0, longest_address);
  return true;
}

int enumerate(void* context, SessionEntry* out, int capacity) {
  // -1 tells a closed net from an open one without sessions, which gives 0.
  return net_of(context).is_open ? copy_out(net_of(context).sessions, out, capacity) : -1;
}

int host(void* context, const HostRequest* request, u32* player_id) {
  LoopbackNet& net = net_of(context);
  if (!request) return 1;
  SessionEntry session{.max_players = request->max_players, .current_players = 1};
  // The session's number, counted from 1, is its id. With at most 20 in the list it fits the first
  // byte.
  session.instance_id[0] = static_cast<u8>(net.sessions.size() + 1);
  std::string padded = request->game_name;
  // Blanks fill the game's name up to 16 characters, and a longer name is cut there, so "Duel"
  // gets 12 blanks. A session name given by the host is taken as it is.
  padded.resize(listed_name_length, ' ');
  set_text(session.name, request->session_name ? request->session_name : padded.c_str());
  if (request->session_data)
    std::copy_n(request->session_data, session.session_data.size(), session.session_data.begin());
  if (!loopback_add_session(net, session)) return 1;
  // Taken after the session was added, so it is the index of the last entry; describe() finds the
  // session by it.
  net.hosted_session = static_cast<i32>(net.sessions.size()) - 1;
  *player_id = net.local_player_id = net.next_player_id++;
  return 0;
}

int join(void* context, const JoinRequest* request, u32* player_id) {
  LoopbackNet& net = net_of(context);
  if (!request || !request->session_id) return refusal::rejected;
  const auto session = std::ranges::find_if(net.sessions, [&](const SessionEntry& entry) {
    return std::equal(entry.instance_id.begin(), entry.instance_id.end(), request->session_id);
  });
  if (session == net.sessions.end()) return refusal::rejected;
  // A limit of 0 never refuses anybody.
  if (session->max_players && session->current_players >= session->max_players) return refusal::full;
  ++session->current_players;
  *player_id = net.local_player_id = net.next_player_id++;
  return 0;
}

void send_from(void* context, u32 from, u32 to, const u8* bytes, std::size_t length, bool alone) {
  LoopbackNet& net = net_of(context);
  // A lone packet steps the batch before and after itself, so it shares its number with no other.
  // From batch 4 it gets 5, and the next ordinary packet gets 6.
  net.batch += alone;
  if (bytes && length) {
    // When 64 packets are kept, the oldest makes room for the new one. Longer payloads are cut to
    // `max_lobby_message` bytes.
    if (net.sent.size() == LoopbackNet::max_sent) net.sent.pop_front();
    net.sent.push_back({{bytes, bytes + std::min(length, max_lobby_message)}, to, from, alone, net.batch});
  }
  net.batch += alone;
}

void send(void* context, u32 to, const u8* bytes, std::size_t length) {
  // Goes out as the local player's and shares its batch with its neighbours until a flush() or a
  // lone packet.
  send_from(context, net_of(context).local_player_id, to, bytes, length, false);
}

bool receive(void* context, LobbyEvent* event) {
  LoopbackNet& net = net_of(context);
  if (!event || net.events.empty()) return false;
  *event = net.events.front();
  net.events.pop_front();
  return true;
}

void describe(void* context, const char* name, const u8* data, u32 flags, u32 max_players) {
  LoopbackNet& net = net_of(context);
  // Without a hosted session there is nothing to describe, and -1 must not become an index.
  if (net.hosted_session < 0) return;
  SessionEntry& session = net.sessions[static_cast<std::size_t>(net.hosted_session)];
  set_text(session.name, name);
  std::copy_n(data, session.session_data.size(), session.session_data.begin());
  // The new flags replace the old ones except `in_play`, which survives: 4 given to a session that
  // has 0x20 makes 0x24.
  session.flags = flags | (session.flags & session_flag::in_play);
  session.max_players = max_players;
}

void leave(void* context) {
  // The session itself stays in the list; it is merely no longer the one that describe() changes.
  net_of(context).hosted_session = -1;
  net_of(context).events.clear();
}

void close(void* context) {
  net_of(context).is_open = false;
  net_of(context).events.clear();
}

int add_player(void* context, const char* name, const char*, u32* player_id) {
  LoopbackNet& net = net_of(context);
  // A closed net takes no further player. The password plays no part here.
  if (!net.is_open) return 1;
  LobbyEvent event{.kind = LobbyEventKind::joined, .player_id = net.next_player_id++};
  set_text(event.name, name);
  *player_id = event.player_id;
  // The answer that a player joined goes through the same queue as all events. If that is full the
  // call fails, but the id stays used up.
  return loopback_inject(net, event) ? 0 : 1;
}

// Remembers just the latest player removed.
void remove_player(void* context, u32 player_id) { net_of(context).removed_player = player_id; }
void flush(void* context) { ++net_of(context).batch; }

}  // namespace

void loopback_reset(LoopbackNet& net) {
  // Empties everything, queued events and kept packets included. A table made earlier still works,
  // because the net stays at its address.
  net = {};
  net.provider_list = {provider("IPX Connection For DirectPlay", kProviderGuidIpx, ProviderKind::ipx),
                       provider("Internet TCP/IP Connection For DirectPlay", kProviderGuidTcpip, ProviderKind::tcpip),
                       provider("Modem Connection For DirectPlay", kProviderGuidModem, ProviderKind::modem),
                       provider("Serial Connection For DirectPlay", kProviderGuidSerial, ProviderKind::serial)};
}

LobbyNet loopback_lobby_net(LoopbackNet& net) {
  // Filled by position, so the order must follow the members of LobbyNet.
  return {&net,     providers, open,  enumerate,  host,          join,      send, receive,
          describe, leave,     close, add_player, remove_player, send_from, flush};
}

bool loopback_inject(LoopbackNet& net, const LobbyEvent& event) {
  if (net.events.size() == LoopbackNet::max_events) return false;
  net.events.push_back(event);
  return true;
}

bool loopback_add_session(LoopbackNet& net, const SessionEntry& session) {
  if (net.sessions.size() == max_listed_sessions) return false;
  net.sessions.push_back(session);
  return true;
}

}  // namespace zq::ui::frontend_multiplayer
