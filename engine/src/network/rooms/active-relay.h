// Active relay: the online room that the running game is in, for the room panel to show and command.
#pragma once

#include <string>
#include <string_view>

namespace kry::network {

class RelayClient;

void set_active_relay(RelayClient* client);  // with none, the room's state is forgotten too
RelayClient* active_relay();

void update_online_room(std::string_view state);
const std::string& online_room_state();  // JSON text; empty before the first

bool online_input_suspended();  // the active client is recovering or has failed

}  // namespace kry::network
