// Traffic statistics: how much a connection sends and receives.
#include "netgame/session/traffic-stats.h"

#include <cinttypes>
#include <cstdio>

namespace zq::netgame {
namespace {

// The ring needs one slot more than the ten slices that make a second, as the running one is not
// counted in the rates.
constexpr u32 slice_ms = 100;

}  // namespace

void traffic_stats_count(TrafficStats& stats, u32 now_ms, std::size_t sent_bytes, std::size_t received_bytes) {
  const u32 number = now_ms / slice_ms;
  TrafficStats::Slice& slice = stats.slices[number % stats.slices.size()];
  // A slot still holds the slice of eleven tenths ago or earlier until it is used again: at 1234
  // ms the number is 12, which falls on slot 1, and old contents are cleared first.
  if (slice.number != number) slice = {.number = number};
  slice.sent += sent_bytes;
  slice.received += received_bytes;
  stats.bytes_sent += sent_bytes;
  stats.bytes_received += received_bytes;
}

void traffic_stats_rates(const TrafficStats& stats, u32 now_ms, u32* send, u32* receive) {
  *send = *receive = 0;
  for (const auto& slice : stats.slices) {
    const u32 age = now_ms / slice_ms - slice.number;
    // Ages 1 to 10 are ten finished tenths, so their sum is bytes a second.
    if (age == 0 || age >= stats.slices.size()) continue;
    *send += slice.sent;
    *receive += slice.received;
  }
}

void traffic_stats_debug_line(const TrafficStats& stats, u32 now_ms, char* out, std::size_t size) {
  u32 send = 0, receive = 0;
  traffic_stats_rates(stats, now_ms, &send, &receive);
  std::snprintf(out, size, "out %" PRIu64 " (%" PRIu64 " lost) %u B/s  in %" PRIu64 " (%" PRIu64 " bad) %u B/s",
                stats.frames_sent, stats.frames_dropped, send, stats.frames_received, stats.frames_refused, receive);
}

}  // namespace zq::netgame
