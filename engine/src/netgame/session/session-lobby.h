// Session lobby: a connection as the multiplayer screens see it.
#pragma once

#include "netgame/lobby-net.h"
#include "netgame/session/connection.h"

namespace zq::netgame::match {

// The table points at `connection`. Its `receive` pumps once in each pass.
ui::frontend_multiplayer::LobbyNet session_lobby_net(NetConnection& connection);

}  // namespace zq::netgame::match
