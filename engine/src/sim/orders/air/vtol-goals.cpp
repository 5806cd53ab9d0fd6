// VTOL goals: an order sends an aircraft to a place in the air.
#include <memory>

#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/air/air.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

// Gives an aircraft's order a place to fly to and points the aircraft's driver at it.
// set_aircraft_goal turns a point into a goal, or null into none, and install_air_goal keeps the
// goal inside the order. The driver then holds a pointer into that order, so an old goal is taken
// from the driver before it is wiped.
void TickHost::install_air_goal(Slot& slot, RuntimeOrder& order, const air::AirGoal* goal) {
  air::AirDriver& driver = match.movement->air_drivers.at(slot.index);
  if (order.air_goal.kind != 0) {
    if (driver.goal == &order.air_goal) air::air_driver_set_goal(driver, nullptr);
    order.air_goal = {};
  }
  if (!goal) return;
  // What was known of the previous goal must not pass for news of this one.
  order.pending_events &= ~simulation_state::wake::known_of_goal;
  order.air_goal = *goal;
  order.air_goal.events = &order.pending_events;
  air::air_driver_set_goal(driver, &order.air_goal);
}

void TickHost::set_aircraft_goal(Slot& slot, RuntimeOrder& order, const FixedVec3* point, i32 radius) {
  const auto& runtime = match.movement->ground_runtimes.at(slot.index);
  if (!runtime) return;
  if (!match.movement->air_drivers.at(slot.index).unit) {  // it can't fly: it drives there
    AttackAdapter ground(*this, slot, order);
    return point ? ground.circle_goal(*point, radius) : ground.clear_goal();
  }
  if (!point) return install_air_goal(slot, order, nullptr);
  air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy, *point);
  if (radius != 0) air::air_goal_set_arrival_radius(goal, static_cast<i16>(radius));
  install_air_goal(slot, order, &goal);
}

}  // namespace zq::sim::match_runtime
