// Order command: what a player, a script or a computer player asks of units. What each of them does then, see
// `unit_order`.
#pragma once

#include "base/numbers.h"

namespace zq::sim::gameplay_input {

enum class OrderCommand : u8 {
  click = 1,  // no command armed
  move,
  attack,
  blast,
  unload,
  load,
  defend,
  repair,
  patrol,
  stop,
  teleport,
  reclaim,
  capture,
  build_site
};

}  // namespace zq::sim::gameplay_input
