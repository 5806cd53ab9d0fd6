// HTTPS origin: the address of a room service, and the text of a request to it. Failures are `std::runtime_error`.
#pragma once

#include <string>
#include <string_view>

#include "base/numbers.h"

namespace kry::network::windows {

struct HttpsOrigin {
  std::string host;  // an IPv6 address without its brackets
  zq::u16 port = 443;
};

HttpsOrigin parse_https_origin(std::string_view text);

// A GET for an empty body, else a POST of JSON.
std::string request_text(const HttpsOrigin& origin, std::string_view target, std::string_view body);

}  // namespace kry::network::windows
