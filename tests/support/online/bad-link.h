// Bad link: a UDP forwarder before a server on the loopback interface, which delays, loses and cuts.
#pragma once

#include <atomic>
#include <thread>

#include "netgame/session/sockets.h"

namespace zq::test {

class BadLink {
 public:
  explicit BadLink(u16 server_port);
  u16 port() const { return bound_address(front_).port; }  // clients use it in place of the server's

  // Each applies both ways, and may be changed at any time.
  std::atomic<int> delay_ms = 0;
  std::atomic<int> loss_percent = 0;
  std::atomic<bool> cut = false;
  std::atomic<bool> renumbered = false;  // once: the server sees all clients at new addresses

 private:
  void forward(std::stop_token stop);

  netgame::dplay::Address server_;
  netgame::sock::Socket front_;
  std::jthread thread_;
};

}  // namespace zq::test
