/*
 * Opens a control socket and exchanges one request line for one response line at a time. `connect`
 * checks the path and its folder first and must succeed before any call. `call` builds an envelope
 * with the next request number and hands its text to `call_exact`, which sends it, reads the
 * answer and checks that it belongs to the request. The helpers for that exchange throw, and
 * `call_exact` turns the exception into false with a text and closes the connection.
 */
#include "control/client.h"

#include <algorithm>
#include <cerrno>
#include <stdexcept>
#include <thread>

namespace zq::app::local_control {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;
using Status = Transfer::Status;

bool refuse(std::string& error, std::string_view text) {
  error = text;
  return false;
}

void require(bool holds, const char* text) {
  if (!holds) throw std::runtime_error(text);
}

// True means that time was left before the wait, not that the pipe is ready, so callers try again
// and come back here. Rounding up turns 0.3 ms into a wait of 1 ms instead of a busy loop with 0.
// One wait lasts at most a second: with 5000 ms left it asks for 1000.
bool wait_for(const ControlStream& pipe, bool for_sending, Clock::time_point deadline) {
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
  if (left > 0) pipe.wait(static_cast<i32>(std::min<i64>(left, 1000)), for_sending);
  return left > 0;
}

void send_line(const ControlStream& pipe, std::string_view line, Clock::time_point deadline) {
  while (!line.empty()) {
    const Transfer sent = pipe.send(line);
    require(sent.status == Status::moved || (sent.status == Status::later && wait_for(pipe, true, deadline)),
            "cannot send the request");
    // A send may take just part of the line. What has gone is cut off and the loop goes on with
    // the rest.
    line.remove_prefix(sent.bytes);
  }
}

std::string receive_line(const ControlStream& pipe, Clock::time_point deadline) {
  std::string pending;
  for (char part[16384];;) {
    const Transfer read = pipe.receive(part);
    require(read.status != Status::ended, "the instance closed the connection");
    require(read.status != Status::failed, "cannot read the response");
    pending.append(part, read.bytes);
    // Only the bytes just added are searched, since earlier ones held no line feed. With 100 bytes
    // pending after a read of 40, the search starts at 60.
    if (const std::size_t end = pending.find('\n', pending.size() - read.bytes); end != pending.npos) {
      // One request is open at a time, so nothing may follow the line feed. Extra bytes would
      // otherwise be taken for the start of the next answer.
      require(end + 1 == pending.size() && end < max_json_bytes,
              "response exceeds its frame bound or contains unsolicited bytes");
      return pending.substr(0, end);
    }
    require(pending.size() < max_json_bytes, "response exceeds 1MiB");
    // Waits only when the read moved nothing. While bytes keep coming, it reads on without looking
    // at the deadline.
    require(read.status == Status::moved || wait_for(pipe, false, deadline), "no response before the deadline");
  }
}

Response response_of(std::string_view line, u64 request_id) {
  constexpr const char* foreign = "response envelope does not answer this request";
  const auto envelope = read_json(line);
  require(envelope.has_value(), "response is not strict JSON");
  // Reads a field that must be there as an integer of 0 or more. A missing or negative one fails
  // the whole response.
  const auto count = [&](std::string_view key) {
    const auto value = integer_value(find(*envelope, key));
    require(value && *value >= 0, foreign);
    return static_cast<u64>(*value);
  };
  Response response{std::string{string_value(find(*envelope, "instance_id")).value_or("")},
                    count("epoch"),
                    count("sequence"),
                    count("tick"),
                    count("request_id"),
                    {}};
  const Node *value = find(*envelope, "result"), *refusal = find(*envelope, "error");
  // Comparing the two negations demands exactly one of "result" and "error". An envelope with
  // both, or with neither, is refused.
  require(count("v") == protocol_version && !response.instance_id.empty() && response.request_id == request_id &&
              !value != !refusal,
          foreign);
  // A refusal by the game does not throw. It becomes the result, and `call` still returns true.
  if (refusal) {
    const auto code = string_value(find(*refusal, "code")), message = string_value(find(*refusal, "message"));
    require(code && !code->empty() && message, "response error has no code and message");
    response.result = failure(*code, *message);
    value = find(*refusal, "details");
  }
  if (value) response.result.value = *value;
  // The copied node still carries the key it had in its parent, and the value is to stand on its
  // own.
  response.result.value.key.clear();
  return response;
}

}  // namespace

