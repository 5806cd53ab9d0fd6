// Bad link: a UDP forwarder before a server on the loopback interface, which delays, loses and cuts.
#include "support/online/bad-link.h"

#include <chrono>
#include <map>
#include <random>
#include <vector>

namespace zq::test {

using namespace netgame::sock;
using Clock = std::chrono::steady_clock;

namespace {

// Stands between clients and a server on UDP, and holds back or drops the datagrams of both
// directions. One thread reads the front socket and one back socket per client, queues what
// survives by its due time, and sends what is due. The settings are read as each datagram arrives,
// so a change does not touch those already queued.
constexpr Address any_loopback_port{{127, 0, 0, 1}, 0};

struct Packet {
  // Points at front_ or into the map of back sockets, whose nodes stay in place as others are
  // added.
  const Socket* through;
  Address to;
  std::vector<u8> bytes;
};

}  // namespace

BadLink::BadLink(u16 server_port)
    : server_{{127, 0, 0, 1}, server_port},
      front_{bind_datagrams(any_loopback_port)},
      thread_{[this](std::stop_token stop) { forward(stop); }} {}

void BadLink::forward(std::stop_token stop) {
  constexpr u32 busy_wait_ms = 2, idle_wait_ms = 20;
  std::map<Address, Socket> backs;  // the server must be able to tell the clients apart
  std::multimap<Clock::time_point, Packet> under_way;
  std::minstd_rand random;
  u8 buffer[2048];
  const auto carry = [&](const Socket& through, const Address& to, std::size_t length) {
    // With loss_percent at 30, the remainders 0 to 29 drop the datagram.
    if (cut || static_cast<int>(random() % 100) < loss_percent) return;
    under_way.emplace(Clock::now() + std::chrono::milliseconds{delay_ms},
                      Packet{&through, to, {buffer, buffer + length}});
  };
  while (!stop.stop_requested()) {
    std::vector<Interest> sockets = {{&front_}};
    for (const auto& [client, back] : backs) sockets.push_back({&back});
    wait_for(sockets, under_way.empty() ? idle_wait_ms : busy_wait_ms);
    // Queued packets point at the back sockets, so both must go together. Each client gets a fresh
    // socket with its next datagram.
    if (renumbered.exchange(false)) under_way.clear(), backs.clear();
    Address from;
    while (const auto length = receive_datagram(front_, from, buffer)) {
      if (!backs[from]) backs[from] = bind_datagrams(any_loopback_port);
      carry(backs[from], server_, *length);
    }
    for (const auto& [client, back] : backs)
      while (const auto length = receive_datagram(back, from, buffer)) carry(front_, client, *length);
    for (; !under_way.empty() && under_way.begin()->first <= Clock::now(); under_way.erase(under_way.begin())) {
      const Packet& packet = under_way.begin()->second;
      send_datagram_to(*packet.through, packet.to, packet.bytes);
    }
  }
}

}  // namespace zq::test
