// Loopback net: a lobby network without a wire, on which the multiplayer screens run when none is bound.
#pragma once

#include <deque>
#include <string>
#include <vector>

#include "netgame/lobby-net.h"

namespace zq::ui::frontend_multiplayer {

struct LoopbackPacket {
  std::vector<u8> payload;
  u32 to = 0, from = 0;
  bool alone = false;
  i32 batch = 0;
};

struct LoopbackNet {
  static constexpr std::size_t max_events = 32, max_sent = 64;

  std::vector<Provider> provider_list;
  std::vector<SessionEntry> sessions;
  bool is_open = false;
  std::string address;
  u32 next_player_id = 256, local_player_id = 0;
  std::deque<LobbyEvent> events;
  std::deque<LoopbackPacket> sent;  // the newest last
  i32 batch = 0;
  i32 hosted_session = -1;
  u32 removed_player = 0;
};

void loopback_reset(LoopbackNet& net);
LobbyNet loopback_lobby_net(LoopbackNet& net);
// Each is false when there is no room.
bool loopback_inject(LoopbackNet& net, const LobbyEvent& event);
bool loopback_add_session(LoopbackNet& net, const SessionEntry& session);

}  // namespace zq::ui::frontend_multiplayer
