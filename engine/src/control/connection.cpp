/*
 * Moves bytes between a socket and two buffers in limited turns, so that one busy client cannot
 * hold up the caller for long. `read_connection` fills `input`, from which `take_line` cuts
 * requests. `queue_line` adds answers to `output`, which `write_connection` sends piece by piece.
 * The flags in `Connection` carry the outcome from one call to the next.
 */
#include "control/connection.h"

#include "control/responder.h"

namespace zq::app::local_control {
namespace {

constexpr std::size_t bytes_per_turn = 64 << 10, bytes_per_read = 8 << 10;
constexpr u32 calls_per_turn = 16;
constexpr std::size_t max_input_bytes = max_request_bytes + 1;  // enough to see that a line is too long

}  // namespace

void read_connection(Connection& connection) {
  if (connection.failed || connection.ended || connection.closing) return;
  char buffer[bytes_per_read];
  // `input` never grows past `max_input_bytes`, so the subtraction cannot wrap. A full buffer
  // leaves a budget of 0, and nothing is read until lines are taken out.
  std::size_t budget = std::min(bytes_per_turn, max_input_bytes - connection.input.size());
  for (u32 call = 0; call < calls_per_turn && budget > 0; ++call) {
    const Transfer read = connection.stream.receive({buffer, std::min(budget, sizeof buffer)});
    connection.ended = read.status == Transfer::Status::ended;
    connection.failed = read.status == Transfer::Status::failed;
    // Anything but moved bytes ends the turn. The flags have just been set from this status.
    if (read.status != Transfer::Status::moved) return;
    connection.input.append(buffer, read.bytes);
    budget -= read.bytes;
  }
}

void write_connection(Connection& connection) {
  if (connection.failed) return;
  std::string_view due = std::string_view{connection.output}.substr(connection.written, bytes_per_turn);
  for (u32 call = 0; call < calls_per_turn && !due.empty(); ++call) {
    const Transfer sent = connection.stream.send(due);
    // What a client asked before it went away is still carried out.
    if (sent.status == Transfer::Status::ended) connection.written = connection.output.size();
    connection.failed = sent.status == Transfer::Status::failed;
    if (sent.status != Transfer::Status::moved) break;
    connection.written += sent.bytes;
    due.remove_prefix(sent.bytes);
  }
  // Once all is sent, both are reset together, since `written` is an offset into `output`.
  if (connection.written == connection.output.size()) {
    connection.output.clear();
    connection.written = 0;
  }
  if (!connection.closing) return;
  // A client that waits for the end of the answers sees it. If it had ended its own side, the connection is over.
  if (connection.output.empty()) connection.stream.end_sending();
  if (connection.stream.peer_gone()) connection.failed = true;
}

std::optional<std::string> take_line(Connection& connection) {
  const std::size_t end = connection.input.find('\n');
  // An incomplete line stays in `input` until later reads bring its line feed.
  if (end == std::string::npos) return std::nullopt;
  std::string line = connection.input.substr(0, end);
  connection.input.erase(0, end + 1);
  return line;
}

void queue_line(Connection& connection, std::string_view line) {
  // Counts only what is still unsent. The line is added as given, so the caller supplies its line
  // feed.
  if (connection.output.size() - connection.written + line.size() > max_response_bytes) {
    connection.failed = true;
    return;
  }
  // Drops the sent front and sets `written` to 0 in one step. With 100 bytes of which 60 are sent,
  // 40 remain before the new line.
  connection.output.erase(0, std::exchange(connection.written, 0));
  connection.output += line;
}

}  // namespace zq::app::local_control
