// The envelope of a control request: who asks what, and what a handler answers.
#pragma once

#include "base/sha256.h"
#include "control/documents.h"

namespace zq::app::local_control {

constexpr i64 protocol_version = 1;
constexpr std::size_t max_request_bytes = 128 << 10;  // without the line feed

struct Request {
  std::string client_id;
  u64 request_id = 0;  // 0 while unknown
  std::string method;
  Node params = object();
  std::optional<u64> epoch;  // of the session that the client believes to be running
};

struct Result {
  Node value;        // of a failure: its details, or null
  std::string code;  // snake_case; empty on success
  std::string message;

  bool failed() const { return !code.empty(); }
};

Result success(Node value);
Result failure(std::string_view code, std::string_view message);
void fail(Result& result, std::string_view code, std::string_view message);

// `text` is a line without its line feed. A refused request keeps its number, if that could be read.
bool read_request(std::string_view text, Request& request, Result& result);

Node request_document(const Request& request);  // as a client sends it
Node error_document(Result failed);             // "code", "message" and perhaps "details"

// Equal for requests that are equal as documents, whatever the order of their keys. Throws as `compact_json` does.
base::sha256::Digest payload_digest(const Request& request);

}  // namespace zq::app::local_control
