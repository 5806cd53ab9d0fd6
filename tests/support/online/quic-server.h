// QUIC server: the relay's side of links, frames and datagrams on the loopback interface. It knows no message.
#pragma once

#include <map>

#include "netgame/session/sockets.h"
#include "network/relay/quic-link.h"
#include "network/relay/relay-client.h"
#include "support/online/certificates.h"

namespace zq::test {

class QuicServer {
 public:
  struct Peer {
    std::unique_ptr<kry::network::QuicLink> link;
    kry::network::FrameReader reader;
    bool hanging_up = false;  // once what it was told has left

    void say(std::string_view text) { link->write(kry::network::stream_frame(text)); }
  };

  // Throws when the port is taken; 0 is any.
  explicit QuicServer(const Certificate& certificate, u16 port = 0,
                      kry::network::RelayClock clock = std::chrono::steady_clock::now);
  u16 port() const { return bound_address(socket_).port; }

  void wait(u32 longest_ms) const;  // for a packet; touches nothing else
  void receive();
  void send();

  std::string protocol{kry::network::relay_protocol};
  std::function<void(Peer&, const std::string& text)> on_frame;
  std::function<void(Peer&, std::span<const u8>)> on_datagram;
  std::function<void(Peer&)> on_end;  // the peer is destroyed afterwards

 private:
  kry::network::TlsCredentials credentials_;
  kry::network::RelayClock clock_;
  netgame::sock::Socket socket_;
  std::map<netgame::dplay::Address, Peer> peers_;
};

}  // namespace zq::test
