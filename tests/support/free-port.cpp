#include "support/free-port.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <random>
#include <stdexcept>
#include <string>

namespace zq::test {
namespace {

// A name without a file, which the system takes back when the process ends. So tests that run side by side don't
// choose the same port before either of them uses it.
bool reserve(int port) {
  const std::string name = "zaqmire test port " + std::to_string(port);
  sockaddr_un address{AF_UNIX, {}};
  name.copy(address.sun_path + 1, name.size());
  const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + name.size());
  const int reservation = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const bool taken = bind(reservation, reinterpret_cast<const sockaddr*>(&address), size) != 0 && errno == EADDRINUSE;
  if (taken) close(reservation);
  return !taken;
}

}  // namespace

int free_port() {
  constexpr int first = 10000, last = 15999;  // below the ports that systems choose themselves
  static std::mt19937 random{std::random_device{}()};
  for (int tries = 0; tries < 1000; ++tries) {
    const int port = std::uniform_int_distribution{first, last}(random);
    if (!reserve(port)) continue;
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<in_port_t>(port));
    const int probe = socket(AF_INET, SOCK_DGRAM, 0);
    const bool found = bind(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    close(probe);
    if (found) return port;
  }
  throw std::runtime_error("there is no free port");
}

}  // namespace zq::test
