// Relay service: the server of online rooms, for tests.
#include "support/online/relay-service.h"

namespace zq::test {

using namespace kry::network;

// Runs rooms over a QUIC server on a thread of its own. Each pass waits for a packet and then,
// under the lock, receives, gives every room its turn and sends; open_room takes the same lock and
// so falls between passes. Frames, datagrams and ended links go to the room that has the peer, and
// a peer without a room can only say hello. OnlineRoom puts one room on such a service and writes
// out what a client needs to join it.
RelayService::RelayService(const Certificate& certificate, u16 port, RelayClock clock)
    : clock_{clock}, server_{certificate, port, clock} {
  server_.on_frame = std::bind_front(&RelayService::take_frame, this);
  server_.on_datagram = [this](QuicServer::Peer& peer, std::span<const u8> bytes) {
    if (RelayRoom* room = room_of(peer)) room->datagram(peer, bytes);
  };
  server_.on_end = [this](QuicServer::Peer& peer) {
    if (RelayRoom* room = room_of(peer)) room->link_ended(peer, clock_());
  };
  // Started last, so that the callbacks are in place before the first pass.
  thread_ = std::jthread{[this](std::stop_token stop) {
    while (!stop.stop_requested()) pass();
  }};
}

void RelayService::open_room(const std::string& room_id, const std::string& fingerprint) {
  const std::lock_guard lock{mutex_};
  // An id already open keeps its room and fingerprint.
  rooms_.try_emplace(room_id, room_id, fingerprint);
}

RelayRoom* RelayService::room_of(const QuicServer::Peer& peer) {
  for (auto& [id, room] : rooms_)
    if (room.has(peer)) return &room;
  return nullptr;
}

// A runtime_error on the way costs this peer its link; uncaught, it would leave the thread's
// function and end the program.
void RelayService::take_frame(QuicServer::Peer& peer, const std::string& text) try {
  const json::Node message = json::parse(text, max_frame_text_bytes);
  if (RelayRoom* room = room_of(peer)) return room->frame(peer, message, text);
  if (json::text(message, "type") != "hello") return;  // the last words of one who has departed
  const auto wanted = rooms_.find(json::text(message, "roomId"));
  peer.hanging_up = wanted == rooms_.end() || !wanted->second.hello(peer, message, clock_());
} catch (const std::runtime_error&) {
  peer.hanging_up = true;
}

void RelayService::pass() {
  constexpr u32 timer_grain_ms = 10;
  // Waits before taking the lock, so that others can reach the rooms meanwhile, and only briefly,
  // so that timers and a stop request are noticed in silence.
  server_.wait(timer_grain_ms);
  const std::lock_guard lock{mutex_};
  server_.receive();
  // Between receiving and sending, so that answers to the data just taken leave in the same pass.
  for (auto& [id, room] : rooms_) room.after_pass(clock_());
  server_.send();
}

OnlineRoom::OnlineRoom(std::filesystem::path folder, RelayClock clock)
    : folder_{std::move(folder)}, service_{make_certificate(&root_), 0, std::move(clock)} {
  write_bundle(folder_ / "roots.pem", root_);
  service_.open_room(id_, fingerprint_);
}

RelayConfig OnlineRoom::invite(const std::string& name, bool admitted) {
  const u32 id = ++invited_;
  std::string token = std::to_string(id);
  // Id 12 gives "12" padded with the letter e to the full length, so the tokens are predictable.
  token.resize(2 * token_bytes, 'e');
  // The room must know the participant before its client connects, as hello refuses an unknown id.
  with_room([&](RelayRoom& room) { room.add({id, name, token, admitted}); });
  return {"127.0.0.1", service_.port(), (folder_ / "roots.pem").string(), id_, id, token, fingerprint_, ""};
}

std::filesystem::path OnlineRoom::write_session_file(const RelayConfig& config) const {
  const auto path = folder_ / "sessions" / (std::to_string(config.participant_id) + ".json");
  windows::write_private(path,
                         json::write(json::object({{"roomId", json::string(config.room_id)},
                                                   {"participantId", json::number(config.participant_id)},
                                                   {"token", json::string(config.token)},
                                                   {"protocolVersion", json::number(online_protocol_version)},
                                                   {"host", json::string(config.host)},
                                                   {"port", json::number(config.port)},
                                                   {"certificateBundle", json::string(config.certificate_bundle)},
                                                   {"contentFingerprint", json::string(config.content_fingerprint)}})));
  return path;
}

// Answers a copy, which stays as it is while the service goes on.
RoomHistory OnlineRoom::history() {
  return with_room([](RelayRoom& room) { return room.history(); });
}

}  // namespace zq::test
