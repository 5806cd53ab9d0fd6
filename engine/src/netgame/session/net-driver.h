// Net driver: the transport under a connection, be it plain sockets or the relay of an online room.
#pragma once

#include <cstddef>

#include "base/numbers.h"

namespace zq::netgame::dplay {
struct Engine;
}
namespace zq::ui::frontend_multiplayer {
struct Provider;
}

namespace zq::netgame::sock {

struct HostConfig {
  u8 local_ip[4]{};                             // zero: any
  u8 broadcast_ip[4] = {255, 255, 255, 255};    // where games are looked for when no address was given
  u16 stream_first = 2300, stream_last = 2400;  // the first free port is taken; 0 to 0: any
  u16 datagram_first = 2350, datagram_last = 2400;
  u16 enumeration_port = 47624;
  u32 seed = 0;      // 0: one is chosen
  u32 delay_ms = 0;  // what arrives is held so long, to try a distant peer on one machine
  void* time_context = nullptr;
  u32 (*now_ms)(void*) = nullptr;  // none: the machine's clock
};

}  // namespace zq::netgame::sock

namespace zq::netgame::match {

// All zero stands for plain sockets. With an `engine`, what stands before `paused` is needed; the others may be empty.
struct NetDriver {
  void* context = nullptr;
  const ui::frontend_multiplayer::Provider* service = nullptr;  // as the screens list it; it outlives the driver
  dplay::Engine* engine = nullptr;
  bool (*open)(void*, const sock::HostConfig&) = nullptr;
  void (*close)(void*) = nullptr;
  void (*release)(void*) = nullptr;
  void (*pump)(void*, u32 budget_ms) = nullptr;  // waits at most so long for something to arrive
  u32 (*now_ms)(void*) = nullptr;
  bool (*listen)(void*) = nullptr;
  bool (*paused)(void*) = nullptr;
  const char* (*error_text)(void*) = nullptr;
  void (*acknowledge_pause)(void*, u64 tick) = nullptr;
  u64 (*recovery_epoch)(void*) = nullptr;
  bool (*frozen)(void*) = nullptr;
  bool (*replay_drained)(void*) = nullptr;
  bool (*submit_recovery_proof)(void*, u64 tick, const char* digest) = nullptr;
  u64 (*recovery_revision)(void*) = nullptr;
  u64 (*recovery_target_tick)(void*) = nullptr;
  void (*observe_lobby_message)(void*, u32 player, bool local, u8 team, const u8*, std::size_t) = nullptr;
  void (*forget_player)(void*, u32 player) = nullptr;
  bool (*may_host)(void*) = nullptr;

  // Whether a match goes on after a lost connection has come back.
  bool recovers() const {
    return acknowledge_pause && frozen && replay_drained && submit_recovery_proof && recovery_revision &&
           recovery_target_tick;
  }
};

}  // namespace zq::netgame::match
