// Socket host: carries a session engine over TCP and UDP.
#pragma once

#include "netgame/session/net-driver.h"

namespace zq::netgame::sock {

// A peer that leaves so much unread is dropped.
inline constexpr std::size_t max_unsent_bytes = 8 << 20;

// The table of a new socket host, which its `release` frees.
match::NetDriver socket_driver();

}  // namespace zq::netgame::sock
