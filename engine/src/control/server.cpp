/*
 * Serves control clients from within `poll`, which the owner calls again and again. One poll moves
 * bytes and accepts clients, answers a limited number of lines through the responder, writes the
 * answers out and drops failed connections. Everything lives in one `State`, and the endpoint
 * exists while `info.open` is set, which is why `poll` tests that flag before anything else.
 */
#include "control/server.h"

#include <algorithm>

#include "control/connection.h"
#include "control/endpoint.h"

namespace zq::app::local_control {

struct Server::State {
  explicit State(Config given) : config(std::move(given)) {
    // A given socket path switches the server on even when `enabled` is false.
    info.enabled = config.enabled || !config.socket_path.empty();
  }

  void exchange_bytes();
  void accept_connections();
  void serve_requests(const Handler& handler);
  bool serve_one(Connection& connection, const Handler& handler);

  Config config;
  Info info;
  Responder responder;
  std::unique_ptr<Endpoint> endpoint;
  std::vector<Connection> connections;
  std::size_t next_start = 0;  // the connection that is served first moves on with each poll
};

// While nobody asks anything, this is one call to the system.
void Server::State::exchange_bytes() {
  const Descriptor* sockets[max_connections + 1];
  // Taken before new clients join, since bit `known` of the news is the listener's. With 3
  // connections, news of binary 1010 means connection 1 and the listener.
  const std::size_t known = connections.size();
  for (std::size_t i = 0; i < known; ++i) sockets[i] = &connections[i].stream.descriptor();
  sockets[known] = &endpoint->listener().descriptor();
  const u32 news = sockets_with_news({sockets, known + 1});
  if (news >> known & 1) accept_connections();
  for (std::size_t i = 0; i < connections.size(); ++i) {
    write_connection(connections[i]);
    // Connections from `known` on were accepted just now and have no bit, so they are read without
    // one.
    if (i >= known || (news >> i & 1)) read_connection(connections[i]);
  }
}

void Server::State::accept_connections() {
  for (std::size_t taken = 0; taken < max_connections; ++taken) {
    auto stream = endpoint->listener().accept();
    if (!stream) return;
    // When the table is full, a waiting client is still accepted, but its stream is not kept.
    if (*stream && connections.size() < max_connections) connections.emplace_back().stream = std::move(*stream);
  }
}

// In sweeps of one line for each connection, so that a client that floods delays no other.
void Server::State::serve_requests(const Handler& handler) {
  u32 handled = 0;
  // The exchange reads the flag and clears it, so another sweep follows only if this one answered
  // something.
  for (bool busy = true; std::exchange(busy, false);) {
    for (std::size_t i = 0; i < connections.size(); ++i) {
      if (handled == max_requests_per_poll || responder.exhausted()) return;
      // With 3 connections and a start of 2 the order is 2, 0, 1.
      if (!serve_one(connections[(next_start + i) % connections.size()], handler)) continue;
      ++handled;
      busy = true;
    }
  }
}

bool Server::State::serve_one(Connection& connection, const Handler& handler) {
  if (connection.failed || connection.closing) return false;
  if (const auto line = take_line(connection)) {
    queue_line(connection, responder.process(*line, handler));
    return true;
  }
  // Without a full line the connection waits for more: 131072 bytes may still become a request,
  // 131073 can't.
  if (!connection.ended && connection.input.size() <= max_request_bytes) return false;
  connection.closing = true;
  // A client that left without an unfinished line gets no answer, only the closing mark.
  if (connection.input.empty()) return false;
  queue_line(connection, connection.ended ? responder.error(0, "invalid_json", "Connection ended inside a JSON frame")
                                          : responder.error(0, "request_too_large", "Request exceeds 128KiB"));
  connection.input.clear();
  return true;
}

Server::Server() : Server(Config{}) {}
Server::Server(Config config) : state_(std::make_unique<State>(std::move(config))) {}
Server::~Server() = default;

// Replaces the whole state, which ends connections, endpoint and receipts. References from an
// earlier `info()` are invalid afterwards.
void Server::configure(Config config) { state_ = std::make_unique<State>(std::move(config)); }

bool Server::open(std::string& error) {
  State& state = *state_;
  error.clear();
  if (!state.info.enabled) return true;
  if (state.info.open) {
    error = "Local control pipe is already open";
    return false;
  }
  state.endpoint = Endpoint::open(state.config, state.info, error);
  if (!state.endpoint) return false;
  // Each opening has a new instance id, and request numbers used under the former one count no
  // more.
  state.responder.begin(state.info.instance_id);
  state.info.open = true;
  return true;
}

void Server::close() {
  state_->connections.clear();
  state_->endpoint.reset();
  state_->info.open = false;
}

void Server::set_context(u64 epoch, u64 tick) { state_->responder.set_context(epoch, tick); }

void Server::poll(const Handler& handler) {
  State& state = *state_;
  if (!state.info.open) return;
  state.exchange_bytes();
  // Also keeps the remainder below from dividing by zero.
  if (state.connections.empty()) return;
  state.serve_requests(handler);
  state.next_start = (state.next_start + 1) % state.connections.size();
  // Sends the new answers in this same poll instead of leaving them for the next.
  for (Connection& connection : state.connections) write_connection(connection);
  std::erase_if(state.connections, [](const Connection& connection) { return connection.failed; });
}

const Info& Server::info() const { return state_->info; }

bool Server::pending_output() const {
  return std::ranges::any_of(state_->connections, [](const Connection& connection) {
    return !connection.failed && connection.written < connection.output.size();
  });
}

}  // namespace zq::app::local_control
