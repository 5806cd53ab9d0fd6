// A control connection: the bounded buffers between one client's socket and the lines of the protocol.
#pragma once

#include "control/transport.h"

namespace zq::app::local_control {

struct Connection {
  ControlStream stream;
  std::string input;  // not yet cut into lines; at most one byte more than the longest request
  std::string output;
  std::size_t written = 0;  // at the front of `output`
  bool ended = false;       // the client sends no more
  bool closing = false;     // no more is read; it stays until the client goes
  bool failed = false;      // to be removed
};

// Each moves at most 64 KiB.
void read_connection(Connection& connection);
void write_connection(Connection& connection);

std::optional<std::string> take_line(Connection& connection);  // without its line feed
// A client that leaves too much unread is dropped. It can ask again on a new connection.
void queue_line(Connection& connection, std::string_view line);

}  // namespace zq::app::local_control
