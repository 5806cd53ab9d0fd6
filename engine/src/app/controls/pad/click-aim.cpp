#include "app/controls/pad/click-aim.h"

#include <algorithm>

#include "app/controls/pad/pad-devices.h"
#include "app/controls/pad/pad-state.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/fingers/select-sheet.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/megamap/megamap.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

namespace zq::app::pad_access {
namespace {

namespace touch = touch_dispatch_access;

std::vector<u16> selected_army(Runtime& runtime) {
  const World& world = runtime.match->world;
  std::vector<u16> army = selected_local_ids(runtime);
  std::erase_if(army, [&](u16 unit) {
    const UnitDef* type = definition_of(world, world.units[unit]);
    return !type || !touch::in_army(*type);
  });
  return army;
}

// 0: there is none. `armed_first`: whoever can't shoot is only meant where nobody else is.
u16 nearest_enemy(Runtime& runtime, std::span<const u16> army, FramePoint point, f32 reach, bool armed_first) {
  sim::match_runtime::Match& match = *runtime.match;
  const World& world = match.world;
  u16 nearest = 0;
  std::pair<bool, f32> least{true, reach};  // whether he comes last, and pixels
  for (const u16 unit : on_screen_lists(runtime).units.first(static_cast<std::size_t>(runtime.view->visible_count))) {
    const u8 player = world.units[unit].player_id;
    if (!lives(world.units[unit]) || player == world.local_player || allied(match, world.local_player, player))
      continue;  // who has fallen since the last picture is still in the list
    const MapPoint middle = unit_click_point(runtime, unit);
    const FramePoint at = frame_point({middle.x, middle.y});
    const bool last = armed_first && !(world.units[unit].state_flags & unit_state::armed);
    const std::pair rank{last, (at - point).length()};
    if (rank.second > reach || rank > least || !touch::on_open_battlefield(runtime, at)) continue;
    if (std::ranges::any_of(army, [&](u16 one) { return attack_refusal(match, one, unit).empty(); })) {
      nearest = unit;
      least = rank;
    }
  }
  return nearest;
}

// In a fight enemies move on before the click comes, and where one was stands another of the player's, who would be
// selected and the army let go. So while an army is selected and an enemy is near, a click on one's own sends all of it
// against the nearest enemy who can shoot, and one close to an enemy against him. Who wants a single unit out of a
// fight clears the selection first.
std::optional<u16> enemy_meant(Runtime& runtime, FramePoint pointer) {
  using sim::gameplay_input::OrderCursor;
  constexpr f32 fight = 300, close = 100;  // points
  if (command_armed(runtime) || pad_force_held(runtime) || megamap_shown(runtime) ||
      touch_state(runtime).hud.latches.active(touch_hud::Latch::add) || !touch::on_open_battlefield(runtime, pointer))
    return {};
  const std::vector<u16> army = selected_army(runtime);
  if (army.empty()) return {};
  touch::move_pointer(runtime, pointer);
  const OrderCursor cursor = pick_match_cursor(runtime);
  const u16 touched = pointer_state(runtime).cursor_unit;
  if (touched != 0 && cursor == OrderCursor::attack) return touched;
  const bool on_own = cursor == OrderCursor::select;
  if (touched != 0 && !on_own) return 0;
  return nearest_enemy(runtime, army, pointer, touch::points_to_pixels(runtime, on_own ? fight : close), on_own);
}

}  // namespace

std::optional<u16> enemy_of_click(Runtime& runtime, FramePoint pointer, AskedBy who) {
  constexpr u64 moment = 300;  // milliseconds
  constexpr f32 at_rest = 12;  // points
  const auto enemy = enemy_meant(runtime, pointer);
  ToldEnemy& told = pad_state(runtime).told;
  if (who == AskedBy::hint) {
    if (enemy.value_or(0)) told = {*enemy, pointer, now_ms(runtime)};
    return enemy;
  }
  const bool still_meant = enemy == 0 && now_ms(runtime) < told.at_ms + moment &&
                           (pointer - told.pointer).length() <= touch::points_to_pixels(runtime, at_rest) &&
                           lives(runtime.match->world.units[told.unit]);
  return still_meant ? told.unit : enemy;
}

}  // namespace zq::app::pad_access
