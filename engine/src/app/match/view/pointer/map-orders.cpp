/*
 * Gives orders to a place or unit that is already known in the world, by the armed command.
 * issue_radar_orders only translates the radar's position and passes it on to issue_map_orders.
 * Attacks and moves see just the units of others, while the remaining commands get the unit as it
 * is.
 */
#include "app/match/view/pointer/map-orders.h"

#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Any unit of another player; the player's own are no targets.
u16 target_of_player(const World& world, u16 unit) {
  // Gives 0, which means no target, for no unit, a number out of range, or a unit that is gone.
  if (unit == 0 || unit >= world.unit_count || world.units[unit].type_index == 0) return 0;
  return world.units[unit].player_id == world.local_player ? u16{0} : unit;
}

}  // namespace

bool issue_map_orders(Runtime& runtime, const std::optional<FixedVec3>& ground, u16 unit) {
  if (!runtime.match || pointer_state(runtime).primary_unit == 0) return false;
  const u16 target = target_of_player(runtime.match->world, unit);
  const bool queued = queueing(runtime);
  const OrderCommand armed = armed_command(runtime);
  // Reports whether there was ground to aim at, not whether a unit took the order.
  const auto order_at_ground = [&](OrderCommand command) {
    if (ground) carry_out(runtime, command, 0, ground, queued);
    return ground.has_value();
  };
  switch (armed) {
    case OrderCommand::click:
    case OrderCommand::move:
    case OrderCommand::attack:
    case OrderCommand::blast:
      // The player's own unit has become 0 here, so a click on it orders to the ground at that
      // place. On another's unit, an unarmed click or a move turns into an attack.
      if (target != 0) {
        const bool blasts = armed == OrderCommand::blast;
        const auto given =
            issue_selection_orders(runtime, blasts ? armed : OrderCommand::attack, target, ground, queued);
        // Disarms even if no unit took the order; only the status text depends on that.
        finish_issued_command(runtime);
        if (given && !given->empty()) runtime.state.status_text = blasts ? "D-Gun" : "Attack";
        return true;
      }
      return order_at_ground(armed == OrderCommand::click ? OrderCommand::move : armed);  // wrecks there stay
    case OrderCommand::patrol:
      return order_at_ground(armed);
    case OrderCommand::build_site:
      if (ground) place_pending_build_at(runtime, *ground, queued);
      return ground.has_value();
    default: {
      // Passes the unit itself, not `target`, so that commands such as repair can reach the
      // player's own units.
      auto text = issue_selection_orders(runtime, armed, unit, ground, queued);
      // An empty text still counts as ordered but leaves the command armed; no result at all gives
      // false.
      if (!text || text->empty()) return text.has_value();
      finish_issued_command(runtime);
      runtime.state.status_text = std::move(*text);
      return true;
    }
  }
}

bool issue_radar_orders(Runtime& runtime, f32 x, f32 y) {
  return issue_map_orders(runtime, radar_world_point(runtime, x, y), pick_radar_unit(runtime, x, y));
}

}  // namespace zq::app
