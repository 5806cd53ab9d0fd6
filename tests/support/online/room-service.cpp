/*
 * Serves HTTP over TLS on loopback, one connection at a time, and keeps a small register of online
 * rooms on top of it. A request goes from the accept loop through the handshake to a callback,
 * which gets its whole text and answers the whole response. For rooms, that callback notes the
 * room here, opens it in the relay and lets the caller in with a fresh token. The register is
 * touched on the server's thread alone and so has no lock.
 */
#include "support/online/room-service.h"

#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <random>
#include <stdexcept>

namespace zq::test {
namespace {

namespace json = kry::network::json;

std::string random_hex(std::size_t bytes) {
  std::random_device random;
  std::string text;
  while (text.size() < 2 * bytes) text += "0123456789abcdef"[random() % 16];
  return text;
}

bool whole(const std::string& request) {
  const std::size_t head = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
  if (head == request.npos) return false;
  // Without a length, or with those words only in the body, `length` lies beyond `head` and the
  // blank line ends the request. With the blank line at 100 and a length of 20, 124 bytes must
  // have come.
  return length > head || request.size() >= head + 4 + std::stoul(request.substr(length + 16));
}

std::string response(int status, const std::string& body = "") {
  return "HTTP/1.1 " + std::to_string(status) + " Answer\r\nContent-Length: " + std::to_string(body.size()) +
         "\r\n\r\n" + body;
}

}  // namespace

HttpsServer::HttpsServer(const Certificate& certificate, Answer answer, Manner manner)
    : credentials_(server_credentials(certificate)),
      answer_(std::move(answer)),
      manner_(std::move(manner)),
      listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  // Port 0 lets the system choose; getsockname then tells which number it took.
  sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
  socklen_t size = sizeof address;
  auto* any = reinterpret_cast<sockaddr*>(&address);
  if (bind(listener_.handle(), any, size) || listen(listener_.handle(), 8) ||
      getsockname(listener_.handle(), any, &size)) {
    throw std::runtime_error("the room service cannot listen");
  }
  port_ = ntohs(address.sin_port);
  // Started last, when socket and port stand. The member is declared last too, so it is stopped
  // and joined before what it uses goes.
  thread_ = std::jthread{[this](std::stop_token stop) {
    for (pollfd waiting{listener_.handle(), POLLIN, 0}; !stop.stop_requested();) {
      // Wakes every 20 ms when nobody calls, so that a request to stop is soon seen.
      if (poll(&waiting, 1, 20) <= 0) continue;
      const kry::content::files::Descriptor connection{accept4(listener_.handle(), nullptr, nullptr, SOCK_CLOEXEC)};
      if (connection) serve(connection.handle());
    }
  }};
}

void HttpsServer::serve(int connection) {
  // Without a limit one silent client would hold up the only thread for good.
  constexpr unsigned patience_ms = 60'000;
  gnutls_session_t session;
  gnutls_init(&session, GNUTLS_SERVER | GNUTLS_NO_SIGNAL | GNUTLS_NO_TICKETS);
  // Frees the session on each of the early returns below.
  const std::unique_ptr<gnutls_session_int, decltype(&gnutls_deinit)> owner{session, gnutls_deinit};
  gnutls_priority_set_direct(session, manner_.priorities.c_str(), nullptr);
  gnutls_credentials_set(session, GNUTLS_CRD_CERTIFICATE, credentials_.get());
  gnutls_transport_set_int(session, connection);
  gnutls_handshake_set_timeout(session, patience_ms);
  gnutls_record_set_timeout(session, patience_ms);
  if (gnutls_handshake(session) != 0) return;

  std::string request;
  for (char part[4096]; !whole(request);) {
    const ssize_t size = gnutls_record_recv(session, part, sizeof part);
    if (size <= 0) return;
    request.append(part, static_cast<std::size_t>(size));
  }
  const std::string answer = answer_(request);
  // One call may take only part of a long answer, so the rest is offered again.
  for (std::string_view rest = answer; !rest.empty();) {
    const ssize_t sent = gnutls_record_send(session, rest.data(), rest.size());
    if (sent <= 0) return;
    rest.remove_prefix(static_cast<std::size_t>(sent));
  }
  if (manner_.says_goodbye) gnutls_bye(session, GNUTLS_SHUT_WR);
}

// A number that is free for streams may be taken for datagrams.
RoomService::RoomService(const Certificate& certificate) {
  // The system picks the stream port and the relay tries the same number. If that fails, a new
  // server with a new port replaces the old one; the 21st failure is thrown on.
  for (int attempt = 0; !relay_; ++attempt) {
    server_.emplace(
        certificate, [this](const std::string& request) { return answer(request); }, HttpsServer::Manner{});
    try {
      relay_.emplace(certificate, server_->port());
    } catch (const std::exception&) {
      if (attempt == 20) throw;
    }
  }
}

std::string RoomService::answer(const std::string& request) {
  // The space after the path keeps longer paths, such as that of a join, from matching.
  if (request.starts_with("GET /v1/rooms ")) return response(200, json::write(listing()));
  const Node wish = json::parse(request.substr(request.find("\r\n\r\n") + 4), 96 << 10);
  const std::string fingerprint{json::text(wish, "contentFingerprint")};
  if (request.starts_with("POST /v1/rooms ")) {
    const std::string id = random_hex(kry::network::room_id_bytes);
    const Room& room = rooms_[id] = {std::string{json::text(wish, "name")}, fingerprint,
                                     json::is_true(wish, "private") ? random_hex(4) : ""};
    // Must come before enter(), which looks the room up in the relay.
    relay_->open_room(id, fingerprint);
    Node credentials = enter(id, wish);
    if (!room.join_code.empty()) json::set(credentials, "joinCode", json::string(room.join_code));
    return response(201, json::write(credentials));
  }
  for (const auto& [id, room] : rooms_) {
    if (!request.starts_with("POST /v1/rooms/" + id + "/join ")) continue;
    if (json::text(wish, "joinCode") != room.join_code) return response(403);
    return fingerprint == room.fingerprint ? response(200, json::write(enter(id, wish))) : response(409);
  }
  return response(404);
}

RoomService::Node RoomService::listing() const {
  std::vector<Node> open;
  for (const auto& [id, room] : rooms_) {
    // An empty code marks a public room; private ones stay off the list.
    if (room.join_code.empty())
      open.push_back(json::object({{"id", json::string(id)}, {"name", json::string(room.name)}}));
  }
  return json::object({{"rooms", json::list(std::move(open))}});
}

RoomService::Node RoomService::enter(const std::string& id, const Node& wish) {
  // Counts from 1, so `number == 1` holds only for the creator, who enters first.
  const u32 number = ++rooms_.at(id).participants;
  const Participant participant{number, std::string{json::text(wish, "playerName")},
                                random_hex(kry::network::token_bytes), number == 1, json::is_true(wish, "spectator")};
  // The relay learns the token before the client does, so a client that connects at once is known
  // there.
  relay_->with_room(id, [&](RelayRoom& room) { room.add(participant); });
  return json::object({{"roomId", json::string(id)},
                       {"token", json::string(participant.token)},
                       {"participantId", json::number(number)},
                       {"protocolVersion", json::number(kry::network::online_protocol_version)}});
}

}  // namespace zq::test
