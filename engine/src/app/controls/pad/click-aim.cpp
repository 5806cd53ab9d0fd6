#include "app/controls/pad/click-aim.h"

#include <algorithm>

#include "app/controls/pad/pad-devices.h"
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

struct NearEnemy {
  u16 unit = 0;
  f32 distance = 0;  // pixels
};

std::vector<u16> selected_army(Runtime& runtime) {
  const World& world = runtime.match->world;
  std::vector<u16> army = selected_local_ids(runtime);
  std::erase_if(army, [&](u16 unit) {
    const UnitDef* type = definition_of(world, world.units[unit]);
    return !type || !touch::in_army(*type);
  });
  return army;
}

std::optional<NearEnemy> nearest_enemy(Runtime& runtime, std::span<const u16> army, FramePoint point, f32 reach) {
  sim::match_runtime::Match& match = *runtime.match;
  const World& world = match.world;
  std::optional<NearEnemy> nearest;
  for (const u16 unit : on_screen_lists(runtime).units.first(static_cast<std::size_t>(runtime.view->visible_count))) {
    const u8 player = world.units[unit].player_id;
    if (player == world.local_player || allied(match, world.local_player, player)) continue;
    const MapPoint middle = unit_click_point(runtime, unit);
    const FramePoint at = frame_point({middle.x, middle.y});
    const f32 distance = (at - point).length();
    if (distance > (nearest ? nearest->distance : reach) || !touch::on_open_battlefield(runtime, at)) continue;
    if (std::ranges::any_of(army, [&](u16 one) { return attack_refusal(match, one, unit).empty(); }))
      nearest = {unit, distance};
  }
  return nearest;
}

}  // namespace

// In a fight enemies move on before the click comes, and where one was stands another of the player's, who would be
// selected and the army let go. So while an army is selected and an enemy is near, a click on one's own or close to an
// enemy sends all of it against the enemy nearest to the pointer. Who wants a single unit out of a fight clears the
// selection first.
std::optional<u16> enemy_of_click(Runtime& runtime, FramePoint pointer) {
  using sim::gameplay_input::OrderCursor;
  constexpr f32 fight = 300, close = 100;  // points
  if (command_armed(runtime) || pad_force_held(runtime) || megamap_shown(runtime) ||
      touch_state(runtime).hud.latches.active(touch_hud::Latch::add) || !touch::on_open_battlefield(runtime, pointer))
    return {};
  const std::vector<u16> army = selected_army(runtime);
  if (army.empty()) return {};
  const auto enemy = nearest_enemy(runtime, army, pointer, touch::points_to_pixels(runtime, fight));
  if (!enemy) return 0;
  touch::move_pointer(runtime, pointer);
  const OrderCursor cursor = pick_match_cursor(runtime);
  const u16 touched = pointer_state(runtime).cursor_unit;
  if (touched != 0 && cursor == OrderCursor::attack) return touched;
  const bool beside = touched == 0 && enemy->distance <= touch::points_to_pixels(runtime, close);
  return beside || cursor == OrderCursor::select ? enemy->unit : u16{0};
}

}  // namespace zq::app::pad_access
