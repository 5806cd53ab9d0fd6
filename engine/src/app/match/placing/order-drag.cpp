/*
 * Lets the player pull an own unit to a place with the left button while the override key is held.
 * The press stores the unit in the pointer state, and the release sends it there ahead of its
 * orders.
 */
#include "app/match/placing/order-drag.h"

#include <SDL3/SDL.h>

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/view-settings.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/kickout.h"

namespace zq::app {

bool order_drag_pointer(Runtime& runtime, const SDL_Event& event, f32 x, f32 y) {
  const bool press = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN, release = event.type == SDL_EVENT_MOUSE_BUTTON_UP;
  if ((!press && !release) || event.button.button != SDL_BUTTON_LEFT) return false;
  // Emptied at each left press or release, before the other checks. A drag cut short by a menu or
  // by letting go of the key can't go on at a later release.
  const u16 dragged = std::exchange(pointer_state(runtime).dragged_unit, u16{0});
  if (!ui_rules(runtime).build_tools.on || !runtime.match || match_menu_shown(runtime) ||
      !snap_override_held(runtime)) {
    return false;
  }
  if (press) {
    const World& world = runtime.match->world;
    const u16 unit = pointer_state(runtime).cursor_unit;
    const bool own = unit != 0 && lives(world.units[unit]) && world.units[unit].player_id == world.local_player;
    if (!own || !battlefield_contains(runtime, x, y)) return false;
    pointer_state(runtime).dragged_unit = unit;
    return true;
  }
  if (dragged == 0) return false;
  // Off the battlefield no order is sent, but the release is still taken.
  if (const auto point = build_cursor_point(runtime, x, y)) send_ahead_of_orders(*runtime.match, dragged, *point);
  return true;
}

}  // namespace zq::app
