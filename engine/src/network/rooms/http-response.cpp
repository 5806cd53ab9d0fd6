/*
 * Takes the body out of one complete HTTP/1.x response and refuses text whose meaning is in doubt.
 * `response_body` splits head from body at the first blank line, checks the status, then gathers
 * the fields, which decide how the body is framed: in chunks, by a declared length, or as
 * everything after the head. The helpers cut what they have read off the front of a `string_view`,
 * so their order matters. The field values are views into the response and need it to stay alive.
 * Departures are thrown as errors with a text for each case.
 */
#include "network/rooms/http-response.h"

#include <algorithm>
#include <charconv>
#include <map>

#include "base/ascii.h"
#include "network/rooms/refusal.h"

namespace kry::network::windows {
namespace {

using namespace std::string_view_literals;
using Fields = std::map<std::string, std::string_view>;  // by name in small letters

constexpr std::string_view line_break = "\r\n";
constexpr std::size_t max_head_bytes = 16 << 10, max_size_line_bytes = 128, max_chunks = 65535;

// `from_chars` takes no sign, no leading blank and no "0x", and it reports overflow. Comparing
// `end` with the end of the text also refuses anything after the digits, so "12 " fails and so
// does an empty text.
std::size_t unsigned_text(std::string_view text, int base, std::size_t most,
                          const char* refusal = "HTTPS room response has an invalid length") {
  std::size_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
  require(error == std::errc{} && end == text.data() + text.size() && value <= most, refusal);
  return value;
}

// The last one need not end.
std::string_view take_line(std::string_view& text) {
  const std::string_view line = text.substr(0, text.find(line_break));
  // A last line without a break would make the sum larger than what is left, so it is capped.
  text.remove_prefix(std::min(line.size() + line_break.size(), text.size()));
  return line;
}

void check_status(std::string_view line) {
  constexpr const char* invalid = "HTTPS room response has an invalid status";
  require((line.starts_with("HTTP/1.1 ") || line.starts_with("HTTP/1.0 ")) && line.size() >= 12 &&
              (line.size() == 12 || line[12] == ' '),
          invalid);
  // In "HTTP/1.1 204 No Content" the code is at offsets 9 to 11; 204 / 100 is 2 and passes, while
  // 404 gives 4 and is rejected.
  const std::size_t code = unsigned_text(line.substr(9, 3), 10, 999, invalid);
  if (code / 100 != 2) throw std::runtime_error("Room request rejected (HTTP " + std::to_string(code) + ')');
}

void add_field(Fields& fields, std::string_view line) {
  const std::size_t colon = line.find(':');
  // A line that starts with a blank would be the old folded continuation of the field before it,
  // which is refused rather than joined.
  require(colon != line.npos && colon != 0 && line[0] != ' ' && line[0] != '\t',
          "HTTPS room response has an invalid field");
  const std::string name = zq::base::lower(line.substr(0, colon));
  require(name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789-") == name.npos,
          "HTTPS room response has an invalid field name");
  std::string_view value = line.substr(colon + 1);
  // For a value of nothing but blanks the search gives `npos`, and adding 1 wraps to 0, so the
  // value becomes empty. The next line then removes nothing.
  value = value.substr(0, value.find_last_not_of(" \t") + 1);
  value.remove_prefix(std::min(value.find_first_not_of(" \t"), value.size()));
  // `emplace` fails when the name is already there. Names are in small letters by now, so
  // "Content-Length" and "content-length" collide and two lengths can never compete.
  require(value.find_first_of("\r\n\0"sv) == value.npos && fields.emplace(name, value).second,
          "HTTPS room response repeats a header field");
}

// For "5\r\nhello\r\n0\r\n\r\n" the first pass reads size 5 and appends "hello", the second reads
// size 0 and stops, and the one line break left over is the proper end.
std::string joined_chunks(std::string_view rest) {
  std::string body;
  for (std::size_t chunks = 1;; ++chunks) {
    // Without any line break `find` gives `npos`, which fails this limit too.
    require(rest.find(line_break) <= max_size_line_bytes, "HTTPS room response has an invalid chunk");
    const std::string_view line = take_line(rest);
    // Whatever follows a semicolon is a chunk extension and is ignored: "1a;x=y" means 26 bytes.
    // The limit is the room still left in the answer, so the sum of the chunks cannot pass
    // `max_answer_bytes`.
    const std::size_t size = unsigned_text(line.substr(0, line.find(';')), 16, max_answer_bytes - body.size());
    if (size == 0) break;
    // The size must be compared first, because `substr` throws an exception of its own when it
    // starts beyond the end.
    require(size <= rest.size() && rest.substr(size).starts_with(line_break), "HTTPS room response chunk is truncated");
    require(chunks <= max_chunks, "HTTPS room response exceeds its chunk limit");
    body += rest.substr(0, size);
    rest.remove_prefix(size + line_break.size());
  }
  require(rest == line_break, "HTTPS room response has unexpected trailers");
  return body;
}

}  // namespace

std::string response_body(std::string_view response) {
  const std::size_t head_bytes = response.find("\r\n\r\n");
  require(head_bytes <= max_head_bytes, "HTTPS room response has an invalid header");
  std::string_view head = response.substr(0, head_bytes);
  const std::string_view body = response.substr(head_bytes + 2 * line_break.size());
  // The status line must be taken off before the loop, which treats each remaining line as a
  // field.
  check_status(take_line(head));
  Fields fields;
  while (!head.empty()) add_field(fields, take_line(head));

  const auto encoding = fields.find("content-encoding"), framing = fields.find("transfer-encoding");
  const auto length = fields.find("content-length");
  require(encoding == fields.end() || zq::base::same_letters(encoding->second, "identity"),
          "HTTPS room response encoding is unsupported");
  if (framing != fields.end()) {
    // Chunks together with a declared length would give two answers to where the body ends, so the
    // pair is refused.
    require(length == fields.end() && zq::base::same_letters(framing->second, "chunked"),
            "HTTPS room response has ambiguous framing");
    return joined_chunks(body);
  }
  // With neither field the body runs to the end of the connection. Whether it was cut short cannot
  // be seen here; `receive_all` in https-request.cpp has to notice that.
  require(length == fields.end() || unsigned_text(length->second, 10, max_answer_bytes) == body.size(),
          "HTTPS room response length disagrees with its body");
  require(body.size() <= max_answer_bytes, response_too_long);
  return std::string{body};
}

}  // namespace kry::network::windows
