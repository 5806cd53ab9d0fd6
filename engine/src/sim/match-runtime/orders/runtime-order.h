// Runtime order: an order as the match keeps it, with all that its mission needs to remember.
#pragma once

#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/air/air.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::match_runtime {

// The same words serve different missions: the comments name the usual use.
struct RuntimeOrder : simulation_state::Order, ground_orders::OrderState {
  bool refused() const { return kind == 0; }  // then it is in no queue

  FixedVec3 origin;      // the point as it was given
  i32 work_counter = 0;  // starts as `parameter`
  i32 parameter2 = 0;
  i32 work_count = 0;  // units still to produce; starts as `parameter2`
  i32 leash = 0, work_progress = 0;
  i16 anchor_x = 0, anchor_z = 0;                   // whole world units
  i16 leash_centre[2] = {};                         // whole world units
  i32 work_type = 0;                                // unit type to build
  simulation_state::Unit* target = nullptr;         // changed through TickHost::retarget only
  simulation_state::Unit* second_target = nullptr;  // the unit that this order listens to
  air::AirGoal air_goal;
  u8 build_pad = 255;  // 255 none
  u8 build_facing = 0;
  simulation_state::Unit* owner = nullptr;
  RuntimeOrder* next_observer = nullptr;
};

}  // namespace zq::sim::match_runtime
