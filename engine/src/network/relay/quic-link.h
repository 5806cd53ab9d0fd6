// QUIC link: one connection with one stream and datagrams. It has no socket, and is told the time.
#pragma once

#include <chrono>
#include <memory>
#include <optional>

#include "network/relay/frames.h"
#include "network/rooms/certificate-bundle.h"

namespace kry::network {

using Moment = std::chrono::steady_clock::time_point;

inline constexpr std::string_view relay_protocol = "kry-relay/1";
inline constexpr std::size_t max_packet_bytes = 1350;
inline constexpr std::chrono::seconds idle_timeout{8};

class QuicLink {
 public:
  // Both throw `std::runtime_error` with a text for the player. `accept` gives none for a packet that opens nothing;
  // the packet must still be handed to `receive`.
  static std::unique_ptr<QuicLink> connect(TlsCredentials trust, const std::string& host, Moment now);
  static std::unique_ptr<QuicLink> accept(TlsCredentials identity, std::string_view protocol,
                                          std::span<const u8> packet, Moment now);
  ~QuicLink();

  // False when the packet has made TLS fail.
  bool receive(std::span<const u8> packet, Moment now);
  // The length of the next packet; 0 when there is none.
  std::size_t next_packet(std::span<u8, max_packet_bytes> out, Moment now);
  std::size_t closing_packet(std::span<u8, max_packet_bytes> out, Moment now);
  Moment next_timer() const;
  void handle_timers(Moment now);

  bool established() const;
  bool closed() const;
  // Nothing was read for so long that the peer has given up, whatever old packets may still lie in a socket.
  bool idle_for_too_long(Moment now) const;
  std::string protocol() const;

  bool has_room() const;  // for `write`
  void write(std::vector<u8> bytes);
  std::vector<u8> read();
  bool stream_ended() const;

  bool send_datagram(std::vector<u8> bytes);  // false when too many wait
  std::optional<std::vector<u8>> next_datagram();

 private:
  struct State;
  QuicLink();
  std::unique_ptr<State> state_;
};

}  // namespace kry::network
