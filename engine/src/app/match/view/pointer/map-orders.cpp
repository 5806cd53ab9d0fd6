#include "app/match/view/pointer/map-orders.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Units are sent to their friends, not against them.
u16 enemy_of_player(const sim::match_runtime::Match& match, u16 unit) {
  const World& world = match.world;
  if (unit == 0 || unit >= world.unit_count || world.units[unit].type_index == 0) return 0;
  const u8 owner = world.units[unit].player_id;
  return owner == world.local_player || allied(match, world.local_player, owner) ? u16{0} : unit;
}

bool selection_moves(Runtime& runtime) {
  const World& world = runtime.match->world;
  return std::ranges::any_of(selected_local_ids(runtime),
                             [&](u16 unit) { return world.units[unit].has_movement != 0; });
}

}  // namespace

bool issue_map_orders(Runtime& runtime, const std::optional<FixedVec3>& ground, u16 unit) {
  if (!runtime.match || pointer_state(runtime).primary_unit == 0) return false;
  const u16 enemy = enemy_of_player(*runtime.match, unit);
  const bool queued = queueing(runtime);
  switch (const OrderCommand armed = armed_command(runtime)) {
    case OrderCommand::click:
      if (enemy == 0 && !selection_moves(runtime)) return false;
      [[fallthrough]];
    case OrderCommand::attack:
    case OrderCommand::blast:
      if (enemy == 0 && !ground) return false;
      carry_out(runtime, armed, enemy, ground, queued);
      return true;
    case OrderCommand::move:
    case OrderCommand::patrol:
      if (ground) carry_out(runtime, armed, 0, ground, queued);
      return ground.has_value();
    case OrderCommand::build_site:
      if (ground) place_pending_build_at(runtime, *ground, queued);
      return ground.has_value();
    default: {
      std::string text = issue_selection_orders(runtime, armed, unit, ground, queued);
      if (!text.empty()) {
        finish_issued_command(runtime);
        runtime.state.status_text = std::move(text);
      }
      return true;  // a miss does not move the view
    }
  }
}

bool radar_click_orders(Runtime& runtime, u8 button) {
  const u8 gives_orders = runtime.view->interface_mode == 1 ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT;
  return button == gives_orders && !command_armed(runtime) && selection_moves(runtime);
}

bool issue_radar_orders(Runtime& runtime, f32 x, f32 y) {
  return issue_map_orders(runtime, radar_world_point(runtime, x, y), pick_radar_unit(runtime, x, y));
}

}  // namespace zq::app
