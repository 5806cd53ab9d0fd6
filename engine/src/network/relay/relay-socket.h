// Relay socket: the UDP socket between a client and its relay, over IPv4 or IPv6.
#pragma once

#include <array>

#include "netgame/session/sockets.h"
#include "network/relay/frames.h"

namespace kry::network {

using zq::netgame::sock::Socket;

struct ServerAddress {
  alignas(8) std::array<u8, 128> storage{};
  u32 length = 0;
};

// At most 16, in the resolver's order; none when the name is unknown. Only a name's answer may take long.
std::vector<ServerAddress> resolve_relay(const std::string& host, u16 port);
std::vector<ServerAddress> numeric_relay(const std::string& host, u16 port);  // none for a name
Socket connect_relay_socket(const ServerAddress& server);                     // empty when that fails

// Neither blocks. A packet for which there is no room is dropped, which is no failure.
bool send_packet(const Socket& socket, std::span<const u8> packet);
struct ReceivedPacket {
  enum { some, none, failure } outcome = none;
  std::size_t length = 0;
};
ReceivedPacket receive_packet(const Socket& socket, std::span<u8> buffer);

}  // namespace kry::network
