// Active relay: the online room that the running game is in, for the room panel to show and command.
#include "network/rooms/active-relay.h"

#include "network/relay/relay-client.h"

namespace kry::network {
namespace {

RelayClient* active = nullptr;
std::string room_state;

}  // namespace

void set_active_relay(RelayClient* client) {
  active = client;
  if (!client) room_state.clear();
}

RelayClient* active_relay() { return active; }
void update_online_room(std::string_view state) { room_state = state; }
const std::string& online_room_state() { return room_state; }

// Not called by the engine.
bool online_input_suspended() {
  return active && (active->state() == RelayState::recovering || active->state() == RelayState::failed);
}

}  // namespace kry::network
