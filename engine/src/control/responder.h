// The responder: turns request lines into response lines, and sees to it that a repeated request runs only once.
// What it remembers belongs to a client's name, not to a connection.
#pragma once

#include <deque>
#include <functional>
#include <unordered_map>

#include "control/envelope.h"

namespace zq::app::local_control {

using Handler = std::function<Result(const Request&)>;

constexpr std::size_t max_response_bytes = max_json_bytes;  // with the line feed
constexpr std::size_t max_client_names = 128;
constexpr std::size_t max_receipts = 1024;
constexpr std::size_t max_receipt_bytes = 64 << 20;  // of all together

class Responder {
 public:
  void begin(std::string instance_id);  // forgets all clients, and counts responses from 1 again
  void set_context(u64 epoch, u64 tick);
  bool exhausted() const { return sequence_ >= static_cast<u64>(max_exact_integer); }

  // Both answer a whole line, with its line feed.
  std::string process(std::string_view line, const Handler& handler);
  std::string error(u64 request_id, std::string_view code, std::string_view message);

 private:
  struct Receipt {
    std::string client_id;
    u64 request_id = 0;
    base::sha256::Digest digest{};
    std::string response;
  };

  std::string repeat(const Request& request, const base::sha256::Digest& digest);
  Result run(const Request& request, const Handler& handler) const;
  void keep(Receipt receipt);
  std::string response(u64 request_id, Result result);
  std::string response_line(u64 request_id, Result result) const;

  std::string instance_id_;
  std::unordered_map<std::string, u64> clients_;  // the highest request number that each has had run
  std::deque<Receipt> receipts_;                  // oldest first
  std::size_t receipt_bytes_ = 0;
  u64 epoch_ = 0, tick_ = 0;
  u64 sequence_ = 0;  // of the last response
  bool context_valid_ = true;
};

}  // namespace zq::app::local_control
