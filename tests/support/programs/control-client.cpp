/*
 * Speaks the control channel in lines of JSON, one for a request and one for its answer. Received
 * bytes gather in a buffer from which whole lines are cut, and sending fills it too. A call takes
 * the next line as its answer, so lines asked for by other means must be read before it. The epoch
 * of each answer goes into the next request. The path helpers read single values out of a document
 * and throw with the JSON they found instead.
 */
#include "support/programs/control-client.h"

#include <chrono>
#include <stdexcept>

namespace zq::test {
namespace {

using namespace app::local_control;

// Ten minutes from its construction. The loops below check it as their step, after a round that
// brought nothing final, so a result already there is returned whatever the time.
class Deadline {
 public:
  void check(std::string_view what) const {
    if (std::chrono::steady_clock::now() > end_) throw std::runtime_error("waited in vain for " + std::string{what});
  }

 private:
  std::chrono::steady_clock::time_point end_ = std::chrono::steady_clock::now() + std::chrono::minutes{10};
};

// Of a response or a receipt.
Result result_in(const Node& document) {
  // Without an error there must be a "result", or at() throws. The details of an error may be
  // missing and are then a null node.
  const Node* error = find(document, "error");
  if (!error) return success(at(document, "result"));
  const Node* details = find(*error, "details");
  return {details ? *details : null(), text_at(*error, "code"), text_at(*error, "message")};
}

template <class T>
T required(std::optional<T> value, const Node& node, std::string_view path) {
  if (!value) throw std::runtime_error(std::string{path} + " is of another kind: " + json_at(node, path));
  return *value;
}

}  // namespace

Node json(std::string_view text) {
  auto document = read_json(text);
  if (!document) throw std::runtime_error("no JSON object: " + std::string{text.substr(0, 200)});
  return std::move(*document);
}

const Node& at(const Node& node, std::string_view path) {
  if (path.empty()) return node;
  // Without a dot, find gives npos and the step is the whole rest of the path.
  const std::string step{path.substr(0, path.find('.'))};
  const Node* next = find(node, step);
  // In a sequence the step is an index, and std::stoul throws by itself when it is no number.
  if (node.kind == NodeKind::sequence && std::stoul(step) < node.items.size()) next = &node.items[std::stoul(step)];
  if (!next) throw std::runtime_error("no " + step + " in " + compact_json(node).substr(0, 400));
  // "units.0.handle" goes on as "0.handle", then as "handle". There the step's 6 characters and a
  // dot would make 7, which min cuts to 6, so the rest is empty and the recursion ends.
  return at(*next, path.substr(std::min(path.size(), step.size() + 1)));
}

std::string json_at(const Node& node, std::string_view path) { return compact_json(at(node, path)); }
std::string text_at(const Node& node, std::string_view path) {
  return std::string{required(string_value(&at(node, path)), node, path)};
}
i64 integer_at(const Node& node, std::string_view path) { return required(integer_value(&at(node, path)), node, path); }
double number_at(const Node& node, std::string_view path) {
  return required(number_value(&at(node, path)), node, path);
}

ControlClient::ControlClient(const std::filesystem::path& socket_path, std::string client_id)
    : stream_(ControlStream::connect(socket_path)), client_id_(std::move(client_id)) {
  if (!stream_) throw std::runtime_error("cannot connect to " + socket_path.string());
}

void ControlClient::wait(bool for_sending) {
  // A server polled in this thread could not act while the thread sleeps in the stream's wait.
  if (while_waiting) return while_waiting();
  stream_.wait(100, for_sending);
}

bool ControlClient::take_bytes() {
  char buffer[64 << 10];
  const Transfer read = stream_.receive(buffer);
  // Kept before the status is looked at, so bytes that come with the end are not lost.
  input_.append(buffer, read.bytes);
  ended_ = read.status == Transfer::Status::ended || read.status == Transfer::Status::failed;
  // False only when there is nothing to read yet. The end gives true as well, so that line() looks
  // at ended_ again rather than wait.
  return read.status != Transfer::Status::later;
}

void ControlClient::send(std::string_view bytes) {
  for (const Deadline deadline; !bytes.empty(); deadline.check("room to send")) {
    const Transfer sent = stream_.send(bytes);
    bytes.remove_prefix(sent.bytes);
    if (sent.status == Transfer::Status::moved) continue;
    // Reads while the output is stuck, so that a server which first wants its own answers taken
    // can get on with reading.
    take_bytes();
    if (sent.status != Transfer::Status::later || ended_) return;
    wait(true);
  }
}

std::optional<std::string> ControlClient::line() {
  for (const Deadline deadline;; deadline.check("an answer")) {
    // Buffered lines come first, even after the server has ended; a last piece without a line feed
    // is never returned.
    if (const std::size_t end = input_.find('\n'); end != input_.npos) {
      std::string text = input_.substr(0, end);
      input_.erase(0, end + 1);
      return text;
    }
    if (ended_) return std::nullopt;
    if (!take_bytes()) wait(false);
  }
}

std::string ControlClient::request_line(std::string_view method, std::string_view params) {
  // The number is used up when the line is made, whether or not it is sent.
  return compact_json(request_document({client_id_, next_request++, std::string{method}, json(params), epoch})) + '\n';
}

Result ControlClient::call(std::string_view method, std::string_view params) {
  send(request_line(method, params));
  const auto text = line();
  if (!text) throw std::runtime_error("the game did not answer " + std::string{method});
  const Node response = json(*text);
  // Taken over before the result is judged, so a refused request brings the epoch up to date too.
  epoch = static_cast<u64>(integer_at(response, "epoch"));
  tick = static_cast<u64>(integer_at(response, "tick"));
  return result_in(response);
}

Node ControlClient::ask(std::string_view method, std::string_view params) {
  Result result = call(method, params);
  if (result.failed()) throw std::runtime_error(std::string{method} + ": " + result.code + ": " + result.message);
  return std::move(result.value);
}

Result ControlClient::carry_out(std::string_view method, std::string_view params) {
  const Result admitted = call(method, params);
  // A catalogue or an observation has its answer at once.
  return admitted.failed() || !find(admitted.value, "command_id") ? admitted : result_of(admitted.value);
}

Result ControlClient::result_of(const Node& queued_receipt) {
  // json_at keeps the value's JSON form: a number 7 gives {"command_id":7}, and a text would keep
  // its quotes.
  const std::string which = filled(R"({"command_id":%})", json_at(queued_receipt, "command_id"));
  for (const Deadline deadline;; deadline.check(which)) {
    const Node receipt = ask("commands.get", which);
    if (text_at(receipt, "status") != "queued") return result_in(receipt);
  }
}

}  // namespace zq::test
