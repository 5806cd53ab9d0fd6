// Sockets: the few calls of the platform that a session needs, for POSIX.
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <vector>

#include "netgame/session/sockets.h"

namespace zq::netgame::sock {
namespace {

// Wraps the POSIX socket calls for IPv4, turning their results into empty sockets, false or empty
// optionals. Sockets made here never block, so a connection is only begun in `connect_stream`, and
// `wait_for` tells when a socket has something to do. For streams, 0 bytes means try later and an
// empty optional means the end. A socket that could not be made needs no test of its own, since
// the bind or connect that follows fails on its negative handle.
constexpr int waiting_streams = 32;
constexpr int socket_flags = SOCK_NONBLOCK | SOCK_CLOEXEC;

// An address in the form the system wants, for passing in and for being filled in. The IP bytes
// are already in network order and are copied as they are; only the port is converted.
struct NativeAddress {
  sockaddr_in in{};
  socklen_t size = sizeof in;

  NativeAddress() = default;
  explicit NativeAddress(const Address& address) {
    in.sin_family = AF_INET;
    in.sin_port = htons(address.port);
    std::memcpy(&in.sin_addr, address.ip, sizeof address.ip);
  }
  sockaddr* get() { return reinterpret_cast<sockaddr*>(&in); }
  Address plain() const {
    Address address;
    std::memcpy(address.ip, &in.sin_addr, sizeof address.ip);
    address.port = ntohs(in.sin_port);
    return address;
  }
};

Socket make_socket(int type) { return Socket{::socket(AF_INET, type | socket_flags, 0)}; }

// The result is ignored: a refused option does not make the caller fail.
void switch_on(const Socket& socket, int level, int option) {
  const int on = 1;
  ::setsockopt(socket.handle(), level, option, &on, sizeof on);
}

bool bind_to(const Socket& socket, const Address& local) {
  NativeAddress native{local};
  return ::bind(socket.handle(), native.get(), native.size) == 0;
}

// On a non-blocking stream EINPROGRESS is the usual start of a connection, not a failure.
bool connect_to(const Socket& socket, const Address& peer) {
  NativeAddress native{peer};
  return ::connect(socket.handle(), native.get(), native.size) == 0 || errno == EINPROGRESS;
}

// Reads `errno`, so it must follow the failed call directly.
bool may_try_again() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

Socket::~Socket() {
  if (handle_ >= 0) ::close(handle_);
}

Socket listen_for_streams(const Address& local) {
  Socket socket = make_socket(SOCK_STREAM);
  // Set before binding, so that old connections still in TIME_WAIT do not keep the port from a new
  // listener.
  switch_on(socket, SOL_SOCKET, SO_REUSEADDR);
  return bind_to(socket, local) && ::listen(socket.handle(), waiting_streams) == 0 ? std::move(socket) : Socket{};
}

Socket accept_stream(const Socket& listener, Address& peer) {
  NativeAddress native;
  Socket socket{::accept4(listener.handle(), native.get(), &native.size, socket_flags)};
  // Small messages leave at once instead of waiting for earlier ones to be acknowledged.
  if (socket) switch_on(socket, IPPROTO_TCP, TCP_NODELAY);
  peer = native.plain();
  return socket;
}

Socket connect_stream(const u8 (&local_ip)[4], const Address& peer) {
  Socket socket = make_socket(SOCK_STREAM);
  switch_on(socket, IPPROTO_TCP, TCP_NODELAY);
  const Address local = dplay::address_of(local_ip, 0);
  // A local IP of zero leaves the choice to the routing table. Otherwise only the IP is fixed, and
  // the port is any free one.
  if (!address_ip_is_zero(local) && !bind_to(socket, local)) return {};
  return connect_to(socket, peer) ? std::move(socket) : Socket{};
}

Socket bind_datagrams(const Address& local) {
  Socket socket = make_socket(SOCK_DGRAM);
  // Without this option the system refuses to send to a broadcast address.
  switch_on(socket, SOL_SOCKET, SO_BROADCAST);
  return bind_to(socket, local) ? std::move(socket) : Socket{};
}

// Tells the real port after a bind to port 0.
Address bound_address(const Socket& socket) {
  NativeAddress native;
  ::getsockname(socket.handle(), native.get(), &native.size);
  return native.plain();
}

std::optional<std::size_t> send_bytes(const Socket& stream, std::span<const u8> bytes) {
  // The flag turns the SIGPIPE of a broken stream, which would by default end the process, into an
  // ordinary error. Fewer bytes than given may be taken.
  const ssize_t count = ::send(stream.handle(), bytes.data(), bytes.size(), MSG_NOSIGNAL);
  if (count >= 0) return count;
  return may_try_again() ? std::optional<std::size_t>{0} : std::nullopt;
}

std::optional<std::size_t> receive_bytes(const Socket& stream, std::span<u8> buffer) {
  const ssize_t count = ::recv(stream.handle(), buffer.data(), buffer.size(), 0);
  if (count > 0) return count;
  // A count of 0 is the peer's orderly end and sets no `errno`, so the sign is tested before the
  // error is looked at.
  return count < 0 && may_try_again() ? std::optional<std::size_t>{0} : std::nullopt;
}

// Ends our side first, then reads away at most 64 times 16 KiB, 1 MiB in all. It stops as soon as
// nothing is there, without waiting for more.
void finish_stream(const Socket& stream) {
  constexpr int most_reads = 64;
  ::shutdown(stream.handle(), SHUT_WR);
  u8 unread[16384];
  for (int i = 0; i < most_reads && receive_bytes(stream, unread).value_or(0) > 0;) ++i;
}

bool send_datagram_to(const Socket& socket, const Address& to, std::span<const u8> bytes) {
  NativeAddress native{to};
  return ::sendto(socket.handle(), bytes.data(), bytes.size(), MSG_NOSIGNAL, native.get(), native.size) >= 0;
}

std::optional<std::size_t> receive_datagram(const Socket& socket, Address& from, std::span<u8> buffer) {
  NativeAddress native;
  // A datagram longer than the buffer is cut off. An empty one gives 0, which differs from
  // nothing.
  const ssize_t count = ::recvfrom(socket.handle(), buffer.data(), buffer.size(), 0, native.get(), &native.size);
  if (count < 0) return {};
  from = native.plain();
  return count;
}

void wait_for(std::span<Interest> sockets, u32 longest_ms) {
  // `poll` skips negative handles, so an empty socket may stand in the list and is never ready.
  // Errors and hang-ups are reported even when neither reading nor writing was asked for.
  std::vector<pollfd> native;
  for (const Interest& each : sockets)
    native.push_back(
        {each.socket->handle(), static_cast<short>((each.read ? POLLIN : 0) | (each.write ? POLLOUT : 0)), 0});
  ::poll(native.data(), native.size(), static_cast<int>(longest_ms));
  for (std::size_t i = 0; i < sockets.size(); ++i) sockets[i].ready = native[i].revents != 0;
}

std::vector<Address> broadcast_addresses() {
  constexpr unsigned wanted = IFF_UP | IFF_BROADCAST;
  std::vector<Address> addresses;
  ifaddrs* first = nullptr;
  if (::getifaddrs(&first) != 0) return addresses;
  for (const ifaddrs* each = first; each; each = each->ifa_next) {
    // Both flags are needed: the network must be up and able to broadcast.
    if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET || (each->ifa_flags & wanted) != wanted) continue;
    if (!each->ifa_broadaddr) continue;
    NativeAddress native;
    std::memcpy(&native.in, each->ifa_broadaddr, sizeof native.in);
    addresses.push_back(dplay::address_of(native.plain().ip, 0));
  }
  ::freeifaddrs(first);
  return addresses;
}

// Connecting a datagram socket sends nothing; it makes the system pick a route, and with it a
// local address. Only the IP is of use, for the port goes with this socket.
std::optional<Address> local_address_toward(const Address& peer) {
  const Socket socket = make_socket(SOCK_DGRAM);
  // Needed when `peer` is a broadcast address, or the connect is refused.
  switch_on(socket, SOL_SOCKET, SO_BROADCAST);
  if (!connect_to(socket, peer)) return {};
  return bound_address(socket);
}

std::optional<Address> look_up(const std::string& name) {
  addrinfo wanted{};
  wanted.ai_family = AF_INET;
  // One socket type keeps the same address from being listed once for each type.
  wanted.ai_socktype = SOCK_DGRAM;
  // Digits and dots are never a name: a mistyped address is not worth asking a name server.
  if (name.find_first_not_of("0123456789.") == std::string::npos) wanted.ai_flags = AI_NUMERICHOST;
  addrinfo* found = nullptr;
  if (::getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return {};
  NativeAddress native;
  // Only the first address found is used. No service was asked for, so its port is 0.
  std::memcpy(&native.in, found->ai_addr, sizeof native.in);
  ::freeaddrinfo(found);
  return native.plain();
}

}  // namespace zq::netgame::sock
