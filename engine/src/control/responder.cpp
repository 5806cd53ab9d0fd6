/*
 * Answers each request line with one response line and remembers the answers. `process` compares
 * the request number with the highest one its client has used: a higher number runs the handler
 * and leaves a receipt, any other goes to `repeat`, which never runs it. New answers are numbered
 * in `response`, while a stored one goes out again unchanged, with its old sequence number.
 */
#include "control/responder.h"

#include <stdexcept>

namespace zq::app::local_control {

void Responder::begin(std::string instance_id) {
  instance_id_ = std::move(instance_id);
  clients_.clear();
  receipts_.clear();
  receipt_bytes_ = 0;
  sequence_ = 0;
}

void Responder::set_context(u64 epoch, u64 tick) {
  // Values out of range leave the former ones in place, so that responses can still be written,
  // but `run` then fails every request without calling the handler.
  context_valid_ = std::max(epoch, tick) <= static_cast<u64>(max_exact_integer);
  if (!context_valid_) return;
  epoch_ = epoch;
  tick_ = tick;
}

std::string Responder::process(std::string_view line, const Handler& handler) {
  Request request;
  // A refused line leaves no receipt and uses up no number, so the client may send a corrected one
  // under the same id.
  if (Result refusal; !read_request(line, request, refusal)) return response(request.request_id, std::move(refusal));
  base::sha256::Digest digest;
  try {
    digest = payload_digest(request);
  } catch (const std::exception&) {
    return error(request.request_id, "invalid_request", "Request cannot be represented as bounded JSON");
  }
  const auto client = clients_.find(request.client_id);
  // With 7 as the highest number, 5 and 7 are repeats while 8 or 12 runs. After 12, the skipped
  // numbers 8 to 11 can't run any more.
  if (client != clients_.end() && request.request_id <= client->second) return repeat(request, digest);
  // Names are forgotten only by `begin`. Clients already known are served even when the table is
  // full.
  if (client == clients_.end() && clients_.size() >= max_client_names) {
    return error(request.request_id, "client_limit", "Lifetime client limit reached");
  }
  clients_[request.client_id] = request.request_id;  // the number is used up even when the handler fails
  std::string answer = response(request.request_id, run(request, handler));
  // Failures of the handler are kept as well, so a repeat gets the same failure and no second
  // attempt.
  keep({request.client_id, request.request_id, digest, answer});
  return answer;
}

std::string Responder::error(u64 request_id, std::string_view code, std::string_view message) {
  return response(request_id, failure(code, message));
}

std::string Responder::repeat(const Request& request, const base::sha256::Digest& digest) {
  for (const Receipt& receipt : receipts_) {
    if (receipt.request_id != request.request_id || receipt.client_id != request.client_id) continue;
    if (receipt.digest == digest) return receipt.response;
    return error(request.request_id, "request_conflict", "This client/request pair has a different payload");
  }
  // Reached when `keep` has dropped the receipt, or when the client skipped this number.
  return error(request.request_id, "receipt_expired",
               "Request ID is below the lifetime high-water mark without a retained receipt; it will not execute");
}

Result Responder::run(const Request& request, const Handler& handler) const {
  if (!context_valid_) return failure("internal_error", "Context exceeds the exact integer range");
  try {
    return handler(request);  // an empty one throws too
  } catch (...) {
    return failure("internal_error", "Request handler failed");
  }
}

void Responder::keep(Receipt receipt) {
  receipt_bytes_ += receipt.response.size();
  receipts_.push_back(std::move(receipt));
  // A response has at most 1 MiB, so 64 of the largest fit, and the newest receipt is never the
  // one dropped.
  while (receipts_.size() > max_receipts || receipt_bytes_ > max_receipt_bytes) {
    receipt_bytes_ -= receipts_.front().response.size();
    receipts_.pop_front();
  }
}

std::string Responder::response(u64 request_id, Result result) {
  ++sequence_;
  try {
    return response_line(request_id, std::move(result));
  } catch (const std::length_error&) {
    return response_line(request_id, failure("response_too_large", "Response exceeds its document or byte bound"));
  } catch (const std::exception&) {
    return response_line(request_id, failure("internal_error", "Response is not a valid bounded JSON document"));
  }
}

std::string Responder::response_line(u64 request_id, Result result) const {
  const bool failed = result.failed();
  std::string line = compact_json(
      object({{"v", integer(protocol_version)},
              {"instance_id", string(instance_id_)},
              {"epoch", integer(static_cast<i64>(epoch_))},
              {"sequence", integer(static_cast<i64>(sequence_))},
              {"tick", integer(static_cast<i64>(tick_))},
              {"request_id", integer(static_cast<i64>(request_id))},
              {failed ? "error" : "result", failed ? error_document(std::move(result)) : std::move(result.value)}}));
  // Equality is too much already, because the line feed is still to come: 1048575 bytes and the
  // feed just fit.
  if (line.size() >= max_response_bytes) throw std::length_error("Response framing exceeds its byte bound");
  line += '\n';
  return line;
}

}  // namespace zq::app::local_control
