// Packet layer: gathers records into frames for each machine, and takes arriving frames apart.
#pragma once

#include <deque>
#include <map>
#include <string>

#include "netgame/session/packet-frames.h"
#include "netgame/session/traffic-stats.h"

namespace zq::netgame::dplay {
struct Engine;
}

namespace zq::netgame::match {

// What a connection has to tell, in the order in which it happened.
struct Arrival {
  enum class Kind : u8 { joined = 1, left, record, session_lost };
  Kind kind = Kind::record;
  u32 player = 0;   // of a record: its sender, who is known to play on `machine`
  u32 machine = 0;  // equal for all players of one machine
  u32 to = 0;
  u8 verdict = 0;  // joined: not 0 when this host refused the player
  std::string name{};
  std::vector<u8> record{};  // never empty
};

struct WaitingRecord {
  u32 from = 0, to = 0;
  std::vector<u8> bytes;
};

struct Outbox {
  std::vector<WaitingRecord> stream, datagrams;
};

inline constexpr u32 default_send_interval_ms = 200;

struct PacketLayer {
  u32 send_interval_ms = default_send_interval_ms;
  int send_error_percent = 0;  // so many frames are dropped on purpose
  bool compression = true;
  TrafficStats traffic;

  std::map<u32, Outbox> outboxes;  // by machine
  u32 last_send_ms = 0;
  u32 datagram_number = 0;
  std::map<u32, u32> newest_datagram;           // by sending player
  std::map<u32, std::deque<Arrival>> arrivals;  // by machine: what is left of the frame with which it is heard
  std::map<u32, u32> heard;                     // how much of each machine; a pass of the battle room counts from 0
  u64 random = 1;
};

// For a new session. Pace, switches and statistics stay.
void packet_layer_start(PacketLayer& layer, u32 seed, u32 now_ms);
// `to` is a player of another machine, or 0 for every other machine. A datagram may be lost, and is dropped when a
// later one has overtaken it. False for a record that no frame can hold.
bool packet_layer_queue(PacketLayer& layer, const dplay::Engine& engine, u32 from, u32 to, std::span<const u8> record,
                        bool datagram);
void packet_layer_flush(PacketLayer& layer, dplay::Engine& engine, u32 now_ms);
void packet_layer_flush_when_due(PacketLayer& layer, dplay::Engine& engine, u32 now_ms);
// Answers pings by itself. Of a machine that has been heard `share` times the rest waits.
bool packet_layer_receive(PacketLayer& layer, dplay::Engine& engine, u32 now_ms, u32 share, Arrival& arrival);

}  // namespace zq::netgame::match

namespace zq::netgame {

// Below 0 is refused; 0 is the default pace; anything else is held to 2 to 30.
bool send_pacing(match::PacketLayer& layer, int packets_per_second);

}  // namespace zq::netgame