bool Client::connect(const fs::path& path, std::string& error, u64 server, Timeout timeout) {
  using kry::content::files::FolderRefusal;
  // Any earlier connection goes first, so a failed `connect` leaves the client unconnected.
  close();
  error.clear();
  // The starting value is the reason reported when the path itself is refused and the folder is
  // never opened.
  FolderRefusal refusal = FolderRefusal::unsafe_way;
  // The path must already be in its normal form: "/tmp/a/../b" is refused because it normalises to
  // "/tmp/b". An embedded zero byte would cut the path short in system calls.
  const bool plain = path.is_absolute() && path.native() == path.lexically_normal().native() &&
                     path.native().find('\0') == std::string::npos;
  if (!plain || !PrivateFolder::open(path.parent_path(), false, &refusal)) {
    return refuse(error, refusal == FolderRefusal::unsafe_way
                             ? "control path must be absolute without links or folders that others may change"
                             : "control directory must be owner-only");
  }
  // `errno` is cleared before each attempt, so EAGAIN can only come from the latest one. The first
  // attempt is made even with a timeout of 0.
  const auto deadline = Clock::now() + timeout;
  // A socket whose queue of callers is full says so at once.
  for (errno = 0; !(pipe_ = ControlStream::connect(path)) && errno == EAGAIN; errno = 0) {
    if (Clock::now() >= deadline) return refuse(error, "control pipe remained busy before the connection deadline");
    std::this_thread::sleep_for(Timeout{1});
  }
  // A socket that answers from another process than the one asked for is closed, and the next line
  // then reports it as a failed connection.
  if (connected() && server != 0 && pipe_.peer_process() != server) close();
  return connected() || refuse(error, "cannot connect to a private control pipe owned by the same user");
}

bool Client::call(std::string_view method, const Node& params, std::optional<u64> epoch, Response& response,
                  std::string& error, Timeout timeout) {
  if (!connected()) return refuse(error, "not connected");
  if (params.kind != object().kind || next_request_id_ > max_exact_integer) {
    return refuse(error, "params must be an object and request identities must remain exact");
  }
  std::string text;
  try {
    // The number is used up even if the text is then found too long, so request numbers may have
    // gaps but do not repeat.
    text = compact_json(request_document({client_id_, next_request_id_++, std::string{method}, params, epoch}));
  } catch (const std::exception& failure) {
    return refuse(error, failure.what());
  }
  if (text.size() > max_request_bytes) return refuse(error, "request exceeds 128KiB");
  return call_exact(text, response, error, timeout);
}

bool Client::call_exact(std::string_view text, Response& response, std::string& error, Timeout timeout) {
  if (!connected()) return refuse(error, "not connected");
  Request request;
  Result ignored;
  // The text is parsed here to learn its request number, which the response must repeat. A line
  // feed inside it would split it into two requests.
  if (text.size() > max_request_bytes || text.find('\n') != text.npos || !read_request(text, request, ignored) ||
      request.client_id != client_id_) {
    return refuse(error, "exact request must be one valid envelope belonging to this client");
  }
  // Keeps later numbers above any the caller chose: with 5 next, a request 9 makes it 10, and a
  // request 3 leaves it at 5.
  next_request_id_ = std::max(next_request_id_, request.request_id + 1);
  // One deadline covers both sending and receiving.
  const auto deadline = Clock::now() + timeout;
  try {
    send_line(pipe_, std::string{text} + '\n', deadline);
    response = response_of(receive_line(pipe_, deadline), request.request_id);
    return true;
  } catch (const std::runtime_error& failure) {
    // After a failure a half-sent request or a late answer may remain in the stream, and the next
    // call would take it for its own. `response` is left as it was.
    close();
    return refuse(error, failure.what());
  }
}

}  // namespace zq::app::local_control
