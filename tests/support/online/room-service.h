// Room service: the HTTPS side of online play, for tests. Each runs on a thread of its own, on loopback.
#pragma once

#include "content/files/safe-paths.h"
#include "support/online/relay-service.h"

namespace zq::test {

// One connection at a time; the answer is sent as it stands.
class HttpsServer {
 public:
  struct Manner {
    bool says_goodbye = true;  // with a close notification
    std::string priorities = "NORMAL";
  };
  using Answer = std::function<std::string(const std::string& request)>;

  HttpsServer(const Certificate& certificate, Answer answer, Manner manner);
  u16 port() const { return port_; }
  std::string origin(const std::string& host = "127.0.0.1") const {
    return "https://" + host + ':' + std::to_string(port_);
  }

 private:
  void serve(int connection);

  kry::network::TlsCredentials credentials_;
  Answer answer_;
  Manner manner_;
  kry::content::files::Descriptor listener_;
  u16 port_ = 0;
  std::jthread thread_;
};

// Lists, creates and joins rooms, whose relay listens on the same port number. Who joins awaits the host's admission.
class RoomService {
 public:
  explicit RoomService(const Certificate& certificate);
  std::string origin() const { return server_->origin(); }
  RelayService& relay() { return *relay_; }

 private:
  using Node = kry::network::json::Node;
  struct Room {
    std::string name, fingerprint, join_code;
    u32 participants = 0;
  };

  std::string answer(const std::string& request);
  Node listing() const;
  Node enter(const std::string& id, const Node& wish);

  std::map<std::string, Room> rooms_;
  std::optional<RelayService> relay_;
  std::optional<HttpsServer> server_;
};

}  // namespace zq::test
