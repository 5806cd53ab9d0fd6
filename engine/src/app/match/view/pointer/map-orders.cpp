#include "app/match/view/pointer/map-orders.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/selection-orders.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/world-view.h"
#include "sim/orders/selection/group-shape.h"

namespace zq::app {
namespace {

namespace input = sim::gameplay_input;

input::UnitOrder order_of(Runtime& runtime, OrderCommand command, u16 unit, u16 target, const FixedVec3* point) {
  World& world = runtime.match->world;
  return input::unit_order(world, command, world.units[unit], target ? &world.units[target] : nullptr, point,
                           order_cursor_hooks(runtime));
}

// Units are sent to their friends, not against them.
u16 enemy_of_player(const sim::match_runtime::Match& match, u16 unit) {
  const World& world = match.world;
  if (unit == 0 || unit >= world.unit_count || world.units[unit].type_index == 0) return 0;
  const u8 owner = world.units[unit].player_id;
  return owner == world.local_player || allied(match, world.local_player, owner) ? u16{0} : unit;
}

// Works send on what they build.
bool selection_moves(Runtime& runtime) {
  return std::ranges::any_of(selected_local_ids(runtime),
                             [&](u16 unit) { return takes_move_order(*runtime.match, unit); });
}

void finish(Runtime& runtime, const char* text) {
  finish_issued_command(runtime);
  runtime.state.status_text = text;
}

bool attack(Runtime& runtime, OrderCommand command, u16 target, const std::optional<FixedVec3>& ground) {
  if (target == 0 && !ground) return false;
  auto& match = *runtime.match;
  const bool queued = queueing(runtime), blast = command == OrderCommand::blast;
  const FixedVec3* point = ground ? &*ground : nullptr;
  const Unit& enemy = match.world.units[target];
  bool taken = blast;
  for (const u16 unit : selected_local_ids(runtime)) {
    if (cancels_queued_command(runtime, unit, command, target, ground, queued)) {
      taken = true;
    } else if (blast) {
      if (input::unit_order_kind(order_of(runtime, command, unit, target, point)) !=
          data::mission_types::attack_special)
        continue;
      issue_attack_special(match, unit, target ? FixedVec3{enemy.x, enemy.y, enemy.z} : *ground, queued, target);
    } else if (target != 0) {
      taken |= issue_attack_command(match, unit, target, queued, point);
    } else {
      taken |= issue_attack_ground(match, unit, *ground, queued) != nullptr;
    }
  }
  if (!taken) say_attack_refusal(match, pointer_state(runtime).primary_unit, target);
  finish(runtime, blast ? (target ? "D-Gun" : "D-Gun ground") : target ? "Attack" : "Attack ground");
  return true;
}

}  // namespace

void send_selection(Runtime& runtime, OrderCommand command, u16 left_out, const FixedVec3& ground, bool queued) {
  auto& match = *runtime.match;
  const World& world = match.world;
  const u16 bound = input::command_binds_cursor_unit(static_cast<u8>(command)) ? left_out : u16{0};
  const input::GroupCentre centre = input::selection_centre(world, bound ? &world.units[bound] : nullptr);
  for (const u16 unit : selected_local_ids(runtime)) {
    if (unit == bound) continue;
    const bool grouped = input::order_keeps_group_shape(order_of(runtime, command, unit, 0, &ground));
    const FixedVec3 place = grouped ? input::group_order_point(centre, world.units[unit], ground) : ground;
    if (cancels_queued_command(runtime, unit, command, 0, place, queued)) continue;
    if (command == OrderCommand::patrol) {
      issue_patrol(match, unit, place, queued);
    } else if (takes_move_order(match, unit)) {
      issue_ground_move(match, unit, place, queued);
    }
  }
}

void issue_match_move(Runtime& runtime, f32 x, f32 y, bool queued) {
  if (!runtime.match || pointer_state(runtime).primary_unit == 0) return;
  const auto ground = match_world_point(runtime, x, y);
  if (!ground) return;
  send_selection(runtime, OrderCommand::move, pointer_state(runtime).cursor_unit, *ground, queued);
  runtime.state.status_text = "Move";
}

void issue_match_patrol(Runtime& runtime, f32 x, f32 y, bool queued) {
  if (!runtime.match || pointer_state(runtime).primary_unit == 0 || !battlefield_contains(runtime, x, y)) return;
  const auto ground = match_world_point(runtime, x, y);
  if (!ground) return;
  send_selection(runtime, OrderCommand::patrol, pointer_state(runtime).cursor_unit, *ground, queued);
  runtime.state.status_text = "Patrol";
}

bool issue_map_orders(Runtime& runtime, const std::optional<FixedVec3>& ground, u16 unit) {
  if (!runtime.match || pointer_state(runtime).primary_unit == 0) return false;
  const u16 target = enemy_of_player(*runtime.match, unit);
  const bool queued = queueing(runtime);
  const auto send = [&](OrderCommand command, const char* text) {
    if (!ground) return false;
    send_selection(runtime, command, unit, *ground, queued);
    finish(runtime, text);
    return true;
  };
  switch (const OrderCommand armed = armed_command(runtime)) {
    case OrderCommand::click:
      if (target != 0) return attack(runtime, OrderCommand::attack, target, ground);
      if (!selection_moves(runtime)) return false;
      [[fallthrough]];
    case OrderCommand::move:
      return send(armed, "Move");
    case OrderCommand::patrol:
      return send(armed, "Patrol");
    case OrderCommand::attack:
    case OrderCommand::blast:
      return attack(runtime, armed, target, ground);
    case OrderCommand::build_site:
      if (ground) place_pending_build_at(runtime, *ground, queued);
      return ground.has_value();
    default: {
      const std::string text = issue_selection_orders(runtime, armed, unit, ground, queued);
      if (!text.empty()) finish(runtime, text.c_str());
      return true;  // a miss does not move the view
    }
  }
}

bool radar_click_orders(Runtime& runtime, u8 button) {
  const u8 gives_orders = runtime.match->world.view.interface_mode == 1 ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT;
  return button == gives_orders && !command_armed(runtime) && selection_moves(runtime);
}

bool issue_radar_orders(Runtime& runtime, f32 x, f32 y) {
  return issue_map_orders(runtime, radar_world_point(runtime, x, y), pick_radar_unit(runtime, x, y));
}

}  // namespace zq::app
