// The base with which the host lets players begin.
#pragma once

namespace zq::netgame::match {
struct NetMatch;
}
namespace zq::ui::frontend_multiplayer {
struct Lobby;
}

namespace zq::app {

// On the host, once its match is loaded. Nothing when the room has agreed on none.
void offer_starting_base(zq::netgame::match::NetMatch& match, const ui::frontend_multiplayer::Lobby& lobby);

}  // namespace zq::app
