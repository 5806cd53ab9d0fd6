// The half of "room socket" that asks a POSIX system.
#ifndef _WIN32
#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>

#include <cerrno>

#include "base/asked-aside.h"
#include "network/rooms/refusal.h"
#include "network/rooms/room-socket.h"

namespace kry::network::windows {
namespace {

// Owns the list that `getaddrinfo` allocates, so it is freed wherever the answer ends up. `error`
// holds that function's own code, which is not an `errno` value.
struct Addresses {
  int error = 0;
  std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> first{nullptr, freeaddrinfo};
};

// A look-up cannot be cancelled, so one that takes too long is left to its thread.
Addresses look_up(const HttpsOrigin& origin, const Deadline& deadline) {
  // `origin` is captured by copy because the look-up may still be running after this function has
  // thrown and the caller's object is gone.
  auto answer = zq::base::ask_aside([origin] {
    // The zeroed family asks for both IPv4 and IPv6, and the socket type keeps an address from
    // being listed once for each type.
    addrinfo hints{}, *list = nullptr;
    hints.ai_socktype = SOCK_STREAM;
    hints.ai_protocol = IPPROTO_TCP;
    Addresses found{getaddrinfo(origin.host.c_str(), std::to_string(origin.port).c_str(), &hints, &list)};
    found.first.reset(list);
    return found;
  });
  require(answer.wait_for(deadline.remaining()) == std::future_status::ready, "HTTPS room name resolution timed out");
  Addresses found = answer.get();
  if (found.error) throw socket_failure("Cannot resolve HTTPS room server", found.error);
  return found;
}

// Reading `SO_ERROR` also clears it, so a second call would report 0. If the query itself fails,
// its own error is returned instead.
int pending_error(const Descriptor& socket) {
  int error = 0;
  socklen_t size = sizeof error;
  return getsockopt(socket.handle(), SOL_SOCKET, SO_ERROR, &error, &size) == 0 ? error : errno;
}

short await_events(const Descriptor& socket, short events, const Deadline& deadline) {
  pollfd watched{socket.handle(), events, 0};
  // A timeout or an interrupting signal leaves `revents` at 0 and the loop goes round. `remaining`
  // is asked afresh each time and throws once the time is up, which is what ends the wait.
  while (watched.revents == 0) {
    if (poll(&watched, 1, static_cast<int>(deadline.remaining().count())) < 0 && errno != EINTR) {
      throw socket_failure("HTTPS room socket poll failed", errno);
    }
  }
  return watched.revents;
}

// Answers 0 or the system's error number.
int connect_one(const Descriptor& socket, const addrinfo& address, const Deadline& deadline) {
  if (!socket) return errno;
  if (connect(socket.handle(), address.ai_addr, address.ai_addrlen) == 0) return 0;
  // A connection under way continues in the background, even after a signal. The socket turns
  // writable once the attempt is over, and `pending_error` then tells whether it succeeded.
  if (errno != EINPROGRESS && errno != EINTR) return errno;
  await_socket(socket, true, deadline);
  return pending_error(socket);
}

}  // namespace

// Rounds down, so with 0.9 ms left it throws. The result is at least 1, and `poll` never gets a
// negative time, which would mean waiting without end.
std::chrono::milliseconds Deadline::remaining() const {
  const auto left = std::chrono::floor<std::chrono::milliseconds>(end - std::chrono::steady_clock::now());
  require(left.count() > 0, "HTTPS room request timed out");
  return left;
}

std::runtime_error socket_failure(const std::string& text, int code) {
  return std::runtime_error{text + " (Winsock " + std::to_string(code) + ')'};
}

Descriptor connect_to(const HttpsOrigin& origin, const Deadline& deadline) {
  const Addresses addresses = look_up(origin, deadline);
  // Reported if the list holds no address at all.
  int error = EADDRNOTAVAIL;
  std::string failure;  // of the last address, where the wait for it failed
  // Addresses are tried in the order given and share one deadline, so a slow one shortens the time
  // for those after it.
  for (const addrinfo* address = addresses.first.get(); address; address = address->ai_next) {
    failure.clear();
    // The flags are set at creation, leaving no moment in which a program started by another
    // thread could inherit the socket.
    Descriptor stream{socket(address->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, IPPROTO_TCP)};
    try {
      if ((error = connect_one(stream, *address, deadline)) == 0) return stream;
    } catch (const std::runtime_error& refused) {
      failure = refused.what();
      // Throws if the wait failed because time ran out, which ends the loop. Otherwise the next
      // address gets its turn.
      deadline.remaining();
    }
  }
  if (!failure.empty()) throw std::runtime_error{"Cannot connect to HTTPS room server: " + failure};
  throw socket_failure("Cannot connect to HTTPS room server", error);
}

// A hang-up alone is not a failure here, since data that arrived before it can still be read.
void await_socket(const Descriptor& socket, bool for_sending, const Deadline& deadline) {
  if (await_events(socket, for_sending ? POLLOUT : POLLIN, deadline) & (POLLERR | POLLNVAL)) {
    throw socket_failure("HTTPS room socket failed", pending_error(socket));
  }
}

}  // namespace kry::network::windows
#endif
