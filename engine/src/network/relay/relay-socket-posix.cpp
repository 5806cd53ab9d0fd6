// Relay socket: the UDP socket between a client and its relay, for POSIX.
#include <netdb.h>
#include <sys/socket.h>

#include <cerrno>
#include <cstring>

#include "network/relay/relay-socket.h"

namespace kry::network {
namespace {

// This caps how many answers of one look-up are kept; `ask_system` stops walking the system's list
// once it has this many.
constexpr std::size_t max_addresses = 16;

// This reads `errno`, so it must come straight after the failed call, before another call can
// overwrite it. ENOBUFS belongs here because a full queue passes, while the socket itself stays
// usable.
bool may_try_again() { return errno == EAGAIN || errno == EINTR || errno == ENOBUFS; }

std::vector<ServerAddress> ask_system(const std::string& host, u16 port, int flags) {
  addrinfo wanted{};
  wanted.ai_flags = flags;
  // Without a socket type, getaddrinfo may list the same address once for each type, and the
  // repeats would use up the 16 places.
  wanted.ai_socktype = SOCK_DGRAM;
  addrinfo* found = nullptr;
  if (::getaddrinfo(host.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0) return {};
  std::vector<ServerAddress> addresses;
  for (const addrinfo* each = found; each && addresses.size() < max_addresses; each = each->ai_next) {
    ServerAddress address{.length = each->ai_addrlen};
    // The length check keeps the copy below within the 128 bytes of `storage`. A skipped entry
    // does not count towards the limit.
    if ((each->ai_family != AF_INET && each->ai_family != AF_INET6) || address.length > address.storage.size())
      continue;
    std::memcpy(address.storage.data(), each->ai_addr, address.length);
    addresses.push_back(address);
  }
  ::freeaddrinfo(found);
  return addresses;
}

}  // namespace

std::vector<ServerAddress> resolve_relay(const std::string& host, u16 port) { return ask_system(host, port, 0); }
std::vector<ServerAddress> numeric_relay(const std::string& host, u16 port) {
  return ask_system(host, port, AI_NUMERICHOST);
}

Socket connect_relay_socket(const ServerAddress& server) {
  sockaddr_storage native{};
  // The copy gives the system a properly typed address, from which the next line reads the family.
  std::memcpy(&native, server.storage.data(), server.length);
  Socket socket{::socket(native.ss_family, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)};
  // Connecting a UDP socket sends nothing. It fixes the peer, so `send` needs no address and
  // `recv` yields only datagrams from that relay.
  return ::connect(socket.handle(), reinterpret_cast<sockaddr*>(&native), server.length) == 0 ? std::move(socket)
                                                                                              : Socket{};
}

bool send_packet(const Socket& socket, std::span<const u8> packet) {
  return ::send(socket.handle(), packet.data(), packet.size(), MSG_NOSIGNAL) >= 0 || may_try_again();
}

ReceivedPacket receive_packet(const Socket& socket, std::span<u8> buffer) {
  const ssize_t length = ::recv(socket.handle(), buffer.data(), buffer.size(), 0);
  // A length of 0 is an empty datagram and counts as `some`; unlike on a TCP stream, it does not
  // mean that the peer has closed.
  if (length >= 0) return {ReceivedPacket::some, static_cast<std::size_t>(length)};
  return {may_try_again() ? ReceivedPacket::none : ReceivedPacket::failure};
}

}  // namespace kry::network
