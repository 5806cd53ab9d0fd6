// Addresses: where a machine of a session is reached.
#pragma once

#include <compare>

#include "base/numbers.h"

namespace zq::netgame::dplay {

struct Address {
  u8 ip[4]{};  // in network order
  u16 port = 0;
  auto operator<=>(const Address&) const = default;
};

inline bool address_ip_is_zero(const Address& a) { return !(a.ip[0] | a.ip[1] | a.ip[2] | a.ip[3]); }
inline bool address_is_loopback(const Address& a) { return a.ip[0] == 127; }

inline Address address_of(const u8 (&ip)[4], u16 port) { return {{ip[0], ip[1], ip[2], ip[3]}, port}; }

// Stands for every machine within reach; the transport knows what that means.
inline constexpr u8 everybody_ip[4] = {255, 255, 255, 255};

}  // namespace zq::netgame::dplay
