// Traffic overlay: how much this machine sends and receives, over the battlefield.
#pragma once

#include "base/numbers.h"

namespace zq::netgame {
struct TrafficStats;
}

namespace zq::app {

struct MatchOverlay;

// `stats` may be missing.
void draw_traffic_overlay(const MatchOverlay& overlay, const zq::netgame::TrafficStats* stats, u32 now_ms,
                          bool shows_rates);

}  // namespace zq::app
