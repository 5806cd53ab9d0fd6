// Connection: this machine's end of a session, shared by the battle room and the match that follows it.
#pragma once

#include <chrono>
#include <functional>
#include <optional>

#include "netgame/session/addresses.h"
#include "netgame/session/net-driver.h"
#include "netgame/session/packet-layer.h"

namespace zq::netgame::match {

inline constexpr u8 unknown_team = 255;

struct SessionLobbyConfig {
  NetDriver driver;
  sock::HostConfig host;
  int packet_rate = 0;  // as `send_pacing` takes it
};

struct NetConnection {
  NetDriver driver;       // never all zero: plain sockets have a table too
  sock::HostConfig host;  // read each time the service opens
  bool is_open = false;
  u32 local_player = 0;  // this machine's human; 0 outside a session
  PacketLayer packets;
  std::string error;  // of a hook that threw

  // Listing, joining and adding a player wait for the host, which may be long. Meanwhile this is called again and
  // again: to pump a host in the same thread, to draw. It may end the wait.
  std::function<void()> while_waiting;
  std::chrono::steady_clock::time_point wait_began;
  bool wait_given_up = false;

  // The battle room's side.
  std::function<u8(u32 player)> team_of;
  std::optional<dplay::Address> search_address;  // none: what the player typed is no address
  std::chrono::steady_clock::time_point last_search;
  bool in_pass = false;     // `receive` has pumped and not yet answered false
  bool pass_ended = false;  // the launch was handed out: what follows it is the match's
  bool loss_told = false;
};

// None when the table lacks a needed hook; it is then released and cleared.
NetConnection* net_connection_create(SessionLobbyConfig& config);
void net_connection_destroy(NetConnection* connection);

bool net_connection_open(NetConnection& connection);
// Sends what waits, and tells the others.
void net_connection_leave(NetConnection& connection);
void net_connection_close(NetConnection& connection);

// Sends the frames that are due and takes in what has arrived. Lets no exception out.
void net_connection_pump(NetConnection& connection, u32 budget_ms);
// The next thing that a pump has brought; it does not pump. For `share` see the packet layer.
bool net_connection_receive(NetConnection& connection, Arrival& arrival, u32 share = UINT32_MAX);

// Reliable and in order. `to` is a player, or 0 for every other machine once. With `alone` it leaves at once.
void net_connection_send_from(NetConnection& connection, u32 from, u32 to, const u8* record, std::size_t length,
                              bool alone);
// At most `max_datagram_record_bytes`.
void net_connection_send_datagram(NetConnection& connection, u32 from, u32 to, const u8* record, std::size_t length);
void net_connection_flush(NetConnection& connection);

u32 net_connection_time(const NetConnection& connection);  // milliseconds
bool net_connection_paused(const NetConnection& connection);
const char* net_connection_error(const NetConnection& connection);  // empty while all is well

bool net_connection_in_session(const NetConnection& connection);
// Machines are numbered by the host, and no peer can lie about it. 0 for a player who is not in the session.
u32 net_connection_machine_of(const NetConnection& connection, u32 player);
u32 net_connection_host_machine(const NetConnection& connection);  // stays when the host has left
// Who can't reach whom without the host: "Ada - Brian, Ada - Cleo". All hear the same from him, and keep it.
const std::string& net_connection_apart(const NetConnection& connection);

}  // namespace zq::netgame::match
