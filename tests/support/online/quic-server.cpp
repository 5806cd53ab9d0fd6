// QUIC server: the relay's side of links, frames and datagrams on the loopback interface.
#include "support/online/quic-server.h"

namespace zq::test {

using namespace kry::network;

// Accepts QUIC links on one loopback socket and keeps a peer for each remote address. The caller
// repeats wait, receive and send: receive feeds packets to the links and hands frames and
// datagrams to the callbacks, and send flushes the links and then removes the closed ones. Nothing
// here locks, so receive and send must not overlap.
QuicServer::QuicServer(const Certificate& certificate, u16 port, RelayClock clock)
    : credentials_{server_credentials(certificate)},
      clock_{std::move(clock)},
      socket_{netgame::sock::bind_datagrams({{127, 0, 0, 1}, port})} {
  if (!socket_) throw std::runtime_error{"the relay's port is taken"};
}

void QuicServer::wait(u32 longest_ms) const {
  netgame::sock::Interest readable{&socket_};
  netgame::sock::wait_for({&readable, 1}, longest_ms);
}

void QuicServer::receive() {
  u8 buffer[2 * max_packet_bytes];
  netgame::dplay::Address from;
  while (const auto length = receive_datagram(socket_, from, buffer)) {
    const std::span packet{buffer, *length};
    // A packet from an unknown address that accept refuses leaves no peer behind.
    if (!peers_.contains(from)) {
      auto link = QuicLink::accept(credentials_, protocol, packet, clock_());
      if (!link) continue;
      peers_[from].link = std::move(link);
    }
    peers_[from].link->receive(packet, clock_());
  }
  // Goes through all peers, since timers also run out in silence.
  for (auto& [address, peer] : peers_) {
    peer.link->handle_timers(clock_());
    peer.reader.append(peer.link->read());
    // A callback may set hanging_up, and the frames behind it then stay unread.
    for (std::string text; !peer.hanging_up && peer.reader.pop(text);)
      if (on_frame) on_frame(peer, text);
    while (const auto datagram = peer.link->next_datagram())
      if (on_datagram) on_datagram(peer, *datagram);
    peer.hanging_up |= peer.reader.invalid || peer.link->stream_ended();
  }
}

void QuicServer::send() {
  u8 packet[max_packet_bytes];
  for (auto& [address, peer] : peers_) {
    while (const std::size_t length = peer.link->next_packet(packet, clock_()))
      send_datagram_to(socket_, address, {packet, length});
    // Comes after the ordinary packets, so that the last words leave before the close.
    if (const std::size_t length = peer.hanging_up ? peer.link->closing_packet(packet, clock_()) : 0)
      send_datagram_to(socket_, address, {packet, length});
  }
  for (auto each = peers_.begin(); each != peers_.end();) {
    const bool ended = each->second.link->closed();
    if (ended && on_end) on_end(each->second);
    each = ended ? peers_.erase(each) : std::next(each);
  }
}

}  // namespace zq::test
