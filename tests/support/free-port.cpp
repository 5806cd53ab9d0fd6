#include "support/free-port.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <random>
#include <stdexcept>

namespace zq::test {

int free_port() {
  constexpr int first = 10000, last = 32000;  // below the ports that systems choose themselves
  static std::mt19937 random{std::random_device{}()};
  for (int tries = 0; tries < 100; ++tries) {
    const int port = std::uniform_int_distribution{first, last}(random);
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
