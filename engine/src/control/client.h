// The control client: asks a running game one thing at a time, and never waits beyond its time.
#pragma once

#include <chrono>

#include "control/envelope.h"
#include "control/transport.h"

namespace zq::app::local_control {

struct Response {
  std::string instance_id;
  u64 epoch = 0, sequence = 0, tick = 0, request_id = 0;
  Result result;
};

// What answers false says why in `error`. A refusal by the game is an answer too: see `Response::result`.
class Client {
 public:
  using Timeout = std::chrono::milliseconds;

  explicit Client(std::string client_id) : client_id_(std::move(client_id)) {}

  // `server` is the process that must answer; 0 takes any of this user.
  bool connect(const std::filesystem::path& socket_path, std::string& error, u64 server, Timeout timeout);
  bool connected() const { return static_cast<bool>(pipe_); }
  void close() { pipe_ = ControlStream{}; }

  // A failure after the request has gone closes the connection.
  bool call(std::string_view method, const Node& params, std::optional<u64> epoch, Response& response,
            std::string& error, Timeout timeout);
  bool call_exact(std::string_view request, Response& response, std::string& error, Timeout timeout);

 private:
  std::string client_id_;
  u64 next_request_id_ = 1;
  ControlStream pipe_;
};

}  // namespace zq::app::local_control
