// Order command: what a player, a script or a computer player asks of units, and the cursor that shows it. What each of
// them does then, see `unit_order`.
#pragma once

#include "base/numbers.h"

namespace zq::sim::gameplay_input {

// A later one has the number of its kind of order, as in `OrderCommand{kind}`.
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

// Where several units answer, the lower value wins.
enum class OrderCursor : u8 {
  attack = 1,
  air_strike,
  too_far,
  capture,
  defend,
  repair,
  patrol,
  pickup,
  teleport,
  revive,
  reclamate,
  load,
  unload,
  move,
  select,
  find_site,
  red,
  green,
  normal
};

}  // namespace zq::sim::gameplay_input
