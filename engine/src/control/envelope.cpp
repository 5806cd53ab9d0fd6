/*
 * Turns a line of text into a checked `Request`, and requests and failures back into documents.
 * `read_request` runs `read_line` for size and syntax, then `read_envelope` for the fields; the
 * first failure ends it and is handed out as a `Result` with a code. `payload_digest` goes the
 * opposite way, from the request to a document with sorted keys and its hash, by which the
 * responder tells a resent request from a different one.
 */
#include "control/envelope.h"

#include <algorithm>

namespace zq::app::local_control {
namespace {

constexpr std::size_t max_name_bytes = 64;
// Any other key is refused. A new field belongs here, and also in `request_document` if it is to
// count in the digest.
constexpr std::string_view envelope_keys[] = {"v", "method", "client_id", "request_id", "params", "epoch"};

std::span<const u8> bytes_of(std::string_view text) { return {reinterpret_cast<const u8*>(text.data()), text.size()}; }

// The cast matters where char is signed: the UTF-8 byte 0xC3 would be -61 there and fail the
// comparison. Only control bytes and DEL are kept out.
bool printable(char c) { return static_cast<u8>(c) >= 0x20 && c != 0x7F; }
bool identifier_byte(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '.' || c == '_' || c == '-';
}

// The limit counts bytes, not characters, so 32 letters of two bytes each fill a name.
bool is_name(std::optional<std::string_view> text, bool (*allowed)(char)) {
  return text && !text->empty() && text->size() <= max_name_bytes && std::ranges::all_of(*text, allowed);
}

Result read_line(std::string_view text, Node& envelope) {
  if (text.size() > max_request_bytes) return failure("request_too_large", "Request exceeds 128KiB");
  const std::size_t first = text.find_first_not_of("\t\r ");
  // The test for a blank line has to come first, since `first` is then no index into the text.
  if (first == text.npos || text[first] != '{' || text.find('\n') != text.npos) {
    return failure("invalid_json", "Expected one strict JSON object");
  }
  formats::zqscript::ReadError error;
  if (!read_json_document(bytes_of(text), envelope, error)) {
    return failure("invalid_json", read_status_message(error.status));
  }
  return {};
}

Result read_envelope(const Node& envelope, Request& request) {
  const auto invalid = [](std::string_view message) { return failure("invalid_request", message); };
  // First of all, so that whatever else is wrong can be answered under this number.
  request.request_id = static_cast<u64>(std::max<i64>(integer_value(find(envelope, "request_id")).value_or(0), 0));

  const auto version = integer_value(find(envelope, "v"));
  if (!version) return invalid("v must be an integer");
  // Stands before the search for unknown fields, so that a client of another version hears about
  // the version and not about a field that version may have added.
  if (*version != protocol_version) return failure("unsupported_version", "Only protocol version 1 is supported");
  for (const Node& member : envelope.items) {
    if (!std::ranges::count(envelope_keys, member.key)) return invalid("Unknown request envelope field");
  }
  const auto client_id = string_value(find(envelope, "client_id"));
  if (!is_name(client_id, printable)) return invalid("client_id must contain 1..64 printable UTF-8 bytes");
  // A missing, negative, fractional or non-numeric id has become 0 by now, so this one test covers
  // them all.
  if (request.request_id == 0) return invalid("request_id must be a positive exact integer of at most 18 digits");
  const auto method = string_value(find(envelope, "method"));
  if (!is_name(method, identifier_byte)) return invalid("method must contain 1..64 identifier bytes");
  const Node* params = find(envelope, "params");
  if (!params || params->kind != NodeKind::mapping) return invalid("params must be an object");
  if (const Node* given = find(envelope, "epoch")) {
    // An epoch of the wrong kind turns into -1 and is refused, rather than being treated as
    // absent.
    const i64 epoch = integer_value(given).value_or(-1);
    if (epoch < 0) return invalid("epoch must be a nonnegative exact integer of at most 18 digits");
    request.epoch = epoch;
  }
  // Nothing can fail from here on. The two names are still views into the envelope and are copied
  // now, because the envelope dies with `read_request`.
  request.client_id = *client_id;
  request.method = *method;
  request.params = *params;
  // The copy still has the key "params" from the envelope, but here it is the root of its own
  // tree.
  request.params.key.clear();
  return {};
}

}  // namespace

Result success(Node value) { return {std::move(value), {}, {}}; }

Result failure(std::string_view code, std::string_view message) {
  return {null(), std::string{code}, std::string{message}};
}

void fail(Result& result, std::string_view code, std::string_view message) { result = failure(code, message); }

bool read_request(std::string_view text, Request& request, Result& result) {
  // Clears a reused request, so that a line that isn't even JSON is answered under number 0 and
  // not under the previous one.
  request = {};
  Node envelope;
  result = read_line(text, envelope);
  if (!result.failed()) result = read_envelope(envelope, request);
  return !result.failed();
}

Node request_document(const Request& request) {
  Node document = object({{"v", integer(protocol_version)},
                          {"client_id", string(request.client_id)},
                          {"request_id", integer(static_cast<i64>(request.request_id))},
                          {"method", string(request.method)},
                          {"params", request.params}});
  // Left out when not given, so a request without an epoch and one with epoch 0 have different
  // digests.
  if (request.epoch) put(document, "epoch", integer(static_cast<i64>(*request.epoch)));
  return document;
}

Node error_document(Result failed) {
  Node error = object({{"code", string(failed.code)}, {"message", string(failed.message)}});
  if (failed.value.kind != NodeKind::null) put(error, "details", std::move(failed.value));
  return error;
}

// The document is rebuilt from the fields, so blanks and key order in the received line have no
// influence. The client's name and the request number are part of the digest.
base::sha256::Digest payload_digest(const Request& request) {
  Node document = request_document(request);
  sort_objects(document);
  return base::sha256::digest_of(bytes_of(compact_json(document)));
}

}  // namespace zq::app::local_control
