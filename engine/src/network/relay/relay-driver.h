// Relay driver: carries a netgame connection through an online room in place of plain sockets.
#pragma once

#include "netgame/session/connection.h"
#include "network/relay/relay-client.h"

namespace kry::network {

using zq::netgame::match::NetConnection;
using zq::netgame::match::NetDriver;

// The table of a new driver, which its `release` frees.
NetDriver relay_driver(RelayConfig config, RelayClock clock = std::chrono::steady_clock::now);
// For the session file that KRY_RELAY_CONFIG names; all zero without one. Throws what `read_relay_config` throws.
NetDriver relay_driver_from_environment();

// Both do nothing for a connection that is not relayed.
bool relay_control(NetConnection* connection, std::string_view command);
void relay_reconnect(NetConnection* connection);

}  // namespace kry::network
