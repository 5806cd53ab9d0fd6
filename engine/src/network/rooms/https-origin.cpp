/*
 * Turns the text of a server address into a checked host and port, and writes the HTTP request for
 * it. `parse_https_origin` strips the scheme and one closing slash, refuses characters that belong
 * to a path, query or login, and hands the rest to the reader for bracketed or for named hosts.
 * Each reader removes its host from the view, so that only a colon and port can remain.
 * `request_text` relies on a host checked in this way and checks the target and the body size
 * itself.
 */
#include "network/rooms/https-origin.h"

#include <arpa/inet.h>

#include <algorithm>
#include <charconv>

#include "network/rooms/refusal.h"

namespace kry::network::windows {
namespace {

constexpr std::size_t max_origin_bytes = 1024, max_host_bytes = 253, max_target_bytes = 4096, max_body_bytes = 96 << 10;
constexpr const char* bad_port = "Invalid HTTPS server port";

// Both leave what follows the host in `authority`.
std::string take_ipv6_host(std::string_view& authority) {
  // For "[::1]:8443" `end` is 4, the host becomes "::1" and ":8443" stays in `authority`.
  const std::size_t end = authority.find(']');
  require(end != authority.npos, "Invalid HTTPS server address");
  const std::string host{authority.substr(1, end - 1)};
  authority.remove_prefix(end + 1);
  require(authority.empty() || authority.starts_with(':'), bad_port);
  in6_addr address;
  require(inet_pton(AF_INET6, host.c_str(), &address) == 1, "Invalid HTTPS IPv6 address");
  return host;
}

std::string take_named_host(std::string_view& authority) {
  constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-.";
  // The host ends at the first colon. An IPv6 address without brackets, such as "2001:db8::1",
  // therefore gives the host "2001" and then fails on the port text "db8::1".
  const std::string host{authority.substr(0, authority.find(':'))};
  require(!host.empty() && host.size() <= max_host_bytes && host.find_first_not_of(letters) == host.npos,
          "Invalid HTTPS server hostname");
  authority.remove_prefix(host.size());
  return host;
}

// Reading straight into 16 bits makes 65536 an out-of-range error instead of wrapping to 0. An
// empty text, as after "host:", is refused as well.
zq::u16 port_of(std::string_view text) {
  zq::u16 port = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
  require(error == std::errc{} && end == text.data() + text.size() && port != 0, bad_port);
  return port;
}

// Blanks and control characters are refused because they would end the target or its line early. A
// leading "//" could be read as the start of another host, and "#" starts a fragment, which is not
// part of a request.
bool sound_target(std::string_view target) {
  const auto plain = [](char letter) { return letter > ' ' && letter <= '~' && letter != '#' && letter != '\\'; };
  return target.starts_with('/') && !target.starts_with("//") && target.size() <= max_target_bytes &&
         std::ranges::all_of(target, plain);
}

}  // namespace

HttpsOrigin parse_https_origin(std::string_view text) {
  using namespace std::string_view_literals;
  constexpr std::string_view scheme = "https://";
  require(text.starts_with(scheme) && text.size() <= max_origin_bytes, "Server must be an HTTPS origin");
  text.remove_prefix(scheme.size());
  if (text.ends_with('/')) text.remove_suffix(1);
  // The `sv` suffix keeps the zero byte at the end of the set; as a plain C string the set would
  // stop before it.
  require(!text.empty() && text.find_first_of("\t\n\r #/?@\\\0"sv) == text.npos,
          "Server must be an HTTPS origin with no credentials, path or query");
  HttpsOrigin origin{text.starts_with('[') ? take_ipv6_host(text) : take_named_host(text)};
  // What is left starts with the colon, which `substr(1)` skips. With nothing left the port stays
  // 443.
  if (!text.empty()) origin.port = port_of(text.substr(1));
  return origin;
}

std::string request_text(const HttpsOrigin& origin, std::string_view target, std::string_view body) {
  require(sound_target(target) && body.size() <= max_body_bytes, "Invalid bounded HTTPS room request");
  std::string text = body.empty() ? "GET " : "POST ";
  text.append(target).append(" HTTP/1.1\r\nHost: ");
  // The parser removed the brackets, and here they must return to keep the address apart from the
  // port: "::1" gives "Host: [::1]:443".
  text += origin.host.find(':') == std::string::npos ? origin.host : '[' + origin.host + ']';
  text += ':' + std::to_string(origin.port);
  // These match what the reading side can handle: `response_body` refuses any encoding but
  // identity, and `receive_all` reads until the server closes.
  text += "\r\nAccept: application/json\r\nAccept-Encoding: identity\r\nConnection: close\r\n";
  if (!body.empty())
    text += "Content-Type: application/json\r\nContent-Length: " + std::to_string(body.size()) + "\r\n";
  return text.append("\r\n").append(body);
}

}  // namespace kry::network::windows
