// Room socket: a stream to the room service, none of whose waits outlasts the request's one deadline.
#pragma once

#include <chrono>
#include <stdexcept>

#include "content/files/safe-paths.h"
#include "network/rooms/https-origin.h"

// Failures are `std::runtime_error`.
namespace kry::network::windows {

using content::files::Descriptor;

struct Deadline {
  std::chrono::steady_clock::time_point end;
  std::chrono::milliseconds remaining() const;  // throws when none is
};

std::runtime_error socket_failure(const std::string& text, int code);

Descriptor connect_to(const HttpsOrigin& origin, const Deadline& deadline);  // it never blocks
void await_socket(const Descriptor& socket, bool for_sending, const Deadline& deadline);

}  // namespace kry::network::windows
