// Control client: a test's end of the local control channel. Every wait has a deadline, and throws when it passes.
#pragma once

#include <functional>
#include <sstream>

#include "control/envelope.h"
#include "control/transport.h"

namespace zq::test {

using app::local_control::Node;

// Each `%` of `pattern` gives way to the next value.
template <class... Values>
std::string filled(std::string pattern, const Values&... values) {
  const auto fill = [&](const auto& value) {
    std::ostringstream text;
    text << value;
    pattern.replace(pattern.find('%'), 1, text.str());
  };
  (fill(values), ...);
  return pattern;
}

Node json(std::string_view text);  // of an object
// `path` is keys and indices between dots: "units.0.handle". All throw when it leads nowhere or to another kind.
const Node& at(const Node& node, std::string_view path);
std::string json_at(const Node& node, std::string_view path = {});  // compact
std::string text_at(const Node& node, std::string_view path);
i64 integer_at(const Node& node, std::string_view path);
double number_at(const Node& node, std::string_view path);

class ControlClient {
 public:
  using Result = app::local_control::Result;

  explicit ControlClient(const std::filesystem::path& socket_path, std::string client_id = "test");

  // Bytes and lines.
  const app::local_control::ControlStream& stream() const { return stream_; }
  void send(std::string_view bytes);  // stops early when the server has closed the connection
  std::optional<std::string> line();  // without its line feed; nothing once the server has ended
  // The line of the next request, with the epoch of the last answer.
  std::string request_line(std::string_view method, std::string_view params = "{}");

  // Requests; `params` is JSON text.
  Result call(std::string_view method, std::string_view params = "{}");
  Node ask(std::string_view method, std::string_view params = "{}");  // throws when it is refused
  // Of a gameplay or lifecycle command: waits for its receipt, and answers what that says.
  Result carry_out(std::string_view method, std::string_view params = "{}");
  Result result_of(const Node& queued_receipt);

  std::function<void()> while_waiting;  // for a server in this very thread: its poll
  u64 epoch = 0, tick = 0;              // as the last answer reported them
  u64 next_request = 1;

 private:
  void wait(bool for_sending);
  bool take_bytes();

  app::local_control::ControlStream stream_;
  std::string client_id_, input_;
  bool ended_ = false;
};

}  // namespace zq::test
