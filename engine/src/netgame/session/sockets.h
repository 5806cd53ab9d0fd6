// Sockets: the few calls of the platform that a session needs. None of them blocks, but for the look-up and the wait.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <utility>

#include "netgame/session/addresses.h"

namespace zq::netgame::sock {

using dplay::Address;

class Socket {
 public:
  Socket() = default;
  explicit Socket(int handle) : handle_{handle} {}
  Socket(Socket&& other) noexcept : handle_{std::exchange(other.handle_, -1)} {}
  Socket& operator=(Socket&& other) noexcept {
    std::swap(handle_, other.handle_);
    return *this;
  }
  ~Socket();
  explicit operator bool() const { return handle_ >= 0; }
  int handle() const { return handle_; }

 private:
  int handle_ = -1;
};

// Each of these gives an empty socket when it fails. Port 0 is any free port.
Socket listen_for_streams(const Address& local);
Socket accept_stream(const Socket& listener, Address& peer);
// The stream is still being set up; that it failed shows when it is used.
Socket connect_stream(const u8 (&local_ip)[4], const Address& peer);
Socket bind_datagrams(const Address& local);
Address bound_address(const Socket& socket);

// How many bytes were moved, 0 when none can be just now; nothing when the stream has ended.
std::optional<std::size_t> send_bytes(const Socket& stream, std::span<const u8> bytes);
std::optional<std::size_t> receive_bytes(const Socket& stream, std::span<u8> buffer);
// Closing a stream with unread bytes resets it, and the peer may then lose our last words.
void finish_stream(const Socket& stream);

bool send_datagram_to(const Socket& socket, const Address& to, std::span<const u8> bytes);
std::optional<std::size_t> receive_datagram(const Socket& socket, Address& from, std::span<u8> buffer);

struct Interest {
  const Socket* socket = nullptr;
  bool read = true, write = false;
  bool ready = false;  // the answer: there is something to do, or to find out
};
void wait_for(std::span<Interest> sockets, u32 longest_ms);

// What reaches everybody on each network that this machine is on. The port is 0.
std::vector<Address> broadcast_addresses();
// The address that this machine has in the eyes of `peer`.
std::optional<Address> local_address_toward(const Address& peer);
// An IPv4 address or the name of a machine; the port is 0.
std::optional<Address> look_up(const std::string& name);

}  // namespace zq::netgame::sock
