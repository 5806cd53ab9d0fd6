// Traffic statistics: how much a connection sends and receives.
#pragma once

#include <array>
#include <cstddef>

#include "base/numbers.h"

namespace zq::netgame {

struct TrafficStats {
  u64 frames_sent = 0;     // the dropped ones too
  u64 frames_stored = 0;   // sent uncompressed
  u64 frames_dropped = 0;  // by the send-error percentage
  u64 frames_received = 0;
  u64 frames_refused = 0;  // malformed
  u64 bytes_sent = 0;
  u64 bytes_received = 0;

  // The last second and the running tenth of a second.
  struct Slice {
    u32 number = 0;
    u32 sent = 0, received = 0;
  };
  std::array<Slice, 11> slices{};
};

void traffic_stats_count(TrafficStats& stats, u32 now_ms, std::size_t sent_bytes, std::size_t received_bytes);
// Bytes a second.
void traffic_stats_rates(const TrafficStats& stats, u32 now_ms, u32* send, u32* receive);
void traffic_stats_debug_line(const TrafficStats& stats, u32 now_ms, char* out, std::size_t size);

}  // namespace zq::netgame
